import type { AxiomTable } from "./AxiomTable.ts"
import type { Iri } from "./axioms.ts"
import { resolveIri, resolveNamespace } from "./resolveIri.ts"
import { quoted } from "./SyntaxFault.ts"
import { citationNamespaces, namespaces } from "./vocabulary.ts"
import type { XmlAttribute, XmlReader } from "./XmlReader.ts"

const always: ReadonlyMap<string, string> = new Map([
  ...Object.entries(namespaces),
  ...Object.entries(citationNamespaces),
  ["xml", "http://www.w3.org/XML/1998/namespace"],
])

/** Finds the IRIs of element and attribute names while an XML text is read. */
export class XmlNames {
  readonly #reader: XmlReader
  readonly #scopes: ReadonlyMap<string, string>[] = [new Map()]
  /** Answers of the innermost scope. */
  #known = new Map<string, Iri>()
  readonly #terms = new Map<Iri, number>()

  constructor(reader: XmlReader) {
    this.#reader = reader
  }

  /** For each element as it opens, with the base that holds around it; `leave` as it closes. */
  enter(attributes: readonly XmlAttribute[], outerBase: Iri): void {
    const outer = this.#scopes.at(-1)!
    let scope: Map<string, string> | undefined
    for (const attribute of attributes) {
      const { name } = attribute
      if (!name.startsWith("xmlns")) continue
      scope ??= new Map(outer)
      const ownBase = attributes.find(each => each.name === "xml:base")
      const base = ownBase ? resolveIri(this.#reader.textOf(ownBase), outerBase) : outerBase
      const namespace = resolveNamespace(this.#reader.textOf(attribute), base)
      if (name === "xmlns") scope.set("", namespace)
      else if (name[5] === ":") scope.set(name.slice(6), namespace)
    }
    this.#scopes.push(scope ?? outer)
    if (scope) this.#known = new Map()
  }

  leave(): void {
    const scope = this.#scopes.pop()
    if (scope !== this.#scopes.at(-1)) this.#known = new Map()
  }

  iriOf(name: string): Iri {
    const known = this.#known.get(name)
    if (known !== undefined) return known
    const colon = name.indexOf(":")
    const prefix = name.slice(0, Math.max(colon, 0))
    const namespace = this.namespaceOf(prefix)
    if (namespace === undefined && colon >= 0)
      throw this.#reader.fault(`The prefix of ${quoted(name)} is not declared`)
    const iri = (namespace ?? "") + name.slice(colon + 1)
    this.#known.set(name, iri)
    return iri
  }

  namespaceOf(prefix: string): string | undefined {
    return this.#scopes.at(-1)!.get(prefix) ?? always.get(prefix)
  }

  /** The number of an element's IRI in a table of axioms. */
  termOf(iri: Iri, table: AxiomTable): number {
    const known = this.#terms.get(iri)
    if (known !== undefined) return known
    const term = table.name(iri)
    this.#terms.set(iri, term)
    return term
  }

  /** The declarations of the innermost element. */
  declarations(): ReadonlyMap<string, string> {
    return this.#scopes.at(-1)!
  }
}
