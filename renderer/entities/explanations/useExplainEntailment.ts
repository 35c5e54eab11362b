import { useEffect, useEffectEvent, useState } from "react"
import type { EntailmentRequest, ExplainedEntailment } from "../../../protocol/routes/reasoning.ts"
import { apiClient } from "../../core/apiClient.ts"
import { apiErrorText } from "../../core/apiErrorText.ts"
import type { OntologyCopy } from "../../core/ontologyCopy.ts"

/** "laconic" leaves out the parts of axioms that play no role. */
export type ExplainMode = "regular" | "laconic"

export const mostJustifications = 99

interface Explanation extends Partial<ExplainedEntailment> {
  readonly error?: string
}

/** Asks why a statement holds: whenever the dialog opens, and again with each change of what it shall show. */
export function useExplainEntailment(copy: OntologyCopy | undefined, request: EntailmentRequest | undefined) {
  const [showExplain, setShowExplain] = useState(false)
  const [explainMode, setExplainMode] = useState<ExplainMode>("regular")
  const [explainLimitAll, setExplainLimitAll] = useState(false)
  const [explainLimitValue, setExplainLimitValue] = useState(10)
  /** Null while the answer is awaited. */
  const [explanation, setExplanation] = useState<Explanation | null>({})

  const fetchExplainEntailment = useEffectEvent(async (maxJustifications: number, signal: AbortSignal) => {
    if (!copy || !request) return
    setExplanation(null)
    const found = await apiClient
      .request("POST /plugin-service/api/reasoner/{pid}/explain-entailment", {
        copy,
        body: { ...request, mode: explainMode, maxJustifications },
        signal,
      })
      .catch(error => ({ error: apiErrorText(error, "Failed to load explanation") }))
    if (!signal.aborted) setExplanation(found)
  })

  const limit = explainLimitAll ? mostJustifications : explainLimitValue
  // biome-ignore lint/correctness/useExhaustiveDependencies: another mode is another question
  useEffect(() => {
    if (!showExplain) return
    const question = new AbortController()
    void fetchExplainEntailment(limit, question.signal)
    // The reasoner stops thinking about what nobody waits for.
    return () => question.abort()
  }, [showExplain, explainMode, limit])

  return {
    showExplain,
    setShowExplain,
    explainMode,
    setExplainMode,
    explainLimitAll,
    setExplainLimitAll,
    explainLimitValue,
    setExplainLimitValue,
    explainJustifications: explanation?.justifications,
    explainWarnings: explanation?.warnings,
    explainLoading: explanation === null,
    explainError: explanation?.error,
  }
}
