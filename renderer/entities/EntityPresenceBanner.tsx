/*
 * Tells the user who else has the entity open and who holds its lock. Both facts come from the
 * shared collaboration state and are matched against the entity's id, with the user's own presence
 * left out.
 */
import { Eye, Lock } from "lucide-react"
import { useCollaboration } from "../collaboration/CollaborationContext.tsx"
import { lockOfOther } from "../collaboration/collaborationState.ts"
import { useAuth } from "../core/AuthContext.tsx"
import { FittingLine } from "../ui/FittingLine.tsx"
import { inkOf } from "../ui/inkOf.ts"

/** Who else looks at the entity or edits it; nothing while nobody does. */
export function EntityPresenceBanner({ entityId }: { readonly entityId: string }) {
  const { user } = useAuth()
  const { activeUsers, locks } = useCollaboration().state
  // `||` rather than `??`, so that an empty user id also falls back to the username. Viewers are
  // compared with this value, so it decides whether users see themselves in the list.
  const ownId = user?.userId || user?.username
  const viewers = [...activeUsers.values()].filter(
    ({ userId, cursorPosition }) => userId !== ownId && cursorPosition === entityId,
  )
  const lock = lockOfOther(locks, entityId, ownId)
  if (viewers.length === 0 && !lock) return null

  // A lock without a username is shown with the holder's id instead.
  const holder = lock?.username ?? lock?.userId
  return (
    <div className="flex shrink-0 flex-wrap items-center gap-2 border-t border-line bg-surface px-4 py-1 text-sm">
      {lock && (
        <span
          title={`Locked by ${holder} — editing in progress`}
          className="flex items-center gap-1 rounded-sm bg-warning/12 px-1.5 font-medium text-warning"
        >
          <Lock size={12} aria-hidden />
          Locked by {holder}
        </span>
      )}
      {viewers.length > 0 && (
        <>
          <span className="flex items-center gap-1 text-muted">
            <Eye size={13} aria-hidden />
            Also viewing:
          </span>
          <FittingLine
            title={viewers.map(({ userId, username = userId }) => username).join(", ")}
            short={<Viewer name={viewers.length.toLocaleString()} />}
            className="h-5 flex-1"
          >
            {viewers.map(({ userId, username = userId, color }) => (
              <Viewer key={userId} name={username} color={color} />
            ))}
          </FittingLine>
        </>
      )}
    </div>
  )
}

/**
 * The tints are made by appending two hex digits of opacity, so `color` has to be a six-digit hex
 * colour: "#336699" gives the background "#33669920", about 13% opaque, and the border
 * "#33669960", about 38%. Without a colour, as for the bare count, the badge keeps its neutral
 * style and has no dot.
 */
function Viewer({ name, color }: { readonly name: string; readonly color?: string }) {
  return (
    <span
      style={color ? { color: inkOf(color), background: `${color}20`, borderColor: `${color}60` } : undefined}
      className="mr-2 inline-flex shrink-0 items-center gap-1 rounded-full border border-line-strong px-1.5 text-xs"
    >
      {color && <i className="size-1.5 rounded-full bg-current" />}
      {name}
    </span>
  )
}
