import { quantifierWords, quotedWhereNeeded } from "../../protocol/expressionNames.ts"
import { idInIris, searchKey } from "../../protocol/searchWords.ts"
import { compareAsRead } from "../../protocol/sortKeyOf.ts"
import type { ClassExpression, DataRange, EntityKind, Iri, ObjectPropertyExpression } from "../owl/axioms.ts"
import { expressionText } from "../owl/expressionText.ts"
import { isAbsoluteIri } from "../owl/isAbsoluteIri.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { Prefixes } from "../owl/Prefixes.ts"
import type { NameMatch, NameSource } from "../owl/readExpression.ts"
import { isStandardIri, owl, standardAnnotationProperties, standardDatatypes } from "../owl/vocabulary.ts"
import { Refusal } from "../Refusal.ts"
import { EntityIndex, localName } from "./EntityIndex.ts"

const standardKinds = new Map<Iri, EntityKind>([
  [owl("Thing"), "Class"],
  [owl("Nothing"), "Class"],
  [owl("topObjectProperty"), "ObjectProperty"],
  [owl("bottomObjectProperty"), "ObjectProperty"],
  [owl("topDataProperty"), "DataProperty"],
  [owl("bottomDataProperty"), "DataProperty"],
  ...standardAnnotationProperties.map(iri => [iri, "AnnotationProperty"] as const),
  ...standardDatatypes.map(iri => [iri, "Datatype"] as const),
])
const standardNames = new Map([...standardKinds.keys()].map(iri => [localName(iri), iri]))

/** What stands before a word that may go on an expression. */
const beforeKeyword = new RegExp(`^(.*?)\\s+(?:and|or|that|${quantifierWords.join("|")})\\b`, "i")

/** The longest text in which a name is looked for. */
const longestName = 250

/** An entity that is called like a text. */
interface NamedLike {
  readonly iri: Iri
  /** The label that is like it, when another one is shown. */
  readonly otherLabel: string | undefined
}

/** How people name the entities of an ontology and its imports: by label, local name, prefixed name or IRI. */
export class EntityNames implements NameSource {
  readonly #indexes: readonly EntityIndex[]
  readonly #ontology: Ontology
  #declared: Prefixes | undefined

  constructor(ontology: Ontology, imports: readonly Ontology[] = []) {
    this.#indexes = [ontology, ...imports].map(source => EntityIndex.of(source))
    this.#ontology = ontology
  }

