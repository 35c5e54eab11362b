import type { ComparedKind } from "../../protocol/comparison.ts"
import { axiomText } from "../entities/axiomText.ts"
import { entityWord } from "../entities/writeWithNames.ts"
import { isAxiomKind, nodeKinds, UNKNOWN } from "../owl/AxiomTable.ts"
import type { Axiom, Iri } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { OntologyHeader } from "../store/OntologyHeader.ts"
import type { NamedOntology } from "../store/OpenOntology.ts"
import type { Difference } from "./compare.ts"
import { type HeaderField, headerFieldOf, headerFields, type Item, itemOf, otherAxioms } from "./itemOf.ts"
import { statedByOne } from "./settle.ts"

/** Nobody reads more about one entity; a removed property may have stood in every annotation. */
const mostTexts = 200

/** The two ontologies that are compared, with all that names what they hold. */
interface NamedSides {
  readonly mine: NamedOntology
  readonly theirs: NamedOntology
}

/** A difference for people. */
export interface Description {
  readonly item: Item
  readonly label: string
  readonly kind: ComparedKind | "header" | "other_axioms"
  readonly field: HeaderField | undefined
  /** All that each side says there, an axiom a text; of the other axioms only those that differ. */
  readonly mine: readonly string[]
  readonly theirs: readonly string[]
  readonly isConflict: boolean
}

/** `isWhole`: with all that each side says there; else only whether it says anything. */
export function describeDifference(sides: NamedSides, difference: Difference, isWhole = true): Description {
  const { item, isConflict } = difference
  const field = headerFieldOf(item)
  const stated = statedByOne(difference)
  return {
    item,
    label: labelOf(sides, item),
    kind: field
      ? "header"
      : item === otherAxioms
        ? "other_axioms"
        : (entityWord(whoKnows(sides, item), item) ?? "other"),
    field,
    mine: textsOf(sides, axiomsIn(sides.mine, item, stated.mine), isWhole ? mostTexts : 0),
    theirs: textsOf(sides, axiomsIn(sides.theirs, item, stated.theirs), isWhole ? mostTexts : 0),
    isConflict,
  }
}

const fieldLabels: Readonly<Record<HeaderField, string>> = {
  ontologyIri: "Ontology IRI",
  versionIri: "Version IRI",
  ontologyAnnotations: "Ontology annotations",
  imports: "Imports",
  prefixes: "Prefixes",
}

export function labelOf(sides: NamedSides, item: Item): string {
  const field = headerFieldOf(item)
  if (field) return fieldLabels[field]
  return item === otherAxioms ? "Other axioms" : whoKnows(sides, item).names.label(item)
}

/** An entity that one side does not have gets its name from the other. */
function whoKnows({ mine, theirs }: NamedSides, entity: Iri): NamedOntology {
  return entityWord(mine, entity) ? mine : theirs
}

/** What differs comes first, also what names a removed entity without being about it. */
function* axiomsIn(open: NamedOntology, item: Item, differing: readonly Axiom[]): Generator<Axiom> {
  const field = headerFieldOf(item)
  if (field) yield* OntologyHeader.of(open).statements(headerFields[field])
  else {
    yield* differing
    yield* axiomsAbout(open.ontology, item)
  }
}

function textsOf(sides: NamedSides, axioms: Iterable<Axiom>, most: number): readonly string[] {
  const texts = new Set<string>()
  for (const axiom of axioms) {
    if (most === 0) return ["…"]
    const text = textOf(sides, axiom)
    if (texts.size === most && !texts.has(text)) return [...texts, "… and more"]
    texts.add(text)
  }
  return [...texts]
}

/** The same for the same axiom, whichever side states it: entities have one name here, even if the sides call them differently. */
export function textOf(sides: NamedSides, axiom: Axiom): string {
  switch (axiom.type) {
    case "OntologyIri":
    case "VersionIri":
    case "Import":
      return axiom.iri
    case "Prefix":
      return `${axiom.prefix}: ${axiom.namespace}`
    default:
      return axiomText(sides.mine, axiom, iri => whoKnows(sides, iri).names.write(iri))
  }
}

/** None for the other axioms, which are about nobody. */
function* axiomsAbout(ontology: Ontology, iri: Iri): Generator<Axiom> {
  const { table } = ontology
  const { nodes } = table
  const name = table.findName(iri)
  if (name === UNKNOWN) return
  const found = new Set<number>()
  const collect = (owner: number) => {
    if (isAxiomKind(nodes.kind(owner)) && itemOf(table, owner) === iri && ontology.states(owner))
      found.add(owner)
  }
  nodes.eachUse(name, owner => {
    if (nodes.kind(owner) === nodeKinds.SET) nodes.eachUse(owner, collect)
    else collect(owner)
  })
  for (const axiom of [...found].sort(ontology.order.compare)) yield* ontology.variants(ontology.read(axiom))
}
