/*
 * Writes justifications as labelled lists of axiom texts, each with the entities it names. All
 * texts are made first, and a second pass compares them to note which axioms recur elsewhere.
 * `textWithEntities` does the writing for a single axiom and serves the inconsistency report as
 * well.
 */
import type { ExplainedEntailment, JustificationAxiom } from "../../protocol/routes/reasoning.ts"
import { axiomText } from "../entities/axiomText.ts"
import { entityWord } from "../entities/writeWithNames.ts"
import type { Iri, OwlAxiom } from "../owl/axioms.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import type { Justification } from "./findJustifications.ts"

/** Justifications for the page, the shortest first. With `impossible`, the axioms that clash in that class are marked. */
export function justificationRecords(
  open: OpenOntology,
  justifications: readonly Justification[],
  impossible?: Iri,
): ExplainedEntailment["justifications"] {
  const texts = justifications
    .toSorted((one, other) => one.length - other.length)
    .map(justification =>
      justification.map(axiom => ({
        ...textWithEntities(open, axiom),
        ...(impossible !== undefined && isClashing(axiom, impossible) && { role: "CONFLICT" as const }),
      })),
    )
  return texts.map((axioms, index) => ({
    label: `Justification ${index + 1}`,
    axioms: axioms.map(axiom => {
      // Axioms are compared by their text, so equal ones count as shared even when they are
      // different objects.
      const others = texts.filter(other => other !== axioms && other.some(({ text }) => text === axiom.text))
      return { ...axiom, ...membershipNote(others.length, texts.length) }
    }),
  }))
}

export function textWithEntities(open: OpenOntology, axiom: OwlAxiom): JustificationAxiom {
  const entities = new Map<Iri, JustificationAxiom["entities"][number]>()
  // Fills `entities` as a side effect while `axiomText` writes the names, so the map must not be
  // read before that call has returned.
  const nameOf = (iri: Iri) => {
    const text = open.names.write(iri)
    const kind = entityWord(open, iri)
    // A label loses the quotes around it, so 'Hot Soup' is listed without them though the text
    // keeps them. A name for which there is no entity word stays in the text but is not listed.
    if (kind) entities.set(iri, { label: text.replace(/^'(.*)'$/s, "$1"), iri, kind })
    return text
  }
  const text = axiomText(open, axiom, nameOf)
  return { text, entities: [...entities.values()] }
}

/** An axiom that all justifications share is the one whose repair mends everything. */
function membershipNote(others: number, all: number): { membershipNote?: string } {
  // Must come first: with a single justification `all - 1` is 0 as well, and each of its axioms
  // would be noted as shared by all.
  if (others === 0) return {}
  if (others === all - 1) return { membershipNote: "in all justifications" }
  return { membershipNote: others === 1 ? "in 1 other justification" : `in ${others} other justifications` }
}

/** What is said of the class itself, and what excludes something. */
function isClashing(axiom: OwlAxiom, impossible: Iri): boolean {
  switch (axiom.type) {
    case "SubClassOf":
      // For the class :A this marks SubClassOf(:A :B) by its left side and SubClassOf(:C
      // ObjectComplementOf(:D)) by its right.
      return axiom.subClass === impossible || excludes(axiom.superClass)
    case "EquivalentClasses":
      return axiom.classes.includes(impossible) || axiom.classes.some(excludes)
    case "DisjointClasses":
    case "DisjointUnion":
    case "DisjointObjectProperties":
    case "DisjointDataProperties":
      return true
    default:
      return false
  }
}

function excludes(expression: object | string): boolean {
  // Only a complement at the top counts, not one inside an intersection or a restriction.
  return typeof expression === "object" && "type" in expression && expression.type === "ObjectComplementOf"
}
