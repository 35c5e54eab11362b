import { usualPrefixOf } from "../../protocol/usualNamespaces.ts"
import type { Iri } from "./axioms.ts"
import type { Ontology } from "./Ontology.ts"
import { citationNamespaces, namespaces } from "./vocabulary.ts"
import { isXmlName } from "./xmlText.ts"

/** Letters that every format allows in the part after the colon. */
const localName =
  /^[\w\u00C0-\u00D6\u00D8-\u00F6\u00F8-\u02FF\u0370-\u037D\u037F-\u1FFF][\w\u00C0-\u00D6\u00D8-\u00F6\u00F8-\u02FF\u0370-\u037D\u037F-\u1FFF-]*$/

const mostKept = 1000

/** The prefixes of a text: finds the IRI of a short name, and the short name of an IRI. */
export class Prefixes {
  readonly #namespaces = new Map<string, string>(Object.entries(namespaces))
  readonly #usedByText = new Map<string, string>()
  /** The first short names that were asked for: properties come again and again, others are made as quickly as found. */
  readonly #short = new Map<Iri, string>()
  #index?: NamespaceIndex
  /** Where the last name stood. Most stand in the same namespace as the one before. */
  #last?: { readonly namespace: string; readonly prefix: string }

  static of(ontology: Ontology): Prefixes {
    const prefixes = new Prefixes()
    const declared = [...ontology.axioms("Prefix")].map(each => [each.prefix, each.namespace] as const)
    for (const [prefix, namespace] of writable(declared)) prefixes.set(prefix, namespace)
    return prefixes
  }

  set(prefix: string, namespace: string): void {
    this.#namespaces.set(prefix, namespace)
    this.#index = undefined
    this.#short.clear()
    this.#last = undefined
  }

