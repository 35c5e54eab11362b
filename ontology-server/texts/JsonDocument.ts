/*
 * Finds the objects of a JSON-LD text, learns which axioms their values tell, and turns a
 * difference of the ontology into edits of the text. The constructor splits the text into objects
 * and members and works out their full names; the rest looks things up by the numbers of these
 * objects. For an edit, the values are read one by one, `planRdf` decides what is cut, replaced or
 * added, and the printing methods put the new parts into the words and layout of the text. The
 * text itself stays as it is: edits are returned with places in the old one.
 */
import { isRecord } from "../../protocol/checks.ts"
import { AxiomTable } from "../owl/AxiomTable.ts"
import type { Iri } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { Graph } from "../owl/rdf/Graph.ts"
import type { RdfValue } from "../owl/rdf/rdfOfAxiom.ts"
import type { RdfResource } from "../owl/rdf/rdfResources.ts"
import { readJsonLd } from "../owl/rdf/readJsonLd.ts"
import { type Json, jsonLdWriter, jsonText } from "../owl/rdf/writeJsonLd.ts"
import { SyntaxFault } from "../owl/SyntaxFault.ts"
import { rdf } from "../owl/vocabulary.ts"
import { type JsonPart, partsIn, without } from "./jsonParts.ts"
import { addTo } from "./mentioning.ts"
import { NameScope } from "./NameScope.ts"
import { planRdf, type RdfPiece, type RdfStatement } from "./planRdf.ts"
import { findAbout, rdfDifference } from "./rdfStatements.ts"
import { readPlaces } from "./readPlaces.ts"
import type { TextDifference } from "./TextBlock.ts"

/** Places are letters of the text. */
export interface JsonEdit {
  /**
   * The end is exclusive, and an edit with equal places inserts.
   */
  readonly start: number
  readonly end: number
  readonly added: string
}

/** One value of a member, or all that an object without a name says. */
interface JsonPiece extends RdfPiece {
  readonly member: JsonPart
  /**
   * The very same part as `member` when that is not taken apart; `edit` tells the two cases apart
   * by identity.
   */
  readonly value: JsonPart
}

interface JsonNode extends RdfStatement {
  readonly pieces: readonly JsonPiece[]
}

interface JsonLayout {
  /** What lines are indented by; undefined when there is only one. */
  readonly unit: string | undefined
  /** `{ "@id": "…" }` stands on one line. */
  readonly isShort: boolean
  /** Also a single value is a list. */
  readonly hasShortLists: boolean
  /** Also a plain text is an object. */
  readonly isExplicit: boolean
}

/**
 * Learned from samples by pattern, not by parsing. The unit is the space before the first indented
 * line, or "" when there are line breaks but no indentation.
 */
