/*
 * Shows one change with its values, comments and parts, and offers to visit the entity, roll back
 * or ask for a modification. The pane decides nothing itself: the typed note, the running action
 * and the last outcome come in as props, and clicks go out through callbacks. There is a single
 * `status` for all actions, and its `from` decides which `Outcome` shows it, so the answer stands
 * beside the button that was pressed. An action on the whole change blocks the pane's rollback and
 * request buttons, while a part has its own mark.
 */
import { ArrowRight, MessageSquare, RotateCcw, X } from "lucide-react"
import { useEffect, useId, useRef } from "react"
import type {
  ChangeComment,
  TrackedChange,
  TrackedSubChange,
} from "../../../protocol/routes/collaboration.ts"
import { Button } from "../../ui/Button.tsx"
import { IconButton } from "../../ui/IconButton.tsx"
import { TextArea } from "../../ui/TextArea.tsx"
import { changeWords, formatClockTime, isAboutEntity, isRollbackRecord, joined } from "./feedTexts.ts"
import type { PanelAction, StatusLine } from "./useChangeFeed.ts"

interface ChangeDetailPaneProps {
  /**
   * The same change is handed back to the callbacks, so the owner need not look up what is
   * selected.
   */
  readonly selectedChange: TrackedChange
  /** The action on the whole change that runs. */
  readonly actionLoading: PanelAction | null
  /** The sub-change that is being rolled back. */
  readonly subChangeLoading: string | null
  /** How the last action has ended. */
  readonly status: StatusLine | null
  /** What people have written about it, the oldest first. */
  readonly comments: readonly ChangeComment[]
  /**
   * Held by the owner and not here, which lets the feed ask before half-typed text is discarded.
   */
  readonly modificationNote: string
  readonly setModificationNote: (note: string) => void
  readonly onClose: () => void
  readonly onNavigate: (change: TrackedChange) => void
  readonly onRollback: (change: TrackedChange) => void
  readonly onRequestModification: (change: TrackedChange) => void
  readonly onSubChangeRollback: (change: TrackedChange, subChangeId: string) => void
}

/** One change of the feed, and what can be done about it. */
export function ChangeDetailPane(props: ChangeDetailPaneProps) {
  const { selectedChange: change, actionLoading, modificationNote } = props
  const { entityLabel, entityIRI, username, timestamp, changeType, oldValue, newValue, reverted } = change
  // Ties the label to the text area by an id that is unique on the page.
  const noteId = useId()
  // The row of buttons is what gets scrolled into view when a change is selected. With “nearest”
  // the panel stays still if the row is visible already.
  const actions = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another change may stand below the edge again
  useEffect(() => {
    // By then the panel has grown for it.
    const frame = requestAnimationFrame(() => actions.current?.scrollIntoView({ block: "nearest" }))
    // If another change is selected before the frame comes, or the pane closes, the pending scroll
    // is dropped.
    return () => cancelAnimationFrame(frame)
  }, [change.id])
  // Serves twice: as the tooltip that gives the reason, and, by being defined at all, as what
  // disables “Rollback”. The order matters for a rollback record that is itself reverted, which
  // gets the first text.
  const hint = isRollbackRecord(change)
    ? "Rollback records can't be rolled back"
    : reverted
      ? "Already reverted"
      : undefined

  // The line with the IRI appears in two cases: the change is about an entity, or there is no IRI
  // and the line says so. An IRI that stands for something else is left out. Old and new value are
  // compared only when both exist, so a mere addition shows just the words for its type. The
  // tooltip sits on a span around “Rollback” because a disabled button may not react to the
  // pointer. The request cannot be sent while its text is blank.
  return (
    <section aria-label="Selected change" className="flex flex-col gap-2 border-t border-line pt-2">
      <header className="flex items-start gap-2">
        <div className="min-w-0 flex-1">
          <div className="truncate font-medium">{entityLabel || "Unknown entity"}</div>
          {(!entityIRI || isAboutEntity(entityIRI)) && (
            <div title={entityIRI} className="truncate font-mono text-xs text-muted">
              {entityIRI || "No IRI"}
            </div>
          )}
          <div className="text-sm text-muted">
            {joined(`by ${username ?? ""}`, formatClockTime(timestamp))}
          </div>
        </div>
        <IconButton size="small" label="Close" icon={<X size={13} />} onClick={props.onClose} />
      </header>
      <div className="rounded border border-line bg-sunken px-2 py-1 wrap-break-word">
        <b className="font-semibold">{changeWords(changeType)}</b>
        {oldValue && newValue && (
          <div>
            <del className="text-error">{oldValue}</del> →{" "}
            <ins className="text-success no-underline">{newValue}</ins>
          </div>
        )}
      </div>
      <div ref={actions} className="flex gap-2">
        {isAboutEntity(entityIRI) && (
          <Button size="small" icon={<ArrowRight size={13} />} onClick={() => props.onNavigate(change)}>
            Go to entity
          </Button>
        )}
        {/* Where the keyboard stays when the button has done its work: the outcome stands below. */}
        <span title={hint} tabIndex={-1} data-focus-home className="outline-none">
          <Button
            size="small"
            icon={<RotateCcw size={13} />}
            busy={actionLoading === "rollback"}
            disabled={actionLoading !== null || !entityIRI || hint !== undefined}
            onClick={() => props.onRollback(change)}
          >
            Rollback
          </Button>
        </span>
      </div>
      <Outcome of={props.status} isMeant={from => from === "rollback"} />
      {reverted && (
        <p className="text-warning">
          {joined(
            change.revertedBy ? `Reverted by ${change.revertedBy}` : "Reverted",
            formatClockTime(change.revertedAt),
          )}
        </p>
      )}
      <SubChanges {...props} />
      {props.comments.length > 0 && (
        <ul aria-label="Comments" className="flex flex-col gap-1">
          {props.comments.map(({ username, text, timestamp }) => (
            <li key={timestamp} className="rounded border border-line px-2 py-1 wrap-break-word">
              <div className="text-sm text-muted">{joined(username, formatClockTime(timestamp))}</div>
              {text}
            </li>
          ))}
        </ul>
      )}
      <label htmlFor={noteId} className="text-sm font-semibold text-muted">
        Request modification
      </label>
      <TextArea
        id={noteId}
        data-focus-home
        rows={2}
        placeholder="Describe what should be changed..."
        value={modificationNote}
        onChange={event => props.setModificationNote(event.target.value)}
      />
      <Button
        size="small"
        className="self-start"
        icon={<MessageSquare size={13} />}
        busy={actionLoading === "modification"}
        disabled={actionLoading !== null || modificationNote.trim() === ""}
        onClick={() => props.onRequestModification(change)}
      >
        Send modification request
      </Button>
      <Outcome of={props.status} isMeant={from => from === "modification"} />
    </section>
  )
}

