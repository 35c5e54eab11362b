/*
 * Ties the state of a run of undos to a chip, a panel and a dialog. The run's status comes from
 * `useUndoRunStatus`; only whether the dialog is open is kept here. While the run is paused the
 * chip opens the dialog, otherwise it toggles the panel, and the two are not drawn together.
 */
import { CircleCheck, CirclePause } from "lucide-react"
import { useEffect, useState } from "react"
import type { UndoMenuModel } from "../../editing/undo/useOntologyUndo.ts"
import { type UndoRunStatus, useUndoRunStatus } from "../../editing/undo/useUndoRunStatus.ts"
import { Button } from "../../ui/Button.tsx"
import { classNames } from "../../ui/classNames.ts"
import { Spinner } from "../../ui/Spinner.tsx"
import { Tooltip } from "../../ui/Tooltip.tsx"
import { UndoConflictDialog } from "./UndoConflictDialog.tsx"
import { UndoProgressPanel } from "./UndoProgressPanel.tsx"
import { undoStatusText, undoStatusWords } from "./undoTexts.ts"

/** The menu bar's chip for a run of undos, with its panel and the dialog that opens when the run pauses. */
export function UndoStatusIndicator({ menu }: { readonly menu?: UndoMenuModel }) {
  const status = useUndoRunStatus()
  const [isDialogOpen, setDialogOpen] = useState(false)
  // False, or a text that is the same throughout one pause: run 3 paused for "Earlier session"
  // gives "3 Earlier session".
  const pause = status.phase === "paused" && `${status.runId} ${status.reason}`
  // Runs only when that text changes. A dialog put aside stays closed during the same pause, and a
  // new run or reason opens it again.
  useEffect(() => setDialogOpen(pause !== false), [pause])
  // The effect runs after the drawing, so right after a pause `isDialogOpen` can still be true;
  // the first test keeps the dialog away then.
  const isAsked = pause !== false && isDialogOpen

  if (!menu || !status.chipVisible) return null
  return (
    // Where the bar is full only the icon is left, so that nothing covers what stands beside it.
    <div className="relative w-0 max-w-max min-w-7.5 flex-1">
      <div role="status" className="flex">
        <UndoStatusChip status={status} onClick={pause ? () => setDialogOpen(true) : status.togglePanel} />
      </div>
      {status.panelOpen && !isAsked && <UndoProgressPanel status={status} menu={menu} />}
      {isAsked && <UndoConflictDialog status={status} menu={menu} onClose={() => setDialogOpen(false)} />}
    </div>
  )
}

/**
 * A phase without an entry keeps the button's own colour. A slow run is drawn as a warning
 * whatever its phase.
 */
const inks: Partial<Record<UndoRunStatus["phase"], string>> = {
  paused: "text-error!",
  checking: "text-warning!",
  finished: "text-success!",
}

function UndoStatusChip({
  status,
  onClick,
}: {
  readonly status: UndoRunStatus
  readonly onClick: () => void
}) {
  const { phase, slow, panelOpen } = status
  // Goes to the tooltip and the accessible name, because the visible words are cut off where the
  // bar is narrow.
  const text = undoStatusText(status)
  const icon =
    phase === "paused" ? <CirclePause /> : phase === "finished" ? <CircleCheck /> : <Spinner size={12} />
  return (
    <Tooltip text={`${text} - click for details`}>
      <Button
        size="small"
        aria-expanded={panelOpen}
        aria-label={text}
        icon={icon}
        className={classNames("min-w-7.5 shrink! [&>svg]:shrink-0", slow ? "text-warning!" : inks[phase])}
        onClick={onClick}
      >
        <span className="truncate">{undoStatusWords(status)}</span>
      </Button>
    </Tooltip>
  )
}
