/*
 * Draws the notifications of the collaboration state as toasts in a column fixed to the window,
 * turning userColor into color and durationMs into duration on the way. A dismissed toast goes
 * back through removeNotification, so the list itself lives in the collaboration context.
 */
import { useRef } from "react"
import { useCollaboration } from "../../collaboration/CollaborationContext.tsx"
import { CollaborationToasts } from "../../collaboration/CollaborationToasts.tsx"
import { useFreePlace } from "../../ui/useFreePlace.ts"

/** What collaborators and the background do, at the top right of the window. */
export function CollaborationNotices() {
  const { state, removeNotification } = useCollaboration()
  const column = useRef<HTMLDivElement>(null)
  useFreePlace(column, "top", state.notifications)
  return (
    <div ref={column} className="pointer-events-none fixed z-[900] w-80 max-lg:w-max max-lg:max-w-80">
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
