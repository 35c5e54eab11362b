/*
 * Chooses one of four dialogs for a paused run of undos. The order of the tests decides where
 * several fit: a pull request to revert, a change from an earlier session, someone else's change,
 * and otherwise a step that was refused or has no known result. The answers go back through
 * `menu`. Cancelling one of the first three stops the run, while closing the last leaves it
 * paused.
 */
import type { ReactNode } from "react"
import type { UndoRefusal } from "../../../protocol/routes/undo.ts"
import { RevertPullRequestDialog } from "../../collaboration/pullRequests/RevertPullRequestDialog.tsx"
import { countOf } from "../../core/countOf.ts"
import type { UndoMenuModel } from "../../editing/undo/useOntologyUndo.ts"
import type { UndoRunStatus } from "../../editing/undo/useUndoRunStatus.ts"
import { Button } from "../../ui/Button.tsx"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { explainUndoConflict } from "./undoTexts.ts"

interface UndoConflictDialogProps {
  readonly status: UndoRunStatus
  readonly menu: UndoMenuModel
  /**
   * Puts the dialog away and no more; the waiting steps are given up by `menu.stopPending`.
   */
  readonly onClose: () => void
}

/** Explains why a run of undos has paused, and offers the ways on. */
export function UndoConflictDialog({ status, menu, onClose }: UndoConflictDialogProps) {
  const { reason, item, foreignTarget, revertPr } = status
  const stop = () => {
    menu.stopPending()
    onClose()
  }
  // A step with an unknown result may have gone through, so its other details open neither the
  // revert nor the question about someone else's change.
  const isRefused = reason !== "Result unknown"
  const isRedo = status.kind === "redo"

  // Needs the ids of both the request and the project; without one of them the later tests decide.
  // Any mode but "reapply" counts as a revert, a missing one too.
  if (isRefused && revertPr?.prId && menu.projectId) {
    return (
      <RevertPullRequestDialog
        projectId={menu.projectId}
        prId={revertPr.prId}
        title={revertPr.title}
        mode={revertPr.mode === "reapply" ? "reapply" : "revert"}
        onClose={stop}
        onDone={() => {
          // The revert is done in place of the step, so the run is ended and not resumed. The
          // refresh then asks what the next undo would be.
          stop()
          menu.refresh()
        }}
      />
    )
  }
  // Nothing was refused here, so "Undo" simply resumes the run. It takes the focus, so Enter
  // confirms.
  if (reason === "Earlier session") {
    return (
      <Question
        title="Undo an earlier change"
        onCancel={stop}
        confirm={
          <Button ref={takeFocus} look="primary" onClick={menu.resume}>
            Undo
          </Button>
        }
      >
        {item ? `“${item}”` : "This change"} was made in an earlier session. Undo it anyway?
      </Question>
    )
  }
  // Confirms through `menu.confirmOthers` and not `menu.resume`. The button is not given the focus
  // as the one above is, since the answer changes other people's work.
  if (isRefused && foreignTarget) {
    return (
      <Question
        title={isRedo ? "Redo what someone else has undone?" : "Undo someone else's change?"}
        label={isRedo ? "Redo what someone else has undone" : "Undo someone else's change"}
        onCancel={stop}
        confirm={
          <Button look="danger" onClick={menu.confirmOthers}>
            {isRedo ? "Redo it anyway" : "Undo it anyway"}
          </Button>
        }
      >
        {isRedo
          ? `${foreignTarget.label || "This change"} was undone by ${foreignTarget.username || "someone else"}. Redoing it makes this change again for everybody.`
          : foreignTargetText(foreignTarget)}
      </Question>
    )
  }
  // Gets the plain `onClose` and not `stop`, so the run stays paused and can be taken up again.
  return <RefusedStep status={status} menu={menu} onClose={onClose} />
}

