/*
 * Reads expressions in Manchester syntax by recursive descent: “or” calls “and”, which calls the
 * single parts, and brackets lead back to the top. All methods move the same `TokenReader`
 * forward, while a `NameSource` decides at a position in the text which entity a name means.
 * Whatever does not fit is thrown as a fault that points into the text. A listener, if there is
 * one, hears on the way which words could stand at each place.
 */
import { quantifierWords } from "../../protocol/expressionNames.ts"
import type {
  ClassExpression,
  DataRange,
  EntityKind,
  Facet,
  Individual,
  Iri,
  Literal,
  ObjectPropertyExpression,
} from "./axioms.ts"
import { facetNamed, facetsOf, faultInLimit, faultInLiteral, faultInRestriction } from "./datatypeMap.ts"
import { plainLiteral } from "./languageTag.ts"
import { quoted, quotedName } from "./SyntaxFault.ts"
import type { TokenReader } from "./TokenReader.ts"
import { owl, rdf, rdfs, xsd } from "./vocabulary.ts"

/** How a text in Manchester syntax names entities: files by prefixed names, people also by labels. */
export interface NameSource {
  /** The longest name of an entity of one of these kinds that begins at `position`, and where it ends. */
  match(text: string, position: number, kinds: readonly EntityKind[]): NameMatch | undefined
  /** Whether the ontology says itself what a datatype stands for. Such a one has neither facets nor written values. */
  isDefined?(datatype: Iri): boolean
  /** All entities that have this among the labels that are not shown. It names one only where it is alone. */
  labelledOtherwise?(label: string, kinds: readonly EntityKind[]): readonly Iri[]
}

/** Hears which words could stand at a place of the text, for whoever offers how it can go on. */
type WordListener = (position: number, words: readonly string[]) => void

/**
 * `end` is a position in the text rather than a number of tokens; the reader jumps there with
 * `moveTo`.
 */
export interface NameMatch {
  readonly iri: Iri
  readonly kind: EntityKind
  readonly end: number
}

/**
 * The quantifiers that take a number, with the last part of their type: “min” behind an object
 * property gives `ObjectMinCardinality`.
 */
const cardinalities = { min: "MinCardinality", max: "MaxCardinality", exactly: "ExactCardinality" } as const
type Quantifier = (typeof quantifierWords)[number]

interface ReadingOptions {
  /**
   * Its presence also changes the reading: behind a number the end of the text counts as a place
   * for a class, and some closer explanations of faults are left out.
   */
  readonly onWords?: WordListener
  /** Files open with whatever values they hold; people are told which ones a datatype does not have. */
  readonly takesAnyValue?: boolean
}

/** Reads class expressions, data ranges and property expressions of the Manchester syntax at the reader's token. */
export class ExpressionReader {
  readonly #tokens: TokenReader
  readonly #names: NameSource
  readonly #onWords: WordListener | undefined
  readonly #takesAnyValue: boolean

  constructor(
    tokens: TokenReader,
    names: NameSource,
    { onWords, takesAnyValue = false }: ReadingOptions = {},
  ) {
    this.#tokens = tokens
    this.#names = names
    this.#onWords = onWords
    this.#takesAnyValue = takesAnyValue
  }

