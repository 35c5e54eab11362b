import { usualPrefixOf } from "../../protocol/usualNamespaces.ts"
import type { Iri } from "../owl/axioms.ts"
import type { RdfProperty } from "../owl/rdf/rdfOfAxiom.ts"
import type { RdfResource } from "../owl/rdf/rdfResources.ts"
import { elementWriter, type XmlWords } from "../owl/rdf/writeRdfXml.ts"
import { resolveIri, unknownBase } from "../owl/resolveIri.ts"
import { namespaces } from "../owl/vocabulary.ts"
import { attributeText } from "../owl/xmlText.ts"
import type { RdfXmlIndex } from "./RdfXmlIndex.ts"

/** So much of a text shows how its names are written. */
const exampleLength = 20_000

/** How an RDF/XML file writes its elements. */
export class XmlLayout {
  readonly #index: RdfXmlIndex
  readonly #example: string
  readonly #lineEnd: string
  readonly #words: XmlWords
  readonly #usesRelative: boolean
  readonly #usesEntities: boolean
  /** How much deeper the next level stands. */
  readonly #step: string

  constructor(index: RdfXmlIndex, lineEnd: string) {
    const { bytes, elements } = index
    const example = bytes.toString("utf8", elements.root.end, elements.root.end + exampleLength)
    const [, outer = "", inner = "    "] = /\n([ \t]*)<[^!?/][^>]*[^/]>\r?\n([ \t]*)</.exec(example) ?? []
    this.#index = index
    this.#example = example
    this.#lineEnd = lineEnd
    this.#step = inner.length > outer.length ? inner.slice(outer.length) : "    "
    this.#usesRelative = /(?:about|resource)="#|\bID="/.test(example)
    this.#usesEntities = /(?:about|resource)="&/.test(example)
    this.#words = {
      words: this.#prefixOf(namespaces.rdf, false) ?? "rdf",
      ownFor: this.#freePrefixFor,
      prefixOf: namespace => this.#prefixOf(namespace, true),
      valueFor: this.valueFor,
      hasLanguage: /\sxml:lang\s*=\s*["']\w/.test(
        bytes.toString("latin1", elements.root.start, elements.root.end),
      ),
    }
  }

  /** An IRI as the value of an attribute. */
  valueFor = (iri: Iri): string => {
    const { base, entities } = this.#index
    const own = (base === "" ? unknownBase : base).replace(/#.*$/, "")
    const relative = iri.startsWith(`${own}#`) ? iri.slice(own.length) : ""
    const isRelative = relative !== "" && (this.#usesRelative || base === "")
    if (isRelative && resolveIri(relative, base) === iri) return attributeText(relative)
    return (this.#usesEntities ? entities.shorten(iri) : undefined) ?? attributeText(iri)
  }

  /** The same in the way in which another value is written. */
  valueLike(other: string, iri: Iri): string {
    if (other.startsWith("&")) return this.#index.entities.shorten(iri) ?? this.valueFor(iri)
    return /^[A-Za-z][\w+.-]*:/.test(other) ? attributeText(iri) : this.valueFor(iri)
  }

  /** The name of an element; undefined when its namespace has no prefix. */
  nameFor(iri: Iri): string | undefined {
    const local = /[A-Za-z_][\w.-]*$/.exec(iri)?.[0]
    const prefix = local === undefined ? undefined : this.#prefixOf(iri.slice(0, -local.length), true)
    return prefix === undefined ? undefined : prefix === "" ? local : `${prefix}:${local}`
  }

  resource(resource: RdfResource, indent: string): string {
    return this.#written(indent, writer => writer.addResource(resource, ""))
  }

  property(property: RdfProperty, indent: string): string {
    return this.#written(indent, writer => writer.addProperty(property, ""))
  }

  get step(): string {
    return this.#step
  }

  #freePrefixFor = (namespace: string): string => {
    let prefix = usualPrefixOf(namespace) ?? "ns"
    while (this.#index.declared.has(prefix)) prefix += "_"
    return prefix
  }

  /** The prefix that the text uses, when there are several. */
  #prefixOf(namespace: string, mayBeEmpty: boolean): string | undefined {
    const fitting = [...this.#index.declared].flatMap(([prefix, known]) =>
      known === namespace && (prefix !== "" || mayBeEmpty) ? [prefix] : [],
    )
    return fitting.find(prefix => prefix !== "" && this.#example.includes(`<${prefix}:`)) ?? fitting[0]
  }

  /** The writer begins at the margin, with four spaces for each level; line ends within a value stay as they are. */
  #written(indent: string, write: (writer: ReturnType<typeof elementWriter>) => void): string {
    const lineEnd = this.#lineEnd
    const step = this.#step
    let text = ""
    let isLineStart = false
    const body = {
      add(part: string) {
        const spaces = /^(?: {4})*(?=<?$)/.exec(part)
        if (isLineStart && spaces)
          text += indent + step.repeat(spaces[0].length / 4) + part.slice(spaces[0].length)
        else text += part.endsWith(">\n") ? part.slice(0, -1) + lineEnd : part
        isLineStart = part.endsWith(">\n")
      },
    }
    write(elementWriter(body, this.#words))
    return text.trim()
  }
}
