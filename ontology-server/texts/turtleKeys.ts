/*
 * Makes keys by which a value of the ontology and one spelled in Turtle can be compared. One path
 * starts from RDF values, the other from the text of a verb and its value, and both lead to an
 * IRI, a literal with its language or type, or the sorted keys of a node. Lists are compared as
 * text, with each run of white space shortened to one space.
 */
import type { Iri, Literal } from "../owl/axioms.ts"
import { isList } from "../owl/rdf/NestedNodes.ts"
import type { RdfProperty, RdfValue } from "../owl/rdf/rdfOfAxiom.ts"
import { rdf, xsd } from "../owl/vocabulary.ts"
import type { NameScope } from "./NameScope.ts"
import { parseSentence } from "./parseSentence.ts"
import type { Sentence } from "./Sentence.ts"

/** The same for verbs with values that say the same, in whatever order and spelling. */
export class TurtleKeys {
  readonly #scope: NameScope
  readonly #write: (value: RdfValue) => string

  /** Values are written, with a letter for each byte, when a key can't be told without. */
  constructor(scope: NameScope, write: (value: RdfValue) => string) {
    this.#scope = scope
    this.#write = write
  }

  of([predicate, value]: RdfProperty): string {
    return `${predicate} ${this.#ofValue(value)}`
  }

  ofText(verb: string, value: string): string {
    return `${this.predicateOf(verb)} ${this.#ofValueText(value)}`
  }

  predicateOf(verb: string): Iri | undefined {
    return verb === "a" ? rdf("type") : this.#scope.resolve(verb)
  }

  #ofValue(value: RdfValue): string {
    if (typeof value === "string") return value
    if (isList(value)) return withoutLayout(this.#write(value))
    if ("properties" in value) return nodeKey(value.properties.map(each => this.of(each)))
    return literalKey(value)
  }

  #ofValueText(text: string): string {
    const node = nodeIn(text)
    if (node)
      return nodeKey(node.verbs.flatMap(verb => verb.values.map(value => this.ofText(verb.text, value.text))))
    const quoted = /^("""|'''|"|')(.*)\1(?:@([\w-]+)|\s*\^\^\s*(\S+))?$/s.exec(text)
    if (quoted) {
      const [, , value = "", language, datatype] = quoted
      // The text has a letter for each byte, so it is decoded before its escapes are replaced,
      // which may give letters that fit in no byte.
      const written = Buffer.from(value, "latin1").toString()
      return literalKey({
        value: unescaped(written),
        language,
        datatype: this.#scope.resolve(datatype ?? ""),
      })
    }
    const short = shortTypes.find(([, pattern]) => pattern.test(text))
    // A bare 5 gets the same key as a quoted "5" with the type integer, but 05 gets another, since
    // the digits stay as written.
    if (short) return literalKey({ value: text, datatype: xsd(short[0]) })
    // A list opens with a parenthesis, so a colon within it doesn't make it a name. A name that
    // can't be resolved is compared by its spelling.
    return (/^(?:<|[^(]*:)/.test(text) ? this.#scope.resolve(text) : undefined) ?? withoutLayout(text)
  }
}

/** A node in brackets as a sentence of its own. */
export function nodeIn(text: string): Sentence | undefined {
  if (!text.startsWith("[")) return undefined
  // The brackets move to the front as an empty subject: [ :p 1 ] becomes [] :p 1 . and can be
  // parsed like any statement.
  const bytes = Buffer.from(`[]${text.slice(1, -1)}.`, "latin1")
  return parseSentence(bytes, 0, bytes.length)
}

/** What needs no quotes. */
const shortTypes = [
  ["integer", /^[+-]?\d+$/],
  ["decimal", /^[+-]?\d*\.\d+$/],
  ["double", /^[+-]?(?:\d+(?:\.\d*)?|\.\d+)[eE][+-]?\d+$/],
  ["boolean", /^(?:true|false)$/],
] as const

function nodeKey(keys: readonly string[]): string {
  return `[${keys.toSorted().join("; ")}]`
}

function literalKey({ value, language, datatype }: Literal): string {
  // A plain text and one typed as a string are the same literal, so that type is left out.
  const type = datatype === undefined || datatype === xsd("string") ? "" : datatype
  return `${JSON.stringify(value)}${language?.toLowerCase() ?? type}`
}

function withoutLayout(text: string): string {
  return text.replace(/\s+/g, " ")
}

const letters: Readonly<Record<string, string>> = { t: "\t", b: "\b", n: "\n", r: "\r", f: "\f" }

function unescaped(text: string): string {
  return text.replace(
    /\\(?:u([\dA-Fa-f]{4})|U([\dA-Fa-f]{8})|(.))/g,
    (_, short?: string, long?: string, sign = "") =>
      short || long
        ? String.fromCodePoint(Number.parseInt(short ?? long ?? "", 16))
        : (letters[sign] ?? sign),
  )
}
