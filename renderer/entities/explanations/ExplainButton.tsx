/*
 * Shows a small button that opens the explanation of one entailed statement. useExplainEntailment
 * holds the whole state, from whether the dialog is open to the mode, the limit and the answer;
 * the component hands it to ExplanationDialog and turns the dialog's callbacks into changes of
 * that state.
 */
import { CircleQuestionMark } from "lucide-react"
import type { EntailmentRequest } from "../../../protocol/routes/reasoning.ts"
import type { OntologyCopy } from "../../core/ontologyCopy.ts"
import { IconButton } from "../../ui/IconButton.tsx"
import type { Navigate } from "../ManchesterDefinition.tsx"
import { ExplanationDialog } from "./ExplanationDialog.tsx"
import { useExplainEntailment } from "./useExplainEntailment.ts"

interface ExplainButtonProps {
  readonly copy: OntologyCopy | undefined
  /** The statement; without one there is no button. */
  readonly request: EntailmentRequest | undefined
  /** What the statement is called in the title. */
  readonly label: string
  readonly tooltip?: string
  readonly onNavigate?: Navigate | undefined
}

/** Tells why a statement follows. */
export function ExplainButton({
  copy,
  request,
  label,
  tooltip = "Explain inference",
  onNavigate,
}: ExplainButtonProps) {
  // Has to stay above the early return, since hooks must run in the same order on each render; so
  // it is called without a copy or a request, too.
  const explain = useExplainEntailment(copy, request)
  const { setShowExplain, setExplainLimitAll, setExplainLimitValue } = explain
  if (!copy || !request) return null
  return (
    <>
      <IconButton
        size="small"
        label="Explanation"
        tooltip={tooltip}
        aria-haspopup="dialog"
        icon={<CircleQuestionMark size={13} />}
        onClick={() => setShowExplain(true)}
      />
      <ExplanationDialog
        isOpen={explain.showExplain}
        onClose={() => setShowExplain(false)}
        label={label}
        loading={explain.explainLoading}
        error={explain.explainError}
        justifications={explain.explainJustifications}
        warnings={explain.explainWarnings}
        mode={explain.explainMode}
        onModeChange={explain.setExplainMode}
        limitAll={explain.explainLimitAll}
        onLimitAllChange={setExplainLimitAll}
        limitValue={explain.explainLimitValue}
        onLimitCommit={limit => {
          // The field can be used while "All justifications" is chosen. Committing 5 then also
          // moves the choice back to the limit.
          setExplainLimitAll(false)
          setExplainLimitValue(limit)
        }}
        onNavigate={
          onNavigate &&
          ((iri, kind) => {
            // Closes the dialog first, so that it doesn't cover the entity. Without `onNavigate`
            // no handler is passed on at all.
            setShowExplain(false)
            onNavigate(iri, kind)
          })
        }
      />
    </>
  )
}
