import { useEffect, useState } from "react"
import { undoStatusText } from "../../editing/undo/undoTexts.ts"
import type { UndoMenuModel } from "../../editing/undo/useOntologyUndo.ts"
import { type UndoRunStatus, useUndoRunStatus } from "../../editing/undo/useUndoRunStatus.ts"
import { Button } from "../../ui/Button.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { Tooltip } from "../../ui/Tooltip.tsx"
import { UndoConflictDialog } from "./UndoConflictDialog.tsx"
import { UndoProgressPanel } from "./UndoProgressPanel.tsx"

/** The menu bar's chip for a run of undos, with its panel and the dialog that opens when the run pauses. */
export function UndoStatusIndicator({ menu }: { readonly menu?: UndoMenuModel }) {
  const status = useUndoRunStatus()
  const [isDialogOpen, setDialogOpen] = useState(false)
  const pause = status.phase === "paused" && `${status.runId} ${status.reason}`
  useEffect(() => setDialogOpen(pause !== false), [pause])

  if (!menu || !status.chipVisible) return null
  return (
    <div className="relative">
      <div role="status">
        <UndoStatusChip status={status} onClick={pause ? () => setDialogOpen(true) : status.togglePanel} />
      </div>
      {status.panelOpen && <UndoProgressPanel status={status} menu={menu} />}
      {pause && isDialogOpen && (
        <UndoConflictDialog status={status} menu={menu} onClose={() => setDialogOpen(false)} />
      )}
    </div>
  )
}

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
  const text = undoStatusText(status)
  const isBusy = phase === "running" || phase === "checking"
  return (
    <Tooltip text={`${text} - click for details`}>
      <Button
        size="small"
        aria-expanded={panelOpen}
        icon={isBusy && <Spinner size={12} />}
        className={slow ? "text-warning!" : inks[phase]}
        onClick={onClick}
      >
        {text}
      </Button>
    </Tooltip>
  )
}
