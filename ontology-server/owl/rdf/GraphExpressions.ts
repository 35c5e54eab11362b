/*
 * Turns the blank nodes of a graph into numbered nodes of its table: class expressions, data
 * ranges and inverse properties. The public readers share one cached reading of a blank node,
 * which goes down into operands, fillers and lists by calling those same readers again; names skip
 * this and stand for themselves. Readings leave marks on expressions, list cells and facets.
 * `isPart` and `take` know nodes by these marks alone, so a term must be read before its triples
 * can be taken up.
 */
import { kindOf, nodeKinds } from "../AxiomTable.ts"
import { deepest } from "../TokenReader.ts"
import { rdfs } from "../vocabulary.ts"
import type { Graph, Term } from "./Graph.ts"
import { type GraphIndex, uses } from "./GraphIndex.ts"

/**
 * A new `Int32Array` is filled with 0, so blank nodes start as unread. Expression numbers are kept
 * one higher, so that expression 0 is not taken for an unread node: 0 is kept as 1, 41 as 42.
 */
const none = 0
const failed = -1
const underway = -2

const classExpressions = new Set(
  "ObjectIntersectionOf ObjectUnionOf ObjectComplementOf ObjectOneOf ObjectSomeValuesFrom ObjectAllValuesFrom ObjectHasValue ObjectHasSelf ObjectMinCardinality ObjectMaxCardinality ObjectExactCardinality DataSomeValuesFrom DataAllValuesFrom DataHasValue DataMinCardinality DataMaxCardinality DataExactCardinality"
    .split(" ")
    .map(kindOf)
    .concat(nodeKinds.NAME),
)
const dataRanges = new Set(
  "DataIntersectionOf DataUnionOf DataComplementOf DataOneOf DatatypeRestriction"
    .split(" ")
    .map(kindOf)
    .concat(nodeKinds.NAME),
)
const inverse = kindOf("ObjectInverseOf")
const someValuesFrom = kindOf("ObjectSomeValuesFrom")

/**
 * Finds the expressions that a graph tells by blank nodes. Notes on an expression are no part of it; a node that says more stays a
 * node.
 */
export class GraphExpressions {
  readonly #index: GraphIndex
  readonly #graph: Graph
  /** By triple: 1 when an axiom has taken it up. */
  readonly taken: Uint8Array
  /** By blank node: its expression + 1, or one of the three states above. */
  readonly #expressions: Int32Array
  /** By blank node: 1 for the cells of a list and for facets. */
  readonly #cells: Uint8Array
  readonly #expressionTypes: ReadonlySet<Term>
  readonly #axiomPredicates: ReadonlySet<Term>
  /** By number: 1 for both kinds of words that tell axioms. */
  readonly #axiomWords: Uint8Array
  /** What is known of predicates so far. */
  readonly #notePredicates = new Map<Term, boolean>()
  #depth = 0

