/*
 * Turns the triples of a graph into axioms of an ontology in several passes over the same arrays.
 * A survey finds the header and the annotating nodes, rules are read, and then each triple not yet
 * taken up is offered to a reader chosen by its predicate or type. Readers build axioms from
 * expressions and give undefined when a part does not fit. Annotations are attached after that,
 * and a last pass states the axioms and keeps the remaining triples. The passes share `taken`,
 * `axioms`, `annotated` and `notes`, so their order matters. Blank nodes are negative terms, names
 * and literals are not.
 */
import { kindOf, nodeKinds } from "../AxiomTable.ts"
import type { EntityKind } from "../axioms.ts"
import type { Ontology } from "../Ontology.ts"
import { isStandardIri, owl, xsd } from "../vocabulary.ts"
import type { Graph, Term } from "./Graph.ts"
import { GraphExpressions } from "./GraphExpressions.ts"
import { GraphIndex, uses } from "./GraphIndex.ts"
import { readRules } from "./graphRules.ts"

/**
 * Looked up once, as the main loop needs it for a large share of the triples.
 */
const annotationAssertion = kindOf("AnnotationAssertion")

/**
 * Narrows the type for `make` and `setOf`. It compares with undefined and not by truth, because 0
 * is a valid number of a term.
 */
function isComplete(parts: readonly (number | undefined)[]): parts is readonly number[] {
  return !parts.includes(undefined)
}

interface GraphPart {
  readonly surroundings: Ontology
  /**
   * An annotated axiom is reported with the first triple of the node that annotates it. The plain
   * axiom is reported for its own triple even when just the annotated form is stated.
   */
  readonly tell: (axiom: number, triple: number) => void
}

/**
 * States in an ontology what a graph says in OWL 2. The graph must have been read into the ontology's own table.
 * Triples that are no axioms stay triples, so that nothing is lost.
 *
 * Of a part of a larger text `part` says what its names are elsewhere, and hears which triple tells which axiom.
 */
