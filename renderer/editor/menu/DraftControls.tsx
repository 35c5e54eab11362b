/*
 * Draws the draft buttons of the editor's bar in the browser: pull and discard while a draft is
 * open, pull requests where the model allows them, and the switch between draft and public
 * editing. Each group reads what it needs from the editor store and takes itself away when it does
 * not apply. The buttons open dialogs or call store actions, so no draft state is kept here.
 */
import { ArrowDownToLine, GitPullRequest, Trash2 } from "lucide-react"
import type { ReactNode } from "react"
import { useCollaboration } from "../../collaboration/CollaborationContext.tsx"
import { DraftModeToggle } from "../../collaboration/drafts/DraftModeToggle.tsx"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import { Badge } from "../../ui/Badge.tsx"
import { Button } from "../../ui/Button.tsx"
import { Tooltip } from "../../ui/Tooltip.tsx"
import {
  canReview,
  isProjectDraftEditor,
  isShared,
  isViewOnly,
  showPullRequestsButton,
} from "../model/access.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"

/**
 * Where the user's edits go, and what there is to do with a draft. The switch stands last, so that it does not move away from
 * under the pointer when the buttons come.
 */
export function DraftControls() {
  // A project without a parent needs no role to be known. One with a parent waits until the role
  // has arrived.
  const isOffered = useEditorScreen(
    ({ currentProjectId, parentProjectId, userProjectRole }) =>
      // Before the role is known, a viewer would be told that their edits are live.
      currentProjectId !== null && (parentProjectId === null || userProjectRole !== null),
  )
  if (isDesktopApp() || !isOffered) return null
  return (
    <div className="flex shrink-0 items-center gap-1 max-[115rem]:gap-0 forced-colors:gap-1">
      <DraftActions />
      <PullRequests />
      <EditMode />
    </div>
  )
}

function DraftActions() {
  const store = useEditorScreenStore()
  // Actions are read from the store without subscribing; the values that change what is drawn go
  // through `useEditorScreen`.
  const { confirmDiscardDraft, openDialog } = store.getState()
  const isPullPending = useEditorScreen(model => model.isPullPending)
  // A hook inside a condition is fine here, as it runs on each render and before the return.
  // Moving it below a return would break the order of hooks.
  if (!useEditorScreen(model => model.copy.isDraft)) return null
  return (
    <>
      <span className="relative flex">
        <DraftButton
          label="Pull"
          icon={<ArrowDownToLine />}
          tooltip={
            isPullPending
              ? "Public has new changes since your draft started. Pull them into your draft."
              : "Preview and pull latest public version into your draft"
          }
          onClick={() => openDialog("pullFromPublic")}
        />
        {isPullPending && (
          <span
            role="img"
            aria-label="Pull pending"
            className="pointer-events-none absolute top-0.5 right-0.5 size-1.5 rounded-full bg-notable"
          />
        )}
      </span>
      <DraftButton
        label="Discard"
        icon={<Trash2 />}
        tooltip="Discard all your draft changes and start again from the current public version"
        onClick={() => void confirmDiscardDraft()}
      />
    </>
  )
}

/**
 * The highest number written out: 9 open requests read "9", and 10 read "9+", which keeps the
 * badge narrow.
 */
const mostCounted = 9

function PullRequests() {
  const store = useEditorScreenStore()
  // `mayReview` changes the tooltip alone; both kinds of user get the same dialog.
  const { isOffered, mayReview, openPrCount } = useEditorScreen(model => ({
    isOffered: showPullRequestsButton(model),
    mayReview: canReview(model),
    openPrCount: model.openPrCount,
  }))
  if (!isOffered) return null
  return (
    <DraftButton
      label="PRs"
      icon={<GitPullRequest />}
      tooltip={
        mayReview ? "Review pull requests from contributors" : "Raise a pull request for your draft changes"
      }
      onClick={() => store.getState().openDialog("pullRequests")}
    >
      {openPrCount > 0 && (
        <Badge tone="accent">{openPrCount > mostCounted ? `${mostCounted}+` : openPrCount}</Badge>
      )}
    </DraftButton>
  )
}

/** In narrow windows only its icon. */
function DraftButton({
  label,
  icon,
  tooltip,
  onClick,
  children,
}: {
  /**
   * In narrow windows the label is hidden from sight but left to screen readers, so the button
   * keeps its name.
   */
  readonly label: string
  readonly icon: ReactNode
  readonly tooltip: string
  readonly onClick: () => void
  readonly children?: ReactNode
}) {
  return (
    <Tooltip text={tooltip}>
      <Button
        look="quiet"
        size="small"
        icon={icon}
        className="focus-visible:-outline-offset-2"
        onClick={onClick}
      >
        <span className="max-[115rem]:sr-only">{label}</span>
        {children}
      </Button>
    </Tooltip>
  )
}

/**
 * Gathers what the switch needs from the editor model and the collaboration state, and wraps the
 * store's actions so that their results are dropped.
 */
function EditMode() {
  const store = useEditorScreenStore()
  const { onToggleSyncMode, switchToDraftMode, onToggleRequireDraftForMembers } = store.getState()
  // The mode follows from the open copy: a draft is "private", anything else "public". Until the
  // draft settings have arrived, the owner and the require-draft flags read as false.
  const standing = useEditorScreen(model => ({
    syncMode: model.copy.isDraft ? ("private" as const) : ("public" as const),
    isProjectOwner: model.draftSettings?.isProjectOwner ?? false,
    isProjectShared: isShared(model),
    requireDraftForMembers: model.draftSettings?.requireDraftForMembers ?? false,
    isDraftEditorRole: isProjectDraftEditor(model),
    isViewerRole: isViewOnly(model),
  }))
  // Comes from the collaboration context and not from the editor model, so it is passed beside
  // `standing`.
  const { isOffline } = useCollaboration().state
  return (
    <DraftModeToggle
      {...standing}
      isOffline={isOffline}
      onToggleSyncMode={() => void onToggleSyncMode()}
      onSwitchToDraftMode={() => void switchToDraftMode()}
      onToggleRequireDraftForMembers={() => void onToggleRequireDraftForMembers()}
    />
  )
}
