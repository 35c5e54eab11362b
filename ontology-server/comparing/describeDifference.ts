import type { ComparedKind } from "../../protocol/comparison.ts"
import { axiomText } from "../entities/axiomText.ts"
import { entityWord } from "../entities/writeWithNames.ts"
import { localName } from "../indexes/EntityIndex.ts"
import { OntologyHeader } from "../indexes/OntologyHeader.ts"
import { isAxiomKind, nodeKinds, UNKNOWN } from "../owl/AxiomTable.ts"
import type { Axiom, Iri } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { replaceIris } from "../owl/replaceIri.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import type { Difference } from "./compare.ts"
import { type HeaderField, headerFieldOf, headerFields, type Item, itemOf, otherAxioms } from "./itemOf.ts"
import type { SideName } from "./oneName.ts"
import { type SideNames, sameNames } from "./SideNames.ts"
import { statedByOne } from "./settle.ts"

/** Nobody reads more about one entity; a removed property may have stood in every annotation. */
const mostTexts = 200

/** The two ontologies that are compared, with all that names what they hold. */
export interface NamedSides {
  readonly mine: NamedOntology
  readonly theirs: NamedOntology
  /** Missing when nobody has renamed anything. */
  readonly names?: SideNames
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
  const textsBy = (side: SideName) => [
    ...newName(difference, side),
    ...textsOf(sides, side, axiomsIn(sides, difference, side, stated[side]), isWhole ? mostTexts : 0),
  ]
  return {
    item,
    label: labelOf(sides, item),
    kind: field ? "header" : item === otherAxioms ? "other_axioms" : (kindOf(sides, item) ?? "other"),
    field,
    mine: textsBy("mine"),
    theirs: textsBy("theirs"),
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
  if (item === otherAxioms) return "Other axioms"
  const { knower, iri } = whoKnowsItem(sides, item)
  return knower.names.label(iri)
}

function kindOf(sides: NamedSides, item: Item): ReturnType<typeof entityWord> {
  const { knower, iri } = whoKnowsItem(sides, item)
  return entityWord(knower, iri)
}

function whoKnowsItem(sides: NamedSides, item: Item) {
  return whoKnows(sides, "mine", (sides.names ?? sameNames).mine(item))
}

/**
 * Who tells what an entity of a side is called: one that a side does not have gets its name from the other. All but renamed ones are
 * called the same on both sides, whatever labels they have there.
 */
function whoKnows({ names = sameNames, ...sides }: NamedSides, side: SideName, entity: Iri) {
  const first = names.has(entity) ? side : "mine"
  if (entityWord(sides[first], entity)) return { knower: sides[first], iri: entity }
  const second = first === "mine" ? "theirs" : "mine"
  return { knower: sides[second], iri: names.across(entity, first, second) }
}

/** An axiom that a side states, as it stands there: both are compared under one name. */
function asStated({ names = sameNames, ...sides }: NamedSides, side: SideName, axiom: Axiom): Axiom {
  const { ontology } = sides[side]
  const own = replaceIris(axiom, names.on[side])
  // Something else can have the name there.
  return own !== axiom && ontology.has(axiom) && !ontology.has(own) ? axiom : own
}

/** What differs comes first, also what names a removed entity without being about it. */
function* axiomsIn(
  sides: NamedSides,
  { item, naming }: Difference,
  side: SideName,
  differing: readonly Axiom[],
): Generator<Axiom> {
  const open = sides[side]
  const field = headerFieldOf(item)
  if (field) yield* OntologyHeader.of(open).statements(headerFields[field])
  else {
    for (const axiom of differing) yield asStated(sides, side, axiom)
    yield* axiomsAbout(open.ontology, naming?.[side] ?? item)
  }
}

function newName({ naming }: Difference, side: SideName): readonly string[] {
  if (!naming || naming[side] === naming.former) return []
  const { former, [side]: name } = naming
  return [`Renamed to ${localName(name) === localName(former) ? name : localName(name)}`]
}

function textsOf(
  sides: NamedSides,
  side: SideName,
  axioms: Iterable<Axiom>,
  most: number,
): readonly string[] {
  const texts = new Set<string>()
  for (const axiom of axioms) {
    if (most === 0) return ["…"]
    const text = textOf(sides, side, axiom)
    if (texts.size === most && !texts.has(text)) return [...texts, "… and more"]
    texts.add(text)
  }
  return [...texts]
}

/** Renamed entities are called as this side calls them. */
export function textOf(sides: NamedSides, side: SideName, axiom: Axiom): string {
  switch (axiom.type) {
    case "OntologyIri":
    case "VersionIri":
    case "Import":
      return axiom.iri
    case "Prefix":
      return `${axiom.prefix}: ${axiom.namespace}`
    default:
      return axiomText(sides[side], axiom, entity => {
        const { knower, iri } = whoKnows(sides, side, entity)
        return knower.names.write(iri)
      })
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
