import { parentPort } from "node:worker_threads"
import type { ClassExpression, Iri, OwlAxiom } from "../owl/axioms.ts"
import type { OntologySnapshot, PackedOntology } from "../owl/Ontology.ts"
import { decideEach } from "./decideEach.ts"
import { imagineWorld } from "./imagineWorld.ts"
import type { PackedPossibilities } from "./Possibilities.ts"
import { Reasoner } from "./Reasoner.ts"
import type { PackedConclusions, QueryAnswer, Relations } from "./ReasoningEngine.ts"
import type { Side } from "./rules/Concepts.ts"
import { listenFor } from "./worlds/enough.ts"
import { aSecond } from "./worlds/work.ts"

/** What the thread is asked; it answers one after the other. */
export type ReasoningRequest =
  | {
      readonly type: "classify"
      readonly ontologies: readonly OntologySnapshot[]
      readonly statedOnly: boolean
      readonly withCases: boolean
      /** See `isEnough`. */
      readonly enough?: Int32Array | undefined
      /** Whether these are the ontologies that were classified last, changed or not. */
      readonly isSame: boolean
    }
  | { readonly type: "imagine"; readonly ontologies: readonly OntologySnapshot[]; readonly side: Side }
  | {
      readonly type: "decide"
      readonly ontologies: readonly PackedOntology[]
      readonly statements: readonly OwlAxiom[]
    }
  | { readonly type: "query"; readonly expression: ClassExpression; readonly isBrief: boolean }
  | { readonly type: "isPossible"; readonly isBrief: boolean }
  | { readonly type: "relations"; readonly individual: Iri }

export type ReasoningAnswer =
  PackedConclusions | PackedPossibilities | undefined | QueryAnswer | Relations | boolean | readonly boolean[]

/** Work until Konclude is asked instead: once for a contradiction, but hundreds of times for a query. */
const brief = { isPossible: aSecond, query: 10 * aSecond }
/** Most worlds take no more than a few seconds; some would grow for ever. */
const mostImagining = 20 * aSecond

let reasoner = new Reasoner([])

parentPort?.on("message", (request: ReasoningRequest) => parentPort?.postMessage(answer(request)))

function mostWorkFor(request: ReasoningRequest): number | undefined {
  if (request.type === "imagine") return mostImagining
  return "isBrief" in request && request.isBrief ? brief[request.type] : undefined
}

function answer(request: ReasoningRequest): ReasoningAnswer {
  listenFor("enough" in request ? request.enough : undefined, mostWorkFor(request))
  if (request.type === "query") return reasoner.query(request.expression)
  if (request.type === "isPossible") return reasoner.isPossible()
  if (request.type === "relations") return reasoner.relationsOf(request.individual)
  if (request.type === "decide") return decideEach(request.ontologies, request.statements)
  if (request.type === "imagine") return imagineWorld(request.ontologies, request.side)
  const { ontologies, statedOnly, withCases, isSame } = request
  if (!isSame || !reasoner.update(ontologies)) reasoner = new Reasoner(ontologies, statedOnly)
  if (withCases) reasoner.considerCases()
  return reasoner.conclusions
}
