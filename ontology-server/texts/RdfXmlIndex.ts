import type { Iri } from "../owl/axioms.ts"
import { resolveIri, resolveNamespace } from "../owl/resolveIri.ts"
import { namespaces } from "../owl/vocabulary.ts"
import type { Steps } from "../timeSlices.ts"
import type { TextRange } from "./comments.ts"
import { addTo, lastUpTo, mentioning } from "./mentioning.ts"
import { endingOf, NameEndings } from "./NameEndings.ts"
import { XmlEntities } from "./XmlEntities.ts"
import { endOfElement, findElements, nextTag, type XmlElements, type XmlTag } from "./xmlElements.ts"

/** A name in an RDF/XML text: that of an element, or the value of an attribute. */
export interface XmlNamePlace extends TextRange {
  readonly iri: Iri
  /** "" for the name of an element, else what the attribute is called without its prefix. */
  readonly attribute: string
}

/** An element that describes something, with the number of the one below the root that it is or stands in. */
export interface NamedElement extends TextRange {
  readonly index: number
  readonly iri: Iri
}

const namingAttribute = /(?<=\s)([\w.-]+:)?(about|ID|nodeID|resource|datatype)(\s*=\s*)("[^"]*"|'[^']*')/g
/** What an element is about. */
const describing = /\s(?:[\w.-]+:)?(about|ID|nodeID)\s*=\s*(?:"[^"]*"|'[^']*')/
const nameLike = /"[^"<>]*"|'[^'<>]*'|<[^ \t\r\n/<>]+/g
const elementsAtOnce = 1000

/** Finds the elements of an RDF/XML text by what they describe and what they name. All are told by their numbers. */
export class RdfXmlIndex {
  readonly bytes: Buffer
  readonly elements: XmlElements
  readonly entities: XmlEntities
  readonly base: Iri
  /** By prefix: the namespaces that the root declares. */
  readonly declared: ReadonlyMap<string, string>

  readonly #endings = new NameEndings()
  /** By label: the elements about a node without a name. */
  readonly #labelled = new Map<Iri, number[]>()
  #byMentioned: Map<Iri, number[]> | undefined
  /** By name: where the elements within others begin that describe it. */
  readonly #within = new Map<Iri, number[]>()

  static *of(bytes: Buffer): Steps<RdfXmlIndex> {
    const inner: XmlTag[] = []
    const noteInner = (tag: XmlTag, depth: number) => {
      // Between one that describes something and the next stands that of a property.
      if (depth % 2 === 1 && describing.test(bytes.toString("latin1", tag.start, tag.end))) inner.push(tag)
    }
    const index = new RdfXmlIndex(bytes, yield* findElements(bytes, noteInner))
    for (const [count, tag] of inner.entries()) {
      addTo(index.#within, index.#subjectIn(tag), tag.start)
      if (count % elementsAtOnce === 0) yield
    }
    yield* index.#findSubjects()
    return index
  }

  private constructor(bytes: Buffer, elements: XmlElements) {
    const { root } = elements
    this.bytes = bytes
    this.elements = elements
    this.entities = new XmlEntities(bytes.toString("utf8", 0, root.start))
    const tag = bytes.toString("utf8", root.start, root.end)
    this.base = this.entities.attribute(tag, "xml:base") ?? ""
    const declarations = tag.matchAll(/\sxmlns(?::([\w.-]+))?\s*=\s*(?:"([^"]*)"|'([^']*)')/g)
    this.declared = new Map(
      [...declarations].map(([, prefix = "", one, other]) => [
        prefix,
        resolveNamespace(this.entities.resolve(one ?? other ?? ""), this.base),
      ]),
    )
  }

  *#findSubjects(): Steps<void> {
    const { bytes } = this
    for (const [index, start] of this.elements.starts.entries()) {
      const tag = nextTag(bytes, start)!
      const found = describing.exec(bytes.toString("latin1", start, tag.end))
      if (found && found[1] !== "nodeID")
        this.#endings.add(endingOf(bytes, start + found.index + found[0].length - 1))
      else {
        if (found) addTo(this.#labelled, this.#subjectIn(tag), index)
        const names = bytes.toString("latin1", start, this.elements.ends[index]).matchAll(nameLike)
        this.#endings.addNameless(
          Array.from(names, ({ 0: name, index: at }) =>
            endingOf(bytes, start + at + name.length - (name.startsWith("<") ? 0 : 1)),
          ),
        )
      }
      if (index % elementsAtOnce === 0) yield
    }
  }

  get count(): number {
    return this.elements.starts.length
  }

  rangeOf(index: number): TextRange {
    return { start: this.elements.starts[index]!, end: this.elements.ends[index]! }
  }

  /** Empty for a node without a name; one with a label is "_:" and the label. */
  subjectOf(index: number): Iri {
    return this.#subjectIn(nextTag(this.bytes, this.elements.starts[index]!)!)
  }

