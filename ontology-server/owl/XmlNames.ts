import type { Iri } from "./axioms.ts"
import { citationNamespaces, namespaces } from "./vocabulary.ts"

const always: ReadonlyMap<string, string> = new Map([
  ...Object.entries(namespaces),
  ...Object.entries(citationNamespaces),
  ["xml", "http://www.w3.org/XML/1998/namespace"],
])

/** Finds the IRIs of element and attribute names while an XML text is read. */
export class XmlNames {
  readonly #scopes: ReadonlyMap<string, string>[] = [new Map()]
  /** Answers of the innermost scope. */
  #known = new Map<string, Iri | undefined>()

  /** For each element as it opens; `leave` as it closes. */
  enter(attributes: Readonly<Record<string, string>>): void {
    const outer = this.#scopes.at(-1)!
    let scope: Map<string, string> | undefined
    for (const name in attributes) {
      if (!name.startsWith("xmlns")) continue
      scope ??= new Map(outer)
      if (name === "xmlns") scope.set("", attributes[name]!)
      else if (name[5] === ":") scope.set(name.slice(6), attributes[name]!)
    }
    this.#scopes.push(scope ?? outer)
    if (scope) this.#known = new Map()
  }

  leave(): void {
    const scope = this.#scopes.pop()
    if (scope !== this.#scopes.at(-1)) this.#known = new Map()
  }

  /** Undefined when the prefix is not declared. */
  iriOf(name: string): Iri | undefined {
    const known = this.#known.get(name)
    if (known !== undefined) return known
    const colon = name.indexOf(":")
    const prefix = name.slice(0, Math.max(colon, 0))
    const namespace = this.#scopes.at(-1)!.get(prefix) ?? always.get(prefix)
    const iri = namespace === undefined ? undefined : namespace + name.slice(colon + 1)
    this.#known.set(name, iri)
    return iri
  }

  /** The declarations of the innermost element. */
  declarations(): ReadonlyMap<string, string> {
    return this.#scopes.at(-1)!
  }
}
