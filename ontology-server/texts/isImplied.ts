import type { Axiom, AxiomChanges } from "../owl/axioms.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import { Ontology } from "../owl/Ontology.ts"
import { namespaceProperty, oboLabels } from "../owl/oboTags.ts"
import { oboInOwl, rdfs } from "../owl/vocabulary.ts"

/** What each stanza of an OBO file says without a line. */
const byStanza: ReadonlySet<string> = new Set([oboInOwl("id"), oboInOwl("shorthand"), namespaceProperty])

/** What OBO's readers say of its own words wherever a text uses one. */
export function isBuiltIn(axiom: Axiom, format: OntologyFormat): boolean {
  if (format !== "obo") return false
  if (axiom.type === "Declaration") return oboLabels.has(axiom.entity)
  return (
    axiom.type === "AnnotationAssertion" && axiom.property === rdfs("label") && oboLabels.has(axiom.subject)
  )
}

/** Whether a text may say this though the ontology does not: its readers add it by themselves. */
export function isImplied(axiom: Axiom, format: OntologyFormat, ontology: Ontology): boolean {
  if (isBuiltIn(axiom, format)) return true
  if (axiom.type === "Declaration") return ontology.countUses(axiom.entity, axiom.kind) > 0
  return format === "obo" && isByStanza(axiom)
}

/** Whether a stanza of an OBO file says this by being there. */
export function isByStanza(axiom: Axiom): boolean {
  return axiom.type === "AnnotationAssertion" && !axiom.annotations && byStanza.has(axiom.property)
}

/** Takes along what only the stanza of an entity has said since the file was read again, when nothing else is left of it. */
export function withStanzas(
  { added, removed }: AxiomChanges,
  format: OntologyFormat,
  ontology: Ontology,
): AxiomChanges {
  const entities = format === "obo" ? removed.filter(axiom => axiom.type === "Declaration") : []
  if (entities.length === 0) return { added, removed }
  const gone = Ontology.of(removed)
  const stanzas = entities.flatMap(({ entity }) => {
    const left = ontology.naming(entity).filter(axiom => !gone.has(axiom))
    return left.every(isByStanza) ? left : []
  })
  return { added, removed: [...removed, ...stanzas] }
}
