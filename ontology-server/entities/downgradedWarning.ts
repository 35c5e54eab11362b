/*
 * Puts into words why an answer of a reasoner may be incomplete. Each shortfall becomes one or
 * more full sentences according to its reason, and these are joined behind a common opening into a
 * single warning. The texts about axioms left out and imports not found can also be had by
 * themselves.
 */
import type { ReasonerType } from "../../protocol/routes/reasoning.ts"
import type { Iri, OwlAxiom } from "../owl/axioms.ts"
import type { Shortfall } from "../reasoning/ReasonedOntology.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import { axiomText } from "./axiomText.ts"

const names: Readonly<Record<ReasonerType, string>> = {
  HERMIT: "HermiT",
  ELK: "ELK",
  FACTPLUSPLUS: "JFact",
  STRUCTURAL: "Structural",
}
/**
 * Each begins with a blank because it is put directly behind a finished sentence.
 */
const remedies = {
  HermiT: " Choose HermiT for the complete answer.",
  Konclude:
    " For the complete answer, install the program Konclude on the computer that runs the ontology server.",
}
const longestExample = 120

/** Says what an answer may lack; no field at all when it is complete. */
export function downgradedWarning(
  open: NamedOntology,
  reasonerType: ReasonerType,
  { shortfalls }: { readonly shortfalls: readonly Shortfall[] },
): { downgradedWarning?: string } {
  if (shortfalls.length === 0) return {}
  const texts = shortfalls.map(shortfall => textOf(open, names[reasonerType], shortfall))
  return { downgradedWarning: `Some conclusions may be missing. ${texts.join(" ")}` }
}

function textOf(open: NamedOntology, reasoner: string, shortfall: Shortfall): string {
  switch (shortfall.reason) {
    case "leftOut":
      return leftOutText(open, shortfall.axioms, shortfall.remedy, reasoner)
    // No remedy is offered here, because the text says that no reasoner considers these axioms.
    case "ignored":
      return leftOutText(open, shortfall.axioms, undefined, "Every reasoner")
    case "importsMissing":
      return missingImportsText(shortfall.imports)
    case "statedOnly":
      return `${reasoner} follows stated hierarchies only.${remedies.HermiT}`
    case "notAllAsked":
      return `To ask Konclude about everything would have taken too much time or memory. Where ${reasoner} takes long, choose ELK: it answers within seconds.`
    case "queryNotUnderstood":
      return `A part of this expression was left out.${shortfall.remedy ? remedies[shortfall.remedy] : ""}`
    case "failed":
      return shortfall.text
  }
}

/**
 * Expects at least one IRI. For three imports the text gives the number 3, one more than the
 * others, and names the first.
 */
export function missingImportsText([first, ...others]: readonly Iri[]): string {
  return others.length === 0
    ? `The import ${first} could not be found.`
    : `${others.length + 1} imports could not be found, such as ${first}.`
}

/** "HermiT left out 3 axioms, such as …", and what to do for an answer that considers them. */
export function leftOutText(
  open: NamedOntology,
  axioms: readonly OwlAxiom[],
  remedy?: keyof typeof remedies,
  reasoner = "The reasoner",
): string {
  const text = axioms[0] ? axiomText(open, axioms[0]) : ""
  // A text of 120 characters stays whole; one of 121 is cut to 120 and gets an ellipsis.
  const example = text.length > longestExample ? `${text.slice(0, longestExample)}…` : text
  // A single axiom is quoted as the one left out; of several, only the first is shown, behind
  // their number.
  const which = axioms.length === 1 ? `one axiom: ${example}` : `${axioms.length} axioms, such as ${example}`
  return `${reasoner} left out ${which}.${remedy ? remedies[remedy] : ""}`
}
