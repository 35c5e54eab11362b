/*
 * Shows one state of a run of undos, leaving out the parts for which `status` has nothing. The
 * panel keeps no state: its buttons call `menu`, and what they change comes back as a new `status`
 * from the parent. Stopping and continuing use the same functions as the conflict dialog, so both
 * places act on the same run.
 */
import { navigateToEntity } from "../../editing/navigateToEntity.ts"
import type { UndoMenuModel } from "../../editing/undo/useOntologyUndo.ts"
import type { UndoRunStatus } from "../../editing/undo/useUndoRunStatus.ts"
import { Button } from "../../ui/Button.tsx"
import { explainUndoConflict } from "./undoTexts.ts"

/** What a run of undos is doing, what waits and what is done. */
export function UndoProgressPanel({
  status,
  menu,
}: {
  readonly status: UndoRunStatus
  readonly menu: UndoMenuModel
}) {
  // The phase decides what is offered. The message and "Continue" appear only while the run is
  // paused; "Stop pending" needs waiting steps and a run that isn't finished. Paused with 2
  // waiting shows both buttons, finished with 0 shows neither.
  const { phase, kind, current, currentDetail: detail, message, pending, finishedItems } = status
  // A value here also means that `detail` exists, which is why the button's click can read
  // `detail.affected` without a test.
  const entityIRI = detail?.entityIRI
  return (
    <section
      aria-label="Undo progress"
      className="absolute top-full right-0 z-50 mt-1 flex w-80 flex-col gap-2 rounded border border-line-strong bg-raised p-3 shadow-raised"
    >
      {current && (
        <p className="font-medium wrap-break-word">
          {kind === "redo" ? "Redoing" : "Undoing"} {current}
        </p>
      )}
      {detail && (
        <dl className="grid grid-cols-[auto_1fr] gap-x-3 gap-y-0.5">
          <Detail label="Source" text={detail.source} />
          <Detail label="Affected" text={detail.affected} />
          <Detail label="Restoring" text={detail.restoring} />
        </dl>
      )}
      {entityIRI && (
        <Button
          size="small"
          className="self-start"
          onClick={() => navigateToEntity({ entityIRI, entityLabel: detail.affected })}
        >
          View affected item
        </Button>
      )}
      {phase === "paused" && message && (
        <p className="text-error wrap-break-word">{explainUndoConflict(message)}</p>
      )}
      {phase === "checking" && (
        <p className="text-warning">Waiting for the server to confirm the last change.</p>
      )}
      <p className="text-muted tabular-nums">Waiting: {pending}</p>
      {finishedItems.length > 0 && (
        <ul className="flex flex-col gap-0.5 text-muted">
          {finishedItems.map((item, index) => (
            <li key={index} className="flex justify-between gap-3">
              <span className="truncate">{item.label}</span>
              <span className="text-success">done</span>
            </li>
          ))}
        </ul>
      )}
      {menu.redoHint && <p className="text-sm text-faint">{menu.redoHint}</p>}
      <div className="flex flex-wrap gap-2">
        {menu.openHistory && (
          <Button size="small" look="quiet" onClick={menu.openHistory} className="mr-auto">
            View full history
          </Button>
        )}
        {pending > 0 && phase !== "finished" && (
          <Button size="small" className="text-error!" onClick={menu.stopPending}>
            Stop pending
          </Button>
        )}
        {phase === "paused" && (
          <Button size="small" look="primary" onClick={menu.resume}>
            Continue
          </Button>
        )}
      </div>
    </section>
  )
}

/**
 * Returns the term and its text side by side in a fragment, so that both become cells of the
 * two-column grid around them.
 */
function Detail({ label, text }: { readonly label: string; readonly text?: string }) {
  // A missing or empty text drops the whole row, so no label stands alone.
  if (!text) return null
  return (
    <>
      <dt className="text-faint">{label}</dt>
      <dd className="wrap-break-word">{text}</dd>
    </>
  )
}