/**
 * Defined outside the component so that it is the same function on every render. React calls a
 * changed ref function again, so one written inline would scroll with each render. It is also
 * called with null when the line goes away.
 */
const scrollTo = (outcome: HTMLElement | null) => outcome?.scrollIntoView({ block: "nearest" })

/** Stands where the user has asked for it, and is read out. */
function Outcome({
  of: status,
  isMeant,
}: {
  readonly of: StatusLine | null
  /**
   * A test instead of a plain value, because `from` is either the name of an action or an object
   * with the id of a sub-change.
   */
  readonly isMeant: (from: StatusLine["from"]) => boolean
}) {
  // Several of these stand in the pane, and those that the status does not concern draw nothing.
  if (!status || !isMeant(status.from)) return null
  return (
    <p ref={scrollTo} role="status" className={status.type === "error" ? "text-error" : "text-success"}>
      {status.text}
    </p>
  )
}

function SubChanges({
  selectedChange: change,
  subChangeLoading,
  status,
  onSubChangeRollback,
}: ChangeDetailPaneProps) {
  // A change without a list of parts is treated like one with an empty list.
  const { subChanges = [], hasMoreSubChanges } = change
  // Prefix for the ids of the rows. All the buttons read “Rollback”, so each one points to the
  // text of its own row to tell a screen reader which part it means.
  const listId = useId()
  // An empty list has two meanings: with `hasMoreSubChanges` the parts exist but are not listed,
  // and the user is told; without it there are none, and the section is left out.
  if (subChanges.length === 0)
    return hasMoreSubChanges ? <p className="text-muted">It has too many parts to list them.</p> : null
  // With 20 parts listed and more behind them, the heading reads “the first 20”; without more it
  // is just the number.
  return (
    <section>
      <h3 className="text-sm font-semibold text-muted">
        Sub-changes ({hasMoreSubChanges ? `the first ${subChanges.length}` : subChanges.length})
      </h3>
      <ul>
        {subChanges.map(subChange => {
          // Rolling back the whole change covers its parts, so their buttons are closed even where
          // a part carries no mark of its own.
          const isReverted = subChange.reverted === true || change.reverted === true
          // Only the row whose id is running is blocked; the others stay usable meanwhile.
          const isRunning = subChangeLoading === subChange.id
          return (
            <li key={subChange.id} className="py-0.5">
              <div className="flex items-center gap-2">
                <SubChangeText textId={`${listId}${subChange.id}`} {...subChange} />
                <span title={isReverted ? "Already reverted" : "Rollback this sub-change"}>
                  <Button
                    size="small"
                    look="quiet"
                    aria-describedby={`${listId}${subChange.id}`}
                    busy={isRunning}
                    disabled={isRunning || isReverted}
                    onClick={() => onSubChangeRollback(change, subChange.id)}
                  >
                    Rollback
                  </Button>
                </span>
              </div>
              <Outcome
                of={status}
                isMeant={from => typeof from === "object" && from.subChangeId === subChange.id}
              />
            </li>
          )
        })}
      </ul>
      {hasMoreSubChanges && (
        <p className="text-muted">
          Only the first {subChanges.length} are listed. “Rollback” takes back all.
        </p>
      )}
    </section>
  )
}

/**
 * The part is named by its predicate, failing that by its annotation property, and failing both by
 * a general word. The text “reverted” follows the part's own mark, so a part undone together with
 * the whole change has a closed button but not this text. The negative `tabIndex` lets a script
 * put the focus here without adding a stop for the Tab key.
 */
function SubChangeText({
  textId,
  predicate,
  annotationProperty,
  addition,
  reverted,
  revertedBy,
}: TrackedSubChange & { readonly textId: string }) {
  return (
    <span id={textId} tabIndex={-1} data-focus-home className="min-w-0 flex-1 wrap-break-word outline-none">
      {predicate || annotationProperty || "sub-change"} ·{" "}
      <span className={addition ? "text-success" : "text-error"}>{addition ? "added" : "removed"}</span>
      {reverted && ` · reverted${revertedBy ? ` by ${revertedBy}` : ""}`}
    </span>
  )
}