  /**
   * “or” binds loosest, so “A or B and C” is the union of A with the intersection of B and C. A
   * single operand is returned without a wrapper, and a union in brackets stays an operand of its
   * own.
   */
  readClass(): ClassExpression {
    return this.#tokens.nested(() => {
      const operands = this.#separatedBy("or", () => this.#readConjunction())
      return operands.length === 1 ? operands[0]! : { type: "ObjectUnionOf", operands }
    })
  }

  /**
   * Has the same two levels as `readClass`, but “that” does not join ranges.
   */
  readRange(): DataRange {
    return this.#tokens.nested(() => {
      const operands = this.#separatedBy("or", () => {
        const parts = this.#separatedBy("and", () => this.#readRangePart())
        return parts.length === 1 ? parts[0]! : ({ type: "DataIntersectionOf", operands: parts } as const)
      })
      return operands.length === 1 ? operands[0]! : { type: "DataUnionOf", operands }
    })
  }

  /** A property or "inverse P". */
  readObjectProperty(): ObjectPropertyExpression {
    if (!this.#skipWord("inverse")) return this.readName(["ObjectProperty"], "an object property")
    const isBracketed = this.#tokens.skip("(")
    const inner = this.readObjectProperty()
    if (isBracketed) this.#tokens.expect(")")
    // Two inversions cancel out: “inverse (inverse eats)” is “eats” again. An `ObjectInverseOf`
    // therefore always holds a plain name.
    return typeof inner === "string" ? { type: "ObjectInverseOf", property: inner } : inner.property
  }

  readIndividual(): Individual {
    // Blank nodes are taken as they are written, without asking the source of names.
    if (this.#tokens.kind === "word" && this.#tokens.value.startsWith("_:"))
      return this.#tokens.take("word", "an individual")
    return this.readName(["NamedIndividual"], "an individual")
  }

  /** Numbers and truth values need no quotes. */
  readLiteral(): Literal {
    // Remembered before reading, so that a fault points at the beginning of the value and not
    // behind it.
    const { start } = this.#tokens
    const literal = this.#readValue()
    this.#refuse(faultInLiteral(literal), start)
    return literal
  }

  /**
   * Only for objections to values, which `takesAnyValue` silences. Faults of syntax are thrown
   * directly and stop files too.
   */
  #refuse(fault: string | undefined, position: number): void {
    if (fault !== undefined && !this.#takesAnyValue) throw this.#tokens.fault(fault, position)
  }

  #readValue(): Literal {
    const tokens = this.#tokens
    if (tokens.kind === "word") {
      const word = tokens.value
      const datatype = datatypeOf(word)
      if (!datatype) throw tokens.unexpected("a value")
      tokens.advance()
      // The final “f” only marks a float and is no part of its value: “1.5f” becomes “1.5”.
      return { value: datatype === xsd("float") ? word.slice(0, -1) : word, datatype }
    }
    const value = tokens.take("string", "a value")
    if (tokens.kind === "language") return { value, language: tokens.take("language", "a language") }
    if (!tokens.skip("^^")) return { value }
    const { start } = tokens
    const datatype = this.readName(["Datatype"], "a datatype")
    if (this.#names.isDefined?.(datatype))
      this.#refuse("A value is written in the datatype that this one stands for", start)
    // This datatype carries the language inside the text, so `plainLiteral` makes the literal
    // instead of the datatype being kept.
    return datatype === rdf("PlainLiteral") ? plainLiteral(value) : { value, datatype }
  }

  readName(kinds: readonly EntityKind[], wanted: string): Iri {
    const match = this.#match(kinds)
    if (!match) throw this.#unknown(wanted)
    this.#tokens.moveTo(match.end)
    return match.iri
  }

  #readConjunction(): ClassExpression {
    const operands = this.#separatedBy(["and", "that"], () => this.#readPart())
    return operands.length === 1 ? operands[0]! : { type: "ObjectIntersectionOf", operands }
  }

  /**
   * The order of the attempts matters: words and signs of the syntax come first, then a property
   * with its quantifier, and a class name only when nothing else fits. “not” takes a single part,
   * so “not A and B” means “(not A) and B”.
   */
  #readPart(): ClassExpression {
    return this.#tokens.nested(() => {
      const tokens = this.#tokens
      if (this.#skipWord("not")) return { type: "ObjectComplementOf", operand: this.#readPart() }
      if (tokens.skip("(")) {
        const inner = this.readClass()
        tokens.expect(")")
        return inner
      }
      if (tokens.skip("{")) {
        const individuals = this.#list(() => this.readIndividual())
        tokens.expect("}")
        return { type: "ObjectOneOf", individuals }
      }
      // Only looks at the word, because `readObjectProperty` has to find “inverse” itself.
      if (this.#isWord("inverse")) return this.#readObjectRestriction(this.readObjectProperty())
      const property = this.#match(["ObjectProperty", "DataProperty"])
      // A name can belong to a property and a class at once; the quantifier behind it decides
      // which one is meant.
      if (property && this.#isQuantifierBehind(property)) {
        tokens.moveTo(property.end)
        return property.kind === "DataProperty"
          ? this.#readDataRestriction(property.iri)
          : this.#readObjectRestriction(property.iri)
      }
      if (property) this.#expectQuantifierBehind(property)
      const { text, start } = tokens
      // Looks ahead only to word the fault: an unknown “eets” in “eets some Cat” is reported as a
      // missing property, not a missing class.
      const next = /^\s+([A-Za-z]+)(?![\w:-])/.exec(text.slice(tokens.nameEnd, tokens.nameEnd + 500))?.[1]
      const iri = this.readName(["Class"], quantifierOf(next ?? "") ? "a property" : "a class")
      // The name was a class, but a quantifier follows, as in “Cat some Dog”. The tokens now stand
      // at “some”, so the text from `start` up to there is the name.
      if (tokens.kind === "word" && quantifierOf(tokens.value)) {
        const name = quotedName(text.slice(start, tokens.start).trim())
        throw tokens.fault(`A property is expected before ${quoted(tokens.value)}: ${name} is a class`, start)
      }
      return iri
    })
  }

  /**
   * The filler is a single part, so “eats some Cat and Dog” is the intersection of “eats some Cat”
   * with “Dog”.
   */
  #readObjectRestriction(property: ObjectPropertyExpression): ClassExpression {
    const quantifier = this.#readQuantifier()
    switch (quantifier) {
      case "some":
        return { type: "ObjectSomeValuesFrom", property, filler: this.#readPart() }
      case "only":
        return { type: "ObjectAllValuesFrom", property, filler: this.#readPart() }
      case "value":
        return { type: "ObjectHasValue", property, value: this.readIndividual() }
      case "Self":
        return { type: "ObjectHasSelf", property }
      default: {
        const cardinality = this.#readCardinality()
        // Without a class the number counts anything: “eats min 2” gets owl:Thing as its filler.
        const filler = this.#isPartNext() ? this.#readPart() : owl("Thing")
        return { type: `Object${cardinalities[quantifier]}`, cardinality, property, filler }
      }
    }
  }

  #readDataRestriction(property: Iri): ClassExpression {
    const quantifier = this.#readQuantifier()
    switch (quantifier) {
      case "some":
        return { type: "DataSomeValuesFrom", property, filler: this.#readRangePart() }
      case "only":
        return { type: "DataAllValuesFrom", property, filler: this.#readRangePart() }
      case "value":
        return { type: "DataHasValue", property, value: this.readLiteral() }
      case "Self":
        // `#readQuantifier` accepts “Self” behind any property, so data properties have to turn it
        // down here.
        throw this.#tokens.fault("Only an object property can lead back to itself")
      default: {
        const cardinality = this.#readCardinality()
        // The counterpart of owl:Thing for data: “min 2” alone counts values of any kind.
        const filler = this.#isPartNext() ? this.#readRangePart() : rdfs("Literal")
        return { type: `Data${cardinalities[quantifier]}`, cardinality, property, filler }
      }
    }
  }

  #readRangePart(): DataRange {
    return this.#tokens.nested(() => {
      const tokens = this.#tokens
      if (this.#skipWord("not")) return { type: "DataComplementOf", operand: this.#readRangePart() }
      if (tokens.skip("(")) {
        const inner = this.readRange()
        tokens.expect(")")
        return inner
      }
      if (tokens.skip("{")) {
        const values = this.#list(() => this.readLiteral())
        tokens.expect("}")
        return { type: "DataOneOf", values }
      }
      const { start } = tokens
      const datatype = this.readName(["Datatype"], "a datatype")
      if (!tokens.skip("[")) return datatype
      if (this.#names.isDefined?.(datatype))
        this.#refuse("A datatype with a definition cannot be restricted further", start)
      // Each entry gives an array, since “=” yields two facets; `flat` joins them into one list.
      const facets = this.#list(() => this.#readFacet(datatype)).flat()
      tokens.expect("]")
      return { type: "DatatypeRestriction", datatype, facets }
    })
  }

  /** "= 5" stands for both bounds. */
  #readFacet(datatype: Iri): Facet[] {
    const tokens = this.#tokens
    this.#onWords?.(tokens.start, facetsOf(datatype))
    // “integer[= 5]” is read as “>=” and “<=”, and both facets get the value 5 that is read once
    // below.
    const words = tokens.isSign("=") ? [">=", "<="] : [tokens.value]
    const facets = words.flatMap(word => facetNamed(word) ?? [])
    // The kind is checked as well, so that a quoted text with the name of a facet is not taken for
    // one.
    if (facets.length === 0 || (tokens.kind !== "sign" && tokens.kind !== "word"))
      throw tokens.unexpected("one of >=, >, <=, < and =")
    this.#refuse(faultInRestriction(datatype, facets[0]!), tokens.start)
    tokens.advance()
    const { start } = tokens
    // The limit of “length 5” is an integer even if strings are restricted, whereas a limit behind
    // “>=” has the restricted datatype itself.
    const value = this.#readFacetValue(datatypeOfLimit(words[0]!) ?? datatype)
    return facets.map(facet => {
      this.#refuse(faultInLimit(datatype, facet, value), start)
      return { type: "Facet", facet, value }
    })
  }

  #readFacetValue(datatype: Iri): Literal {
    const tokens = this.#tokens
    // An unquoted limit takes the expected datatype instead of the one it would have alone: in
    // “decimal[>= 5]” the 5 is a decimal. Whether it fits is checked by the caller.
    if (tokens.kind === "word") return { value: tokens.take("word", "a value"), datatype }
    const literal = this.readLiteral()
    // A quoted limit keeps a datatype or language of its own and takes the expected datatype only
    // if it has neither.
    return literal.datatype || literal.language ? literal : { value: literal.value, datatype }
  }

  #readQuantifier(): Quantifier {
    this.#onWords?.(this.#tokens.start, quantifierWords)
    const quantifier = quantifierOf(this.#tokens.value)
    if (this.#tokens.kind !== "word" || !quantifier) throw this.#tokens.unexpected(anyQuantifier)
    this.#tokens.advance()
    return quantifier
  }

  #readCardinality(): number {
    const { value } = this.#tokens
    // Up to 15 digits stay below the largest integer that a number holds exactly, so nothing is
    // rounded.
    if (!/^\d{1,15}$/.test(value)) throw this.#tokens.unexpected("a number")
    this.#tokens.advance()
    return Number(value)
  }

  /** Behind "min 2" a class may follow, or not. */
  #isPartNext(): boolean {
    const { kind, value, start } = this.#tokens
    this.#onWords?.(start, ["and", "or"])
    // With a listener the reading goes on into the missing part, so that the source of names is
    // asked at the end of the text as well.
    if (kind === "end") return this.#onWords !== undefined
    // In a file the next section may follow, as "SubClassOf:".
    if (kind === "word" && value.endsWith(":")) return this.#match(["Class", "Datatype"]) !== undefined
    // Any other word counts as a part, even an unknown one, so a misspelt class is reported as
    // such.
    if (kind === "word") return !["and", "or", "that"].includes(value.toLowerCase())
    return kind === "iri" || value === "(" || value === "{"
  }

  #isQuantifierBehind({ kind, end }: NameMatch): boolean {
    const { text } = this.#tokens
    // Finds the next sign that is no space, or the end of the text, without moving the tokens; the
    // search never fails.
    const start = end + text.slice(end).search(/\S|$/)
    this.#onWords?.(
      start,
      kind === "DataProperty" ? quantifierWords.filter(word => word !== "Self") : quantifierWords,
    )
    // Being sticky, the pattern matches only right at `start`. The signs it forbids behind the
    // word keep “some:thing” from passing for “some”.
    const word = /[A-Za-z]+(?![\w:-])/y
    word.lastIndex = start
    return quantifierOf(word.exec(text)?.[0] ?? "") !== undefined
  }

  /** "eats som Cat" lacks no class: what stands behind the property is misspelt. */
  #expectQuantifierBehind({ end }: NameMatch): void {
    const tokens = this.#tokens
    // A name that is also a class may well stand alone, and whoever listens is still typing.
    if (this.#onWords || this.#match(["Class"])) return
    const { start } = tokens
    tokens.moveTo(end)
    const isOther = tokens.kind === "word" && !["and", "or", "that"].includes(tokens.value.toLowerCase())
    if (isOther)
      throw tokens.unexpected(`${anyQuantifier} behind ${quotedName(tokens.text.slice(start, end))}`)
    // Goes back to the name, so that `readName` reads it or reports it: in “eats and Cat” the
    // property stands where a class is wanted.
    tokens.moveTo(start)
  }

  #match(kinds: readonly EntityKind[]): NameMatch | undefined {
    const { kind, text, start } = this.#tokens
    // The end of the text counts too, so the source can be asked where no name has been begun.
    // Signs and quoted texts never name anything.
    return kind === "word" || kind === "iri" || kind === "end"
      ? this.#names.match(text, start, kinds)
      : undefined
  }

  /**
   * Makes the fault but leaves throwing it to the caller.
   */
  #unknown(wanted: string) {
    const { kind, value, text, start } = this.#tokens
    if (kind !== "word" && kind !== "iri") return this.#tokens.unexpected(wanted)
    // Of a file and of an unfinished text nobody asks what else a name could mean.
    const isFinished = !this.#takesAnyValue && !this.#onWords
    // Searches again among all kinds, to say for instance that a name is an object property where
    // a class is wanted.
    const meant = isFinished ? this.#names.match(text, start, allKinds) : undefined
    if (meant)
      return this.#tokens.fault(
        `${quotedName(text.slice(start, meant.end))} is ${calledByKind[meant.kind]}, not ${wanted}`,
      )
    const typed = text.slice(start, this.#tokens.nameEnd)
    // Labels are compared without the single quotes that they are written in.
    const label = typed.replace(/^'(.*)'$/s, "$1")
    const named = isFinished ? (this.#names.labelledOtherwise?.(label, allKinds).length ?? 0) : 0
    const name = kind === "iri" ? quoted(value) : quotedName(typed)
    return this.#tokens.fault(
      named > 1
        ? `${name} names ${named} entities; use the prefixed name`
        : `${name} is not the name of ${wanted}`,
    )
  }

  /**
   * Reads at least one item, so “{ }” in a class expression is a fault, and so is a comma with
   * nothing behind it.
   */
  #list<Item>(read: () => Item): Item[] {
    const items = [read()]
    while (this.#tokens.skip(",")) items.push(read())
    return items
  }

  #separatedBy<Item>(words: string | readonly string[], read: () => Item): Item[] {
    const items = [read()]
    // Different words of the set may alternate, and the operands still land in one flat list.
    while ([words].flat().some(word => this.#skipWord(word))) items.push(read())
    return items
  }

  /**
   * Tells the listener before testing, so that it also hears of words that are not there. `word`
   * must be in lower case, as only the token is converted.
   */
  #isWord(word: string): boolean {
    this.#onWords?.(this.#tokens.start, [word])
    return this.#tokens.kind === "word" && this.#tokens.value.toLowerCase() === word
  }

  #skipWord(word: string): boolean {
    const isThere = this.#isWord(word)
    if (isThere) this.#tokens.advance()
    return isThere
  }
}

