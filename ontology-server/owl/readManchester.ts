/*
 * Reads OWL Manchester syntax and adds one axiom after another to an ontology. Prefixes and the
 * header are read first; then the raw text is scanned for the beginnings of frames, so that the
 * kinds of names are known before an expression uses them. After that the frames are read in
 * order. The subject of an entity frame gives a table from section keywords to functions, which
 * read one item and return its axiom, and state adds the annotations read before it. The
 * ExpressionReader works on the same tokens and names, so reading an expression moves this reader
 * on too.
 */
import { characteristics } from "../../protocol/expressionNames.ts"
import type {
  Annotation,
  AnnotationValue,
  ClassExpression,
  EntityKind,
  Individual,
  Iri,
  Literal,
  ObjectPropertyExpression,
  OwlAxiom,
  RuleAtom,
  Variable,
} from "./axioms.ts"
import { piecesOf } from "./decodeText.ts"
import { FileNames } from "./FileNames.ts"
import { boundaries, Ontology } from "./Ontology.ts"
import { Prefixes } from "./Prefixes.ts"
import { ExpressionReader } from "./readExpression.ts"
import { resolveIri } from "./resolveIri.ts"
import { quoted } from "./SyntaxFault.ts"
import { TokenReader } from "./TokenReader.ts"

/**
 * The keys keep their colon, as the words from the reader do, so a token's value can be looked up
 * as it is.
 */
export const frames = {
  "Class:": "Class",
  "ObjectProperty:": "ObjectProperty",
  "DataProperty:": "DataProperty",
  "AnnotationProperty:": "AnnotationProperty",
  "Datatype:": "Datatype",
  "Individual:": "NamedIndividual",
} as const satisfies Record<string, EntityKind>

/** In a rule, "?x" is short for a variable with this namespace. */
export const variableNamespace = "urn:swrl:var#"

/**
 * Lines that are comments to other programs. They hold what the syntax has no form for, so that this server's own files
 * lose nothing.
 */
export const ownMark = "#| "

/**
 * An atom whose name begins with this is a built-in, whatever the number of its arguments.
 */
const builtInNamespace = "http://www.w3.org/2003/11/swrlb#"

/** Reads one item of each section of a frame, by the section's keyword. */
type Sections = Readonly<Record<string, (() => OwlAxiom) | undefined>>

function isFrame(keyword: string | undefined): keyword is keyof typeof frames {
  return keyword !== undefined && Object.hasOwn(frames, keyword)
}

