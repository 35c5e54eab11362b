/*
 * Runs a typed class expression against the reasoner and returns the related classes and
 * individuals. The query types are checked while the request is handled; parsing, placing and
 * collecting happen in the work given to `answerOrJob`. Unreadable expressions and inconsistent
 * ontologies come back as results with `success: false`, in the same shape as a successful one.
 */
import { type DlQueryResult, type DlQueryType, dlQueryTypes } from "../../protocol/routes/reasoning.ts"
import { dlQueryResults } from "../entities/dlQueryResults.ts"
import { downgradedWarning } from "../entities/downgradedWarning.ts"
import { readClassExpression } from "../entities/readClassExpression.ts"
import type { Router } from "../http/Router.ts"
import type { ClassExpression } from "../owl/axioms.ts"
import { SyntaxFault } from "../owl/SyntaxFault.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { answerOrJob } from "./askReasoner.ts"

/** Which classes and individuals stand in relation to an expression that somebody has typed. */
export function dlQueryRoutes(router: Router, services: Services): void {
  router.on(
    "POST /api/ontology/{pid}/dl-query",
    context => {
      const query = context.body.text("expression")
      // An unknown type throws here, so no work is handed over for it.
      const queryType = context.body.texts("queryTypes").map(knownType)
      return answerOrJob(services, context, {
        pid: context.params.pid,
        type: "DL_QUERY",
        work: async (open, reasoned, signal): Promise<DlQueryResult> => {
          const start = performance.now()
          // The time is taken when `failure` is called, not when it is defined, so it includes the
          // parsing or reasoning done until then.
          const failure = (error: string) => ({
            success: false,
            query,
            queryType,
            results: {},
            executionTime: Math.round(performance.now() - start),
            error,
          })
          const expression = read(open, query)
          if (expression instanceof Error) return failure(expression.message)
          const placement = await reasoned.place(expression, signal)
          // Without an answer there is no place for the expression, and the conclusions are not
          // looked at.
          if (!placement.answer) return failure("The ontology is inconsistent.")
          const results = await dlQueryResults(open, placement.conclusions, placement.answer, queryType)
          return {
            success: true,
            query,
            queryType,
            results,
            executionTime: Math.round(performance.now() - start),
            ...downgradedWarning(open, "HERMIT", placement),
          }
        },
      })
    },
    { reads: true },
  )
}

/** A text that cannot be read is an answer, not a failure of the request. */
function read(open: OpenOntology, text: string): ClassExpression | Error {
  try {
    return readClassExpression(open, text)
  } catch (error) {
    // Just these two kinds concern the typed text. Any other error is thrown on, so that a fault
    // in the program is not shown as a typing mistake.
    if (error instanceof SyntaxFault || error instanceof Refusal) return error
    throw error
  }
}

function knownType(name: string): DlQueryType {
  const type = dlQueryTypes.find(known => known === name)
  if (type) return type
  throw new Refusal("invalid", `“${name}” is nothing that a query can ask for.`)
}