  /** States the declarations in an ontology, but for those that are understood without. */
  addTo(ontology: Ontology): void {
    for (const [prefix, namespace] of writable([...this.#namespaces]))
      if (!Prefixes.#isStandard(prefix, namespace)) ontology.add({ type: "Prefix", prefix, namespace })
  }

  /** Whether a declaration says only what is understood without it. */
  static #isStandard(prefix: string, namespace: string): boolean {
    return Object.entries(namespaces).some(([name, iri]) => name === prefix && iri === namespace)
  }

  /** Prefixes with their namespaces for the head of a text: the ontology's own, the standard ones, what else it used. */
  entries(): [prefix: string, namespace: string][] {
    const all = [...this.#namespaces, ...this.#usedByText]
    const isStandard = ([prefix, namespace]: [string, string]) => Prefixes.#isStandard(prefix, namespace)
    return [...all.filter(entry => !isStandard(entry)), ...all.filter(isStandard)]
  }

  /** Gives the namespace of most entities the empty prefix, when neither has another use. */
  cover(ontology: Ontology): void {
    const counts = new Map<string, number>()
    for (const kind of ["Class", "ObjectProperty", "DataProperty", "NamedIndividual"] as const)
      for (const iri of ontology.entities(kind)) {
        const namespace = iri.slice(0, endOfNamespace(iri))
        counts.set(namespace, (counts.get(namespace) ?? 0) + 1)
      }
    const [own] = [...counts].sort(([, one], [, other]) => other - one)
    if (own && !this.#namespaces.has("") && this.prefixOf(own[0]) === undefined) this.set("", own[0])
  }

  namespaceOf(prefix: string): string | undefined {
    return this.#namespaces.get(prefix) ?? this.#usedByText.get(prefix) ?? citationPrefixes.get(prefix)
  }

  /** Undefined when the prefix is not declared. */
  expand(name: string): Iri | undefined {
    const colon = name.indexOf(":")
    const namespace = colon < 0 ? undefined : this.namespaceOf(name.slice(0, colon))
    return namespace === undefined ? undefined : namespace + name.slice(colon + 1)
  }

  /** Undefined when no prefix fits or the rest of the IRI is no name. */
  shorten(iri: Iri): string | undefined {
    const known = this.#short.get(iri)
    if (known !== undefined) return known
    const short = this.#shorten(iri)
    if (short !== undefined && this.#short.size < mostKept) this.#short.set(iri, short)
    return short
  }

  #shorten(iri: Iri): string | undefined {
    this.#index ??= indexOf([...this.#namespaces])
    for (const [namespace, prefix] of this.#index.unusual)
      if (iri.startsWith(namespace) && localName.test(iri.slice(namespace.length)))
        return `${prefix}:${iri.slice(namespace.length)}`
    const last = this.#last
    if (last && iri.startsWith(last.namespace)) {
      const local = iri.slice(last.namespace.length)
      if (localName.test(local)) return last.prefix + local
    }
    const end = endOfNamespace(iri)
    const namespace = iri.slice(0, end)
    const prefix = this.prefixOf(namespace)
    if (prefix === undefined || !localName.test(iri.slice(end))) return undefined
    this.#last = { namespace, prefix: `${prefix}:` }
    return `${prefix}:${iri.slice(end)}`
  }

  /** The same where the empty prefix cannot serve; declared as `usual` or the like when the text has none. */
  namedPrefixOf(namespace: string, usual: string): string {
    const known = this.entries().find(([prefix, each]) => prefix !== "" && each === namespace)?.[0]
    const prefix = known ?? this.freePrefix(usual)
    if (known === undefined) this.set(prefix, namespace)
    return prefix
  }

  /** Whether the head of a text that uses all vocabularies has this prefix. */
  isDeclared(prefix: string): boolean {
    return this.#namespaces.has(prefix) || this.prefixOf(citationPrefixes.get(prefix) ?? "") === prefix
  }

  /** Gives its namespace another prefix. */
  rename(prefix: string): void {
    const namespace = this.namespaceOf(prefix)!
    const free = this.freePrefix(`${prefix}_`)
    this.#namespaces.delete(prefix)
    this.#usedByText.delete(prefix)
    this.set(free, namespace)
  }

  /** This one, or with a line behind it when the text uses it already. */
  freePrefix(wanted: string): string {
    return this.namespaceOf(wanted) === undefined ? wanted : this.freePrefix(`${wanted}_`)
  }

  /** The prefix that stands for just this namespace. */
  prefixOf(namespace: string): string | undefined {
    this.#index ??= indexOf([...this.#namespaces])
    return this.#index.usual.get(namespace) ?? this.#citationPrefix(namespace)
  }

  /** The same; a namespace without a prefix gets one in the head of the text. */
  declaredPrefixOf(namespace: string): string | undefined {
    const known =
      this.prefixOf(namespace) ?? [...this.#usedByText].find(([, used]) => used === namespace)?.[0]
    if (known !== undefined || namespace === "") return known
    const [, word = "ns"] = /[/:]((?!xml)[a-z][\w-]*)[#/:]$/i.exec(namespace) ?? []
    const prefix = this.freePrefix(usualPrefixOf(namespace) ?? word)
    this.#usedByText.set(prefix, namespace)
    return prefix
  }

  #citationPrefix(namespace: string): string | undefined {
    for (const [prefix, known] of citationPrefixes)
      if (known === namespace && !this.#namespaces.has(prefix)) {
        this.#usedByText.set(prefix, namespace)
        return prefix
      }
    return undefined
  }
}

const xmlNamespace = "http://www.w3.org/XML/1998/namespace"
const citationPrefixes: ReadonlyMap<string, string> = new Map(Object.entries(citationNamespaces))

/** The declarations with prefixes that every format allows: "my terms" becomes "my_terms". */
function writable(declared: readonly Declaration[]): readonly Declaration[] {
  const isWritable = (prefix: string) =>
    prefix === "" || (isXmlName(prefix) && !/^_|\.$|^xml(?:ns)?$/i.test(prefix))
  const taken = new Set(declared.map(([prefix]) => prefix))
  return declared.map(declaration => {
    const [prefix, namespace] = declaration
    // This prefix and its namespace belong to each other.
    if (namespace === xmlNamespace) return ["xml", namespace]
    if (isWritable(prefix)) return declaration
    let name = prefix.replace(/[^\w-]/g, "_").replace(/^(?![a-z])/i, "n")
    while (taken.has(name) || !isWritable(name)) name += "_"
    taken.add(name)
    return [name, namespace]
  })
}

type Declaration = readonly [prefix: string, namespace: string]

interface NamespaceIndex {
  readonly usual: ReadonlyMap<string, string>
  /** Those that end inside a name, as in "…/obo/GO_", longest first. */
  readonly unusual: readonly (readonly [namespace: string, prefix: string])[]
}

function indexOf(entries: readonly (readonly [string, string])[]): NamespaceIndex {
  const byNamespace = new Map<string, string>()
  for (const [prefix, namespace] of entries)
    if (namespace !== "" && !byNamespace.has(namespace)) byNamespace.set(namespace, prefix)
  return {
    usual: byNamespace,
    unusual: [...byNamespace]
      .filter(([namespace]) => endOfNamespace(namespace) !== namespace.length)
      .sort(([one], [other]) => other.length - one.length),
  }
}

function endOfNamespace(iri: Iri): number {
  return Math.max(iri.lastIndexOf("#"), iri.lastIndexOf("/"), iri.lastIndexOf(":")) + 1
}