/** Adds what the text, which may be in UTF-8, says to `ontology`. */
export function readManchester(text: string | Buffer, address = "", ontology = new Ontology()): Ontology {
  const tokens = new TokenReader(text, address, ownMark)
  const prefixes = new Prefixes()
  const names = new FileNames(prefixes, address)
  const expressions = new ExpressionReader(tokens, names, { takesAnyValue: true })
  /** Frames about several things at once. */
  const general: Readonly<Record<string, () => OwlAxiom>> = {
    "EquivalentClasses:": () => equivalentOrSubClass(listOf(readClass)),
    "DisjointClasses:": () => ({ type: "DisjointClasses", classes: listOf(readClass) }),
    "EquivalentProperties:": () => readPropertySet("Equivalent"),
    "DisjointProperties:": () => readPropertySet("Disjoint"),
    "SameIndividual:": () => ({ type: "SameIndividual", individuals: listOf(readIndividual) }),
    "DifferentIndividuals:": () => ({ type: "DifferentIndividuals", individuals: listOf(readIndividual) }),
  }

  // Prefixes have to be complete before the header and the scan below, which both expand names
  // with them.
  while (skipWord("Prefix:")) {
    const prefix = tokens.take("word", "a prefix").replace(/:$/, "")
    // As in functional syntax.
    tokens.skip("=")
    prefixes.set(prefix, tokens.take("iri", "an IRI"))
  }
  prefixes.addTo(ontology)
  readHeader()
  // Expressions name entities before their frames come.
  const frameStart = /^[ \t]*([A-Z][A-Za-z]+:)\s+(?:<([^\s<>]*)>|([^\s<(]+))/gm
  // Sections such as “SubClassOf: ex:Food” match the pattern as well, and isFrame sorts them out.
  // A name whose prefix is not declared is passed over here; readIri reports it when the frame
  // itself is read.
  for (const piece of typeof text === "string" ? [text] : framesIn(text))
    for (const [, keyword, iri, word = ""] of piece.matchAll(frameStart)) {
      const entity = iri === undefined ? names.expand(word) : resolveIri(iri, address)
      if (isFrame(keyword) && entity !== undefined) names.learn(entity, frames[keyword])
    }
  // This ends for any text, because readFrame either takes at least its keyword or throws.
  for (; tokens.kind !== "end"; tokens.forget()) readFrame()
  return ontology

  function readHeader(): void {
    // The header may be missing; the text then goes on with its frames. Imports and annotations
    // may be mixed, and the first other word ends the header.
    if (!skipWord("Ontology:")) return
    if (tokens.kind === "iri") ontology.add({ type: "OntologyIri", iri: tokens.take("iri", "an IRI") })
    if (tokens.kind === "iri") ontology.add({ type: "VersionIri", iri: tokens.take("iri", "an IRI") })
    for (;;) {
      if (skipWord("Import:")) ontology.add({ type: "Import", iri: readIri() })
      else if (skipWord("Annotations:"))
        for (const annotation of readAnnotations())
          ontology.add({ type: "OntologyAnnotation", ...annotation })
      else return
    }
  }

  function readFrame(): void {
    const isUndeclared = skipWord("Undeclared:")
    const keyword = tokens.kind === "word" ? tokens.value : ""
    if (isFrame(keyword)) {
      tokens.advance()
      readEntity(frames[keyword], isUndeclared)
    } else if (keyword === "Rule:") {
      tokens.advance()
      // readRule puts the annotations into the axiom itself, so none are passed here.
      state(readRule())
    } else {
      const read = general[keyword]
      if (!read) throw tokens.unexpected("the beginning of a frame, such as “Class:”")
      tokens.advance()
      const annotations = skipWord("Annotations:") ? readAnnotations() : []
      state(read(), annotations)
    }
  }

  // The keyword does not tell object from data properties, so the first property decides for the
  // whole list. With “Equivalent” the type becomes EquivalentObjectProperties or
  // EquivalentDataProperties.
  function readPropertySet(relation: "Equivalent" | "Disjoint"): OwlAxiom {
    const properties = listOf(readAnyProperty)
    if (properties[0]?.kind !== "Data")
      return { type: `${relation}ObjectProperties`, properties: properties.map(({ property }) => property) }
    const names = properties.flatMap(({ property }) => (typeof property === "string" ? [property] : []))
    return { type: `${relation}DataProperties`, properties: names }
  }

  function readIndividual(): Individual {
    return expressions.readIndividual()
  }

  /** Other programs want a frame for each name, but not each is declared: a line of our own says so. */
  function readEntity(kind: EntityKind, isUndeclared: boolean): void {
    // A subject that is an expression has no name: it is not declared, and it has no sections that
    // need a name, such as “Annotations:” or “DisjointUnionOf:”. Without a bracket or “not” in
    // front, the subject of a class frame is read as a name.
    if (kind === "Class" && (tokens.isSign("(") || tokens.isSign("{") || tokens.isWord("not")))
      readSections(classSections(expressions.readClass()))
    else if (kind === "ObjectProperty" && tokens.isWord("inverse"))
      readSections(objectPropertySections(expressions.readObjectProperty()))
    else {
      const entity = kind === "NamedIndividual" ? expressions.readIndividual() : readIri()
      // The frame itself counts as the declaration, except for blank individuals, the names in
      // boundaries, and frames marked as undeclared.
      if (!isUndeclared && !entity.startsWith("_:") && !boundaries.has(entity))
        ontology.add({ type: "Declaration", kind, entity })
      // The item of “Declaration:” takes no tokens. It lets annotations stand behind that keyword,
      // which readSections then puts on the declaration.
      readSections({
        ...sectionsOf(kind, entity),
        "Annotations:": () => annotationOf(entity),
        "Declaration:": () => ({ type: "Declaration", kind, entity }),
      })
    }
  }

  /** Sections up to the next frame; each holds a list of items, which may have annotations. */
  function readSections(sections: Sections): void {
    for (;;) {
      const read = tokens.kind === "word" ? sections[tokens.value] : undefined
      if (!read) {
        // A word that is no section here has to begin something new. “Facts:” in a class frame is
        // therefore a fault instead of being passed over.
        if (
          tokens.kind === "end" ||
          isFrame(tokens.value) ||
          tokens.value === "Rule:" ||
          tokens.value === "Undeclared:" ||
          general[tokens.value]
        )
          return
        throw tokens.unexpected("a section of this frame")
      }
      tokens.advance()
      // Each item makes an axiom of its own, with its own annotations: in “SubClassOf:
      // Annotations: rdfs:comment "x" ex:A, ex:B” the comment belongs to the axiom about ex:A
      // alone.
      do {
        const annotations = skipWord("Annotations:") ? readAnnotations() : []
        state(read(), annotations)
      } while (tokens.skip(","))
    }
  }

  function state(axiom: OwlAxiom, annotations: readonly Annotation[] = []): void {
    ontology.add(annotations.length > 0 ? { ...axiom, annotations } : axiom)
  }

  // The functions are bound to the entity here but read nothing until readSections meets their
  // keyword.
  function sectionsOf(kind: EntityKind, entity: Iri): Sections {
    switch (kind) {
      case "Class":
        // listOf takes the commas before readSections sees them, so “DisjointUnionOf: ex:A, ex:B”
        // is one axiom over both classes, while “DisjointWith: ex:A, ex:B” is two.
        return {
          ...classSections(entity),
          "DisjointUnionOf:": () => ({ type: "DisjointUnion", class: entity, classes: listOf(readClass) }),
        }
      case "ObjectProperty":
        return objectPropertySections(entity)
      case "DataProperty":
        // Data properties have no inverse, so the other property is read as a plain name and not
        // as an expression.
        return {
          "Domain:": () => ({ type: "DataPropertyDomain", property: entity, domain: readClass() }),
          "Range:": () => ({ type: "DataPropertyRange", property: entity, range: expressions.readRange() }),
          "Characteristics:": () => readCharacteristic(entity, "Data"),
          "SubPropertyOf:": () => ({
            type: "SubDataPropertyOf",
            subProperty: entity,
            superProperty: readIri(),
          }),
          "EquivalentTo:": () => ({ type: "EquivalentDataProperties", properties: [entity, readIri()] }),
          "DisjointWith:": () => ({ type: "DisjointDataProperties", properties: [entity, readIri()] }),
        }
      case "AnnotationProperty":
        // Domain and range of an annotation property are names, not class expressions, so readIri
        // is used instead of readClass.
        return {
          "Domain:": () => ({ type: "AnnotationPropertyDomain", property: entity, domain: readIri() }),
          "Range:": () => ({ type: "AnnotationPropertyRange", property: entity, range: readIri() }),
          "SubPropertyOf:": () => ({
            type: "SubAnnotationPropertyOf",
            subProperty: entity,
            superProperty: readIri(),
          }),
        }
      case "Datatype":
        return {
          "EquivalentTo:": () => ({
            type: "DatatypeDefinition",
            datatype: entity,
            range: expressions.readRange(),
          }),
        }
      case "NamedIndividual":
        return {
          "Types:": () => ({ type: "ClassAssertion", class: readClass(), individual: entity }),
          "Facts:": () => readFact(entity),
          "SameAs:": () => ({ type: "SameIndividual", individuals: [entity, expressions.readIndividual()] }),
          "DifferentFrom:": () => ({
            type: "DifferentIndividuals",
            individuals: [entity, expressions.readIndividual()],
          }),
        }
    }
  }

  // Serves named classes and expressions alike. Two items behind “EquivalentTo:” give two pairs
  // with the subject, not one axiom with three classes.
  function classSections(subject: ClassExpression): Sections {
    return {
      "SubClassOf:": () => ({ type: "SubClassOf", subClass: subject, superClass: readClass() }),
      "EquivalentTo:": () => ({ type: "EquivalentClasses", classes: [subject, readClass()] }),
      "DisjointWith:": () => ({ type: "DisjointClasses", classes: [subject, readClass()] }),
      "HasKey:": () => {
        // The syntax has one list for both kinds of property, which is split here. What nothing
        // marks as data counts as an object property.
        const properties = listOf(readAnyProperty)
        return {
          type: "HasKey",
          class: subject,
          objectProperties: properties.flatMap(({ kind, property }) => (kind === "Data" ? [] : [property])),
          dataProperties: properties.flatMap(({ kind, property }) =>
            kind === "Data" && typeof property === "string" ? [property] : [],
          ),
        }
      },
    }
  }

  function objectPropertySections(property: ObjectPropertyExpression): Sections {
    const read = () => expressions.readObjectProperty()
    return {
      "Domain:": () => ({ type: "ObjectPropertyDomain", property, domain: readClass() }),
      "Range:": () => ({ type: "ObjectPropertyRange", property, range: readClass() }),
      "Characteristics:": () => readCharacteristic(property, "Object"),
      "SubPropertyOf:": () => ({ type: "SubObjectPropertyOf", subProperty: property, superProperty: read() }),
      "EquivalentTo:": () => ({ type: "EquivalentObjectProperties", properties: [property, read()] }),
      "DisjointWith:": () => ({ type: "DisjointObjectProperties", properties: [property, read()] }),
      "InverseOf:": () => ({ type: "InverseObjectProperties", properties: [property, read()] }),
      "SubPropertyChain:": () => {
        // The steps are separated by the word “o”: “hasParent o hasBrother” in the frame of
        // hasUncle is a chain of two with hasUncle as the property above it.
        const chain = [read()]
        while (skipWord("o")) chain.push(read())
        return { type: "SubPropertyChainOf", chain, superProperty: property }
      },
    }
  }

  function readCharacteristic(property: ObjectPropertyExpression, kind: "Object" | "Data"): OwlAxiom {
    const word = tokens.take("word", "a characteristic")
    if (typeof property === "string" && kind === "Data" && word === "Functional")
      return { type: "FunctionalDataProperty", property }
    // The word becomes part of the type, so “Transitive” gives TransitiveObjectProperty. A data
    // property gets here only with something other than “Functional”, which is a fault.
    const characteristic = characteristics.find(each => each === word)
    if (!characteristic || kind === "Data")
      throw tokens.fault(`${quoted(word)} is no characteristic of this property`)
    return { type: `${characteristic}ObjectProperty`, property }
  }

  function readFact(subject: string): OwlAxiom {
    const isNegative = skipWord("not")
    // The property has to be read first, since its kind decides whether a literal or an individual
    // comes next.
    const { kind, property } = readAnyProperty()
    if (kind === "Data" && typeof property === "string") {
      const type = isNegative ? "NegativeDataPropertyAssertion" : "DataPropertyAssertion"
      return { type, property, subject, value: expressions.readLiteral() }
    }
    const type = isNegative ? "NegativeObjectPropertyAssertion" : "ObjectPropertyAssertion"
    return { type, property, subject, target: expressions.readIndividual() }
  }

  /** Behind an undeclared property, a value in quotes or a number tells what it is. */
  function readAnyProperty(): { kind: "Object" | "Data"; property: ObjectPropertyExpression } {
    if (tokens.isWord("inverse")) return { kind: "Object", property: expressions.readObjectProperty() }
    // The match needs the place of the property's name, so it comes before readIri moves the
    // reader. After that the current token is what follows the name: in “ex:age 5” the digit makes
    // an undeclared ex:age a data property.
    const match = names.match(tokens.text, tokens.start, ["ObjectProperty", "DataProperty"])
    const property = readIri()
    const isData =
      match?.kind === "DataProperty" || tokens.kind === "string" || /^[+-]?[\d.]/.test(tokens.value)
    return { kind: isData ? "Data" : "Object", property }
  }

  function readClass(): ClassExpression {
    return expressions.readClass()
  }

  function readAnnotations(): Annotation[] {
    return tokens.nested(() =>
      listOf(() => {
        // Annotations of an annotation stand before its property, and this may repeat to further
        // levels.
        const annotations = skipWord("Annotations:") ? readAnnotations() : []
        const property = readIri()
        return { property, value: readValue(), ...(annotations.length > 0 && { annotations }) }
      }),
    )
  }

  function annotationOf(subject: Iri): OwlAxiom {
    // Keys are evaluated in the order written and both read tokens, so property has to stay before
    // value.
    return { type: "AnnotationAssertion", property: readIri(), subject, value: readValue() }
  }

  function readValue(): AnnotationValue {
    // A colon within a word marks a name, which includes “_:x”. Numbers, “true” and quoted texts
    // go to readLiteral.
    const isName = tokens.kind === "iri" || (tokens.kind === "word" && tokens.value.includes(":"))
    return isName ? readIri() : expressions.readLiteral()
  }

  /** Also "_:x", and a prefix alone: its namespace may be a whole name. */
  function readIri(): Iri {
    if (tokens.kind === "iri") return tokens.take("iri", "a name")
    const word = tokens.kind === "word" ? tokens.value : ""
    const iri = word === "" || word.startsWith("_:") ? word : names.expand(word)
    // An unknown word that ends with a colon is more likely the next keyword than a name: for
    // “SubClassOf:” in place of a name, a missing name is reported and not a missing prefix.
    if (word === "" || (iri === undefined && word.endsWith(":"))) throw tokens.unexpected("a name")
    if (iri === undefined) throw tokens.fault(`The prefix of ${quoted(word)} is not declared`)
    tokens.advance()
    return iri
  }

  function readRule(): OwlAxiom {
    const annotations = skipWord("Annotations:") ? readAnnotations() : []
    const body = tokens.isWord("-") ? [] : listOf(readAtom)
    // The reader gives the arrow as the word “-” and the sign “>”. A rule with an empty body
    // begins with it.
    if (!skipWord("-")) throw tokens.unexpected("“->”")
    tokens.expect(">")
    // The head may be empty too: then the text ends here, or the next frame or rule begins.
    const isAtomNext = !isFrame(tokens.value) && tokens.value !== "Rule:" && !general[tokens.value]
    const head = tokens.kind !== "end" && isAtomNext ? listOf(readAtom) : []
    return { type: "Rule", body, head, ...(annotations.length > 0 && { annotations }) }
  }

  function readAtom(): RuleAtom {
    if (tokens.isWord("inverse")) {
      const property = expressions.readObjectProperty()
      const [first, second] = readArguments().map(individualArgument)
      return { type: "ObjectPropertyAtom", property, first: first!, second: second! }
    }
    if (tokens.skip("(")) {
      // Class expressions and data ranges have different readers, so the choice is made by looking
      // ahead, before a token is taken.
      const isRange = isRangeNext()
      const range = isRange ? expressions.readRange() : undefined
      const expression = isRange ? undefined : readClass()
      tokens.expect(")")
      const [argument] = readArguments()
      if (range !== undefined) return { type: "DataRangeAtom", range, argument: dataArgument(argument!) }
      return { type: "ClassAtom", class: expression!, argument: individualArgument(argument!) }
    }
    const word = tokens.value
    // These two are recognised in any case of letters and before names are looked up, as they are
    // written without a prefix.
    if (/^(?:sameAs|differentFrom)$/i.test(word)) {
      tokens.advance()
      const [first, second] = readArguments().map(individualArgument)
      const type = /^s/i.test(word) ? "SameIndividualAtom" : "DifferentIndividualsAtom"
      return { type, first: first!, second: second! }
    }
    // Taken before readIri moves the reader away from the name. The kinds found here settle atoms
    // whose arguments alone do not tell what they are.
    const match = names.match(tokens.text, tokens.start, [
      "Class",
      "ObjectProperty",
      "DataProperty",
      "Datatype",
    ])
    const iri = readIri()
    const values = readArguments()
    // Classes, datatypes and properties take at most two arguments, so a longer list means a
    // built-in even outside the namespace.
    if (iri.startsWith(builtInNamespace) || values.length > 2)
      return { type: "BuiltInAtom", builtIn: iri, arguments: values.map(dataArgument) }
    const [first, second] = values
    if (second === undefined)
      return match?.kind === "Datatype"
        ? { type: "DataRangeAtom", range: iri, argument: dataArgument(first!) }
        : { type: "ClassAtom", class: iri, argument: individualArgument(first!) }
    // In “ex:age(?x, 5)” the literal is enough to make this a data property. In “ex:age(?x, ?y)”
    // only a known kind can; otherwise it is taken as an object property.
    const isData = match?.kind === "DataProperty" || (typeof second === "object" && "value" in second)
    return isData
      ? {
          type: "DataPropertyAtom",
          property: iri,
          first: individualArgument(first!),
          second: dataArgument(second),
        }
      : {
          type: "ObjectPropertyAtom",
          property: iri,
          first: individualArgument(first!),
          second: individualArgument(second),
        }
  }

  /** The first name or value tells whether an expression is about data. */
  function isRangeNext(): boolean {
    const { text, start } = tokens
    // Passes over blanks, opening brackets and “not” without moving the reader. For “not {5, 6}”
    // it skips the five characters “not {” and finds the digit, so this is a range. The pattern
    // also matches nothing at all, so there is always a result.
    const [brackets] = /^(?:[\s({]|not(?=[\s({]))*/.exec(text.slice(start, start + 1000))!
    const first = start + brackets.length
    return (
      /^(?:["\d.+-]|(?:true|false)\b)/.test(text.slice(first, first + 6)) ||
      names.match(text, first, ["Class", "Datatype"])?.kind === "Datatype"
    )
  }

  function readArguments(): (Individual | Literal | Variable)[] {
    tokens.expect("(")
    const values = listOf(() => {
      if (tokens.kind !== "word" || !tokens.value.startsWith("?")) return readValue()
      const name = tokens.take("word", "a variable").slice(1)
      // “?x” becomes “urn:swrl:var#x”. A “?” alone has its full name behind it in angle brackets.
      const iri = name === "" ? tokens.take("iri", "a variable") : variableNamespace + name
      return { type: "Variable", name: iri } as const
    })
    tokens.expect(")")
    return values
  }

  function individualArgument(value: Individual | Literal | Variable): Individual | Variable {
    // A string is an individual, and an object with a type is a variable; what remains is a
    // literal, which is refused.
    if (typeof value === "string" || "type" in value) return value
    throw tokens.fault("An individual or a variable is expected here")
  }

  function dataArgument(value: Individual | Literal | Variable): Literal | Variable {
    if (typeof value === "object") return value
    throw tokens.fault("A value or a variable is expected here")
  }

  function listOf<Item>(read: () => Item): Item[] {
    // A list has at least one item, and after a comma another must follow; otherwise the given
    // function reports the fault.
    const items = [read()]
    while (tokens.skip(",")) items.push(read())
    return items
  }

  function skipWord(word: string): boolean {
    const found = tokens.isWord(word)
    if (found) tokens.advance()
    return found
  }
}

/** A long text in pieces that end between a keyword with its name and the next one. */
function* framesIn(text: Buffer): Generator<string> {
  let rest = ""
  for (const piece of piecesOf(text)) {
    const known = rest + piece.toString()
    // Without a line break this is 0: an empty piece is handed out and the text waits for more.
    // Cutting behind a line break also lets a piece begin where a line does, as frameStart needs.
    let end = known.lastIndexOf("\n") + 1
    // A keyword at the end of a line may have its name on the next one, so the cut moves up. In
    // “Class: ex:A”, “Class:” on two lines it goes from 19 back to 12, and the second keyword
    // waits for its name. Testing the last 200 characters keeps the search short.
    while (/:\s*$/.test(known.slice(Math.max(0, end - 200), end))) end = known.lastIndexOf("\n", end - 2) + 1
    yield known.slice(0, end)
    rest = known.slice(end)
  }
  yield rest
}

/** The syntax has a frame for names only: that "C and D" is all of C says that C is a subclass of D. */
function equivalentOrSubClass(classes: readonly ClassExpression[]): OwlAxiom {
  const [subClass, whole] = classes
  if (classes.length === 2 && typeof subClass === "object" && typeof whole === "object")
    if (whole.type === "ObjectIntersectionOf" && whole.operands.length === 2) {
      const [first, superClass] = whole.operands
      // Both sides come from the same reader, so equal expressions give equal JSON.
      // “EquivalentClasses: ex:p some ex:A, (ex:p some ex:A) and ex:B” thus becomes a SubClassOf
      // with ex:B above. Other orders or more classes stay an equivalence.
      if (JSON.stringify(first) === JSON.stringify(subClass))
        return { type: "SubClassOf", subClass, superClass: superClass! }
    }
  return { type: "EquivalentClasses", classes }
}
