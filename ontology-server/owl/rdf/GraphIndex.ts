import { nodeKinds } from "../AxiomTable.ts"
import type { EntityKind, Iri } from "../axioms.ts"
import type { Ontology } from "../Ontology.ts"
import { isStandardIri, namespaces, owl, rdf, rdfs, standardAnnotationProperties } from "../vocabulary.ts"
import { BlankNames } from "./BlankNames.ts"
import type { Graph, Term } from "./Graph.ts"

/** What a graph says a name is; the values add up. */
export const uses = {
  class: 1,
  datatype: 2,
  objectProperty: 4,
  dataProperty: 8,
  annotationProperty: 16,
  individual: 32,
} as const
/** The surroundings have been asked about a name. */
const asked = 64
const bothProperties = uses.objectProperty | uses.dataProperty
const anyProperty = bothProperties | uses.annotationProperty

/** What an ontology uses a name as tells its kind, but for individuals: other programs annotate these as well. */
const usesByKind: Readonly<Record<EntityKind, number>> = {
  Class: uses.class,
  Datatype: uses.datatype,
  ObjectProperty: uses.objectProperty,
  DataProperty: uses.dataProperty,
  AnnotationProperty: uses.annotationProperty,
  NamedIndividual: 0,
}

/** A complete graph, ready for questions: what a blank node says, what a name is. */
export class GraphIndex {
  readonly graph: Graph
  readonly #uses: Uint8Array
  /** Triples of one blank node form a chain: number of the triple + 1, 0 = end. */
  readonly #firstTriples: Int32Array
  readonly #nextTriples: Int32Array
  readonly #names: BlankNames
  /** The blank nodes that were given a name. */
  readonly named = new Set<Term>()

  /** `surroundings` knows what the names are that the graph does not declare. */
  constructor(graph: Graph, surroundings?: Ontology) {
    this.graph = graph
    this.#uses = new Uint8Array(graph.table.nodes.length)
    this.#firstTriples = new Int32Array(graph.labels.length)
    this.#nextTriples = new Int32Array(graph.size)
    const subjects = graph.subjects.items
    for (let triple = graph.size - 1; triple >= 0; triple--) {
      const subject = subjects[triple]!
      if (subject >= 0) continue
      this.#nextTriples[triple] = this.#firstTriples[~subject]!
      this.#firstTriples[~subject] = triple + 1
    }
    this.#names = new BlankNames(this)
    this.#learnFromDeclarations()
    if (surroundings) this.#learnFrom(surroundings)
    this.#learnFromUse()
  }

  /** Calls back with each triple of a blank node, in the order of the text. */
  eachTriple(blank: Term, visit: (predicate: Term, object: Term, triple: number) => void): void {
    const { predicates, objects } = this.graph
    for (let triple = this.firstTriple(blank); triple >= 0; triple = this.nextTriple(triple))
      visit(predicates.items[triple]!, objects.items[triple]!, triple)
  }

  /** The first triple of a blank node, and the one after another; -1 when there is none. */
  firstTriple(blank: Term): number {
    return this.#firstTriples[~blank]! - 1
  }
  nextTriple(triple: number): number {
    return this.#nextTriples[triple]! - 1
  }

  /** The first value that a blank node has for a predicate. */
  value(blank: Term, wanted: Term): Term | undefined {
    let value: Term | undefined
    this.eachTriple(blank, (predicate, object) => {
      if (predicate === wanted) value ??= object
    })
    return value
  }

