/*
 * Offers undo or redo for an applied group in two steps. The first press asks for a preview, and
 * once the preview has arrived in the state passed in, a second button confirms it or Cancel drops
 * it. The component keeps no state of its own, so progress, preview and error all come back
 * through its props.
 */
import { CircleAlert, Redo2, Undo2 } from "lucide-react"
import { Badge } from "../../ui/Badge.tsx"
import { Button } from "../../ui/Button.tsx"
import { keepFocusInside } from "../../ui/keepFocusInside.ts"
import { Tooltip } from "../../ui/Tooltip.tsx"
import type { GroupUndoState } from "../chat.ts"
import { cancelUndo, confirmUndo, requestPreview } from "../proposalUndo.ts"
import { useOntologyChat } from "./ChatContext.ts"
import { Mark } from "./Mark.tsx"

/** Takes an applied group back, or does it again, once the user has seen what that would do. */
export function UndoRedoControl({
  entryId,
  groupId,
  state: { undone = false, busy = false, preview, error },
  disabledReason,
}: {
  readonly entryId: string
  readonly groupId: string
  readonly state: GroupUndoState
  readonly disabledReason: string | null
}) {
  const chat = useOntologyChat()
  // A preview's own direction wins over the undone flag. Without a preview, a group that is undone
  // offers redo and any other offers undo.
  const isUndo = (preview?.direction ?? (undone ? "REDO" : "UNDO")) === "UNDO"
  // Also the stem of the sentence below: "undo" and "es" give "undoes".
  const verb = isUndo ? "Undo" : "Redo"
  // Used only where a preview exists, so the count is known there.
  const changes = preview?.count === 1 ? "1 change" : `${preview?.count} changes`
  // Both steps share this button, as requestPreview and confirmUndo take the same arguments.
  const button = (text: string, run: typeof requestPreview) => (
    <Tooltip text={disabledReason}>
      <Button
        size="small"
        icon={isUndo ? <Undo2 /> : <Redo2 />}
        busy={busy}
        aria-disabled={busy || disabledReason !== null}
        onClick={() => void run(chat, entryId, groupId)}
      >
        {text}
      </Button>
    </Tooltip>
  )
  return (
    <div tabIndex={-1} ref={keepFocusInside} className="flex flex-col gap-1">
      {preview ? (
        <fieldset aria-label={`Confirm ${verb.toLowerCase()}`} className="flex flex-wrap items-center gap-2">
          <span>{`This ${verb.toLowerCase()}es ${changes}.`}</span>
          {preview.skipped && <span className="text-warning">{preview.skipped}</span>}
          <Button size="small" disabled={busy} onClick={() => cancelUndo(chat, entryId, groupId)}>
            Cancel
          </Button>
          {button(`${verb} ${changes}`, confirmUndo)}
        </fieldset>
      ) : (
        <div className="flex items-center gap-2">
          {undone && <Badge>Undone</Badge>}
          {button(verb, requestPreview)}
        </div>
      )}
      {error && (
        <Mark tone="error" icon={<CircleAlert />}>
          {error}
        </Mark>
      )}
    </div>
  )
}
