import type { EntityKind, Iri } from "./axioms.ts"
import type { Prefixes } from "./Prefixes.ts"
import type { NameMatch, NameSource } from "./readExpression.ts"
import { resolveIri } from "./resolveIri.ts"
import { owl, standardDatatypes, xsd } from "./vocabulary.ts"

const name = /<([^\s<>"{}|^`\\]*)>|[^\s()[\]{},"<>=^@#]+/y
/** Behind a property: its values are data. */
const dataValues =
  /\s+(?:some|only|value|(?:min|max|exactly)\s+\d+)\s+\(?\s*(?:not\s+)?(?:xsd:|rdfs:Literal\b|rdf:PlainLiteral\b|(?:integer|decimal|float|string)\b|\{?\s*(?:"|[+-]?\d|true\b|false\b))/y
const shortDatatypes = ["integer", "decimal", "float", "string"]

/** Entities as a file in Manchester syntax names them: by IRI, prefixed name or the last part alone. */
export class FileNames implements NameSource {
  readonly #prefixes: Prefixes
  readonly #address: string
  readonly #kinds = new Map<Iri, Set<EntityKind>>()

  constructor(prefixes: Prefixes, address: string) {
    this.#prefixes = prefixes
    this.#address = address
  }

  learn(iri: Iri, kind: EntityKind): void {
    const kinds = this.#kinds.get(iri)
    if (kinds) kinds.add(kind)
    else this.#kinds.set(iri, new Set([kind]))
  }

  /** The IRI of a word; undefined when its prefix is not declared. */
  expand(word: string): Iri | undefined {
    if (word.includes(":")) return this.#prefixes.expand(word)
    return word === "Thing" || word === "Nothing" ? owl(word) : (this.#prefixes.namespaceOf("") ?? "#") + word
  }

  match(text: string, position: number, kinds: readonly EntityKind[]): NameMatch | undefined {
    name.lastIndex = position
    const found = name.exec(text)
    if (!found) return undefined
    const [word, written] = found
    const end = position + word.length
    if (kinds.includes("Datatype") && shortDatatypes.includes(word))
      return { iri: xsd(word), kind: "Datatype", end }
    const iri = written === undefined ? this.expand(word) : resolveIri(written, this.#address)
    if (iri === undefined) return undefined
    const known = this.#kinds.get(iri)
    // A property may be declared as both kinds: then the place tells which one is meant.
    const declared = kinds.filter(each => known?.has(each))
    const kind =
      declared.length === 1
        ? declared[0]!
        : this.#guess(iri, text, end, declared.length > 0 ? declared : kinds)
    return { iri, kind, end }
  }

  /** An entity of an import is declared there: where it stands tells what it is. */
  #guess(iri: Iri, text: string, end: number, kinds: readonly EntityKind[]): EntityKind {
    if (kinds.includes("Datatype") && standardDatatypes.includes(iri)) return "Datatype"
    dataValues.lastIndex = end
    return kinds.includes("DataProperty") && dataValues.test(text) ? "DataProperty" : kinds[0]!
  }
}
