import { useEffect, useState } from "react"
import type { ExpressionOffer } from "../../protocol/routes/edits.ts"
import { findsWords } from "../../protocol/searchWords.ts"
import { apiClient } from "../core/apiClient.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"

/** How the expression before the cursor can go on; null while nothing was typed. */
export function useExpressionOffers(copy: OntologyCopy | undefined, typed: string | null) {
  const [offers, setOffers] = useState<readonly ExpressionOffer[]>([])
  useEffect(() => {
    if (copy === undefined || typed === null) return setOffers([])
    const request = new AbortController()
    apiClient
      .request("POST /api/ontology/{pid}/expression/complete", {
        copy,
        body: { expression: typed },
        signal: request.signal,
      })
      .then(
        answer => {
          if (!request.signal.aborted) setOffers(answer.offers)
        },
        // Whoever types can go on without help.
        () => undefined,
      )
    return () => request.abort()
  }, [copy, typed])

  // Until the server has answered, those count that still fit.
  return typed === null ? [] : offers.filter(offer => fits(offer, typed.slice(offer.start)))
}

/** Whether an offer still completes what is typed. */
export function fits({ text, label, otherLabel, iri }: ExpressionOffer, typed: string): boolean {
  const isFound = findsWords(typed.replace(/^['<]/, ""))
  return [text, label, otherLabel, iri].some(name => name && isFound(name))
}

/** Whether the typed text is this word or name already. */
export function isWhole({ text, label }: ExpressionOffer, typed: string): boolean {
  return typed === text || typed === label
}
