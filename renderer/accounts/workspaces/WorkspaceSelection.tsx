/*
 * Lets a signed-in user choose, create or delete a workspace and answer a pending invitation.
 * Loading, selecting and invitations go through useWorkspaceSelection, while creation, deletion
 * and their dialogs are controlled here. A waiting screen replaces the page while a workspace is
 * entered or a first list loads; the dialogs are rendered beside it, so that swap does not unmount
 * them. The page and the delete dialog share one error text, which deletion clears at its start
 * and on cancelling.
 */
import { Bug, Download, Lightbulb, Mail, Plus } from "lucide-react"
import { useEffect, useState } from "react"
import { firePageEvent } from "../../../protocol/pageEvents.ts"
import type { WorkspaceRecord } from "../../../protocol/routes/workspaces.ts"
import { useAuth } from "../../core/AuthContext.tsx"
import { openFeedbackPage } from "../../core/addresses/feedbackRoutes.ts"
import { apiClient } from "../../core/apiClient.ts"
import { apiErrorText } from "../../core/apiErrorText.ts"
import type { WorkspaceGrant } from "../../core/session/authRequests.ts"
import { VersionBadge } from "../../core/VersionBadge.tsx"
import { AppLogo } from "../../ui/AppLogo.tsx"
import { Button } from "../../ui/Button.tsx"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { EmptyState } from "../../ui/EmptyState.tsx"
import { FullPage } from "../../ui/FullPage.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { ScreenTitle } from "../../ui/ScreenTitle.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { TextButton } from "../../ui/TextButton.tsx"
import { Tooltip } from "../../ui/Tooltip.tsx"
import { ConfirmModal } from "../ConfirmModal.tsx"
import { thingsOfOthers } from "../thingsOfOthers.ts"
import { useDashboardNotices } from "../useDashboardNotices.ts"
import { CreateWorkspaceDialog } from "./CreateWorkspaceDialog.tsx"
import { type PendingInvitation, useWorkspaceSelection } from "./useWorkspaceSelection.ts"
import { WorkspaceCard } from "./WorkspaceCard.tsx"
import { findOwnMember } from "./workspaceMembers.ts"

interface WorkspaceSelectionProps {
  readonly username: string
  /**
   * Handed to useWorkspaceSelection as its argument; nothing else in this component calls it.
   */
  readonly onWorkspaceSelected: (grant: WorkspaceGrant) => Promise<void> | void
  readonly onLogout: () => void
}

/**
 * Built once, as the entries depend on no state. The name is also the React key, so it must stay
 * unique.
 */
const helpButtons = [
  { name: "Report Issue", tooltip: "Report a bug", icon: Bug, open: () => openFeedbackPage("bug") },
  {
    name: "Feature Request",
    tooltip: "Request a feature",
    icon: Lightbulb,
    open: () => openFeedbackPage("feature"),
  },
  {
    name: "Desktop App",
    tooltip: "Download Kelvarin Studio",
    icon: Download,
    // Just announces the wish as a page event; going there is up to whoever listens.
    open: () => firePageEvent("navigate-desktop-download"),
  },
]

