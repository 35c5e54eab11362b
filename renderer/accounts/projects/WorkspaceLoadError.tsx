/*
 * Fills the screen when a workspace could not be opened, showing the reason and the ways onward.
 * Every action is left to the parent's callbacks, and the desktop app offers only the retry.
 */
import { CloudOff, RefreshCw } from "lucide-react"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import { Button } from "../../ui/Button.tsx"
import { EmptyState } from "../../ui/EmptyState.tsx"

interface WorkspaceLoadErrorProps {
  /**
   * Displayed as it is, so it must be text meant for the user.
   */
  readonly error: string
  readonly onRetry: () => void
  readonly onSwitchWorkspace: () => void
  readonly onSignOut: () => void
}

export function WorkspaceLoadError({
  error,
  onRetry,
  onSwitchWorkspace,
  onSignOut,
}: WorkspaceLoadErrorProps) {
  // The alert role lets screen readers announce the failure when it appears, without moving the
  // focus.
  return (
    <main role="alert" className="flex h-full flex-col items-center justify-center">
      <EmptyState
        icon={<CloudOff size={36} />}
        title="Couldn't open this workspace"
        actions={
          <>
            <Button look="primary" icon={<RefreshCw size={14} />} onClick={onRetry}>
              Retry
            </Button>
            {/* The desktop's one user is always signed in. */}
            {!isDesktopApp() && (
              <>
                <Button onClick={onSwitchWorkspace}>Switch Workspace</Button>
                <Button onClick={onSignOut}>Log out</Button>
              </>
            )}
          </>
        }
      >
        {error}
      </EmptyState>
    </main>
  )
}
