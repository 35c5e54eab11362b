import { parentPort } from "node:worker_threads"
import type { ClassExpression } from "../owl/axioms.ts"
import type { OntologySnapshot } from "../owl/Ontology.ts"
import { Reasoner } from "./Reasoner.ts"
import type { PackedConclusions, QueryAnswer } from "./ReasoningEngine.ts"

/** What the thread is asked; it answers one after the other. */
export type ReasoningRequest =
  | {
      readonly type: "classify"
      readonly ontologies: readonly OntologySnapshot[]
      readonly statedOnly: boolean
      /** Whether these are the ontologies that were classified last, changed or not. */
      readonly isSame: boolean
    }
  | { readonly type: "query"; readonly expression: ClassExpression }

export type ReasoningAnswer = PackedConclusions | QueryAnswer

let reasoner = new Reasoner([])

parentPort?.on("message", (request: ReasoningRequest) => parentPort?.postMessage(answer(request)))

function answer(request: ReasoningRequest): ReasoningAnswer {
  if (request.type === "query") return reasoner.query(request.expression)
  const { ontologies, statedOnly, isSame } = request
  if (!isSame || !reasoner.update(ontologies)) reasoner = new Reasoner(ontologies, statedOnly)
  return reasoner.conclusions
}
