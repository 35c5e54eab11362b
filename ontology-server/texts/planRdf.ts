import type { Iri } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import type { RdfProperty, RdfValue } from "../owl/rdf/rdfOfAxiom.ts"
import type { RdfResource } from "../owl/rdf/rdfResources.ts"
import { owl } from "../owl/vocabulary.ts"
import { isBuiltIn } from "./isImplied.ts"
import { addTo } from "./mentioning.ts"
import { areTooMany, neighboursOf } from "./neighboursOf.ts"
import { headerOf, isNote, isOfHeader, type RdfDifference, resourcesFor } from "./rdfStatements.ts"

/** One value of a statement. */
export interface RdfPiece {
  readonly predicate: Iri
  /** The axioms that it helps to tell. */
  readonly told: readonly number[]
}

/** What a text says about something in one place. */
export interface RdfStatement {
  readonly index: number
  /** Empty when it is about something without a name; then it has one piece, and goes as a whole. */
  readonly iri: Iri
  readonly pieces: readonly RdfPiece[]
}

/** What has to happen to the statements of a text. */
export interface RdfPlan<Statement extends RdfStatement> {
  readonly cut: ReadonlySet<RdfPiece>
  /** New values in the place of old ones. */
  readonly replaced: ReadonlyMap<RdfPiece, RdfValue>
  /** Behind their like, or at the end. */
  readonly added: readonly {
    readonly statement: Statement
    readonly like: RdfPiece | undefined
    readonly property: RdfProperty
  }[]
  /** Statements about nameless things, in the place of old ones. */
  readonly rewritten: ReadonlyMap<Statement, RdfResource>
  /** New statements by the number of the one behind which they come; -1 when there is none. */
  readonly statements: ReadonlyMap<number, readonly RdfResource[]>
}

/** What the formats differ in. */
interface RdfPlanOptions {
  /** Each triple has to stand for itself. */
  readonly isFlat?: boolean
  readonly count: number
  /** The last statement about one of these; -1 when there is none. */
  readonly lastAbout: (isWanted: (name: Iri) => boolean) => number
}

export function planRdf<Statement extends RdfStatement>(
  statements: readonly Statement[],
  ontology: Ontology,
  { gone, needed }: RdfDifference,
  { isFlat = false, count, lastAbout }: RdfPlanOptions,
): RdfPlan<Statement> {
  const cut = new Set<RdfPiece>()
  const replaced = new Map<RdfPiece, RdfValue>()
  const added: { statement: Statement; like: RdfPiece | undefined; property: RdfProperty }[] = []
  const rewritten = new Map<Statement, RdfResource>()
  const created = new Map<number, RdfResource[]>()
  /** By what they are about. */
  const known = new Map<Iri, Statement[]>()
  for (const statement of statements) addTo(known, statement.iri, statement)
  /** Behind which statement those about a new subject stand. */
  const places = new Map<Iri, number>()

  for (const resource of resourcesFor(ontology, markAndFindLacking(), !isFlat)) {
    const { name, properties } = resource
    if (name === "" || isNote(resource)) addNote(resource)
    else if (known.has(name)) for (const property of properties) addProperty(name, property)
    else create(resource, places.get(name) ?? placeFor(name))
  }
  return { cut, replaced, added, rewritten, statements: created }

  /** Marks what has to go, and tells what is then missing. */
  function markAndFindLacking(): number[] {
    const kept = new Set<number>()
    const lost: number[] = []
    // A header without a name stands in one place, and is told as a whole.
    const isHeaderNew = needed.some(axiom => isOfHeader(ontology, axiom)) && !headerOf(ontology)
    const isEmptyHeader = (axiom: number) => isHeaderNew && isBuiltIn(ontology.read(axiom), "turtle")
    const isGone = (axiom: number) =>
      gone.has(axiom) || (isHeaderNew && isOfHeader(ontology, axiom)) || isEmptyHeader(axiom)
    for (const piece of statements.flatMap(({ pieces }) => pieces))
      if (piece.told.some(isGone)) {
        cut.add(piece)
        lost.push(...piece.told.filter(axiom => !gone.has(axiom) && !isEmptyHeader(axiom)))
      } else for (const axiom of piece.told) kept.add(axiom)
    return [...new Set([...needed, ...lost])].filter(axiom => !kept.has(axiom))
  }

  /** A new value stands where the old one stood, else behind its like, else at the end. */
  function addProperty(name: Iri, property: RdfProperty): void {
    const [predicate, value] = property
    const homes = known.get(name) ?? []
    const alike = homes.flatMap(statement =>
      statement.pieces.filter(piece => piece.predicate === predicate).map(piece => ({ statement, piece })),
    )
    const isNested = typeof value === "object" && !("value" in value)
    const old = isFlat && isNested ? undefined : alike.find(({ piece }) => cut.has(piece))
    const last = alike.at(-1)
    const statement = last?.statement ?? homes.at(-1)!
    if (old) {
      cut.delete(old.piece)
      replaced.set(old.piece, value)
    } else if (isFlat) create({ name, properties: [property] }, statement.index)
    else added.push({ statement, like: last?.piece, property })
  }

  /** An edited note stands where it stood, a new one behind what it is about. */
  function addNote(resource: RdfResource): void {
    const old = isFlat ? undefined : known.get("")?.find(({ pieces }) => cut.has(pieces[0]!))
    if (old) {
      cut.delete(old.pieces[0]!)
      rewritten.set(old, resource)
      return
    }
    const source = resource.properties.find(([predicate]) => predicate === owl("annotatedSource"))?.[1]
    const about = typeof source === "string" ? source : ""
    const home = known.get(about)?.at(-1)
    create(resource, places.get(about) ?? home?.index ?? count - 1)
  }

  function create(resource: RdfResource, index: number): void {
    places.set(resource.name, index)
    addTo(created, index, resource)
  }

  function placeFor(name: Iri): number {
    if (areTooMany(needed.length, count)) return count - 1
    for (const isNeighbour of neighboursOf(name, ontology)) {
      const index = lastAbout(isNeighbour)
      if (index >= 0) return index
    }
    return count - 1
  }
}