export function readGraph(graph: Graph, ontology: Pick<Ontology, "state">, part?: GraphPart): void {
  const { table, words } = graph
  const subjects = graph.subjects.items
  const predicates = graph.predicates.items
  const objects = graph.objects.items

  // The values are the kind names used within `Declaration`, which differ from the OWL word in one
  // case: `owl:DatatypeProperty` becomes "DataProperty".
  const declarations = new Map<Term, EntityKind>([
    [words.Class, "Class"],
    [words.Datatype, "Datatype"],
    [words.ObjectProperty, "ObjectProperty"],
    [words.DatatypeProperty, "DataProperty"],
    [words.AnnotationProperty, "AnnotationProperty"],
    [words.NamedIndividual, "NamedIndividual"],
  ])
  // The values are beginnings of axiom names. `readType` adds the kind of property: "Functional"
  // and "Object" give "FunctionalObjectProperty".
  const characteristics = new Map<Term, string>([
    [words.FunctionalProperty, "Functional"],
    [words.InverseFunctionalProperty, "InverseFunctional"],
    [words.TransitiveProperty, "Transitive"],
    [words.SymmetricProperty, "Symmetric"],
    [words.AsymmetricProperty, "Asymmetric"],
    [words.ReflexiveProperty, "Reflexive"],
    [words.IrreflexiveProperty, "Irreflexive"],
  ])
  /** Axioms told by one triple, by its predicate. Their subject may be an expression. */
  const tripleAxioms = new Map<Term, (subject: Term, value: Term) => number | undefined>([
    [words.subClassOf, (one, other) => make("SubClassOf", classOf(one), classOf(other))],
    [words.equivalentClass, readEquivalentClass],
    [words.disjointWith, (one, other) => make("DisjointClasses", setOf(classOf(one), classOf(other)))],
    [words.disjointUnionOf, (one, list) => make("DisjointUnion", classOf(one), listOf(list, classOf))],
    [words.hasKey, readKey],
    [words.subPropertyOf, readSubProperty],
    [words.equivalentProperty, (one, other) => readPropertyPair("Equivalent", one, other)],
    [words.propertyDisjointWith, (one, other) => readPropertyPair("Disjoint", one, other)],
    [words.propertyChainAxiom, readChain],
    [words.domain, readDomain],
    [words.range, readRange],
  ])
  /** Axioms told by a blank node of a type of its own, with the predicates that they take up. */
  const nodeAxioms = new Map<Term, (node: Term) => number | undefined>([
    [
      words.AllDisjointClasses,
      node => make("DisjointClasses", listOf(index.value(node, words.members), classOf)),
    ],
    [words.AllDisjointProperties, readDisjointProperties],
    [words.AllDifferent, readAllDifferent],
    [words.NegativePropertyAssertion, readNegativeAssertion],
  ])
  // Predicates that make up an axiom told by a node. `annotationsOf` skips them, so whatever else
  // the node says counts as an annotation: of an `owl:AllDisjointClasses` node with `owl:members`
  // and `rdfs:comment`, the comment alone.
  const structure = new Set([
    words.type,
    words.annotatedSource,
    words.annotatedProperty,
    words.annotatedTarget,
    words.members,
    words.distinctMembers,
    words.sourceIndividual,
    words.assertionProperty,
    words.targetIndividual,
    words.targetValue,
    words.body,
    words.head,
  ])

  // The functions in the maps above use `index` and the constants below, which works because none
  // of them runs before these are set. The calls that start the reading therefore have to stay
  // below.
  const index = new GraphIndex(graph, part?.surroundings)
  const expressions = new GraphExpressions(
    index,
    new Set(tripleAxioms.keys()),
    new Set(characteristics.keys()),
  )
  // By triple: 1 when an expression, a list or an annotating node has used it up. This array
  // belongs to `expressions` and is also written here; a triple marked in it is not kept as a
  // triple by the last pass.
  const { taken } = expressions
  const classOf = (term: Term) => expressions.class(term)
  const rangeOf = (term: Term) => expressions.range(term)
  const propertyOf = (term: Term) => expressions.property(term)
  const individual = (term: Term) => index.individual(term)

  /** By triple: its axiom + 1. */
  const axioms = new Int32Array(graph.size)
  /** By axiom: the same with its annotations. */
  const annotated = new Map<number, number[]>()
  /** By axiom: what is noted on its expressions. */
  const notes = new Map<number, number[]>()
  // Annotating nodes that have been applied. It also ends the recursion in `annotationsOf` when
  // such nodes refer to themselves or to one another.
  const usedAnnotations = new Set<Term>()
  const { header, annotatedAxioms, annotatedAnnotations } = survey()

  // Has to run before the main loop, which skips the triples that are marked here.
  takeNamelessHeader()
  // Rules are stated at once and do not go through `axioms`. What gets marked as taken on the way
  // is skipped by the loop below.
  readRules(index, expressions, annotationsOf, (rule, node) => {
    ontology.state(rule)
    part?.tell(rule, index.firstTriple(node))
  })
  // First pass. Statements about blank nodes that are neither a type nor one of `tripleAxioms` are
  // passed over, since a later triple may still take the node as an expression. `_:x
  // owl:onProperty :p` waits in this way until `:A rdfs:subClassOf _:x` is read.
  for (let triple = 0; triple < graph.size; triple++) {
    if (taken[triple] === 1) continue
    const subject = subjects[triple]!
    const predicate = predicates[triple]!
    const value = objects[triple]!
    // Most of a large ontology are plain annotations. The language's own words are none, whatever is said of them.
    if (
      subject >= 0 &&
      value >= 0 &&
      subject !== header &&
      index.isAnnotationProperty(predicate) &&
      predicate !== words.type &&
      !tripleAxioms.has(predicate)
    )
      axioms[triple] = table.nodes.intern(annotationAssertion, [predicate, subject, value]) + 1
    else if (subject >= 0 || subject === header || tripleAxioms.has(predicate)) readTriple(triple)
    else if (predicate === words.type) readNode(subject, value, triple)
  }
  // Runs after the first pass, because `annotate` adds the notes collected there. With a label "b"
  // on the expression and a label "a" on the `owl:Axiom` node, one axiom with both results instead
  // of two with one each.
  annotatedAxioms.forEach(readAnnotatedAxiom)
  for (const [axiom, annotations] of notes)
    if (!annotated.has(axiom)) annotated.set(axiom, [table.annotated(axiom, annotations)])
  // What is still said about blank nodes is about individuals without a name.
  for (let triple = 0; triple < graph.size; triple++)
    if (subjects[triple]! < 0 && axioms[triple] === 0 && taken[triple] === 0) readTriple(triple)

  // Nothing from `axioms` is stated before this point, because an annotated form replaces the
  // plain one and may turn up late. A triple without an axiom that nothing has taken is kept as it
  // is.
  for (let triple = 0; triple < graph.size; triple++) {
    const axiom = axioms[triple]! - 1
    if (axiom >= 0) part?.tell(axiom, triple)
    if (axiom < 0 && taken[triple] === 0) keep(triple)
    else if (axiom >= 0 && !annotated.has(axiom)) ontology.state(axiom)
  }
  // Two nodes that annotate the same axiom give two variants, and both are stated.
  for (const variants of annotated.values()) for (const axiom of variants) ontology.state(axiom)
  // An expression that something else refers to as a node stays a node too.
  for (const node of index.named)
    if (expressions.isPart(node))
      index.eachTriple(node, (_, __, triple) => {
        // Triples that tell an axiom are left out, or the same thing would be said twice.
        if (axioms[triple] === 0) keep(triple)
      })

  /** The ontology's own node, and the nodes that annotate axioms or other annotations. */
  function survey() {
    const headers: Term[] = []
    const imported = new Set<Term>()
    const annotatedAxioms: Term[] = []
    const annotatedAnnotations = new Map<Term, Term[]>()
    for (let triple = 0; triple < graph.size; triple++) {
      const subject = subjects[triple]!
      const value = objects[triple]!
      // An ontology that imports itself does not count as imported; otherwise it would lose its
      // place as the header.
      if (predicates[triple] === words.imports && value !== subject) imported.add(value)
      if (predicates[triple] !== words.type) continue
      if (value === words.Ontology) headers.push(subject)
      else if (value === words.Axiom && subject < 0) annotatedAxioms.push(subject)
      else if (value === words.Annotation && subject < 0) {
        // An annotation without a source is filed under itself, so that the map needs no entry for
        // a missing key.
        const source = index.value(subject, words.annotatedSource) ?? subject
        const others = annotatedAnnotations.get(source)
        if (others) others.push(subject)
        else annotatedAnnotations.set(source, [subject])
      }
    }
    // Where a text describes several ontologies, the first that no other imports is the header. If
    // A imports B and both are typed, it is A. If they import each other, the first one found is
    // used.
    const header = headers.find(each => !imported.has(each)) ?? headers[0]
    // The header's annotations stand in for axioms.
    if (header !== undefined) annotatedAxioms.push(...(annotatedAnnotations.get(header) ?? []))
    return { header, annotatedAxioms, annotatedAnnotations }
  }

  /** What else is said about an ontology without a name makes its header: that it is one need not be said twice. */
  function takeNamelessHeader(): void {
    // A header with a name keeps its type triple, which becomes the `OntologyIri` axiom.
    if (header === undefined || header >= 0) return
    // Collected first, since it is not known before the last triple of the node whether it says
    // anything else.
    const typeTriples: number[] = []
    let isDescribed = false
    index.eachTriple(header, (predicate, value, triple) => {
      if (predicate === words.type && value === words.Ontology) typeTriples.push(triple)
      else isDescribed = true
    })
    // When the type is all there is, it stays unmarked and is kept as a triple, so that the
    // statement is not lost.
    if (isDescribed) for (const triple of typeTriples) taken[triple] = 1
  }

  function readTriple(triple: number): void {
    const subject = subjects[triple]!
    const value = objects[triple]!
    const axiom = readAxiom(subject, predicates[triple]!, value)
    // Nothing is marked as taken when reading fails. The triples of the expressions involved then
    // remain available and are kept in the end.
    if (axiom === undefined) return
    // A fresh array is full of zeros, so 0 has to mean "no axiom" and the number is stored one
    // higher.
    axioms[triple] = axiom + 1
    if (subject >= 0 && value >= 0) return
    const noted: number[] = []
    // `take` marks the triples of the expression and puts into `noted` those that are remarks on
    // it, such as an `rdfs:comment` on a restriction.
    if (subject < 0) expressions.take(subject, noted)
    if (value < 0) expressions.take(value, noted)
    if (noted.length === 0) return
    const annotations = noted.map(each =>
      table.node(nodeKinds.ANNOTATION, predicates[each]!, annotationValue(objects[each]!)),
    )
    // Added to what is there, as several triples may tell the same axiom, each with its own notes.
    notes.set(axiom, [...(notes.get(axiom) ?? []), ...annotations])
  }

  /** An axiom that a blank node tells as a whole, or a characteristic of an inverse property. */
  function readNode(node: Term, type: Term, triple: number): void {
    // `_:x owl:inverseOf :q ; a owl:FunctionalProperty` ends here. Such a type is no key of
    // `nodeAxioms`, so the function returns after this.
    if (characteristics.has(type)) readTriple(triple)
    const axiom = nodeAxioms.get(type)?.(node)
    // A node that could not be read, for instance because its list is broken, keeps its triples.
    if (axiom === undefined) return
    axioms[triple] = axiom + 1
    takeNode(node)
    // Another node may say the same with annotations.
    if (!annotate(axiom, node)) ontology.state(axiom)
  }

  // Builds the axiom again from source, property and target, so it does not depend on finding the
  // plain triple. Equal parts give the same number, under which the first pass may have left
  // notes.
  function readAnnotatedAxiom(node: Term): void {
    const source = index.value(node, words.annotatedSource)
    const predicate = index.value(node, words.annotatedProperty)
    const target = index.value(node, words.annotatedTarget)
    if (source === undefined || predicate === undefined || target === undefined) return
    // A literal cannot be the subject of an axiom, and a property has to have a name; otherwise
    // the node stays as triples.
    if (index.isLiteral(source) || !index.isName(predicate)) return
    const axiom = readAxiom(source, predicate, target)
    if (axiom === undefined) return
    takeNode(node)
    annotate(axiom, node)
  }

  /** False when the node has nothing to add. */
  function annotate(axiom: number, node: Term): boolean {
    // The set removes an annotation that stands both on the node and on an expression of the
    // axiom.
    const annotations = [...new Set([...annotationsOf(node), ...(notes.get(axiom) ?? [])])]
    if (annotations.length === 0) return false
    const variant = table.annotated(axiom, annotations)
    part?.tell(variant, index.firstTriple(node))
    // Having an entry here also tells the last pass not to state the plain axiom.
    const variants = annotated.get(axiom)
    if (variants) variants.push(variant)
    else annotated.set(axiom, [variant])
    return true
  }

  /** Marks all triples of a node, and the lists and expressions that it names. */
  function takeNode(node: Term): void {
    index.eachTriple(node, (_, value, triple) => {
      taken[triple] = 1
      if (value < 0) expressions.take(value)
    })
  }

  // Looks for nodes that annotate the annotation itself, and nests what they say. For a label "c"
  // with two such nodes, commented "1" and "2", the result is two annotations, each label "c" with
  // one of the comments; the plain label is not added.
  function annotationsOf(node: Term): number[] {
    const annotations = new Set<number>()
    index.eachTriple(node, (predicate, value) => {
      if (structure.has(predicate)) return
      const annotation = table.node(nodeKinds.ANNOTATION, predicate, annotationValue(value))
      // Both predicate and value have to agree, as a node can carry several labels and just one of
      // them may be annotated.
      const nested = (annotatedAnnotations.get(node) ?? []).filter(
        each =>
          index.value(each, words.annotatedProperty) === predicate &&
          index.value(each, words.annotatedTarget) === value,
      )
      if (nested.length === 0) annotations.add(annotation)
      // The same annotation may stand there several times, each annotated in another way.
      for (const each of nested) {
        // Noted before the recursive call below, so that a circle of annotations ends. A node met
        // again contributes the annotation without its nested ones.
        const isNew = !usedAnnotations.has(each)
        usedAnnotations.add(each)
        takeNode(each)
        annotations.add(isNew ? table.annotated(annotation, annotationsOf(each)) : annotation)
      }
    })
    return [...annotations]
  }

  // Chooses the reader but does not record the result, so that single triples and `owl:Axiom`
  // nodes can both use it. The header is tested before `tripleAxioms`, as what is said of an
  // ontology is no axiom about a class or property.
  function readAxiom(subject: Term, predicate: Term, value: Term): number | undefined {
    if (predicate === words.type) return subject === header ? readHeaderType(value) : readType(subject, value)
    if (subject === header) return readHeader(predicate, value)
    const read = tripleAxioms.get(predicate)
    if (read) return read(subject, value)
    return readAssertion(subject, predicate, value)
  }

  function readHeaderType(type: Term): number | undefined {
    // A named header may have further types; these are read like those of other names.
    if (type !== words.Ontology) return header! >= 0 ? readType(header!, type) : undefined
    // An ontology without a name has nothing to say here.
    return header! >= 0 ? make("OntologyIri", header) : make("OntologyIri", undefined)
  }

  function readHeader(predicate: Term, value: Term): number | undefined {
    // An import has to be a name. For a blank node or a literal `nameOf` gives undefined, and the
    // triple is kept.
    if (predicate === words.imports) return make("Import", nameOf(value))
    if (predicate === words.versionIRI) return make("VersionIri", nameOf(value))
    return isReserved(predicate) ? undefined : make("OntologyAnnotation", predicate, annotationValue(value))
  }

  function readType(subject: Term, type: Term): number | undefined {
    const declared = declarations.get(type)
    // Something without a name cannot be declared.
    if (declared) return subject < 0 ? undefined : make("Declaration", table.text(declared), subject)
    if (type === words.DeprecatedClass || type === words.DeprecatedProperty)
      return readDeprecated(subject, type)
    const characteristic = characteristics.get(type)
    if (characteristic) {
      // Of the characteristics just "Functional" also exists for data properties. A property used
      // in both ways counts as an object property, because `kindOfProperty` tests that first.
      const isData = characteristic === "Functional" && kindOfProperty(subject) === "Data"
      if (!isData && kindOfProperty(subject) !== "Object") return undefined
      return make(`${characteristic}${isData ? "Data" : "Object"}Property`, propertyOf(subject))
    }
    // Other words of the standards, such as `rdfs:Class`, are no classes to be a member of, and
    // their triples are kept. `owl:Thing` and `owl:Nothing` are standard names too but real
    // classes, hence the exception.
    return type !== words.Thing && type !== words.Nothing && isReserved(type)
      ? undefined
      : make("ClassAssertion", classOf(type), individual(subject))
  }

  /** How OWL 1 says that something is out of use; of a class it also says that it is one. */
  function readDeprecated(subject: Term, type: Term): number | undefined {
    // One triple tells two axioms here, but a reader can return just one. The declaration is
    // therefore stated directly.
    const declaration = table.node(kindOf("Declaration"), table.text("Class"), subject)
    if (type === words.DeprecatedClass && subject >= 0) ontology.state(declaration)
    const isSo = table.literal("true", undefined, table.name(xsd("boolean")))
    return make("AnnotationAssertion", table.name(owl("deprecated")), individual(subject), isSo)
  }

  function readAssertion(subject: Term, predicate: Term, value: Term): number | undefined {
    const isAnnotation = index.isUsedAs(predicate, uses.annotationProperty)
    // An annotation property may also be used as an object or data property. Then the subject
    // decides: with an individual it is a property assertion, otherwise an annotation.
    const isIndividual = !isAnnotation || index.isUsedAs(subject, uses.individual)
    if (index.isLiteral(value)) {
      if (isIndividual && index.isUsedAs(predicate, uses.dataProperty))
        return make("DataPropertyAssertion", predicate, individual(subject), value)
    } else if (isIndividual && index.isUsedAs(predicate, uses.objectProperty))
      return make("ObjectPropertyAssertion", predicate, individual(subject), individual(value))
    if (isAnnotation)
      return make("AnnotationAssertion", predicate, individual(subject), annotationValue(value))
    // A predicate with no known kind becomes an annotation. One that is known as an object or data
    // property but has an unfitting value, such as a literal for an object property, gives no
    // axiom.
    if (!isReserved(predicate))
      return index.isUsedAs(predicate, uses.objectProperty | uses.dataProperty)
        ? undefined
        : make("AnnotationAssertion", predicate, individual(subject), annotationValue(value))
    switch (predicate) {
      case words.sameAs:
        return make("SameIndividual", setOf(individual(subject), individual(value)))
      case words.differentFrom:
        return make("DifferentIndividuals", setOf(individual(subject), individual(value)))
      case words.inverseOf:
        // A blank node on the left is an expression: the inverse itself.
        return subject < 0 ? undefined : make("InverseObjectProperties", setOf(subject, propertyOf(value)))
    }
    // In OWL 1 a class or datatype could be its own definition.
    const isDatatype = index.isUsedAs(subject, uses.datatype)
    // `:A owl:unionOf ( :B :C )` says that :A is equivalent to the union. With any other standard
    // predicate, or a blank subject, the definition is undefined and so is the result.
    const definition = subject < 0 ? undefined : expressions.combination(predicate, value, isDatatype)
    return isDatatype
      ? make("DatatypeDefinition", subject, definition)
      : make("EquivalentClasses", setOf(subject, definition))
  }

  function readEquivalentClass(one: Term, other: Term): number | undefined {
    // Without a known use of the left name, the right side decides: if it is a range of data, the
    // name is taken for a datatype.
    const isDatatype =
      index.isUsedAs(one, uses.datatype) ||
      (one >= 0 && !index.isUsedAs(one, uses.class) && index.isRange(other))
    return isDatatype
      ? make("DatatypeDefinition", nameOf(one), rangeOf(other))
      : make("EquivalentClasses", setOf(classOf(one), classOf(other)))
  }

  // The list in the graph mixes both kinds of properties, while the axiom has a set for each,
  // first the object properties. `( :p )` with an object property gives `(:p) ()`. A property of
  // unknown kind goes into the first set.
  function readKey(keyed: Term, list: Term): number | undefined {
    const properties = expressions.listOf(list, propertyOf)
    if (!properties) return undefined
    const isData = (property: number) => kindOfProperty(property) === "Data"
    return make(
      "HasKey",
      classOf(keyed),
      table.set(properties.filter(property => !isData(property))),
      table.set(properties.filter(isData)),
    )
  }

  function readSubProperty(one: Term, other: Term): number | undefined {
    // Both properties have to share a kind. Without one, undefined is passed on and the triple is
    // kept.
    const kind = kindOfProperty(one, other)
    return kind && make(`Sub${kind}PropertyOf`, propertyOf(one), propertyOf(other))
  }

  function readPropertyPair(relation: "Equivalent" | "Disjoint", one: Term, other: Term): number | undefined {
    const kind = kindOfProperty(one, other)
    // OWL has no such axioms for annotation properties.
    if (kind !== "Object" && kind !== "Data") return undefined
    return make(`${relation}${kind}Properties`, setOf(propertyOf(one), propertyOf(other)))
  }

  function readChain(property: Term, list: Term): number | undefined {
    const chain = expressions.listOf(list, propertyOf)
    // A list and not a set: the order of the steps is part of a chain's meaning.
    return make("SubPropertyChainOf", chain && table.list(chain), propertyOf(property))
  }

  function readDomain(property: Term, domain: Term): number | undefined {
    // Annotation properties take a plain name as their domain, the others a class expression.
    const kind = kindOfProperty(property)
    return (
      kind &&
      make(
        `${kind}PropertyDomain`,
        propertyOf(property),
        kind === "Annotation" ? nameOf(domain) : classOf(domain),
      )
    )
  }

  function readRange(property: Term, range: Term): number | undefined {
    const kind = kindOfProperty(property)
    // Picks how the right side is read: as a class, as a range of data or as a bare name.
    const read = { Object: classOf, Data: rangeOf, Annotation: nameOf }
    return kind && make(`${kind}PropertyRange`, propertyOf(property), read[kind](range))
  }

  function readDisjointProperties(node: Term): number | undefined {
    const list = index.value(node, words.members)
    // The first member alone decides the kind. An empty or missing list has none, and no axiom is
    // made.
    const [first] = (list !== undefined && expressions.list(list)) || []
    const kind = first === undefined ? undefined : kindOfProperty(first)
    return kind === "Object" || kind === "Data"
      ? make(`Disjoint${kind}Properties`, listOf(list, propertyOf))
      : undefined
  }

  function readAllDifferent(node: Term): number | undefined {
    // `owl:members` is preferred when a node has both forms.
    const list = index.value(node, words.members) ?? index.value(node, words.distinctMembers)
    return make("DifferentIndividuals", listOf(list, individual))
  }

  function readNegativeAssertion(node: Term): number | undefined {
    const [subject, property, target, value] = [
      words.sourceIndividual,
      words.assertionProperty,
      words.targetIndividual,
      words.targetValue,
    ].map(predicate => index.value(node, predicate))
    if (subject === undefined || property === undefined) return undefined
    // A value decides for the data form, even if a target is there too. With neither, `named`
    // stays undefined and `make` refuses.
    if (value !== undefined)
      return make("NegativeDataPropertyAssertion", propertyOf(property), individual(subject), value)
    const named = target === undefined ? undefined : individual(target)
    return make("NegativeObjectPropertyAssertion", propertyOf(property), individual(subject), named)
  }

  function kindOfProperty(...terms: readonly Term[]): "Object" | "Data" | "Annotation" | undefined {
    // A property without a name can only be an inverse, and those exist for object properties.
    if (terms.some(term => term < 0)) return "Object"
    // The use has to hold for all terms together. If :s is used both as an object and as a data
    // property, while :p is a data property, the pair fails the first test on :p and passes the
    // second.
    const is = (use: number) => terms.every(term => index.isUsedAs(term, use))
    if (is(uses.objectProperty)) return "Object"
    if (is(uses.dataProperty)) return "Data"
    return is(uses.annotationProperty) ? "Annotation" : undefined
  }

  function isReserved(term: Term): boolean {
    // Standard names that serve as annotation properties, such as `rdfs:label`, are excepted, so
    // that they can be used like one's own.
    return term >= 0 && !index.isUsedAs(term, uses.annotationProperty) && isStandardIri(table.textAt(term))
  }

  function nameOf(term: Term): number | undefined {
    return index.isName(term) ? term : undefined
  }

  function annotationValue(term: Term): number {
    return index.isLiteral(term) ? term : individual(term)!
  }

  function setOf(...members: readonly (number | undefined)[]): number | undefined {
    return isComplete(members) ? table.set(members) : undefined
  }

  // For lists whose order has no meaning. A missing list, or one that cannot be read in full,
  // gives undefined.
  function listOf(list: Term | undefined, read: (term: Term) => number | undefined): number | undefined {
    const members = list === undefined ? undefined : expressions.listOf(list, read)
    return members && table.set(members)
  }

  function make(type: string, ...operands: readonly (number | undefined)[]): number | undefined {
    // The rule that the readers rely on: one undefined operand makes the whole axiom undefined.
    // They can pass on failed parts unchecked, and the triple is kept instead of half an axiom
    // being stated.
    return isComplete(operands) ? table.node(kindOf(type), ...operands) : undefined
  }

  function keep(triple: number): void {
    // Blank nodes are negative in the graph, so they are first turned into individuals of the
    // table.
    const subject = individual(subjects[triple]!)
    const statement = table.node(
      kindOf("Triple"),
      subject!,
      predicates[triple]!,
      annotationValue(objects[triple]!),
    )
    ontology.state(statement)
    part?.tell(statement, triple)
  }
}