  #subjectIn(tag: TextRange): Iri {
    const names = this.#attributesIn(tag)
    return names.find(({ attribute }) => /^(?:about|ID|nodeID)$/.test(attribute))?.iri ?? ""
  }

  /** The elements about some names. */
  about(names: ReadonlySet<Iri>): number[] {
    return this.#endings.about(names).filter(index => names.has(this.subjectOf(index)))
  }

  /** Elements about nothing with a name that mention one of these. */
  namelessWith(names: ReadonlySet<Iri>): number[] {
    const likely = this.#endings.namelessWith(names)
    return likely.filter(index => this.namesIn(this.rangeOf(index)).some(({ iri }) => names.has(iri)))
  }

  /** Together with what is said about the labelled nodes in them. */
  withNodes(indexes: readonly number[]): number[] {
    const found = new Set(indexes)
    const labels = new Set<Iri>()
    const collect = (index: number) => {
      for (const { iri } of this.namesIn(this.rangeOf(index))) if (iri.startsWith("_:")) labels.add(iri)
    }
    for (const index of indexes) collect(index)
    // It grows while it is gone through.
    for (const label of labels)
      for (const index of this.#labelled.get(label) ?? [])
        if (!found.has(index)) {
          found.add(index)
          collect(index)
        }
    return [...found].sort((one, other) => one - other)
  }

  /** The elements about labelled nodes, and nodes without a label, that mention this one. */
  leadingTo(label: Iri): readonly number[] {
    if (!this.#byMentioned) {
      this.#byMentioned = new Map()
      for (const index of this.#endings.nameless)
        for (const { iri } of this.namesIn(this.rangeOf(index)))
          if (iri.startsWith("_:") && iri !== this.subjectOf(index)) addTo(this.#byMentioned, iri, index)
    }
    return this.#byMentioned.get(label) ?? []
  }

  /** Elements within others that describe one of these names; none that stands within another one of them. */
  describedWithin(names: ReadonlySet<Iri>): NamedElement[] {
    const { bytes, elements } = this
    const places = [...names].flatMap(iri => (this.#within.get(iri) ?? []).map(start => ({ iri, start })))
    const found: NamedElement[] = []
    for (const { iri, start } of places.sort((one, other) => one.start - other.start)) {
      if (start < (found.at(-1)?.end ?? 0)) continue
      const end = endOfElement(bytes, nextTag(bytes, start)!)
      found.push({ index: lastUpTo(elements.starts, start), iri, start, end })
    }
    return found
  }

  mentioning(names: ReadonlySet<Iri>): number[] {
    const { starts, ends } = this.elements
    const shortened = [...this.declared.values(), ...this.entities.values]
    return mentioning(this.bytes, starts, ends, names, shortened)
  }

  lastAbout(isWanted: (name: Iri) => boolean): number {
    let index = this.count - 1
    while (index >= 0 && !isWanted(this.subjectOf(index))) index--
    return index
  }

  /** The names of elements and the values that stand for things. */
  namesIn({ start, end }: TextRange): XmlNamePlace[] {
    const names: XmlNamePlace[] = []
    for (let tag = nextTag(this.bytes, start); tag && tag.start < end; tag = nextTag(this.bytes, tag.end)) {
      if (tag.kind === "other") continue
      const text = this.bytes.toString("utf8", tag.start, tag.end)
      const [open, name] = /^<\/?([^\s/>]+)/.exec(text)!
      const place = tag.start + Buffer.byteLength(open)
      const iri = this.iriOf(name!)
      if (iri !== undefined)
        names.push({ start: place - Buffer.byteLength(name!), end: place, iri, attribute: "" })
      if (tag.kind !== "close") names.push(...this.#attributesIn(tag))
    }
    return names
  }

  /** What the name of an element means. */
  iriOf(name: string): Iri | undefined {
    const colon = name.indexOf(":")
    const prefix = name.slice(0, Math.max(colon, 0))
    const usual: Readonly<Record<string, string>> = namespaces
    const namespace = this.declared.get(prefix) ?? usual[prefix]
    return namespace === undefined ? undefined : namespace + name.slice(colon + 1)
  }

  #attributesIn({ start, end }: TextRange): XmlNamePlace[] {
    const tag = this.bytes.toString("latin1", start, end)
    return [...tag.matchAll(namingAttribute)].map(
      ({ 0: whole, 2: attribute = "", 4: quoted = "", index }) => {
        const value = this.entities.resolve(Buffer.from(quoted.slice(1, -1), "latin1").toString())
        const iri =
          attribute === "nodeID"
            ? `_:${value}`
            : resolveIri(attribute === "ID" ? `#${value}` : value, this.base)
        return { start: start + index, end: start + index + whole.length, iri, attribute }
      },
    )
  }
}