/** After signing in: which workspace to work in. */
export function WorkspaceSelection({ username, onWorkspaceSelected, onLogout }: WorkspaceSelectionProps) {
  const { user } = useAuth()
  const selection = useWorkspaceSelection(onWorkspaceSelected)
  const { workspaces, error, setError } = selection
  // showConfirmDialog gives the create dialog its questions. The question being asked is held in
  // confirmModal and rendered last, after the other dialogs, with confirm and cancelConfirm as its
  // answers.
  const { showConfirmDialog, confirmModal, confirm, cancelConfirm } = useDashboardNotices()
  const [isCreating, setIsCreating] = useState(false)
  // Doubles as the open flag of the delete dialog: null means closed.
  const [deleteTarget, setDeleteTarget] = useState<WorkspaceRecord | null>(null)
  const [isDeleting, setIsDeleting] = useState(false)

  const handleDeleteWorkspace = async () => {
    // A second click during the request must not send the deletion again.
    if (!deleteTarget || isDeleting) return
    setIsDeleting(true)
    setError("")
    try {
      const { workspaceId } = deleteTarget
      await apiClient.request("DELETE /api/workspaces/{workspaceId}", { params: { workspaceId } })
      // Reached after the server has deleted the workspace. A failed deletion skips this, so the
      // dialog stays open and shows the error; an error thrown by the reload below appears on the
      // page instead.
      setDeleteTarget(null)
      await selection.handleLoadWorkspaces()
    } catch (failure) {
      setError(apiErrorText(failure, "Failed to delete workspace"))
    } finally {
      setIsDeleting(false)
    }
  }

  const cancelDeletion = () => {
    // The Cancel button is disabled during the request, but the frame's own ways of closing also
    // lead here. Without this check they could hide a deletion that is still running.
    if (isDeleting) return
    setDeleteTarget(null)
    // The text is shown on the page behind the dialog too, and would stay there after cancelling.
    setError("")
  }

  // Runs as onCreated, so the create dialog's submit waits for all of it. Closing the dialog first
  // clears the view for the waiting screen. The list is reloaded before entering, so that the page
  // can already offer the new workspace if entering fails.
  const createAndEnter = async ({ workspaceId }: WorkspaceRecord) => {
    setIsCreating(false)
    await selection.handleLoadWorkspaces()
    await selection.handleSelectWorkspace(workspaceId)
  }

  // Also true before the first list has arrived, which is why the choice of screen below looks at
  // loading as well.
  const isEmpty = workspaces.length === 0
  // One element for two places: the main action of the empty state, or a secondary button under
  // the list.
  const createButton = (
    <Button
      look={isEmpty ? "primary" : "secondary"}
      icon={<Plus size={15} />}
      onClick={() => setIsCreating(true)}
    >
      {isEmpty ? "Create Your First Workspace" : "Create New Workspace"}
    </Button>
  )
  // Built on each render but shown just when neither waiting screen applies.
  const page = (
    <main className="flex h-full flex-col items-center overflow-y-auto p-4">
      <div className="my-auto flex w-full max-w-[560px] shrink-0 flex-col gap-4">
        <div className="flex flex-wrap justify-center gap-1">
          {helpButtons.map(({ name, tooltip, icon: Icon, open }) => (
            <Tooltip key={name} text={tooltip}>
              <Button look="quiet" size="small" icon={<Icon size={13} />} onClick={open}>
                {name}
              </Button>
            </Tooltip>
          ))}
        </div>
        <header className="flex flex-col items-center gap-2 text-center">
          <AppLogo size={56} />
          <VersionBadge />
          <ScreenTitle className="text-xl">Select a Workspace</ScreenTitle>
          <p className="max-w-full wrap-break-word text-muted">
            Welcome back, <strong className="text-ink">{username}</strong>{" "}
            <TextButton onClick={onLogout}>Not you? Sign out</TextButton>
          </p>
        </header>
        {error && <Notice tone="error">{error}</Notice>}
        {isEmpty ? (
          <EmptyState title="You don't have any workspaces yet." actions={createButton} />
        ) : (
          <>
            <ul className="flex flex-col gap-2">
              {workspaces.map(workspace => (
                <WorkspaceCard
                  key={workspace.workspaceId}
                  workspace={workspace}
                  own={findOwnMember(workspace.members, {
                    userId: user?.userId,
                    email: user?.email,
                    username,
                  })}
                  onSelect={() => void selection.handleSelectWorkspace(workspace.workspaceId)}
                  onDelete={() => setDeleteTarget(workspace)}
                />
              ))}
            </ul>
            <div className="flex justify-center">{createButton}</div>
          </>
        )}
      </div>
    </main>
  )

  // Entering takes precedence over loading. Loading hides the page only while there is nothing to
  // show: with three workspaces on screen, a reload leaves the cards where they are.
  return (
    <>
      {selection.selecting ? (
        <Wait title="Entering Workspace" />
      ) : selection.loading && isEmpty ? (
        <Wait title="Loading Workspaces" />
      ) : (
        page
      )}
      {isCreating && (
        <CreateWorkspaceDialog
          onClose={() => setIsCreating(false)}
          onCreated={createAndEnter}
          askToConfirm={showConfirmDialog}
        />
      )}
      {deleteTarget && (
        <DeleteWorkspaceDialog
          workspace={deleteTarget}
          error={error}
          isDeleting={isDeleting}
          onDelete={() => void handleDeleteWorkspace()}
          onCancel={cancelDeletion}
        />
      )}
      {selection.pendingInvitation && (
        <PendingInvitationDialog
          invitation={selection.pendingInvitation}
          action={selection.invitationAction}
          onAccept={() => void selection.acceptPendingInvitation()}
          onDecline={() => void selection.declinePendingInvitation()}
        />
      )}
      {confirmModal && (
        <ConfirmModal
          isOpen
          {...confirmModal.request}
          isBusy={confirmModal.isRunning}
          onConfirm={() => void confirm()}
          onCancel={cancelConfirm}
        />
      )}
    </>
  )
}

/**
 * The status role lets screen readers announce the wait.
 */
