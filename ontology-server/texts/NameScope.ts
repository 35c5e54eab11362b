import type { Iri } from "../owl/axioms.ts"
import { Prefixes } from "../owl/Prefixes.ts"
import { iriText } from "../owl/rdf/writeTurtle.ts"
import { resolveIri, unknownBase } from "../owl/resolveIri.ts"

/** Letters that may stand behind the colon in every kind of Turtle. */
const localName =
  /^[\w\u00C0-\u00D6\u00D8-\u00F6\u00F8-\u02FF\u0370-\u037D\u037F-\u1FFF][\w\u00C0-\u00D6\u00D8-\u00F6\u00F8-\u02FF\u0370-\u037D\u037F-\u1FFF-]*$/

/** The prefixes and the base that hold at some place of a text. */
export class NameScope {
  /** Where the last of its directives ends. */
  readonly end: number
  readonly base: Iri
  /** As the text declares them; others are understood too, but not by every program. */
  readonly declared: ReadonlyMap<string, string>
  readonly #prefixes = new Prefixes()
  readonly #resolved = new Map<string, Iri | undefined>()
  readonly #lookForFiles: () => boolean
  #namesFiles: boolean | undefined

  /** `lookForFiles` tells whether the text has full IRIs of files. It is asked once: to look through a long text takes a while. */
  constructor(
    lookForFiles: () => boolean,
    end = 0,
    base = "",
    declared: ReadonlyMap<string, string> = new Map(),
  ) {
    this.#lookForFiles = lookForFiles
    this.end = end
    this.base = base
    this.declared = declared
    for (const [prefix, namespace] of declared) this.#prefixes.set(prefix, namespace)
  }

  /** The scope behind the directive that stands at `start`. */
  with(bytes: Buffer, start: number): NameScope {
    const open = bytes.indexOf("<", start)
    const close = bytes.indexOf(">", open)
    const written = bytes.toString("utf8", start, open)
    const iri = this.resolve(bytes.toString("latin1", open, close + 1))!
    let end = close + 1
    if (written.startsWith("@")) end = bytes.indexOf(".", end) + 1
    if (/^@?base/i.test(written)) return new NameScope(this.#lookForFiles, end, iri, this.declared)
    const prefix = /^@?prefix\s*(?!\s)(?:#.*\n\s*(?!\s))*([^\s:]*)\s*:/i.exec(written)?.[1] ?? ""
    return new NameScope(this.#lookForFiles, end, this.base, new Map([...this.declared, [prefix, iri]]))
  }

  /** A text in which the same holds. */
  get directives(): string {
    const prefixes = [...this.declared].map(
      ([prefix, namespace]) => `@prefix ${prefix}: ${iriText(namespace)} .\n`,
    )
    return (this.base === "" ? "" : `@base ${iriText(this.base)} .\n`) + prefixes.join("")
  }

  /** The full IRI of a name, whose letters are the bytes of the text. */
  resolve(token: string): Iri | undefined {
    if (token.startsWith("_:")) return token
    if (this.#resolved.has(token)) return this.#resolved.get(token)
    const text = Buffer.from(token, "latin1").toString()
    const iri = text.startsWith("<")
      ? resolveIri(withoutEscapes(text.slice(1, -1)), this.base)
      : this.#prefixes.expand(text.includes("\\") ? text.replace(/\\(.)/g, "$1") : text)
    if (this.#resolved.size < 1000) this.#resolved.set(token, iri)
    return iri
  }

  /** How the text names an IRI at this place. */
  nameOf = (iri: Iri): string => {
    if (iri.startsWith("_:")) return iri
    const short = this.shortNameOf(iri)
    if (short !== undefined) return short
    // Wherever the file may lie, this is said in relation to it.
    const isOfFile = this.base === "" && iri.startsWith(unknownBase) && iri.length > unknownBase.length
    if (!isOfFile) return iriText(iri)
    this.#namesFiles ??= this.#lookForFiles()
    return iriText(this.#namesFiles ? iri : iri.slice(unknownBase.length))
  }

  /** With the longest of the declared prefixes that fit. */
  shortNameOf(iri: Iri): string | undefined {
    let best = ""
    let length = 0
    for (const [prefix, namespace] of this.declared) {
      if (namespace.length <= length || !iri.startsWith(namespace)) continue
      if (!localName.test(iri.slice(namespace.length))) continue
      best = prefix
      length = namespace.length
    }
    return length > 0 ? `${best}:${iri.slice(length)}` : undefined
  }
}

function withoutEscapes(text: string): string {
  return text.replace(/\\(?:u([0-9A-Fa-f]{4})|U([0-9A-Fa-f]{8}))/g, (_, short?: string, long?: string) =>
    String.fromCodePoint(Number.parseInt(short ?? long ?? "", 16)),
  )
}