  /** Only looked for when a name needs them: that takes a while among millions of axioms. */
  get #prefixes(): Prefixes {
    this.#declared ??= Prefixes.of(this.#ontology)
    return this.#declared
  }

  /** For people: the rdfs:label, else the local name. */
  label(iri: Iri): string {
    return this.statedLabel(iri) ?? localName(iri)
  }

  /** Whether one of its labels, else its local name, is this but for capitals and blanks. */
  isCalled(iri: Iri, name: string): boolean {
    const key = (text: string) => searchKey(text).replace(/[\s_]/g, "")
    const labels = this.#indexes.flatMap(index => index.labelsOf(iri))
    return [this.label(iri), ...labels].some(label => key(label) === key(name))
  }

  /** Undefined for what has none. */
  statedLabel(iri: Iri): string | undefined {
    for (const index of this.#indexes) {
      const label = index.ownLabel(iri)
      if (label !== undefined) return label
    }
    return undefined
  }

  /** The IRI of a prefixed name; an absolute IRI is one already. */
  expand(name: string): Iri | undefined {
    const iri = this.#prefixes.expand(name) ?? name
    return isAbsoluteIri(iri) ? iri : undefined
  }

  kindsOf(iri: Iri): EntityKind[] {
    const standard = standardKinds.get(iri)
    const kinds = this.#indexes.flatMap(({ ontology }) => ontology.kindsOf(iri))
    return [...new Set(standard ? [...kinds, standard] : kinds)]
  }

  isDefined(datatype: Iri): boolean {
    return this.#indexes.some(
      ({ ontology }) => ontology.find("DatatypeDefinition", "datatype", datatype).length > 0,
    )
  }

  /** For people, beside other entities: the label, but the prefixed name where another entity has that label too. */
  distinct(iri: Iri): string {
    if (iri === owl("Thing") || iri === owl("Nothing")) return localName(iri)
    return this.#ownName(iri) ?? this.#prefixes.shorten(iri) ?? iri
  }

  /** A name that `find` takes for this entity and no other. */
  write = (iri: Iri): string => {
    if (iri === owl("Thing") || iri === owl("Nothing")) return localName(iri)
    if (iri.startsWith("_:")) return iri
    // Where a class can stand, no property can that is called the same.
    const isClass = this.#isOneOf(iri, ["Class"])
    const name = this.#ownName(iri, isClass ? other => this.#isOneOf(other, ["Class"]) : undefined)
    return name === undefined ? (this.#prefixes.shorten(iri) ?? `<${iri}>`) : quotedWhereNeeded(name)
  }

  /** A label that no other entity has of those with which it could be confused. */
  #ownName(iri: Iri, isRival?: (other: Iri) => boolean): string | undefined {
    if (iri.startsWith("_:") || isStandardIri(iri)) return undefined
    const label = this.label(iri)
    const [only, ...others] = this.labelled(label, isRival)
    return only === iri && others.length === 0 ? label : undefined
  }

  /** For texts and queries: the prefixed name, else the IRI in brackets. */
  short = (iri: Iri): string => (iri.startsWith("_:") ? iri : (this.#prefixes.shorten(iri) ?? `<${iri}>`))

  expression(expression: ClassExpression | DataRange | ObjectPropertyExpression): string {
    return expressionText(expression, this.write)
  }

  match(text: string, position: number, kinds: readonly EntityKind[]): NameMatch | undefined {
    const rest = text.slice(position, position + longestName)
    const quotedName = /^'((?:[^'\\]|\\.)*)'|^<([^\s<>]*)>/.exec(text.slice(position, position + 10_000))
    if (quotedName) {
      const [whole, label, iri] = quotedName
      const found = iri ?? this.#quoted(unescaped(label!), kinds)
      return this.#matchOf(found, kinds, position + whole.length)
    }
    // A label may hold blanks and even keywords, so the longest known name counts.
    const ends = [...rest.matchAll(/(?<=\S)(?=[\s()[\]{},]|$)/g)].map(({ index }) => index).reverse()
    for (const end of ends) {
      const name = rest.slice(0, end)
      const found = this.#only(this.#candidates(name, kinds), name)
      const match = this.#matchOf(found, kinds, position + end)
      if (match && !this.#isExpression(name, kinds)) return match
    }
    return undefined
  }

  /** "Red and white" means both when there is a "Red": the long name then needs quotes. */
  #isExpression(name: string, kinds: readonly EntityKind[]): boolean {
    const first = beforeKeyword.exec(name)?.[1]
    return first !== undefined && this.#candidates(first, kinds).length > 0
  }

  /** Does once what the first search for a name would else wait for. */
  prepareSearch(): void {
    for (const index of this.#indexes) index.sortLocalNames()
  }

  /**
   * Some entities whose name begins like this, then some whose label holds it; of a text that is no label those whose
   * local name, prefixed name or IRI begins so. With the label that is met where another one is shown.
   */
  beginningWith(text: string, kinds: readonly EntityKind[], most: number): readonly NamedLike[] {
    const typed = text.replace(/^['<]/, "")
    const key = searchKey(typed)
    const look = (index: EntityIndex) => {
      const labelled = kinds.flatMap(kind => index.labelledLike(key, kind, most))
      // No other name holds a blank.
      if (labelled.length > 0 || /\s/.test(typed)) return labelled
      const iri = typed.includes(":") ? (this.expand(typed) ?? typed) : typed
      const local = /[^#/:]*$/.exec(iri)![0]
      const found =
        local === "" ? [] : index.withLocalNameLike(local, iri.slice(0, -local.length), kinds, most)
      const id = idInIris(typed)
      return found.length > 0 || !id ? found : index.withLocalNameLike(id, "", kinds, most)
    }
    const standard = [...standardKinds]
      .filter(([, kind]) => kinds.includes(kind))
      .map(([iri]) => iri)
      .filter(iri =>
        [localName(iri), this.#prefixes.shorten(iri)].some(name => name && searchKey(name).startsWith(key)),
      )
    const known = this.#collect(look)
    return [...new Set([...known, ...standard])]
      .map(iri => {
        const label = searchKey(this.label(iri))
        const otherLabel = label.includes(key) ? undefined : this.#otherLabelWith(iri, key)
        return { iri, otherLabel, label: otherLabel === undefined ? label : searchKey(otherLabel) }
      })
      .sort(
        (one, other) =>
          Number(other.label.startsWith(key)) - Number(one.label.startsWith(key)) ||
          // Few expressions need owl:Nothing or the empty properties.
          Number(isStandardIri(one.iri)) - Number(isStandardIri(other.iri)) ||
          compareAsRead(one.label, other.label) ||
          (one.iri < other.iri ? -1 : 1),
      )
      .slice(0, most)
  }

  #otherLabelWith(iri: Iri, key: string): string | undefined {
    return this.#indexes.flatMap(index => index.labelsOf(iri)).find(label => searchKey(label).includes(key))
  }

  /** All that have this among the labels that are not shown, such as those in other languages. */
  labelledOtherwise(label: string, kinds: readonly EntityKind[]): readonly Iri[] {
    return this.#collect(index => index.labelledOtherwise(label)).filter(iri => this.#isOneOf(iri, kinds))
  }

  #isOneOf(iri: Iri, kinds: readonly EntityKind[]): boolean {
    return this.kindsOf(iri).some(kind => kinds.includes(kind))
  }

  /** The entity that a whole text names; undefined when there is none of these kinds. */
  find(text: string, kinds: readonly EntityKind[]): Iri | undefined {
    const name = text.trim()
    const match = this.match(name, 0, kinds)
    if (match?.end === name.length) return match.iri
    return this.#only(this.#candidates(name, kinds), name)
  }

  /** Quotes are for labels, but every other name can stand in them too. */
  #quoted(name: string, kinds: readonly EntityKind[]): Iri | undefined {
    return this.#only(this.#findLabel(name, kinds), name) ?? this.#only(this.#candidates(name, kinds), name)
  }

  #matchOf(iri: Iri | undefined, kinds: readonly EntityKind[], end: number): NameMatch | undefined {
    const kind = iri === undefined ? undefined : this.kindsOf(iri).find(known => kinds.includes(known))
    return iri !== undefined && kind ? { iri, kind, end } : undefined
  }

  #only(found: readonly Iri[], name: string): Iri | undefined {
    if (found.length > 1)
      throw new Refusal("invalid", `“${name}” names ${found.length} entities. Use the prefixed name.`)
    return found[0]
  }

  #candidates(name: string, kinds: readonly EntityKind[]): readonly Iri[] {
    const direct = this.#direct(name, kinds)
    if (direct !== undefined) return [direct]
    const labelled = this.#findLabel(name, kinds)
    if (labelled.length > 0) return labelled
    const local = this.#withLocalName(name, kinds)
    if (local.length > 0) return local
    // What nobody sees as a name must not make another one ambiguous.
    const otherwise = this.labelledOtherwise(name, kinds)
    return otherwise.length === 1 ? otherwise : []
  }

  /** By IRI, by prefixed name, or by a word of the syntax. */
  #direct(name: string, kinds: readonly EntityKind[]): Iri | undefined {
    if (/\s/.test(name)) return undefined
    const iris = [name, this.#prefixes.expand(name), standardNames.get(name)]
    return iris.find(iri => iri !== undefined && this.#isOneOf(iri, kinds))
  }

  /** By what stands at the end of IRIs, where the id "CL:0000499" is "CL_0000499". */
  #withLocalName(name: string, kinds: readonly EntityKind[]): readonly Iri[] {
    if (/\s/.test(name)) return []
    const locals = [name, idInIris(name) ?? []].flat()
    const found = this.#collect(index => locals.flatMap(local => index.withLocalName(local)))
    const wanted = found.filter(iri => this.#isOneOf(iri, kinds))
    if (wanted.length > 0) return wanted
    return this.#collect(index => locals.flatMap(local => index.withLocalNameInAnyCase(local, kinds)))
  }

  /** All that a text names, but for those that it only names by a label. */
  withId(id: string, kinds: readonly EntityKind[]): readonly Iri[] {
    const direct = this.#direct(id, kinds)
    return direct === undefined ? this.#withLocalName(id, kinds) : [direct]
  }

  #findLabel(label: string, kinds: readonly EntityKind[]): readonly Iri[] {
    return this.labelled(label, iri => this.#isOneOf(iri, kinds))
  }

  /** All that have this label. The case of the letters counts unless only another one is known. */
  labelled(label: string, isWanted: (iri: Iri) => boolean = () => true): readonly Iri[] {
    const found = this.#collect(index => index.labelled(label)).filter(isWanted)
    const exact = found.filter(iri => this.label(iri) === label)
    return exact.length > 0 ? exact : found
  }

  #collect(look: (index: EntityIndex) => readonly number[]): Iri[] {
    return [...new Set(this.#indexes.flatMap(index => look(index).map(name => index.iriOf(name))))]
  }
}

function unescaped(label: string): string {
  return label.replace(/\\(.)/gs, "$1")
}