function Wait({ title }: { readonly title: string }) {
  return (
    <FullPage icon={<Spinner size={28} />} title={title}>
      <p role="status" className="text-muted">
        Please wait...
      </p>
    </FullPage>
  )
}

/** What the workspace's other members would lose; null until that is known. */
function useLosses(workspaceId: string): string | null {
  // Three cases: null while the answer is awaited, an empty string when there is nothing to tell,
  // and otherwise the sentence to show. The delete button waits for null to end.
  const [losses, setLosses] = useState<string | null>(null)
  useEffect(() => {
    // Turned off by the cleanup, so an answer that arrives after closing, or after a change of
    // workspace, is dropped instead of describing the wrong one.
    let isCurrent = true
    // The default turns undefined into an empty string, so a workspace without an entry in the
    // answer still ends the wait.
    const show = (text = "") => isCurrent && setLosses(text)
    // A failed request also ends the wait, with a sentence that says so. Deleting therefore stays
    // possible when the losses cannot be learned.
    apiClient
      .request("GET /api/auth/account/deletion-impact")
      .then(({ workspaces }) => {
        // The answer covers several workspaces, and just the entry for this one counts. Without
        // it, ofOthers is undefined and is passed on to show as such.
        const ofOthers = workspaces.find(each => each.workspaceId === workspaceId)?.ofOthers
        show(ofOthers && thingsOfOthers(ofOthers))
      })
      .catch(() => show("The server could not say what other members have in it."))
    return () => {
      isCurrent = false
    }
  }, [workspaceId])
  return losses
}

/**
 * The delete button stays busy and disabled until the losses are known, so nobody can confirm
 * before the dialog is able to tell what others would lose. After a failed deletion the losses
 * remain, with the error below them.
 */
function DeleteWorkspaceDialog({
  workspace: { name, workspaceId },
  error,
  isDeleting,
  onDelete,
  onCancel,
}: {
  /**
   * Only the name and the id are used; the id is what the losses are looked up by.
   */
  readonly workspace: WorkspaceRecord
  readonly error: string
  readonly isDeleting: boolean
  readonly onDelete: () => void
  readonly onCancel: () => void
}) {
  const losses = useLosses(workspaceId)
  return (
    <DialogFrame
      title="Delete Workspace?"
      role="alertdialog"
      width="small"
      onClose={onCancel}
      footer={
        <>
          <Button disabled={isDeleting} onClick={onCancel}>
            Cancel
          </Button>
          <Button
            look="danger"
            busy={isDeleting || losses === null}
            disabled={isDeleting || losses === null}
            onClick={onDelete}
          >
            {isDeleting ? "Deleting..." : "Delete"}
          </Button>
        </>
      }
    >
      <p className="wrap-break-word">
        Are you sure you want to delete <strong>{name}</strong>?
      </p>
      {losses && <p className="wrap-break-word">{losses}</p>}
      <p className="text-muted">This action cannot be undone.</p>
      {error && <Notice tone="error">{error}</Notice>}
    </DialogFrame>
  )
}

/**
 * Made to be left by an answer alone: cross, backdrop and Escape are all switched off. Since
 * onClose is the decline handler, turning one of them on again would make closing the dialog
 * decline the invitation.
 */
function PendingInvitationDialog({
  invitation,
  action,
  onAccept,
  onDecline,
}: {
  readonly invitation: PendingInvitation
  /**
   * The answer under way, or null. While it is set both buttons are disabled, so the two answers
   * cannot cross, and just the chosen one shows as busy.
   */
  readonly action: "accepting" | "declining" | null
  readonly onAccept: () => void
  readonly onDecline: () => void
}) {
  return (
    <DialogFrame
      title="Workspace Invitation"
      icon={<Mail size={18} className="text-warning" />}
      width="small"
      hasCross={false}
      closesOnBackdrop={false}
      closesOnEscape={false}
      onClose={onDecline}
      footer={
        <>
          <Button busy={action === "declining"} disabled={action !== null} onClick={onDecline}>
            {action === "declining" ? "Declining..." : "Decline"}
          </Button>
          <Button
            look="primary"
            autoFocus
            busy={action === "accepting"}
            disabled={action !== null}
            onClick={onAccept}
          >
            {action === "accepting" ? "Accepting..." : "Accept"}
          </Button>
        </>
      }
    >
      <p className="wrap-break-word">
        You've been invited to join <strong>{invitation.workspaceName}</strong>.
      </p>
      {invitation.invitedEmail && <p className="text-muted">Invited as: {invitation.invitedEmail}</p>}
    </DialogFrame>
  )
}