/**
 * More than one change means that the step is part of a larger edit, and then the text warns that
 * all of it goes. With "Ana" and neither label nor count it reads: "This change was made by Ana.
 * Undoing it removes their change from the shared ontology."
 */
function foreignTargetText({ label, username, changes = 1 }: NonNullable<UndoRefusal["foreignTarget"]>) {
  const isPart = changes > 1
  return [
    `${label || "This change"} was made by ${username || "someone else"}`,
    isPart ? ` and is part of an edit with ${changes} changes` : "",
    `. Undoing it removes ${isPart ? "all of them" : "their change"} from the shared ontology.`,
  ].join("")
}

/**
 * Has no cross and ignores clicks on the backdrop, because cancelling ends the whole run and
 * should not happen by a stray click.
 */
function Question({
  title,
  label,
  confirm,
  onCancel,
  children,
}: {
  readonly title: string
  readonly label?: string
  readonly confirm: ReactNode
  readonly onCancel: () => void
  readonly children: ReactNode
}) {
  return (
    <DialogFrame
      title={title}
      label={label}
      width="small"
      hasCross={false}
      closesOnBackdrop={false}
      onClose={onCancel}
      footer={
        <>
          <Button onClick={onCancel}>Cancel</Button>
          {confirm}
        </>
      }
    >
      <p>{children}</p>
    </DialogFrame>
  )
}

/** The dialog's first focus, for the key Enter. */
function takeFocus(button: HTMLButtonElement | null): void {
  // React passes null when the button goes away. The function stands outside the components, so it
  // stays the same between renders and React doesn't call it again, which would pull the focus
  // back from another button.
  button?.focus()
}

/** A step that was refused, or whose result nobody knows. */
function RefusedStep({ status, menu, onClose }: UndoConflictDialogProps) {
  const { reason, message, item, pending, othersOnTop } = status
  // With an unknown result the step may already be carried out, so neither skipping it nor undoing
  // what lies on top is offered: only checking again, stopping or closing.
  const isUnknown = reason === "Result unknown"
  // For an undo of "Edit 0" this gives "Can't undo this change: Edit 0"; without an item the part
  // from the colon on is left out.
  const refusedTitle = `Can't ${status.kind} this change${item ? `: ${item}` : ""}`
  return (
    <DialogFrame
      title={isUnknown ? "Not sure the last undo went through" : refusedTitle}
      label={isUnknown ? "Undo result unknown" : "Cannot undo"}
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>Close</Button>
          <Button className="text-error!" onClick={menu.stopPending}>
            Stop pending
          </Button>
          {!isUnknown && <Button onClick={menu.leaveOut}>Skip this change</Button>}
          <Button ref={takeFocus} look="primary" onClick={menu.resume}>
            {isUnknown ? "Check again and continue" : "Revalidate and continue"}
          </Button>
        </>
      }
    >
      <dl className="grid grid-cols-[auto_1fr] gap-x-4 gap-y-1">
        <dt className="text-faint">{isUnknown ? "Status" : "Conflict"}</dt>
        <dd className="wrap-break-word">{explainUndoConflict(message)}</dd>
        <dt className="text-faint">Waiting</dt>
        <dd>{countOf(pending, "change set")}</dd>
      </dl>
      {othersOnTop && !isUnknown && (
        <Notice
          tone="warning"
          title={`These changes${othersOnTop.some(({ isOwn }) => isOwn) ? "" : " by other people"} are on top of yours. Undoing yours also undoes them, newest first:`}
        >
          <ul className="list-disc pl-5">
            {othersOnTop.map(({ label, username, isOwn }, index) => (
              <li key={index}>
                {label || "Change"} by {isOwn ? "you" : username || "someone"}
              </li>
            ))}
          </ul>
          <Button size="small" look="danger" className="mt-2 mb-1" onClick={menu.confirmOthers}>
            Undo their changes too
          </Button>
        </Notice>
      )}
    </DialogFrame>
  )
}
