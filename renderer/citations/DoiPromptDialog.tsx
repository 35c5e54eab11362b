/*
 * Draws a prompt whose DOI text, format error and check state are all held by the parent, so
 * typing and both ways of confirming go out through callbacks. The check state is first reduced to
 * one display status, in which a failed check marked as unanswered counts as idle. That status
 * picks the title, the button's label and look, and whether confirming is allowed. DoiCheckStatus
 * gets the unreduced state, so its message can still tell an unanswered check from an idle one.
 */
import type { ZoteroItem } from "../../protocol/records.ts"
import { Button } from "../ui/Button.tsx"
import { DialogFrame } from "../ui/DialogFrame.tsx"
import { Field } from "../ui/Field.tsx"
import { TextInput } from "../ui/TextInput.tsx"
import { DoiCheckStatus } from "./DoiCheckStatus.tsx"
import type { DoiCheckState } from "./validateDoi.ts"

interface DoiPromptDialogProps {
  readonly citation: ZoteroItem
  readonly manualDoi: string
  readonly manualDoiError: string | null
  readonly checkState: DoiCheckState
  readonly onClose: () => void
  readonly onChange: (text: string) => void
  readonly onConfirmWithoutDoi: () => void
  readonly onConfirmWithDoi: () => void
}

/**
 * Only these two statuses replace the general title; idle, ok and checking share "DOI Missing or
 * Unverified".
 */
const headings = { fail: "DOI does not resolve", warn: "DOI resolves but metadata differs" }
/**
 * Needs an entry for each status that can be displayed, because the button looks its label up
 * without a fallback.
 */
const confirmLabels = {
  idle: "Add DOI & Insert",
  ok: "Add DOI & Insert",
  checking: "Validating…",
  warn: "Insert anyway",
  fail: "Cannot insert (invalid)",
}

/** Asks for the DOI of a work that has none, or a doubtful one. */
export function DoiPromptDialog(props: DoiPromptDialogProps) {
  const { citation, manualDoi, manualDoiError, checkState } = props
  // Where nobody could be asked, the DOI is as unverified as before, and can be tried again.
  const status = checkState.result?.isUnanswered && checkState.status === "fail" ? "idle" : checkState.status
  // Spaces alone count as no DOI, which hides the confirm button and leaves "Proceed Without DOI"
  // as the footer's one action.
  const hasDoi = manualDoi.trim() !== ""
  // A warning does not block: "10.1/x" with no format error and status "warn" gives true, while
  // "fail" or "checking" gives false. The frame's onSubmit tests this value as well as the button,
  // so a submit that does not come from the button is held back too.
  const canConfirm = hasDoi && manualDoiError === null && status !== "checking" && status !== "fail"
  return (
    <DialogFrame
      title={status === "fail" || status === "warn" ? headings[status] : "DOI Missing or Unverified"}
      hasCross={false}
      onClose={props.onClose}
      onSubmit={() => canConfirm && props.onConfirmWithDoi()}
      footer={
        <>
          <Button onClick={props.onConfirmWithoutDoi}>Proceed Without DOI</Button>
          {hasDoi && (
            <Button
              look={status === "warn" ? "warning" : "primary"}
              type="submit"
              busy={status === "checking"}
              disabled={!canConfirm}
            >
              {confirmLabels[status]}
            </Button>
          )}
        </>
      }
    >
      <p>
        Citation: <strong>"{citation.data.title ?? "Untitled"}"</strong>
      </p>
      <p className="text-muted">
        The DOI is looked up at doi.org, and what its registrar (Crossref / DataCite) knows is compared with
        this citation. Pattern matches alone do not prove a DOI exists.
      </p>
      <Field
        label="DOI:"
        error={manualDoiError ?? undefined}
        hint="Paste the full DOI (e.g. 10.1038/s41586-020-2649-2) or its address at doi.org."
      >
        {attributes => (
          <TextInput
            {...attributes}
            mono
            autoFocus
            spellCheck={false}
            autoCapitalize="off"
            autoCorrect="off"
            placeholder="10.1234/example"
            value={manualDoi}
            onChange={event => props.onChange(event.target.value)}
          />
        )}
      </Field>
      <DoiCheckStatus state={checkState} />
    </DialogFrame>
  )
}
