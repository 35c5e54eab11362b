/*
 * Asks the server what a revert or a repeated application would do, shows the answer, and carries
 * it out on confirmation. The mode picks the texts, the need for a reason and the name of the
 * announced operation. Committed changes in the project trigger a fresh preview, so an obstacle
 * can vanish while the dialog is open. After a success the rest of the page hears of it through a
 * page event.
 */
import { useEffect, useState } from "react"
import { firePageEvent } from "../../../protocol/pageEvents.ts"
import type { DraftPrChangeSet } from "../../../protocol/routes/pullRequests.ts"
import { useCommittedChangeRefresh } from "../../editing/useCommittedChangeRefresh.ts"
import { useSubmission } from "../../editing/useSubmission.ts"
import { Button } from "../../ui/Button.tsx"
import { CancelButton, DialogFrame } from "../../ui/DialogFrame.tsx"
import { Field } from "../../ui/Field.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { TextArea } from "../../ui/TextArea.tsx"
import {
  type DraftPrRevertMode,
  type DraftPrRevertResult,
  previewDraftPrRevert,
  runDraftPrRevert,
  summarizeChangeSets,
} from "./draftPrRevert.ts"

/**
 * Both modes need the same keys, because the dialog and its summary read them by mode. All are
 * shown to the user except announcedAs, which goes into the page event as the operation's name.
 */
const texts = {
  revert: {
    title: "Revert pull request",
    checking: "Checking what this would remove...",
    doing: "reverting",
    confirm: "Confirm revert",
    failed: "Revert failed",
    changes: "These changes will be removed from the shared ontology:",
    nothing: "Nothing is left to remove from the shared ontology.",
    alreadyDone: "already undone or already gone.",
    announcedAs: "draftPrReverted",
  },
  reapply: {
    title: "Apply pull request again",
    checking: "Checking what this would apply...",
    doing: "applying",
    confirm: "Apply again",
    failed: "Nothing was applied again",
    changes: "These changes will be added to the shared ontology again:",
    nothing: "Nothing is left to apply.",
    alreadyDone: "already in place.",
    announcedAs: "draftPrReapplied",
  },
}

/** Shows what reverting or applying a merged pull request again would do, and does it. */
export function RevertPullRequestDialog({
  projectId,
  prId,
  title,
  mode = "revert",
  onClose,
  onDone,
}: {
  readonly projectId: string
  readonly prId: string
  readonly title?: string
  readonly mode?: DraftPrRevertMode
  readonly onClose: () => void
  readonly onDone: () => void
}) {
  // Undefined until the first check is answered. A later check does not clear it, so the former
  // preview stays visible until the new one replaces it.
  const [preview, setPreview] = useState<DraftPrRevertResult>()
  const [reason, setReason] = useState("")
  // The number is never shown. It counts committed changes so that the effect below has a
  // dependency that differs after each one.
  const [changes, setChanges] = useState(0)
  const text = texts[mode]
  const { isRunning, failure, lateAnswer, submit } = useSubmission(onDone, text.failed)

  // What stands in the way may be undone while the dialog waits for it.
  useCommittedChangeRefresh(projectId, () => setChanges(changes + 1))
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change can make it another one
  useEffect(() => {
    // Belongs to one run of the effect. If a second check starts before the first is answered, the
    // cleanup marks the first as outdated and its late answer is dropped; the same happens on
    // closing.
    let isCurrent = true
    previewDraftPrRevert(projectId, prId, mode).then(result => {
      if (isCurrent) setPreview(result)
    })
    return () => {
      isCurrent = false
    }
  }, [projectId, prId, mode, changes])

  // Only a revert asks for a reason, and spaces do not count as one. Applying again shows no field
  // for it, so it must not wait for one.
  const needsReason = mode === "revert" && reason.trim() === ""
  const run = async () => {
    const result = await runDraftPrRevert(projectId, prId, reason, mode)
    // A refusal comes back as a result, not as an exception. Throwing turns it into the failure
    // shown in the dialog, and skips the page event as well as onDone.
    if (!result.ok) throw new Error(result.message)
    // Fired only after success, so that listeners do not react to a change that was refused.
    firePageEvent("ontology:mutated", { projectId, ops: [text.announcedAs] })
  }

  return (
    <DialogFrame
      title={title ? `${text.title}: ${title}` : text.title}
      label={text.title}
      lateAnswer={lateAnswer}
      typedText={reason}
      onClose={onClose}
      footer={
        <>
          <CancelButton />
          <Button
            look="danger"
            busy={isRunning}
            disabled={!preview?.ok || needsReason}
            onClick={() => submit(run)}
          >
            {text.confirm}
          </Button>
        </>
      }
    >
      {preview ? (
        <Notice tone={preview.ok ? "warning" : "error"} title={preview.message}>
          {preview.changeSets.length > 0 && (
            <RevertChangeSetSummary changeSets={preview.changeSets} mode={mode} />
          )}
          <p className="mt-2">
            Checked: the statements this pull request added and removed, and whether later changes use them.
            Not checked: logical consistency. Run the reasoner after {text.doing}.
          </p>
        </Notice>
      ) : (
        <p role="status" className="flex items-center gap-2 text-muted">
          <Spinner size={14} />
          {text.checking}
        </p>
      )}
      {mode === "revert" && (
        <Field label="Reason (required)">
          {attributes => (
            <TextArea
              {...attributes}
              rows={2}
              value={reason}
              onChange={event => setReason(event.target.value)}
            />
          )}
        </Field>
      )}
      {failure && <Notice tone="error">{failure}</Notice>}
    </DialogFrame>
  )
}

/**
 * Used only for a list that is not empty. The text about nothing being left needs both no changes
 * and no obstacles; a blocked set with nothing else to show gives its reasons instead.
 */
function RevertChangeSetSummary({
  changeSets,
  mode,
}: {
  readonly changeSets: readonly DraftPrChangeSet[]
  readonly mode: DraftPrRevertMode
}) {
  // Equal labels arrive already merged, which makes them fit as list keys: two items "Add label"
  // become one line, "Add label (2 changes)". The sets already undone are a plain number.
  const { changes, blocked, alreadyUndone } = summarizeChangeSets(changeSets)
  const text = texts[mode]
  return (
    <div className="flex flex-col gap-1">
      {changes.length > 0 && (
        <>
          <p>{text.changes}</p>
          <ul className="list-disc pl-5">
            {changes.map(({ label, count }) => (
              <li key={label}>{count > 1 ? `${label} (${count} changes)` : label}</li>
            ))}
          </ul>
        </>
      )}
      {changes.length === 0 && blocked.length === 0 && <p>{text.nothing}</p>}
      {alreadyUndone > 0 && (
        <p>
          {alreadyUndone} {alreadyUndone > 1 ? "parts were" : "part was"} {text.alreadyDone}
        </p>
      )}
      {blocked.length > 0 && <p>Blocked: {blocked.join("; ")}</p>}
    </div>
  )
}
