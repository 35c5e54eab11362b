import type { AxiomType, EntityKind, Iri } from "../owl/axioms.ts"
import { entityKinds, type Ontology } from "../owl/Ontology.ts"

/** Axioms that put an entity below another, with the fields of both. */
const hierarchies = [
  ["SubClassOf", "subClass", "superClass"],
  ["SubObjectPropertyOf", "subProperty", "superProperty"],
  ["SubDataPropertyOf", "subProperty", "superProperty"],
  ["SubAnnotationPropertyOf", "subProperty", "superProperty"],
  ["ClassAssertion", "individual", "class"],
] as const satisfies readonly (readonly [AxiomType, string, string])[]

/** Behind whom a new entity may stand in a text: first its siblings, then all of its kind. */
export function neighboursOf(name: Iri, ontology: Ontology): ((other: Iri) => boolean)[] {
  const siblings = new Set<unknown>()
  for (const [type, below, above] of hierarchies)
    for (const axiom of ontology.find(type, below as never, name)) {
      const parent: unknown = Reflect.get(axiom, above)
      if (typeof parent !== "string") continue
      for (const sibling of ontology.find(type, above as never, parent))
        siblings.add(Reflect.get(sibling, below))
    }
  siblings.delete(name)
  const kinds: EntityKind[] = ontology.kindsOf(name)
  const isAlike = (other: Iri) =>
    other !== "" &&
    kinds.some(kind => ontology.countUses(other, kind) > 0 && firstKind(ontology, other) === kind)
  return [other => siblings.has(other), isAlike]
}

function firstKind(ontology: Ontology, name: Iri): EntityKind | undefined {
  return entityKinds.find(kind => ontology.countUses(name, kind) > 0)
}

/** Looking behind whom each of very many new entities may stand would take minutes: they come to the end together. */
export function areTooMany(missing: number, blocks: number): boolean {
  return missing > 200 && missing * blocks > 3_000_000
}
