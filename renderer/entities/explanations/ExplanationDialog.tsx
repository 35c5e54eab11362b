/*
 * Draws the dialog that explains an entailment: the choices of mode and limit, any warnings, and
 * below them the progress, the failure or the numbered axioms of each justification. It keeps
 * nothing about the request itself; choices leave through callbacks and results come back as
 * props. Only the limit field has state of its own, the text being typed, which it hands over as a
 * number once it is committed.
 */
import { CircleQuestionMark } from "lucide-react"
import { useEffect, useRef, useState } from "react"
import type { ExplainedEntailment } from "../../../protocol/routes/reasoning.ts"
import { CheckBox } from "../../ui/CheckBox.tsx"
import { classNames } from "../../ui/classNames.ts"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { TextInput } from "../../ui/TextInput.tsx"
import { ManchesterText, type Navigate } from "../ManchesterDefinition.tsx"
import { linkJustificationText } from "./linkJustificationText.ts"
import { type ExplainMode, mostJustifications } from "./useExplainEntailment.ts"

type Justifications = ExplainedEntailment["justifications"]

interface ExplanationDialogProps {
  readonly isOpen: boolean
  readonly onClose: () => void
  /** What is explained. */
  readonly label: string
  readonly loading: boolean
  /**
   * Takes the place of the justifications; warnings are shown above it all the same.
   */
  readonly error: string | undefined
  readonly justifications: Justifications | undefined
  readonly warnings: readonly string[] | undefined
  readonly mode: ExplainMode
  readonly onModeChange: (mode: ExplainMode) => void
  readonly limitAll: boolean
  readonly onLimitAllChange: (isAll: boolean) => void
  /**
   * Stays in its field while all justifications are asked for, so that going back to the limit
   * needs no retyping.
   */
  readonly limitValue: number
  readonly onLimitCommit: (limit: number) => void
  readonly onNavigate?: Navigate | undefined
}

/** The reasons for which a statement holds, each a set of axioms of which none can be left out. */
export function ExplanationDialog(props: ExplanationDialogProps) {
  const { mode, onModeChange, limitAll, onLimitAllChange, limitValue, onLimitCommit, warnings = [] } = props
  // While closed nothing is mounted, so a number typed but not committed is gone, and the field
  // starts from `limitValue` when the dialog opens again.
  if (!props.isOpen) return null
  return (
    <DialogFrame
      title={`Explanation for '${props.label}'`}
      icon={<CircleQuestionMark size={17} className="text-accent" />}
      width="large"
      onClose={props.onClose}
      className="max-h-[80vh]"
      flush
    >
      <div className="grid shrink-0 gap-x-6 gap-y-1 border-b border-line px-4 pb-3 sm:grid-cols-2">
        <CheckBox
          type="radio"
          name="explanation-mode"
          label="Show regular justifications"
          checked={mode === "regular"}
          onChange={() => onModeChange("regular")}
        />
        <div className="flex items-center gap-2">
          <CheckBox
            type="radio"
            name="explanation-limit"
            label="Limit justifications to"
            checked={!limitAll}
            onChange={() => onLimitAllChange(false)}
          />
          <LimitField value={limitValue} onCommit={onLimitCommit} />
        </div>
        <CheckBox
          type="radio"
          name="explanation-mode"
          label="Show laconic justifications"
          checked={mode === "laconic"}
          onChange={() => onModeChange("laconic")}
        />
        <CheckBox
          type="radio"
          name="explanation-limit"
          label="All justifications"
          checked={limitAll}
          onChange={() => onLimitAllChange(true)}
        />
      </div>
      <div className="flex min-h-24 flex-col gap-4 overflow-y-auto px-4 py-3">
        {warnings.length > 0 && (
          <Notice tone="warning">
            {warnings.map(warning => (
              <p key={warning}>{warning}</p>
            ))}
          </Notice>
        )}
        <Findings {...props} />
      </div>
    </DialogFrame>
  )
}

/**
 * Shows one state at a time: progress hides an earlier error or result, and an error hides
 * justifications. Missing justifications count as an empty list, so before any answer has come,
 * and with neither progress nor error, it says that none were found.
 */
function Findings({ loading, error, justifications = [], onNavigate }: ExplanationDialogProps) {
  if (loading) {
    return (
      <p role="status" className="flex items-center gap-2 text-muted">
        <Spinner /> Computing explanation…
      </p>
    )
  }
  if (error) return <Notice tone="error">{error}</Notice>
  if (justifications.length === 0) {
    return <p className="text-muted">No justifications found for this entailment.</p>
  }
  // The label is the key of a section and the text the key of an axiom, so labels have to differ
  // within an answer and axioms within a justification.
  return justifications.map(({ label, axioms }) => (
    <section key={label} aria-label={label}>
      <h3 className="mb-1 text-sm font-semibold text-muted">{label}</h3>
      <ol className="overflow-hidden rounded border border-line">
        {axioms.map((axiom, index) => (
          <li
            key={axiom.text}
            className={classNames(
              "flex items-baseline gap-2 border-l-3 px-2 py-1 not-first:border-t not-first:border-t-line",
              axiom.role === "CONFLICT" ? "border-l-error bg-error/8" : "border-l-transparent",
            )}
          >
            <span className="shrink-0 text-faint tabular-nums">{index + 1})</span>
            <span className="min-w-0 flex-1 font-mono text-sm">
              <ManchesterText pieces={linkJustificationText(axiom)} onNavigate={onNavigate} />
            </span>
            {axiom.membershipNote && (
              <span className="shrink-0 text-sm text-faint italic">{axiom.membershipNote}</span>
            )}
          </li>
        ))}
      </ol>
    </section>
  ))
}

/** Takes a number when Enter is pressed, or when it was changed and the field is left. */
function LimitField({
  value,
  onCommit,
}: {
  readonly value: number
  readonly onCommit: (limit: number) => void
}) {
  // Kept as text and not as a number, so that the field can be empty or half typed until it is
  // committed.
  const [text, setText] = useState(String(value))
  // True from the start, so that merely passing through the field asks nothing. It is a ref
  // because the blur handler must see the change at once, without waiting for a render.
  const isCommitted = useRef(true)
  // Follows a value changed from outside. It doesn't run when a commit leaves the value as it was,
  // which is why `commit` sets the text, too: with 1 as the value, a typed "0" would otherwise
  // stay in the field.
  useEffect(() => setText(String(value)), [value])

  const commit = () => {
    isCommitted.current = true
    // Cuts off decimals and keeps the number between 1 and the maximum: "7.9" gives 7, "-5" gives
    // 1, and "" parses to NaN, which falls back to 1 as 0 does.
    const limit = Math.min(Math.max(Number.parseInt(text, 10) || 1, 1), mostJustifications)
    setText(String(limit))
    onCommit(limit)
  }
  return (
    <TextInput
      type="number"
      min={1}
      max={mostJustifications}
      aria-label="Number of justifications"
      className="w-16"
      value={text}
      onChange={event => {
        // Marks any typing as not yet taken, even if it ends in the same number, so leaving the
        // field commits it.
        isCommitted.current = false
        setText(event.target.value)
      }}
      onKeyDown={event => {
        if (event.key !== "Enter") return
        // Keeps Enter from setting off anything else, such as submitting a surrounding form.
        event.preventDefault()
        // Has to come before the blur: it sets `isCommitted`, so the blur handler that runs next
        // doesn't commit the same number again.
        commit()
        event.currentTarget.blur()
      }}
      onBlur={() => {
        if (!isCommitted.current) commit()
      }}
    />
  )
}