function layoutOf(text: string): JsonLayout {
  return {
    unit: text.trim().includes("\n") ? (/\n([ \t]+)/.exec(text)?.[1] ?? "") : undefined,
    isShort: /\{ "@(?:id|value)": "[^"]*" \}|: \["[^"]*"\]/.test(text),
    hasShortLists: /\[\s*(?:"[^"]*"|\{[^{}]*\})\s*\]/.test(text),
    isExplicit: /\{\s*"@value":\s*"[^"]*"\s*\}/.test(text),
  }
}

/**
 * The objects of a JSON-LD text. They are changed value by value, so that programs which read the file as plain JSON go on finding
 * its words, order and layout.
 */
export class JsonDocument {
  readonly text: string
  /** As it is written. */
  readonly #context: string = "{}"
  /** What the context says of its words. */
  readonly #terms: ReadonlyMap<string, unknown>
  readonly #scope: NameScope
  readonly #objects: readonly JsonPart[]
  /** Whether there is room for more. */
  readonly #isList: boolean
  /**
   * Shares its index with `#objects`, as does `#names`.
   */
  readonly #members: readonly (readonly JsonPart[])[]
  readonly #names: readonly Iri[]
  /** The numbers of the objects about it. */
  readonly #byName = new Map<Iri, number[]>()
  /** As their own objects write them. */
  readonly #written = new Map<Iri, string>()
  /**
   * Spares a parse for each known key. An empty name is kept as well, for keys that yield no
   * property.
   */
  readonly #predicates = new Map<string, Iri>()
  /** All words for properties that the text has. */
  #keys: ReadonlySet<string> | undefined
  readonly #layout: JsonLayout
  readonly #writer = jsonLdWriter(
    iri => this.#nameOf(iri),
    predicate => this.#keyOf(predicate, []),
  )

  constructor(text: string) {
    this.text = text
    this.#layout = layoutOf(text.slice(0, 100_000))
    const start = text.search(/\S/)
    const root = { key: "", at: start, start, end: text.trimEnd().length }
    const members = text[start] === "{" ? partsIn(text, start) : []
    const context = members.find(({ key }) => key === "@context")
    if (context) this.#context = this.#textOf(context)
    const contexts = [JSON.parse(this.#context)].flat()
    // Where several contexts explain a word, the later one wins. One that is no object, such as an
    // address, adds no words.
    this.#terms = new Map(contexts.flatMap(each => (isRecord(each) ? Object.entries(each) : [])))
    const isPrefix = (term: readonly [string, unknown]): term is [string, string] =>
      /^\w/.test(term[0]) && typeof term[1] === "string" && /[#/:]$/.test(term[1])
    this.#scope = new NameScope(
      () => text.includes('"file:///'),
      0,
      "",
      new Map([...this.#terms].filter(isPrefix)),
    )
    const list = members.find(({ key }) => key === "@graph") ?? root
    this.#isList = text[list.start] === "["
    this.#objects = this.#isList ? partsIn(text, list.start) : [list]
    this.#members = this.#objects.map(object => partsIn(text, object.start))
    // Has to wait for the context, its terms and the members, all of which it reads.
    this.#names = this.#readNames()
    for (const [index, name] of this.#names.entries()) addTo(this.#byName, name, index)
  }

  /** Wherever a name stands as it does in its own object, in short or in full. */
  rename(names: ReadonlyMap<Iri, Iri>): JsonEdit[] {
    const edits: JsonEdit[] = []
    // The set keeps forms that are alike from being replaced twice at the same place. Edits come
    // name by name, not in the order of the text.
    for (const [name, now] of names)
      for (const form of new Set([this.#nameOf(name), this.#scope.shortNameOf(name) ?? name, name])) {
        const start = name.endsWith(form) ? name.slice(0, -form.length) : undefined
        const isPart = start !== undefined && now.startsWith(start)
        const added = JSON.stringify(isPart ? now.slice(start.length) : this.#nameOf(now))
        // The quotes are searched for too, so "#B" is not found in "#B2".
        const written = JSON.stringify(form)
        for (let at = this.text.indexOf(written); at >= 0; at = this.text.indexOf(written, at + 1))
          edits.push({ start: at, end: at + written.length, added })
      }
    return edits
  }

  edit(difference: TextDifference, which: ReadonlySet<Iri>, ontology: Ontology): JsonEdit[] {
    const nodes = this.#read(findAbout(this, which, ontology), ontology)
    const plan = planRdf(nodes, ontology, rdfDifference(ontology, difference), {
      count: this.#objects.length,
      lastAbout: isWanted => this.#names.findLastIndex(isWanted),
    })
    const edits: JsonEdit[] = []
    // Gathered and cut together at the end, so that `without` sees all neighbours that go.
    const gone = new Set<JsonPart>()
    const isCut = (piece: JsonPiece) => plan.cut.has(piece)
    for (const node of nodes) {
      const object = this.#objects[node.index]!
      const resource = plan.rewritten.get(node)
      const news = plan.added.filter(({ statement }) => statement === node)
      // A rewritten object gets this one edit and none for its parts, which would overlap with it.
      // Otherwise an object goes when all its pieces are cut and nothing is added; that holds also
      // for one that has no pieces.
      if (resource) edits.push({ ...object, added: this.#printObject(resource, object) })
      else if (news.length === 0 && node.pieces.every(isCut)) gone.add(object)
      else {
        for (const piece of node.pieces) {
          const now = plan.replaced.get(piece)
          if (now === undefined) continue
          const { member, value } = piece
          // A value below its language is replaced from `at`, together with its key, since the
          // language may be another now. For other values the edit begins at `start` and leaves
          // the key alone.
          if (value !== member && value.key !== "")
            edits.push({ start: value.at, end: value.end, added: this.#inItsLanguage(now) })
          else edits.push({ ...value, added: this.#printValue(now, value, member.key) })
        }
        const members = this.#members[node.index]!
        const goneMembers = new Set<JsonPart>()
        for (const member of members) {
          const pieces = node.pieces.filter(piece => piece.member === member)
          // The name and empty lists have no pieces and stay, though `every` would be true for
          // them. A member whose values all go is cut as a whole, not emptied.
          if (pieces.length > 0 && pieces.every(isCut)) goneMembers.add(member)
          else {
            const values = pieces.map(({ value }) => value)
            edits.push(...without(values, new Set(pieces.filter(isCut).map(({ value }) => value))))
          }
        }
        edits.push(...without(members, goneMembers))
        for (const { property } of news) {
          const [predicate, value] = property
          const old = node.pieces.findLast(
            piece => piece.predicate === predicate && this.#takes(piece.member.key, value),
          )
          edits.push(old ? this.#addTo(old.member, value) : this.#addMember(members, ...property))
        }
      }
    }
    edits.push(...without(this.#objects, gone))
    for (const [index, resources] of plan.statements) {
      const object = this.#objects[index]
      // A lone object has no list for a new neighbour. The edits gathered so far are dropped as
      // well, so that no half of the change is returned.
      if (!this.#isList || !object) return []
      const texts = resources.map(each => this.#gap(this.#objects) + this.#printObject(each, object))
      edits.push({ start: object.end, end: object.end, added: texts.join("") })
    }
    return edits
  }

  objectsAbout(names: ReadonlySet<Iri>, ontology: Ontology): JsonPart[] {
    return findAbout(this, names, ontology).map(index => this.#objects[index]!)
  }

  /** A text of its own with the words of this one; pieces of a list may have brought commas along. */
  withObjects(pieces: readonly string[]): string {
    // `,\n {"a":1} ,` becomes `{"a":1}`, and a piece of mere commas vanishes. The lookbehind lets
    // a match start only at the beginning of a run of spaces, so long runs are not tried again
    // from each place.
    const objects = pieces.map(piece => piece.replace(/^[\s,]+|(?<![\s,])[\s,]+$/g, "")).filter(Boolean)
    return `{"@context":${this.#context},"@graph":[${objects.join()}]}`
  }

  about(names: ReadonlySet<Iri>): number[] {
    // Without the comparison numbers would be sorted as text, with 10 before 9.
    return [...names].flatMap(name => this.#byName.get(name) ?? []).sort((one, other) => one - other)
  }

  /** Objects about nothing with a name that may mention one of these, and those that lead to them. */
  namelessWith(names: ReadonlySet<Iri>): number[] {
    const endings = [...names].map(name => JSON.stringify(name.replace(/^.*[#/:](?=.)/, "")).slice(1, -1))
    const nameless = [...this.#names.keys()].filter(index => /^(?:_:|$)/.test(this.#names[index]!))
    const found = new Set<number>()
    // From a label to the objects that write it. If object 3 is "_:b" and mentions a wanted name,
    // object 5 with "_:b" in it is found next, then those that lead to 5.
    const leading = new Map<string, number[]>()
    for (const index of nameless) {
      const text = this.#textOf(this.#objects[index]!)
      if (endings.some(ending => text.includes(ending))) found.add(index)
      for (const label of labelsIn(text)) leading.set(label, [...(leading.get(label) ?? []), index])
    }
    // It grows while it is gone through.
    for (const index of found) for (const each of leading.get(this.#names[index]!) ?? []) found.add(each)
    return [...found]
  }

  /** Together with what is said about the labelled nodes in them. */
  withNodes(indexes: readonly number[]): number[] {
    const found = new Set(indexes)
    // It grows while it is gone through.
    for (const index of found) {
      // An object's own label is among them, which brings in other objects about the same node.
      const labels = labelsIn(this.#textOf(this.#objects[index]!))
      if (labels.size > 0) for (const each of this.about(labels)) found.add(each)
    }
    return [...found].sort((one, other) => one - other)
  }

  /** Each value is read by itself: so it is known which one tells what. */
  #read(indexes: readonly number[], ontology: Ontology): JsonNode[] {
    // `said` and `told` run in parallel: the axioms read from text number 4 land in list number 4.
    const said: string[] = []
    const told: number[][] = []
    const piece = (object: string, predicate: Iri, member: JsonPart, value: JsonPart): JsonPiece => {
      said.push(object)
      const axioms: number[] = []
      // The piece holds this same list, which stays empty until the loop over `readPlaces` has
      // run.
      told.push(axioms)
      return { predicate, told: axioms, member, value }
    }
    const nodes = indexes.map((index): JsonNode => {
      const object = this.#objects[index]!
      const members = this.#members[index]!
      const id = members.find(({ key }) => this.#means(key, "@id"))
      // Read as a whole, because each part without a name would become a different nameless node.
      if (!id) return { index, iri: "", pieces: [piece(this.#textOf(object), "", object, object)] }
      const idText = this.text.slice(id.at, id.end)
      const pieces = members.flatMap(member => {
        const key = JSON.stringify(member.key)
        const predicate = member === id ? "" : this.#predicateOf(member.key)
        return (member === id ? [] : this.#valuesOf(member)).map(value => {
          const text = this.#textOf(value)
          // Texts may stand below their languages.
          const said = value === member || value.key === "" ? text : `{${JSON.stringify(value.key)}:${text}}`
          return piece(`{${idText},${key}:${said}}`, predicate, member, value)
        })
      })
      return { index, iri: this.#names[index]!, pieces }
    })
    const read = (graph: Graph) => {
      for (const [place, object] of said.entries()) {
        // Set before the object is read, so that its axioms can be traced back to this number.
        graph.place = place
        this.#readObjects([object], graph)
      }
    }
    for (const { axiom, place } of readPlaces(ontology, read)) told[place]!.push(axiom)
    return nodes
  }

  #readObjects(objects: readonly string[], graph = new Graph(new AxiomTable())): Graph {
    try {
      // The reader takes these labels for its parser's own, which mean nothing beyond one text.
      const labelled = objects.map(object => object.replace(/"_:(?=[\da-f]{28,32}")/g, "$&x"))
      // An "x" in front ends the likeness, as it is no hexadecimal digit. Equal labels change
      // alike, so references still meet.
      readJsonLd(this.withObjects(labelled), graph)
    } catch (error) {
      // A key to which the context gives no meaning says nothing.
      if (!(error instanceof SyntaxFault)) throw error
    }
    return graph
  }

  /** The full names, by the parser's own rules. */
  #readNames(): Iri[] {
    const names = this.#members.map(members => {
      const id = members.find(({ key }) => this.#means(key, "@id"))
      return id ? String(JSON.parse(this.#textOf(id))) : ""
    })
    // Keeps the names as the text has them, while `names` is overwritten with the full ones.
    const written = [...names]
    const objects = written.flatMap((id, index) =>
      // No context says otherwise of these.
      /^(?:_:|https?:\/\/|$)/.test(id) ? [] : JSON.stringify({ "@id": id, "@type": `urn:number:${index}` }),
    )
    const { table, subjects, objects: types, size } = this.#readObjects(objects)
    for (let triple = 0; triple < size; triple++) {
      // The type carries the number through the parser: "ex:A" with "urn:number:4" comes back as
      // the full name for place 4. Names that yield no triple therefore shift no others, and stay
      // as written.
      const index = Number(table.nameAt(types.items[triple]!).replace("urn:number:", ""))
      names[index] = table.nameAt(subjects.items[triple]!)
      this.#written.set(names[index], written[index]!)
    }
    return names
  }

  #predicateOf(key: string): Iri {
    const known = this.#predicates.get(key)
    if (known !== undefined) return known
    // Reads a tiny object with this key and takes the property of the triple that comes out; no
    // triple means an empty name.
    const graph = this.#readObjects([JSON.stringify({ "@id": "urn:x", [key]: "urn:y" })])
    const predicate = graph.size > 0 ? graph.table.nameAt(graph.predicates.items[0]!) : ""
    this.#predicates.set(key, predicate)
    return predicate
  }

  #means(key: string, keyword: string): boolean {
    return key === keyword || this.#terms.get(key) === keyword
  }

  #nameOf(iri: Iri): string {
    // The object's own spelling goes before a prefix, and the full name comes last.
    return this.#written.get(iri) ?? this.#scope.shortNameOf(iri) ?? iri
  }

  /** "@type" only takes names. */
  #takes(key: string, value: RdfValue): boolean {
    return typeof value === "string" || !this.#means(key, "@type")
  }

  /** The word that the text has for a property with such a value. */
  #keyOf(predicate: Iri, value: RdfValue): string {
    // Collected at first use. The keys keep the order of the text, so the earliest fitting word
    // wins.
    this.#keys ??= new Set(this.#members.flatMap(members => members.map(({ key }) => key)))
    for (const key of this.#keys)
      if (!this.#means(key, "@id") && this.#takes(key, value) && this.#predicateOf(key) === predicate)
        return key
    const isType = predicate === rdf("type") && this.#takes("@type", value)
    return isType ? "@type" : (this.#scope.shortNameOf(predicate) ?? predicate)
  }

  #valuesOf(member: JsonPart): readonly JsonPart[] {
    const sign = this.text[member.start]
    const isWhole =
      this.#contains(member.key, "@list") || (sign === "{" && !this.#contains(member.key, "@language"))
    return !isWhole && (sign === "[" || sign === "{") ? partsIn(this.text, member.start) : [member]
  }

  /** Whether the context puts the values of a word into a list, or below their languages. */
  #contains(key: string, keyword: string): boolean {
    const term = this.#terms.get(key)
    // A container may be one word or a list of them.
    return isRecord(term) && [term["@container"]].flat().includes(keyword)
  }

  /** A text as a member of those below their languages. */
  #inItsLanguage(value: RdfValue): string {
    const { "@value": text, "@language": language = "@none" } = Object(this.#writer.value(value))
    return `${JSON.stringify(language)}: ${JSON.stringify(text ?? this.#writer.value(value))}`
  }

  #addTo(member: JsonPart, value: RdfValue): JsonEdit {
    const values = this.#valuesOf(member)
    const last = values.at(-1)
    if (last === member) {
      // A single value turns into a list: "a" and a new "b" give ["a","b"].
      const both = [JSON.parse(this.#textOf(member)), this.#inStyle(this.#writer.value(value), member.key)]
      return { ...member, added: this.#layOut(both, member) }
    }
    // In an empty list or object the new value goes right behind the opening bracket, and then
    // without a comma.
    const end = last?.end ?? member.start + 1
    const json = this.#contains(member.key, "@language")
      ? this.#inItsLanguage(value)
      : this.#printValue(value, last ?? member, member.key)
    return { start: end, end, added: (last ? this.#gap(values) : "") + json }
  }

  #addMember(members: readonly JsonPart[], predicate: Iri, value: RdfValue): JsonEdit {
    // There must be a member already, which also shows how the new one is set apart.
    const { at, end } = members.at(-1)!
    const key = this.#keyOf(predicate, value)
    // Passed as a list of one, which `#inStyle` unwraps unless the text has such short lists.
    const json = this.#contains(key, "@language")
      ? `{ ${this.#inItsLanguage(value)} }`
      : this.#layOut(this.#inStyle([this.#writer.value(value)], key), { at })
    return { start: end, end, added: `${this.#gap(members)}${JSON.stringify(key)}: ${json}` }
  }

  /** What stands between two parts, learned from others. */
  #gap(parts: readonly JsonPart[]): string {
    // Of two or more parts, the text between the last two is copied, comma included. With one part
    // it is a comma and the space in front of that part, such as ",\n  ". An empty row would fail
    // here.
    const [before, last] = parts.slice(-2)
    if (last) return this.text.slice(before!.end, last.at)
    return `,${/(?<!\s)\s*$/.exec(this.text.slice(0, before!.at))![0] || " "}`
  }

  #printValue(value: RdfValue, place: JsonPart, key: string): string {
    return this.#layOut(this.#inStyle(this.#writer.value(value), key), place)
  }

  #printObject(resource: RdfResource, place: JsonPart): string {
    return this.#layOut(this.#inStyle(this.#writer.node(resource), ""), place)
  }

  #layOut(json: Json, { at }: Pick<JsonPart, "at">): string {
    const { unit, isShort } = this.#layout
    if (unit === undefined) return JSON.stringify(json)
    // New lines are indented from the line in which the part begins: with 4 spaces there and a
    // unit of 2, the first level inside stands at 6.
    const line = this.text.lastIndexOf("\n", at - 1) + 1
    const indent = /^[ \t]*/.exec(this.text.slice(line, at))![0]
    // Breaks inside strings are escaped by then, so only those of the layout get the indentation.
    return isShort ? jsonText(json, indent) : JSON.stringify(json, null, unit).replaceAll("\n", `\n${indent}`)
  }

  /** In the words of the text, and without what its context says by itself. */
  #inStyle(json: Json, key: string): Json {
    if (Array.isArray(json)) {
      const items = json.map(each => this.#inStyle(each, key))
      return items.length === 1 && !this.#layout.hasShortLists ? items[0]! : items
    }
    const term = this.#terms.get(key)
    // The language of the whole context counts where the word says nothing. A null of its own
    // stays null, since a default replaces only undefined.
    const { "@type": usualType, "@language": usualLanguage = this.#terms.get("@language") } = isRecord(term)
      ? term
      : {}
    const isText = !usualType && !usualLanguage && !this.#layout.isExplicit
    const isPlain = isText || key.startsWith("@") || this.#means(key, "@type")
    // Where the context would add a type or a language to a bare string, the text is wrapped to
    // keep it plain.
    if (typeof json === "string") return isPlain ? json : { "@value": json }
    const { "@id": id, "@value": value, "@type": type, "@language": language } = json
    const isAlone = Object.keys(json).length === 1
    if (typeof id === "string" && isAlone && (usualType === "@id" || this.#means(key, "@type"))) return id
    // If the context says "de" for a word, "Katze" in "de" is written bare, while a value in "en"
    // keeps its object.
    const isUsual = type === usualType && language === usualLanguage
    if (typeof value === "string" && isUsual && !this.#layout.isExplicit) return value
    const members = Object.entries(json).map(([name, each]) => {
      const alias = [...this.#terms].find(([, meaning]) => meaning === name)?.[0]
      return [alias ?? name, each === true ? each : this.#inStyle(each, name)]
    })
    return Object.fromEntries(members)
  }

  #textOf({ start, end }: JsonPart): string {
    // Without the key, which would begin at `at`.
    return this.text.slice(start, end)
  }
}

function labelsIn(text: string): ReadonlySet<string> {
  // The quotes are looked at but not taken along. Without a match the set is built from null and
  // is empty.
  return new Set(text.match(/(?<=")_:[^"]+(?=")/g))
}
