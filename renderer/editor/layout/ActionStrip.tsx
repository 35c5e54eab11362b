/*
 * Lines up the controls and signs that concern the whole editor: collaboration, user, file,
 * consistency, access, theme and the ways out. What appears depends on flags derived from the
 * store and on whether the program runs as the desktop app. Clicks are passed on to store actions,
 * an editor command or a page event; the strip keeps no state of its own.
 */
import { ArrowLeft, Download, Eye, FileText, LogOut, TriangleAlert } from "lucide-react"
import { firePageEvent } from "../../../protocol/pageEvents.ts"
import { useAuth } from "../../core/AuthContext.tsx"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import { Badge } from "../../ui/Badge.tsx"
import { Button, buttonLook } from "../../ui/Button.tsx"
import { classNames } from "../../ui/classNames.ts"
import { IconButton } from "../../ui/IconButton.tsx"
import { Tooltip } from "../../ui/Tooltip.tsx"
import { isProjectViewer } from "../model/access.ts"
import { editorCommands } from "../model/commands.ts"
import { isUnsaved } from "../model/drafts/unsavedChanges.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { contradictsItself } from "../model/reasoner/consistency.ts"
import { CollaborationButton } from "./CollaborationButton.tsx"

/** What concerns the screen as a whole, at the right end of its header. Where room is short its names give way. */
export function ActionStrip() {
  // The click handlers ask the store for its state when they run, so they act on the current state
  // and not on that of the last render.
  const store = useEditorScreenStore()
  // Icon and action of the theme button come from the same command, so the two cannot drift apart.
  const { appearance } = editorCommands
  const { user, logout } = useAuth()
  // The selector reduces the model to the few values shown here. canGoBack tells only whether a
  // way back was supplied, and without one the button is absent.
  const { activeFileName, hasEdits, projectName, canGoBack, isViewer, isContradictory } = useEditorScreen(
    model => ({
      activeFileName: model.activeFileName,
      hasEdits: isUnsaved(model),
      projectName: model.projectName,
      canGoBack: model.onBackToProjects !== undefined,
      isViewer: isProjectViewer(model),
      isContradictory: contradictsItself(model),
    }),
  )
  // Parts give way in steps as the window narrows: the greeting needs 115rem, the word "Desktop"
  // the 2xl width, and the word "Inconsistent" the lg width. Texts under sr-only stay readable for
  // screen readers; where a text is hidden altogether, an aria-label on the control names it. The
  // desktop link and the logout button exist only in the browser. Logging out is handed to
  // leaveSafely as a callback, so the store decides when it runs; calling logout directly would
  // pass over that step.
  return (
    <div className="flex min-w-0 items-center gap-1.5 max-[50rem]:gap-0.5">
      <CollaborationButton />
      <span className="hidden text-sm whitespace-nowrap text-muted min-[115rem]:inline">
        Welcome, {user?.username || "Guest"}
      </span>
      {activeFileName && (
        <Badge
          title={hasEdits ? `${activeFileName} has unsaved changes` : activeFileName}
          // Among the controls of a team there is no room for it in a narrow window.
          className={classNames("min-w-0 shrink!", !isDesktopApp() && "md:max-lg:hidden")}
        >
          <span aria-hidden className="relative shrink-0">
            <FileText size={13} />
            {hasEdits && (
              <span className="absolute -right-0.5 -bottom-0.5 size-2 rounded-full border border-canvas bg-warning" />
            )}
          </span>
          <span className="max-w-20 truncate lg:max-w-48">{activeFileName}</span>
        </Badge>
      )}
      {isContradictory && (
        <Tooltip text="Nothing sensible follows from it. See why.">
          <Button
            size="small"
            className="border-error! text-error!"
            icon={<TriangleAlert size={13} />}
            aria-label="Inconsistent ontology"
            onClick={() => void store.getState().explainInconsistency()}
          >
            <span className="max-lg:hidden">Inconsistent</span>
          </Button>
        </Tooltip>
      )}
      {isViewer && (
        <Badge
          tone="info"
          title="You are viewing the published version of this ontology. Contact the project owner for edit access."
        >
          <Eye size={13} aria-hidden />
          Public View
        </Badge>
      )}
      <IconButton
        label="Theme Settings"
        // The Window menu has it, too.
        className={isDesktopApp() ? "" : "max-[50rem]:hidden"}
        icon={<appearance.icon size={15} />}
        onClick={() => appearance.run(store.getState())}
      />
      {canGoBack && (
        <Tooltip text="Back to Projects">
          <Button
            look="quiet"
            size="small"
            className="min-w-0 shrink! [&>svg]:shrink-0"
            icon={<ArrowLeft size={13} />}
            onClick={() => void store.getState().handleBackToProjects()}
          >
            <span
              className={classNames("max-w-16 truncate lg:max-w-40", !isDesktopApp() && "max-lg:sr-only")}
            >
              {projectName || "Projects"}
            </span>
          </Button>
        </Tooltip>
      )}
      {!isDesktopApp() && (
        <Tooltip text="Download Kelvarin Studio">
          <a
            href="/desktop"
            aria-label="Desktop"
            className={classNames(buttonLook("quiet", "small"), "max-lg:hidden")}
            onClick={event => {
              // Opened in another tab or window, the address leads there by itself.
              if (event.ctrlKey || event.metaKey || event.shiftKey) return
              // A plain click stays within the running page; without this the browser would load
              // /desktop and drop the editor's state in memory.
              event.preventDefault()
              // The event takes the place of the navigation just prevented, so some listener has
              // to answer it for the click to have an effect.
              firePageEvent("navigate-desktop-download")
            }}
          >
            <Download size={13} />
            <span className="hidden 2xl:inline">Desktop</span>
          </a>
        </Tooltip>
      )}
      {!isDesktopApp() && (
        <Button
          look="quiet"
          size="small"
          icon={<LogOut size={13} />}
          title="Logout"
          onClick={() => store.getState().leaveSafely(() => void logout())}
        >
          <span className="max-lg:sr-only">Logout</span>
        </Button>
      )}
    </div>
  )
}
