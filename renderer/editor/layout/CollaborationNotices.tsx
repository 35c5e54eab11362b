import { useCollaboration } from "../../collaboration/CollaborationContext.tsx"
import { CollaborationToasts } from "../../collaboration/CollaborationToasts.tsx"

/** What collaborators and the background do, at the top right of the window. */
export function CollaborationNotices() {
  const { state, removeNotification } = useCollaboration()
  return (
    <div className="pointer-events-none fixed top-20 right-4 z-[900] w-80">
      <CollaborationToasts
        toasts={state.notifications.map(({ durationMs, userColor, ...notice }) => ({
          ...notice,
          color: userColor,
          duration: durationMs,
        }))}
        onDismiss={removeNotification}
      />
    </div>
  )
}
