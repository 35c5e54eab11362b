import { characteristics, manchesterKeywords } from "../../../protocol/expressionNames.ts"
import type { JustificationAxiom } from "../../../protocol/routes/reasoning.ts"
import type { ManchesterPiece } from "../manchesterPieces.ts"

/** Of axioms in Manchester syntax, and in the functional one that older servers send. */
const functionalSyntaxKeywords = `
  SubClassOf EquivalentClasses EquivalentTo DisjointClasses DisjointWith DisjointUnionOf
  SubPropertyOf SubObjectPropertyOf SubDataPropertyOf InverseObjectProperties InverseOf
  ObjectPropertyRange ObjectPropertyDomain DataPropertyRange DataPropertyDomain SameIndividual DifferentIndividuals
  FunctionalObjectProperty InverseFunctionalObjectProperty FunctionalDataProperty TransitiveObjectProperty
  ReflexiveObjectProperty IrreflexiveObjectProperty SymmetricObjectProperty AsymmetricObjectProperty
  ObjectIntersectionOf ObjectUnionOf ObjectSomeValuesFrom ObjectAllValuesFrom
  ObjectMinCardinality ObjectMaxCardinality ObjectExactCardinality DataSomeValuesFrom DataAllValuesFrom
  DataMinCardinality DataMaxCardinality DataExactCardinality ClassAssertion ObjectPropertyAssertion
  DataPropertyAssertion NegativeObjectPropertyAssertion NegativeDataPropertyAssertion HasKey Type
  Domain Range Characteristics SameAs DifferentFrom`
  .trim()
  .split(/\s+/)
  .concat(characteristics, manchesterKeywords)

/** An axiom with its keywords told apart and its names as links. */
export function linkJustificationText({
  text,
  entities,
}: Pick<JustificationAxiom, "text" | "entities">): readonly ManchesterPiece[] {
  const byLabel = new Map(entities.filter(({ label }) => label).map(entity => [entity.label, entity]))
  // Of two that begin alike the longer one is meant.
  const words = [...byLabel.keys(), ...functionalSyntaxKeywords].sort(
    (one, other) => other.length - one.length,
  )
  const pattern = new RegExp(`(?<![\\p{L}\\p{N}_])(${words.map(escaped).join("|")})(?![\\p{L}\\p{N}_])`, "u")
  return text
    .split(pattern)
    .map((piece, index) => {
      // What the pattern has found stands at every second place.
      if (index % 2 === 0) return { text: piece }
      const entity = byLabel.get(piece)
      if (!entity) return { text: piece, isKeyword: true }
      return { text: piece, entity: { iri: entity.iri, type: entity.kind }, tooltip: `Go to ${piece}` }
    })
    .filter(piece => piece.text !== "")
}

function escaped(text: string): string {
  return text.replace(/[\\^$.*+?()[\]{}|/]/g, "\\$&")
}