  /** `axiomPredicates` and `axiomTypes` tell axioms about an expression and are no part of it. */
  constructor(index: GraphIndex, axiomPredicates: ReadonlySet<Term>, axiomTypes: ReadonlySet<Term>) {
    const { graph } = index
    const { words } = graph
    this.#index = index
    this.#graph = graph
    this.taken = new Uint8Array(graph.size)
    this.#expressions = new Int32Array(graph.labels.length)
    this.#cells = new Uint8Array(graph.labels.length)
    this.#axiomPredicates = axiomPredicates
    this.#axiomWords = new Uint8Array(Math.max(...axiomPredicates, ...axiomTypes) + 1)
    for (const word of [...axiomPredicates, ...axiomTypes]) this.#axiomWords[word] = 1
    this.#expressionTypes = new Set([
      words.Class,
      words.Restriction,
      words.Datatype,
      words.DataRange,
      words.ObjectProperty,
      graph.table.name(rdfs("Class")),
      ...axiomTypes,
    ])
  }

  /** The number of the class expression, data range or property in `graph.table`; undefined when the term is none. */
  class(term: Term): number | undefined {
    return this.#of(term, classExpressions)
  }
  range(term: Term): number | undefined {
    return this.#of(term, dataRanges)
  }
  property(term: Term): number | undefined {
    if (this.#index.isName(term)) return term
    const expression = term < 0 ? this.#expression(term) : undefined
    return expression !== undefined && this.#graph.table.nodes.kind(expression) === inverse
      ? expression
      : undefined
  }

  /**
   * The members in order, or undefined when the chain is broken; `nil` alone gives an empty array.
   * A cell needs one first and one rest, and may have a type besides.
   */
  list(start: Term): Term[] | undefined {
    const graph = this.#graph
    const { first: firstOf, rest: restOf, nil, type } = graph.words
    const members: Term[] = []
    const cells: Term[] = []
    let cell = start
    while (cell !== nil) {
      // A name or literal other than `nil` cannot be a cell. A chain without a circle has at most
      // as many cells as the graph has blank nodes, so a longer one goes round.
      if (cell >= 0 || cells.length > graph.labels.length) return undefined
      let first: Term | undefined
      let rest: Term | undefined
      // A second first or rest is counted here as well, so an ambiguous cell fails the list.
      let others = 0
      this.#index.eachTriple(cell, (predicate, object) => {
        if (predicate === firstOf && first === undefined) first = object
        else if (predicate === restOf && rest === undefined) rest = object
        else if (predicate !== type) others++
      })
      if (first === undefined || rest === undefined || others > 0) return undefined
      members.push(first)
      cells.push(cell)
      cell = rest
    }
    // Marked only once the end is reached, so that a broken chain leaves no marks behind.
    for (const each of cells) this.#cells[~each] = 1
    return members
  }

  /** All members by the same reading, or undefined when one of them has none. */
  listOf(start: Term, read: (term: Term) => number | undefined): number[] | undefined {
    const members = this.list(start)?.map(read)
    return members?.every(member => member !== undefined) ? members : undefined
  }

  /** Whether a blank node stands for an expression or a part of one. */
  isPart(blank: Term): boolean {
    // Only a successful reading puts a number above 0 or a cell mark here; the three states are 0
    // or less.
    return this.#expressions[~blank]! > none || this.#cells[~blank] === 1
  }

  /**
   * Marks the triples of an expression or list that an axiom has taken up; other axioms about it stay to be read. Whoever wants the
   * notes on it gets their triples, else they stay too.
   */
  take(term: Term, notes?: number[]): void {
    const { type } = this.#graph.words
    const waiting = [term]
    for (let next = waiting.pop(); next !== undefined; next = waiting.pop()) {
      if (next >= 0 || !this.isPart(next)) continue
      this.#index.eachTriple(next, (predicate, object, triple) => {
        // For a type triple the object is the word that counts, otherwise the predicate. A triple
        // taken before ends the walk here, which also stops circles.
        if (this.taken[triple] === 1 || this.#axiomWords[predicate === type ? object : predicate] === 1)
          return
        // Cells are left out of the test: the predicate of a facet could pass for a note, yet its
        // triple belongs to the expression.
        if (this.#cells[~next] === 0 && this.#isNote(predicate)) {
          if (!notes) return
          notes.push(triple)
        }
        this.taken[triple] = 1
        waiting.push(object)
      })
    }
  }

  #isNote(predicate: Term): boolean {
    let isNote = this.#notePredicates.get(predicate)
    if (isNote === undefined) {
      isNote = predicate !== this.#graph.words.type && this.#index.annotates(predicate)
      this.#notePredicates.set(predicate, isNote)
    }
    return isNote
  }

  /**
   * The reading does not depend on what the caller hopes for; the kind is compared afterwards. A
   * node that tells a union of data ranges therefore gives undefined as a class and its number as
   * a range, from one cached result.
   */
  #of(term: Term, kinds: ReadonlySet<number>): number | undefined {
    if (term >= 0) return this.#index.isName(term) ? term : undefined
    const expression = this.#expression(term)
    return expression !== undefined && kinds.has(this.#graph.table.nodes.kind(expression))
      ? expression
      : undefined
  }

  #expression(blank: Term): number | undefined {
    const known = this.#expressions[~blank]!
    if (known > none) return known - 1
    if (known !== none || this.#depth >= deepest) return undefined
    // Set before the reading, to end circles: with A as complement of B and B as complement of A,
    // reading A reaches B, which asks for A, finds this state and fails, and then A fails too.
    this.#expressions[~blank] = underway
    this.#depth++
    const expression = this.#readExpression(blank)
    this.#depth--
    this.#expressions[~blank] = expression === undefined ? failed : expression + 1
    return expression
  }

  /** Undefined for a node that is no expression, or says more than one. */
  #readExpression(blank: Term): number | undefined {
    const { table, words } = this.#graph
    // The frequent form is tried first, without building a map. Its failure does not settle the
    // matter: the node is then read in full.
    const usual = this.#readUsualRestriction(blank)
    if (usual !== undefined) return usual
    const values = new Map<Term, Term>()
    let isData = false
    let isPlain = true
    this.#index.eachTriple(blank, (predicate, object) => {
      if (predicate === words.type) {
        // Types do not go into `values`: they tell data from objects, and one outside
        // `#expressionTypes` makes the node more than an expression.
        isData ||= object === words.Datatype || object === words.DataRange
        isPlain &&= this.#expressionTypes.has(object)
      } else if (this.#axiomPredicates.has(predicate) || this.#isNote(predicate)) return
      else if (values.has(predicate)) isPlain = false
      else values.set(predicate, object)
    })
    if (!isPlain) return undefined
    if (values.has(words.onProperty)) return this.#readRestriction(values)
    if (values.has(words.onDatatype)) {
      const facets = this.listOf(values.get(words.withRestrictions) ?? 0, term => this.#facet(term))
      const datatype = values.get(words.onDatatype)!
      if (!facets || values.size > 2 || !this.#index.isName(datatype)) return undefined
      return table.node(kindOf("DatatypeRestriction"), datatype, table.set(facets))
    }
    // One value is wanted: a node with only types or notes has 0, one with both unionOf and
    // complementOf has 2, and neither is an expression. The zeros just let the pattern work on an
    // empty map.
    const [[predicate, object] = [0, 0]] = values
    return values.size === 1
      ? this.combination(predicate, object, isData || this.#index.isRange(blank))
      : undefined
  }

  /** "Property some Class", as most expressions of large ontologies are; undefined for everything else. */
  #readUsualRestriction(blank: Term): number | undefined {
    const { words, predicates, objects, table } = this.#graph
    let property = -1
    let filler = -1
    for (let triple = this.#index.firstTriple(blank); triple >= 0; triple = this.#index.nextTriple(triple)) {
      const predicate = predicates.items[triple]!
      const object = objects.items[triple]!
      if (predicate === words.onProperty && property < 0) property = object
      else if (predicate === words.someValuesFrom && filler < 0) filler = object
      else if (predicate !== words.type || object !== words.Restriction) return undefined
    }
    // The property must not be a data property as well, nor the filler a datatype as well; such
    // doubts are left to `quantifier`.
    const isUsual =
      this.#index.isUsedAs(property, uses.objectProperty) &&
      !this.#index.isUsedAs(property, uses.dataProperty) &&
      this.#index.isName(filler) &&
      this.#index.isUsedAs(filler, uses.class) &&
      !this.#index.isUsedAs(filler, uses.datatype)
    return isUsual ? table.nodes.intern(someValuesFrom, [property, filler]) : undefined
  }

  /** The expression that a single triple tells, as "unionOf (A B)". */
  combination(predicate: Term, object: Term, isData: boolean): number | undefined {
    const { table, words } = this.#graph
    const nary = (type: string, read: (term: Term) => number | undefined) => {
      const operands = this.listOf(object, read)
      // An empty array is truthy, so an empty list still makes a node; only an unreadable one
      // gives undefined.
      return operands && table.node(kindOf(type), table.set(operands))
    }
    const unary = (type: string, operand: number | undefined) =>
      operand === undefined ? undefined : table.node(kindOf(type), operand)
    const operand = (term: Term) => (isData ? this.range(term) : this.class(term))
    switch (predicate) {
      case words.inverseOf:
        return this.#index.isName(object) ? table.node(inverse, object) : undefined
      case words.intersectionOf:
        return nary(isData ? "DataIntersectionOf" : "ObjectIntersectionOf", operand)
      case words.unionOf:
        return nary(isData ? "DataUnionOf" : "ObjectUnionOf", operand)
      case words.complementOf:
        return unary(isData ? "DataComplementOf" : "ObjectComplementOf", operand(object))
      case words.datatypeComplementOf:
        return unary("DataComplementOf", this.range(object))
      case words.oneOf:
        // One member of the wrong sort fails the list: a literal is no individual, and a name is
        // no literal. Blank members of the object form are given names by `individual` on the way.
        return isData
          ? nary("DataOneOf", term => (this.#index.isLiteral(term) ? term : undefined))
          : nary("ObjectOneOf", term => this.#index.individual(term))
      default:
        return undefined
    }
  }

  #facet(blank: Term): number | undefined {
    const { table } = this.#graph
    const facets: number[] = []
    if (blank < 0)
      this.#index.eachTriple(blank, (facet, value) => {
        // The -1 keeps a value that is no literal in the count. A node with minInclusive 5 gives
        // one facet; with maxInclusive 9 besides, there are two entries and the node is refused.
        facets.push(this.#index.isLiteral(value) ? table.node(kindOf("Facet"), facet, value) : -1)
      })
    const [facet = -1] = facets
    if (facets.length !== 1 || facet < 0) return undefined
    this.#cells[~blank] = 1
    return facet
  }

  #readRestriction(values: ReadonlyMap<Term, Term>): number | undefined {
    const { table, words } = this.#graph
    const property = this.property(values.get(words.onProperty)!)
    if (property === undefined) return undefined
    const onClass = values.get(words.onClass)
    const onRange = values.get(words.onDataRange)
    const isQualified = onClass !== undefined || onRange !== undefined
    // onProperty and one condition make 2, onClass or onDataRange a third. A node with
    // minCardinality 1 and maxCardinality 3 has 3 values but no filler and is refused, since one
    // restriction could not hold both.
    if (values.size !== (isQualified ? 3 : 2)) return undefined
    const isFor = (use: number) => this.#index.isUsedAs(property, use)
    // Both are false for a property with both uses or with neither; the filler has to decide then.
    const usedForData = isFor(uses.dataProperty) && !isFor(uses.objectProperty)
    const usedForObjects = isFor(uses.objectProperty) && !isFor(uses.dataProperty)

    const quantifier = (name: "SomeValuesFrom" | "AllValuesFrom", filler: Term) => {
      // Of a name that is a class and a datatype, the property tells which is meant.
      const isClass = usedForObjects && filler >= 0 && this.#index.isUsedAs(filler, uses.class)
      // A name that is class and datatype is read as a class when the property is used for objects
      // alone, and as a data range otherwise.
      const isData = usedForData || (!isClass && this.#index.isRange(filler))
      const node = isData ? this.range(filler) : this.class(filler)
      return node === undefined
        ? undefined
        : table.node(kindOf(`${isData ? "Data" : "Object"}${name}`), property, node)
    }
    /** On a line of its own a value has blanks around it. */
    const textOf = (value: Term) => (this.#index.isLiteral(value) ? table.textAt(value).trim() : "")
    const cardinality = (name: "Min" | "Max" | "Exact", number: Term, mustBeQualified: boolean) => {
      const count = textOf(number)
      const isData = onRange !== undefined || (usedForData && onClass === undefined)
      const filler = isData ? this.range(onRange ?? words.Literal) : this.class(onClass ?? words.Thing)
      // At most 15 digits, as these stay exact in a JavaScript number. The last test refuses
      // minCardinality with a filler and minQualifiedCardinality without one.
      if (!/^\+?\d{1,15}$/.test(count) || filler === undefined || mustBeQualified !== isQualified)
        return undefined
      const kind = kindOf(`${isData ? "Data" : "Object"}${name}Cardinality`)
      // Signs and leading zeros go: "+03" becomes 3 and is kept as "3", so that equal counts look
      // alike.
      return table.node(kind, table.text(String(Number(count))), property, filler)
    }

    for (const [predicate, object] of values)
      switch (predicate) {
        case words.someValuesFrom:
          return quantifier("SomeValuesFrom", object)
        case words.allValuesFrom:
          return quantifier("AllValuesFrom", object)
        case words.hasValue:
          return this.#index.isLiteral(object)
            ? table.node(kindOf("DataHasValue"), property, object)
            : table.node(kindOf("ObjectHasValue"), property, this.#index.individual(object)!)
        case words.hasSelf:
          // Only the text "true" counts, so hasSelf with "1" or "false" tells no expression.
          return textOf(object) === "true" ? table.node(kindOf("ObjectHasSelf"), property) : undefined
        case words.minCardinality:
          return cardinality("Min", object, false)
        case words.maxCardinality:
          return cardinality("Max", object, false)
        case words.cardinality:
          return cardinality("Exact", object, false)
        case words.minQualifiedCardinality:
          return cardinality("Min", object, true)
        case words.maxQualifiedCardinality:
          return cardinality("Max", object, true)
        case words.qualifiedCardinality:
          return cardinality("Exact", object, true)
      }
    return undefined
  }
}