  isUsedAs(term: Term, use: number): boolean {
    return term >= 0 && (this.#uses[term]! & use) !== 0
  }

  /** Whether the term is an annotation property and nothing else. */
  isAnnotationProperty(term: Term): boolean {
    return (this.#uses[term]! & anyProperty) === uses.annotationProperty
  }

  /** Whether the predicate only annotates, declared or not. The language's own words do not, also where a text describes them. */
  annotates(predicate: Term): boolean {
    const name = this.graph.table.textAt(predicate)
    if (isStandardIri(name)) return standardAnnotationProperties.includes(name)
    const kinds = this.#uses[predicate]! & anyProperty
    return kinds === 0 || kinds === uses.annotationProperty
  }

  isName(term: Term): boolean {
    return term >= 0 && this.graph.table.nodes.kind(term) === nodeKinds.NAME
  }

  isLiteral(term: Term): boolean {
    return term >= 0 && !this.isName(term)
  }

  /** The number of a name, or the one by which a blank node is known as an individual. */
  individual(term: Term): number | undefined {
    if (term >= 0) return this.isName(term) ? term : undefined
    this.named.add(term)
    return this.graph.table.name(`_:${this.#names.of(term)}`)
  }

  #learnFromDeclarations(): void {
    const { graph } = this
    const { words, table } = graph
    const declared = new Map<Term, number>([
      [words.Class, uses.class],
      [words.DeprecatedClass, uses.class],
      [table.name(`${namespaces.rdfs}Class`), uses.class],
      [words.Datatype, uses.datatype],
      [words.ObjectProperty, uses.objectProperty],
      [words.InverseFunctionalProperty, uses.objectProperty],
      [words.TransitiveProperty, uses.objectProperty],
      [words.SymmetricProperty, uses.objectProperty],
      [words.AsymmetricProperty, uses.objectProperty],
      [words.ReflexiveProperty, uses.objectProperty],
      [words.IrreflexiveProperty, uses.objectProperty],
      [words.DatatypeProperty, uses.dataProperty],
      [words.AnnotationProperty, uses.annotationProperty],
      [words.NamedIndividual, uses.individual],
    ])
    for (const property of standardAnnotationProperties)
      this.#uses[table.name(property)]! |= uses.annotationProperty
    for (const end of ["top", "bottom"]) {
      this.#uses[table.name(owl(`${end}ObjectProperty`))]! |= uses.objectProperty
      this.#uses[table.name(owl(`${end}DataProperty`))]! |= uses.dataProperty
    }
    const subjects = graph.subjects.items
    const predicates = graph.predicates.items
    const objects = graph.objects.items
    for (let triple = 0; triple < graph.size; triple++)
      if (predicates[triple] === words.type && subjects[triple]! >= 0)
        this.#uses[subjects[triple]!]! |= declared.get(objects[triple]!) ?? 0
  }

  #learnFrom(surroundings: Ontology): void {
    const { subjects, predicates, objects } = this.graph
    const learn = (term: Term) => {
      if (term < 0 || (this.#uses[term]! & asked) !== 0) return
      this.#uses[term]! |= asked
      if (this.isName(term)) surroundings.eachKind(term, kind => (this.#uses[term]! |= usesByKind[kind]))
    }
    for (const terms of [subjects, predicates, objects])
      for (let triple = 0; triple < this.graph.size; triple++) learn(terms.items[triple]!)
  }

  /** Undeclared properties, as of an import: how the text uses them tells what they are, the surest signs first. */
  #learnFromUse(): void {
    const { graph } = this
    const { words, table } = graph
    const subjects = graph.subjects.items
    const predicates = graph.predicates.items
    const objects = graph.objects.items
    const links = [words.subPropertyOf, words.equivalentProperty, words.propertyDisjointWith]
    const signs = [words.onProperty, words.propertyPredicate, words.assertionProperty, words.inverseOf]
    const lists = [words.propertyChainAxiom, words.hasKey]
    const triples = this.#triplesWith([...signs, ...lists, words.range, ...links])
    const property = (triple: number) => objects[triple]!
    const learn = (name: Term, use: number) => {
      if (name < 0 || use === 0 || this.isUsedAs(name, anyProperty)) return false
      this.#uses[name]! |= use
      return true
    }
    const related = new Map<Term, Term[]>()
    for (const each of links.flatMap(triples))
      for (const [one, other] of [
        [subjects[each]!, objects[each]!],
        [objects[each]!, subjects[each]!],
      ] as const) {
        const known = related.get(one)
        if (known) known.push(other)
        else related.set(one, [other])
      }
    const above = new Set(triples(words.subPropertyOf).map(each => objects[each]!))
    /**
     * Related properties are of one kind, unless the text contradicts itself. Properties of general vocabularies stand above both
     * kinds: they are both then, so that nothing is lost.
     */
    const spread = () => {
      let known = [...related.keys()].filter(each => this.isUsedAs(each, anyProperty))
      while (known.length > 0) {
        const found = new Map<Term, number>()
        for (const one of known)
          for (const other of related.get(one)!)
            found.set(other, (found.get(other) ?? 0) | (this.#uses[one]! & anyProperty))
        known = [...found].flatMap(([name, use]) =>
          ((use & (use - 1)) === 0 || (use === bothProperties && above.has(name))) && learn(name, use)
            ? [name]
            : [],
        )
      }
    }

    // Large ontologies have a restriction for every second class, nearly all of declared properties.
    const restrictions = triples(words.onProperty).filter(each => !this.isUsedAs(property(each), anyProperty))
    for (const each of restrictions) learn(property(each), this.#propertyKindBy(subjects[each]!))
    for (const each of triples(words.propertyPredicate)) {
      const isData = this.value(subjects[each]!, words.type) === words.DatavaluedPropertyAtom
      learn(property(each), isData ? uses.dataProperty : uses.objectProperty)
    }
    for (const each of triples(words.assertionProperty)) {
      const isData = this.value(subjects[each]!, words.targetValue) !== undefined
      learn(property(each), isData ? uses.dataProperty : uses.objectProperty)
    }
    for (const each of [...triples(words.inverseOf), ...triples(words.propertyChainAxiom)])
      for (const name of [subjects[each]!, ...this.#members(objects[each]!)]) learn(name, uses.objectProperty)
    for (const each of triples(words.range)) learn(subjects[each]!, this.#propertyKindByRange(objects[each]!))
    spread()

    // Numbers and keys restrict both kinds: the values decide.
    const restricted = new Set([
      ...restrictions.map(property),
      ...triples(words.hasKey).flatMap(each => this.#members(objects[each]!)),
    ])
    for (const name of restricted) if (name < 0 || this.isUsedAs(name, anyProperty)) restricted.delete(name)
    if (restricted.size > 0)
      for (let triple = 0; triple < graph.size; triple++)
        if (this.isLiteral(objects[triple]!) && restricted.has(predicates[triple]!))
          learn(predicates[triple]!, uses.dataProperty)
    for (const name of restricted) learn(name, uses.objectProperty)
    spread()

    // Whatever else is a property in the words of RDF can only annotate.
    const rdfProperty = table.name(rdf("Property"))
    for (let triple = 0; triple < graph.size; triple++)
      if (predicates[triple] === words.type && objects[triple] === rdfProperty)
        learn(subjects[triple]!, uses.annotationProperty)
  }

  /** Looks for all of the predicates at once; then gives the triples of each. */
  #triplesWith(wanted: readonly Term[]): (predicate: Term) => readonly number[] {
    const { predicates, size } = this.graph
    const found = wanted.map((): number[] => [])
    // The standard vocabulary has the lowest numbers.
    const places = new Uint8Array(Math.max(...wanted) + 1)
    for (const [index, predicate] of wanted.entries()) places[predicate] = index + 1
    for (let triple = 0; triple < size; triple++) {
      const place = places[predicates.items[triple]!]
      if (place) found[place - 1]!.push(triple)
    }
    return predicate => found[wanted.indexOf(predicate)] ?? []
  }

  /** The members of a list; a name counts as its only member. */
  #members(list: Term): Term[] {
    if (list >= 0) return [list]
    const { first, rest } = this.graph.words
    const members: Term[] = []
    for (let cell: Term | undefined = list; cell !== undefined && cell < 0; cell = this.value(cell, rest)) {
      const member = this.value(cell, first)
      // A circle has no end.
      if (member === undefined || members.length > this.graph.size) break
      members.push(member)
    }
    return members
  }

  #propertyKindByRange(range: Term): number {
    if (this.isRange(range)) return uses.dataProperty
    const { words, table } = this.graph
    const isClass = range < 0 || range === words.Thing || !isStandardIri(table.textAt(range))
    return isClass ? uses.objectProperty : 0
  }

  /** What the property of a restriction must be. */
  #propertyKindBy(restriction: Term): number {
    if (restriction >= 0) return 0
    const { words } = this.graph
    let use = 0
    this.eachTriple(restriction, (predicate, object) => {
      if (predicate === words.someValuesFrom || predicate === words.allValuesFrom)
        use = this.isRange(object) ? uses.dataProperty : uses.objectProperty
      else if (predicate === words.hasValue)
        use = this.isLiteral(object) ? uses.dataProperty : uses.objectProperty
      else if (predicate === words.onDataRange) use = uses.dataProperty
      else if (predicate === words.onClass || predicate === words.hasSelf) use = uses.objectProperty
    })
    return use
  }

  /** Whether a class expression or data range is certainly the latter. */
  isRange(term: Term): boolean {
    const { words, table } = this.graph
    if (term >= 0)
      return (
        this.isUsedAs(term, uses.datatype) || (this.isName(term) && isStandardDatatype(table.textAt(term)))
      )
    const type = this.value(term, words.type)
    if (
      type === words.Datatype ||
      type === words.DataRange ||
      this.value(term, words.onDatatype) !== undefined
    )
      return true
    const members = this.value(term, words.oneOf)
    const first = members === undefined || members >= 0 ? undefined : this.value(members, words.first)
    return first !== undefined && this.isLiteral(first)
  }
}

function isStandardDatatype(iri: Iri): boolean {
  return (
    iri.startsWith(namespaces.xsd) ||
    iri === rdfs("Literal") ||
    iri === owl("real") ||
    iri === owl("rational") ||
    (iri.startsWith(namespaces.rdf) && /#(?:PlainLiteral|XMLLiteral|HTML|langString|JSON)$/.test(iri))
  )
}
