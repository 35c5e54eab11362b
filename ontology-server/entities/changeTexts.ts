/*
 * Sums up a series of changes as short lines for people. Renames are applied to the removed axioms
 * first, AxiomDifference then reduces all steps to what was added and removed on balance, and each
 * side is written out with whole entities before single statements.
 */
import { AxiomDifference } from "../changes/AxiomDifference.ts"
import type { Renames } from "../changes/ChangeSet.ts"
import { declaredIn } from "../changes/makeChanges.ts"
import { localName } from "../indexes/EntityIndex.ts"
import type { Axiom, AxiomChanges, Iri } from "../owl/axioms.ts"
import { subjectsOf } from "../owl/entityBlocks.ts"
import { replaceIris } from "../owl/replaceIri.ts"
import { rdfs } from "../owl/vocabulary.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import { axiomText } from "./axiomText.ts"

/** Nobody reads more. */
const mostTexts = 100

/** What changes come to, for people: entities that come, go or get another name, and of all others each statement. */
export function changeTexts(
  open: NamedOntology,
  changes: readonly AxiomChanges[],
  renames: Renames,
): readonly string[] {
  const names = new Map(renames)
  // Removed axioms take the new names so that a rename doesn't show as statements lost and gained:
  // with A renamed to B, the removed "A SubClassOf C" becomes "B SubClassOf C" and matches the
  // added one. Within a change, removals come before additions.
  const inTurn = changes.flatMap(({ added, removed }) => [
    { added: [], removed: removed.map(axiom => replaceIris(axiom, names)) },
    { added, removed: [] },
  ])
  const difference = AxiomDifference.of(inTurn)
  const [added, removed] = [difference.added, difference.removed].map(part => [...part.axioms()]) as [
    Axiom[],
    Axiom[],
  ]
  const { table } = open.ontology
  // A declared entity stands for all statements about it: a new class Wine with a label and a
  // superclass gives just "Create Wine". Statements about other subjects get a line each.
  const textsOf = (axioms: readonly Axiom[], whole: string, single: string) => {
    const entities = declaredIn(axioms)
    const isOther = (axiom: Axiom) =>
      axiom.type !== "Declaration" &&
      !subjectsOf(table, table.bare(table.find(axiom))).some(name => entities.includes(table.nameAt(name)))
    return [
      ...entities.map(iri => `${whole} ${labelIn(axioms, iri) ?? open.names.label(iri)}`),
      ...axioms.filter(isOther).map(axiom => `${single}: ${axiomText(open, axiom)}`),
    ]
  }
  const texts = [
    ...renames.map(([former, latter]) => `Rename ${localName(former)} to ${localName(latter)}`),
    ...textsOf(added, "Create", "Add"),
    ...textsOf(removed, "Delete", "Remove"),
  ]
  // With 130 texts the result has 101 entries, the last being "… and 30 more".
  return texts.length > mostTexts
    ? [...texts.slice(0, mostTexts), `… and ${texts.length - mostTexts} more`]
    : texts
}

/** What is not there now has no label either. */
function labelIn(axioms: readonly Axiom[], iri: Iri): string | undefined {
  // The first label found decides, whatever its language; if its value is an IRI, the caller falls
  // back to the ontology's names.
  for (const axiom of axioms)
    if (axiom.type === "AnnotationAssertion" && axiom.subject === iri && axiom.property === rdfs("label"))
      return typeof axiom.value === "string" ? undefined : axiom.value.value
  return undefined
}
