import type { Iri } from "../axioms.ts"
import type { Prefixes } from "../Prefixes.ts"
import { withoutBlanks } from "../resolveIri.ts"
import { obo } from "../vocabulary.ts"

const wholeIri = /^(?:https?|ftp|file|urn|mailto):/i
const unwritable = /[\s"\\{}[\],!]/
/** "GO_0000001", and "GO#_odd_name" for names that hold an underscore themselves. */
const oboName = /^([A-Za-z][\w.-]*)(?:#_([^#]*_[^#]*)|_([^_#]+))$/

/** An IRI has one "#" at most, and in the life sciences no path behind its prefix. */
const encoded = (name: string) => name.replaceAll("#", "%23").replaceAll("/", "%2F")
const decoded = (name: string) => name.replaceAll("%23", "#").replaceAll("%2F", "/")

/** Whether a text can name a term: readers refuse all that no IRI can hold. */
export function isId(text: string): boolean {
  return /^[^:]/.test(text) && withoutBlanks(text) === text
}

/** What stands for an IRI in an OBO file, and back: "GO:0000001", "part_of", or the whole IRI. */
export class OboNames {
  readonly #prefixes: Prefixes
  /** Where names without a colon belong. */
  readonly #own: string
  readonly #relations = new Map<string, Iri>()
  readonly #relationIds = new Map<Iri, string>()

  constructor(ontology: Iri | undefined, prefixes: Prefixes) {
    this.#prefixes = prefixes
    this.#own = `${ontology?.replace(/^(http:\/\/purl\.obolibrary\.org\/obo\/.*)\.owl$/, "$1") ?? obo("TEMP")}#`
  }

  /** What a relation with a short name is called elsewhere: one of its cross references tells. */
  relationOf(references: readonly string[]): Iri | undefined {
    const reference =
      references.find(each => /^(?:RO|BFO):/.test(each)) ??
      references.find(each => /^[^:\s]+:[^:\s]+$/.test(each))
    return reference === undefined ? undefined : this.iriOf(reference)
  }

  /** False when the short name is taken. */
  addRelation(id: string, iri: Iri): boolean {
    if (this.#relations.has(id)) return false
    this.#relations.set(id, iri)
    this.#relationIds.set(iri, id)
    return true
  }

  iriOf(id: string): Iri {
    const colon = id.indexOf(":")
    if (colon < 0) return this.#relations.get(id) ?? this.#own + id.replaceAll("#", "%23")
    if (wholeIri.test(id)) return id
    const declared = this.#prefixes.expand(id)
    if (declared !== undefined) return declared
    const name = id.slice(colon + 1)
    return obo(`${id.slice(0, colon)}${name.includes("_") ? "#_" : "_"}${encoded(name)}`)
  }

  /** How some programs write a name of the ontology's own, whatever it is called. */
  shortIdOf(iri: Iri): string | undefined {
    const id = iri.startsWith(this.#own) ? decoded(iri.slice(this.#own.length)) : ""
    return /^[^:]/.test(id) && !unwritable.test(id) && this.iriOf(id) === iri ? id : undefined
  }

  /** Undefined for an IRI that cannot stand in such a file. */
  idOf(iri: Iri): string | undefined {
    const relation = this.#relationIds.get(iri)
    if (relation !== undefined) return relation
    const name = iri.startsWith(obo("")) ? oboName.exec(iri.slice(obo("").length)) : null
    const candidates = [
      name ? `${name[1]}:${decoded(name[2] ?? name[3]!)}` : undefined,
      // Most programs look for these among the life sciences whatever the ontology is called.
      iri.startsWith(obo("")) ? this.shortIdOf(iri) : undefined,
      this.#prefixes.shorten(iri),
      iri,
    ]
    return candidates.find(
      id => id !== undefined && /^[^:]/.test(id) && !unwritable.test(id) && this.iriOf(id) === iri,
    )
  }
}