const anyQuantifier = "“some”, “only”, “value”, “Self”, “min”, “max” or “exactly”"

export const calledByKind: Readonly<Record<EntityKind, string>> = {
  Class: "a class",
  ObjectProperty: "an object property",
  DataProperty: "a data property",
  AnnotationProperty: "an annotation property",
  Datatype: "a datatype",
  NamedIndividual: "an individual",
}
/**
 * The record type demands an entry for every kind, so a new kind cannot be missing from this list.
 */
const allKinds = Object.keys(calledByKind) as EntityKind[]

/** Patterns, lengths and their like have the same kind of value whatever they restrict. */
function datatypeOfLimit(word: string): Iri | undefined {
  // Has to be tested first, because “minLength” also begins with a letter and would otherwise get
  // a string. Signs such as “>=” fall through both tests.
  if (/length|digits/i.test(word)) return xsd("integer")
  return /^[a-z]/i.test(word) ? xsd("string") : undefined
}

/**
 * Returns the spelling of the list whatever the case of the text, so “self” becomes “Self” and
 * meets its case in the switches.
 */
function quantifierOf(word: string): Quantifier | undefined {
  return quantifierWords.find(quantifier => quantifier.toLowerCase() === word.toLowerCase())
}

/** What a value without quotes is. */
function datatypeOf(word: string): Iri | undefined {
  // “5” is an integer, “.5” a decimal and “5e3f” a float. “5e3” without the “f” is no value, nor
  // is “True”, since truth values must be in lower case.
  if (/^[+-]?\d+$/.test(word)) return xsd("integer")
  if (/^[+-]?\d*\.\d+$/.test(word)) return xsd("decimal")
  if (/^[+-]?(\d+|\d*\.\d+)(e[+-]?\d+)?f$/i.test(word)) return xsd("float")
  return word === "true" || word === "false" ? xsd("boolean") : undefined
}
