/*
 * Answers two questions with justifications, which are sets of axioms that together lead to a
 * conclusion. For an entailment, the request is turned into a statement; for an inconsistency, the
 * statement is one that a consistent ontology cannot entail. Both go to explain, and the results
 * are shaped into records or a report. Axioms that were left out, missing imports and a lack of
 * time become warnings, so that an empty answer is not mistaken for a certain one.
 */
import type { InconsistencyReport } from "../../protocol/routes/reasoning.ts"
import { leftOutText, missingImportsText } from "../entities/downgradedWarning.ts"
import { type Explanation, explain } from "../explanations/explain.ts"
import { inconsistencyReport } from "../explanations/inconsistencyReport.ts"
import { justificationRecords } from "../explanations/justificationRecords.ts"
import { isEntailmentType, statementOf } from "../explanations/statementOf.ts"
import type { Router } from "../http/Router.ts"
import type { OwlAxiom } from "../owl/axioms.ts"
import { owl } from "../owl/vocabulary.ts"
import { Refusal } from "../Refusal.ts"
import { isKnownToKonclude } from "../reasoning/konclude/Konclude.ts"
import type { ReasonedOntology } from "../reasoning/ReasonedOntology.ts"
import type { Services } from "../Services.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { answerOnly, answerOrJob } from "./askReasoner.ts"

/** What is false in every consistent ontology. */
const contradiction: OwlAxiom = { type: "SubClassOf", subClass: owl("Thing"), superClass: owl("Nothing") }
/**
 * Limits the justifications looked for, not the causes reported, since several justifications can
 * be grouped into one cause.
 */
const mostCauses = 10
/**
 * The upper end of what a request may ask for.
 */
const mostJustifications = 99
const lateWarning = "These justifications were found in the time there was. There may be more."
/** The page waits ten minutes for an explanation. */
const patience = 9 * 60_000

/** Why something follows from an ontology, or why nothing sensible does. */
export function explanationRoutes(router: Router, services: Services): void {
  router.on(
    "POST /plugin-service/api/reasoner/{pid}/explain-inconsistency",
    context =>
      answerOrJob(services, context, {
        pid: context.params.pid,
        type: "EXPLAIN_INCONSISTENCY",
        work: explainInconsistency,
      }),
    { reads: true },
  )

  router.on(
    "POST /plugin-service/api/reasoner/{pid}/explain-entailment",
    context => {
      const { body, params } = context
      // The kind is checked before the other fields are used, because statementOf accepts just the
      // known kinds.
      const entailmentType = body.text("entailmentType")
      if (!isEntailmentType(entailmentType))
        throw new Refusal("invalid", `“${entailmentType}” is no kind of statement that can be explained.`)
      const subjectIri = body.text("subjectIri")
      // Optional fields reach statementOf as empty text. A mode other than “laconic” counts as
      // regular. The maximum is held between 1 and 99: a request for 0 looks for 1, a request for
      // 500 for 99.
      const question = {
        statement: statementOf({
          entailmentType,
          subjectIri,
          targetIri: body.text("targetIri", ""),
          propertyIri: body.text("propertyIri", ""),
          literalValue: body.text("literalValue", ""),
        }),
        isLaconic: body.text("mode", "regular") === "laconic",
        mostJustifications: Math.min(Math.max(body.number("maxJustifications", 10), 1), mostJustifications),
      }
      // Set just for a class that can have no members, so that justificationRecords knows whose
      // clash to look for.
      const impossible = entailmentType === "UNSATISFIABLE_CLASS" ? subjectIri : undefined
      return answerOnly(
        services,
        context,
        {
          pid: params.pid,
          type: "EXPLAIN_ENTAILMENT",
          // The two warnings about time exclude each other: lateWarning needs at least one
          // justification, while leftOutWarning mentions time just when there is none.
          work: async (open, reasoned, signal) => {
            const explanation = await explain(reasoned, question, signal)
            return {
              justifications: justificationRecords(open, explanation.justifications, impossible),
              warnings: [
                ...leftOutWarning(open, explanation),
                ...(explanation.isLate && explanation.justifications.length > 0 ? [lateWarning] : []),
              ],
            }
          },
        },
        patience,
      )
    },
    { reads: true },
  )
}

/** What makes an ontology contradict itself. */
export async function explainInconsistency(
  open: OpenOntology,
  reasoned: ReasonedOntology,
  signal: AbortSignal,
): Promise<InconsistencyReport> {
  // Entailing this statement means that everything belongs to the empty class, so each
  // justification for it is a reason for the inconsistency. Axioms are kept whole.
  const question = { statement: contradiction, isLaconic: false, mostJustifications: mostCauses }
  const explanation = await explain(reasoned, question, signal)
  // The list holds one text or none, so the field is undefined when nothing is missing.
  const [downgradedWarning] = leftOutWarning(open, explanation)
  return { ...inconsistencyReport(open, explanation.justifications), downgradedWarning }
}

function leftOutWarning(open: OpenOntology, { leftOut, justifications, isLate }: Explanation): string[] {
  const { missingImports } = open
  // Konclude is named as a remedy as soon as it knows one of the left-out axioms, even if it does
  // not know the others.
  const remedy = leftOut.some(isKnownToKonclude) ? "Konclude" : undefined
  const gaps = [
    ...(leftOut.length > 0 ? [leftOutText(open, leftOut, remedy)] : []),
    ...(isLate && justifications.length === 0 ? ["The reasoner gave no answer in time."] : []),
    // Whoever has found a reason does not need another one.
    ...(missingImports.length > 0 && justifications.length === 0 ? [missingImportsText(missingImports)] : []),
  ]
  // The gaps are joined into a single text. When time ran out without a justification and imports
  // are missing, the introduction is followed by both sentences.
  return gaps.length === 0 ? [] : [`Something may be missing. ${gaps.join(" ")}`]
}
