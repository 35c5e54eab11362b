import { searchKey } from "../../protocol/searchWords.ts"
import { sortKeyOf } from "../../protocol/sortKeyOf.ts"
import { kindOf, nodeKinds } from "../owl/AxiomTable.ts"
import type { AxiomChanges, EntityKind, Iri } from "../owl/axioms.ts"
import { IntList } from "../owl/IntList.ts"
import { entityKinds, type Ontology } from "../owl/Ontology.ts"
import { isStandardIri, rdfs } from "../owl/vocabulary.ts"
import { atOnce, inSlices, type Steps, sorting } from "../timeSlices.ts"
import { definedAbove, definedBelow, definedIn, placesIn } from "./definedPlaces.ts"
import { findRoots } from "./findRoots.ts"

const SUBCLASS = kindOf("SubClassOf")
const EQUIVALENT = kindOf("EquivalentClasses")
const ANNOTATION = kindOf("AnnotationAssertion")
/** So many names or axioms are looked through in no time. */
const stepSize = 1_000
/** From here on it is quicker to build the index anew. */
const manyChanges = 5_000

const indexes = new WeakMap<Ontology, EntityIndex>()

/**
 * Labels, entities in the order of their labels, and the class tree of one ontology. Names are the numbers that
 * they have in the ontology's table.
 */
export class EntityIndex {
  readonly ontology: Ontology
  /** By `nameNumber`: the value that is shown as its label + 1, else 0. Texts would take far more room in each draft. */
  #labels = new IntList()
  /** Those in other languages, and whatever else is stated beside the label that is shown. */
  #otherLabels: KeyedNames = { names: [], keys: [] }
  #sorted = new Map<EntityKind, ListedNames>()
  #topLevel: KeyedNames = { names: [], keys: [] }
  #topLevelMark = 0
  /** Classes that are stated to be equivalent to something. */
  #withEquivalents = new Set<number>()
  /** Of classes that somebody has asked for. */
  #superclasses = new Map<number, readonly number[]>()
  /** Names of the standard vocabulary. */
  #standard = new Set<number>()
  #localNames: KeyedNames | undefined
  /** What stands before the local names. */
  #namespaces = new Set<string>()
  /** Of what the ontology imports, and what that calls names without a label here. It stays while they stand on a list. */
  #lenders: readonly EntityIndex[] = []
  #lentLabels = new Map<number, string>()

  /** Kept up to date by whoever changes the ontology: see `follow`. */
  static of(ontology: Ontology): EntityIndex {
    const known = indexes.get(ontology)
    if (known) return known
    const index = new EntityIndex(ontology)
    atOnce(index.#build())
    indexes.set(ontology, index)
    return index
  }

  /** Has the index ready for an ontology that nobody changes yet, while others have their turn. */
  static async prepare(ontology: Ontology): Promise<void> {
    const index = new EntityIndex(ontology)
    await inSlices(index.#build())
    index.#localNames = await inSlices(index.#localNamesInOrder())
    indexes.set(ontology, index)
  }

  /** Has it ready for an ontology that says the same as another one and shares its table. */
  static copy(from: Ontology, to: Ontology): void {
    const old = EntityIndex.of(from)
    const index = new EntityIndex(to)
    index.#labels = new IntList(old.#labels.items.slice(), old.#labels.length)
    index.#otherLabels = copyOf(old.#otherLabels)
    for (const [kind, sorted] of old.#sorted)
      index.#sorted.set(kind, { ...copyOf(sorted), texts: sorted.texts.slice() })
    index.#topLevel = copyOf(old.#topLevel)
    index.#withEquivalents = new Set(old.#withEquivalents)
    // These are about the names in the table.
    index.#standard = old.#standard
    index.#localNames = old.sortLocalNames()
    index.#namespaces = old.#namespaces
    index.#lenders = old.#lenders
    index.#lentLabels = new Map(old.#lentLabels)
    indexes.set(to, index)
  }

  private constructor(ontology: Ontology) {
    this.ontology = ontology
  }

  /** Goes with `Ontology.exchange`. */
  exchange(other: EntityIndex): void {
    ;[this.#labels, other.#labels] = [other.#labels, this.#labels]
    ;[this.#otherLabels, other.#otherLabels] = [other.#otherLabels, this.#otherLabels]
    ;[this.#sorted, other.#sorted] = [other.#sorted, this.#sorted]
    ;[this.#topLevel, other.#topLevel] = [other.#topLevel, this.#topLevel]
    ;[this.#withEquivalents, other.#withEquivalents] = [other.#withEquivalents, this.#withEquivalents]
    ;[this.#superclasses, other.#superclasses] = [other.#superclasses, this.#superclasses]
    ;[this.#standard, other.#standard] = [other.#standard, this.#standard]
    ;[this.#localNames, other.#localNames] = [other.#localNames, this.#localNames]
    ;[this.#namespaces, other.#namespaces] = [other.#namespaces, this.#namespaces]
    ;[this.#lenders, other.#lenders] = [other.#lenders, this.#lenders]
    ;[this.#lentLabels, other.#lentLabels] = [other.#lentLabels, this.#lentLabels]
  }

  *#build(): Steps<void> {
    const { ontology } = this
    const { table } = ontology
    this.#labels = new IntList(table.nameCount)
    this.#localNames = undefined
    this.#superclasses.clear()
    this.#withEquivalents.clear()
    const ranks = new Uint8Array(table.nodes.length)
    const withSeveral = new Set<number>()
    const label = table.findName(rdfs("label"))
    // Latest first, because of several equal labels the first counts.
    for (let node = label < 0 ? -1 : table.nodes.length - 1; node >= 0; node--) {
      if (node % stepSize === 0) yield
      if (table.nodes.kind(node) !== ANNOTATION || table.nodes.operand(node, 0) !== label) continue
      const name = table.nodes.operand(node, 1)
      const value = table.nodes.operand(node, 2)
      const rank = 3 - this.#labelRank(value)
      if (rank === 0 || !ontology.states(node)) continue
      if (ranks[name] !== 0) withSeveral.add(name)
      if (rank < ranks[name]!) continue
      ranks[name] = rank
      this.#setLabel(name, value)
    }
    const moved = new Set<number>()
    for (const node of ontology.order.moved)
      if (table.nodes.kind(node) === ANNOTATION && table.nodes.operand(node, 0) === label)
        moved.add(table.nodes.operand(node, 1))
    for (const name of moved) {
      yield
      this.#readLabel(name)
      withSeveral.add(name)
    }
    const otherLabels: { name: number; key: string }[] = []
    for (const name of withSeveral) {
      yield
      for (const key of this.#otherKeysOf(name)) otherLabels.push({ name, key })
    }
    this.#otherLabels = yield* sideBySide(yield* this.#inOrder(otherLabels))
    const listed = new Map(entityKinds.map(kind => [kind, [] as (NameInList & { readonly text: string })[]]))
    for (const name of table.names()) {
      if (table.nameNumber(name) % stepSize === 0) yield
      this.#learn(name)
      ontology.eachKind(name, kind => {
        if (!this.isListed(name, kind)) return
        const text = this.keyOf(name)
        listed.get(kind)!.push({ name, key: sortKeyOf(text), text })
      })
    }
    for (const [kind, entries] of listed) {
      const sorted = yield* this.#inOrder(entries)
      const texts = yield* mapping(sorted, ({ text }) => text)
      this.#sorted.set(kind, { ...(yield* sideBySide(sorted)), texts })
    }
    yield
    this.#placeClasses(yield* this.#findUnrooted())
  }

  #inOrder<Entry extends NameInList>(entries: readonly Entry[]): Steps<readonly Entry[]> {
    return sorting(entries, (one, other) => this.#compare(one.key, one.name, other.key, other.name))
  }

  /** Notes the classes without superclasses, and gives those that do not lead up to one by the first way tried. */
  *#findUnrooted(): Steps<number[]> {
    const parents = yield* this.#firstSuperclasses()
    /** By name: 1 for those that were met, 2 for those that lead up to a class without superclasses. */
    const states = new Uint8Array(parents.length)
    const topLevel: KeyedNames = { names: [], keys: [] }
    const { names, keys } = this.#sorted.get("Class")!
    for (const [place, start] of names.entries()) {
      if (place % stepSize === 0) yield
      const path: number[] = []
      let name = start
      // On the way up nobody has found the top yet: whoever is met again is part of a circle.
      for (; name >= 0 && states[name] === 0; name = parents[name]! - 1) {
        states[name] = 1
        path.push(name)
      }
      if (name < 0 || states[name] === 2) for (const each of path) states[each] = 2
      if (parents[start] !== 0) continue
      topLevel.names.push(start)
      topLevel.keys.push(keys[place]!)
    }
    this.#topLevel = topLevel
    return names.filter(name => states[name] === 1)
  }

  /** By name: one of its `superclasses` + 1, for all classes in one go. Notes those with equivalents, too. */
  *#firstSuperclasses(): Steps<Int32Array> {
    const { nodes } = this.ontology.table
    const parents = new Int32Array(nodes.length)
    const place = (name: number, parent: number, axiom: number) => {
      if (name !== parent && parents[name] === 0 && this.#isNamedClass(parent) && this.ontology.states(axiom))
        parents[name] = parent + 1
    }
    for (let node = 0; node < nodes.length; node++) {
      if (node % stepSize === 0) yield
      const kind = nodes.kind(node)
      if (kind === SUBCLASS) place(nodes.operand(node, 0), nodes.operand(node, 1), node)
      else if (kind === EQUIVALENT && this.ontology.states(node)) {
        for (const [name, parent] of definedIn(this.ontology, node)) place(name, parent, node)
        const members = nodes.operand(node, 0)
        for (let index = 0; index < nodes.size(members); index++)
          this.#withEquivalents.add(nodes.operand(members, index))
      }
    }
    return parents
  }

  /** Not an expression, and not owl:Thing or its like. */
  #isNamedClass(node: number): boolean {
    return this.ontology.table.nodes.kind(node) === nodeKinds.NAME && !this.#standard.has(node)
  }

  /** Follows changes that were just made to the ontology. */
  follow({ added, removed }: AxiomChanges): void {
    if (added.length + removed.length > manyChanges) {
      atOnce(this.#build())
      this.lendLabels(this.#lenders)
      return
    }
    const { table } = this.ontology
    const names = new Set<number>()
    /** With the labels that came or went, or are shown no more or only now. */
    const labelled = new Map<number, Set<string>>()
    const moved = new Set<number>()
    for (const axiom of [...removed, ...added]) {
      const node = table.find(axiom)
      table.eachNameIn(node, name => names.add(name))
      if (axiom.type === "AnnotationAssertion" && axiom.property === rdfs("label")) {
        const name = table.nodes.operand(table.bare(node), 1)
        const keys = labelled.get(name) ?? new Set([this.keyOf(name)])
        if (typeof axiom.value !== "string") keys.add(searchKey(axiom.value.value))
        labelled.set(name, keys)
      }
      for (const iri of [...placesIn(axiom)].flat()) moved.add(table.findName(iri))
      if (axiom.type === "EquivalentClasses")
        for (const member of axiom.classes) if (typeof member === "string") this.#lookForEquivalents(member)
    }
    for (const name of names) this.#learn(name)
    for (const name of moved) this.#superclasses.delete(name)
    for (const [name, keys] of labelled) {
      // Its place depends on its label; whether it stands there again, and where in the tree, is seen below.
      for (const kind of entityKinds) if (this.#list(name, kind, false) && kind === "Class") moved.add(name)
      this.#listAtTop(name, false)
      this.#setLabel(name, -1)
      this.#readLabel(name)
      this.#lendLabel(name, this.#labelElsewhere(name))
      const others = this.#otherKeysOf(name)
      for (const key of keys.add(this.keyOf(name))) this.#put(this.#otherLabels, name, key, others.has(key))
    }
    for (const name of names) {
      if (!this.#isOnList(name)) this.#lendLabel(name, this.#labelElsewhere(name))
      for (const kind of entityKinds)
        if (this.#list(name, kind, this.isListed(name, kind)) && kind === "Class") moved.add(name)
    }
    this.#placeClasses(moved)
  }

  /** What has no label here stands on the lists by the one that an imported ontology gives it. */
  lendLabels(lenders: readonly EntityIndex[]): void {
    this.#lenders = lenders
    if (lenders.length + this.#lentLabels.size === 0) return
    const labels = new Map<number, string | undefined>()
    for (const name of this.ontology.table.names()) {
      const label = this.#labelElsewhere(name)
      if (label !== this.#lentLabels.get(name)) labels.set(name, label)
    }
    if (labels.size > manyChanges) {
      for (const [name, label] of labels) this.#lendLabel(name, label)
      atOnce(this.#build())
      return
    }
    const moved: number[] = []
    for (const [name, label] of labels) {
      const kinds = entityKinds.filter(kind => this.#list(name, kind, false))
      this.#listAtTop(name, false)
      this.#lendLabel(name, label)
      for (const kind of kinds) this.#list(name, kind, true)
      if (kinds.includes("Class")) moved.push(name)
    }
    this.#placeClasses(moved)
  }

  #lendLabel(name: number, label: string | undefined): void {
    if (label === undefined) this.#lentLabels.delete(name)
    else this.#lentLabels.set(name, label)
  }

  #labelElsewhere(name: number): string | undefined {
    if (this.#lenders.length === 0 || this.#labelAt(name) !== undefined) return undefined
    const iri = this.iriOf(name)
    for (const lender of this.#lenders) {
      const label = lender.ownLabel(iri)
      if (label !== undefined) return label
    }
    return undefined
  }

  #isOnList(name: number): boolean {
    const key = this.#placeKeyOf(name)
    return [...this.#sorted.values()].some(sorted => sorted.names[this.#placeIn(sorted, name, key)] === name)
  }

  #lookForEquivalents(iri: Iri): void {
    const name = this.ontology.table.findName(iri)
    if (this.ontology.hasAny("EquivalentClasses", "classes", iri)) this.#withEquivalents.add(name)
    else this.#withEquivalents.delete(name)
  }

  #learn(name: number): void {
    const iri = this.iriOf(name)
    if (isStandardIri(iri)) this.#standard.add(name)
    else this.#namespaces.add(namespaceOfIri(iri))
    if (this.#localNames) this.#put(this.#localNames, name, searchKey(localName(iri)), true)
  }

  /** Entities of the standard vocabulary are shown only where an ontology would be incomplete without them. */
  isListed(name: number, kind: EntityKind): boolean {
    if (!this.ontology.isUsedAs(name, kind)) return false
    if (!this.#standard.has(name)) return true
    return (kind === "AnnotationProperty" || kind === "Datatype") && this.iriOf(name) !== rdfs("Literal")
  }

  /** Puts a name on the list of a kind or takes it off; false when nothing was to be done. */
  #list(name: number, kind: EntityKind, isListed: boolean): boolean {
    const sorted = this.#sorted.get(kind)!
    const key = this.#placeKeyOf(name)
    const place = this.#placeIn(sorted, name, key)
    if (!this.#put(sorted, name, key, isListed)) return false
    if (isListed) sorted.texts.splice(place, 0, this.keyOf(name))
    else sorted.texts.splice(place, 1)
    return true
  }

  #put(sorted: KeyedNames, name: number, key: string, isListed: boolean): boolean {
    const { names, keys } = sorted
    const place = this.#placeIn(sorted, name, key)
    if ((names[place] === name && keys[place] === key) === isListed) return false
    if (isListed) {
      names.splice(place, 0, name)
      keys.splice(place, 0, key)
    } else {
      names.splice(place, 1)
      keys.splice(place, 1)
    }
    return true
  }

  /** Where a name stands or belongs. */
  #placeIn({ names, keys }: KeyedNames, name: number, key: string): number {
    return firstPlace(names.length, at => this.#compare(keys[at]!, names[at]!, key, name) >= 0)
  }

  /** Entities of a kind, by label as people read them, then by IRI. */
  entities(kind: EntityKind): readonly number[] {
    return this.#sorted.get(kind)!.names
  }

  /** The same as they stand now, with `keyOf` each of them: nothing moves there while others have their turn. */
  copyList(kind: EntityKind): KeyedNames {
    const { names, texts } = this.#sorted.get(kind)!
    return { names: names.slice(), keys: texts.slice() }
  }

  /** All labels that are not shown. */
  copyOtherLabels(): KeyedNames {
    return copyOf(this.#otherLabels)
  }

  iriOf(name: number): Iri {
    return this.ontology.table.textAt(name)
  }

  /** Undefined for a name that the ontology never had. */
  find(iri: Iri): number | undefined {
    const name = this.ontology.table.findName(iri)
    return name < 0 ? undefined : name
  }

  /** The rdfs:label without a language, else the English one, else the first. */
  ownLabel(iri: Iri): string | undefined {
    const name = this.find(iri)
    return name === undefined ? undefined : this.#labelAt(name)
  }

  /** All that are stated, in whatever language. */
  labelsOf(iri: Iri): string[] {
    const name = this.find(iri)
    if (name === undefined) return []
    return this.#statedLabels(name).map(value => this.ontology.table.textAt(value))
  }

  /** The label, here or in an imported ontology, else the local name. */
  labelOf(name: number): string {
    return this.#labelAt(name) ?? this.#lentLabels.get(name) ?? localName(this.iriOf(name))
  }

  #labelAt(name: number): string | undefined {
    const { table } = this.ontology
    const value = (this.#labels.items[table.nameNumber(name)] ?? 0) - 1
    return value < 0 ? undefined : table.textAt(value)
  }

  /** -1 for none. */
  #setLabel(name: number, value: number): void {
    this.#labels.put(this.ontology.table.nameNumber(name), value + 1)
  }

  /** The same as typed text is looked for. */
  keyOf(name: number): string {
    return searchKey(this.labelOf(name))
  }

  /** By this a name stands in lists. */
  #placeKeyOf(name: number): string {
    return sortKeyOf(this.keyOf(name))
  }

  /** Entities of any kind whose label (else whose local name) is this, whatever the case. */
  labelled(label: string): number[] {
    const text = searchKey(label)
    const key = sortKeyOf(text)
    const found = new Set<number>()
    for (const { names, keys, texts } of this.#sorted.values()) {
      let place = firstPlace(keys.length, at => keys[at]! >= key)
      for (; keys[place] === key; place++) if (texts[place] === text) found.add(names[place]!)
    }
    return [...found]
  }

  /** The same by a label that is not shown, such as one in another language. */
  labelledOtherwise(label: string): readonly number[] {
    return withKey(this.#otherLabels, searchKey(label))
  }

  /**
   * Some entities of a kind with a label, shown or not, that begins with a `searchKey`, then some with one that holds it.
   */
  labelledLike(key: string, kind: EntityKind, limit: number): number[] {
    const { names, texts } = this.#sorted.get(kind)!
    const lists = [{ names, keys: texts }, this.#otherLabels]
    const found = new Set<number>()
    for (const isStart of [true, false])
      for (const { names, keys } of lists)
        for (let at = 0; found.size < limit && at < keys.length; at++)
          if (isStart ? keys[at]!.startsWith(key) : keys[at]!.includes(key))
            if (this.isListed(names[at]!, kind)) found.add(names[at]!)
    return [...found]
  }

  /** Entities whose IRI ends in this name. */
  withLocalName(local: string): number[] {
    return [...this.#namespaces]
      .map(namespace => this.find(namespace + local))
      .filter(name => name !== undefined)
  }

  /** Entities of these kinds whose local name is this, whatever the case. */
  withLocalNameInAnyCase(local: string, kinds: readonly EntityKind[]): number[] {
    const wanted = searchKey(local)
    return [...this.#fromLocalName(wanted, kinds, key => key === wanted)]
  }

  /** Some entities of these kinds whose local name begins so, in the namespace if there is one. */
  withLocalNameLike(local: string, namespace: string, kinds: readonly EntityKind[], limit: number): number[] {
    const start = searchKey(local)
    const found: number[] = []
    for (const name of this.#fromLocalName(start, kinds, key => key.startsWith(start))) {
      if (this.iriOf(name).startsWith(namespace)) found.push(name)
      if (found.length === limit) break
    }
    return found
  }

  *#fromLocalName(start: string, kinds: readonly EntityKind[], isWanted: (key: string) => boolean) {
    const { names, keys } = this.sortLocalNames()
    for (let at = firstPlace(keys.length, place => keys[place]! >= start); at < keys.length; at++) {
      if (!isWanted(keys[at]!)) return
      if (kinds.some(kind => this.isListed(names[at]!, kind))) yield names[at]!
    }
  }

  /** All names by local name; put in order when they are first asked for. */
  sortLocalNames(): KeyedNames {
    this.#localNames ??= atOnce(this.#localNamesInOrder())
    return this.#localNames
  }

  copyLocalNames(): KeyedNames {
    return copyOf(this.sortLocalNames())
  }

  *#localNamesInOrder(): Steps<KeyedNames> {
    const entries: NameInList[] = []
    for (const name of this.ontology.table.names())
      if (entries.push({ name, key: searchKey(localName(this.iriOf(name))) }) % stepSize === 0) yield
    return yield* sideBySide(yield* this.#inOrder(entries))
  }

  /** Classes with which the tree begins. */
  get topLevel(): readonly number[] {
    return this.#topLevel.names
  }

  get topLevelCount(): number {
    return this.#topLevel.names.length
  }

  /** Another number whenever other classes stand at the top level than before. */
  get topLevelMark(): number {
    return this.#topLevelMark
  }

  isTopLevel(name: number): boolean {
    return this.#topLevel.names[this.#placeIn(this.#topLevel, name, this.#placeKeyOf(name))] === name
  }

  /** Whoever stands directly below a class: by a statement or, unless only `stated` ones are asked for, by definition. */
  subclasses(name: number, stated = false): number[] {
    const below = new Set(stated ? this.#stated(name, 1) : this.#neighbours(name, 1))
    const classes = this.entities("Class")
    // Very many are found in the list of all sooner than they are put in order.
    return below.size * 100 > classes.length ? classes.filter(each => below.has(each)) : this.inOrder(below)
  }

  hasEquivalents(iri: Iri): boolean {
    const name = this.find(iri)
    return name !== undefined && this.#withEquivalents.has(name)
  }

  /** How many statements and definitions put a class directly below this one; none is looked for beyond `most`. */
  countSubclasses(name: number, most = Number.POSITIVE_INFINITY): number {
    const { nodes } = this.ontology.table
    let count = 0
    const isEnough = (other: number, axiom?: number) => {
      if (this.#isOtherClass(name, other) && (axiom === undefined || this.ontology.states(axiom))) count++
      return count >= most
    }
    nodes.eachUse(
      name,
      (axiom, place) =>
        place === 1 && nodes.kind(axiom) === SUBCLASS && isEnough(nodes.operand(axiom, 0), axiom),
    )
    if (count < most) for (const other of definedBelow(this.ontology, name)) if (isEnough(other)) break
    return count
  }

  hasSubclasses(name: number): boolean {
    return this.countSubclasses(name, 1) > 0
  }

  /** Kept, because a class with very many subclasses is named by each of them. */
  superclasses(name: number): readonly number[] {
    const known = this.#superclasses.get(name)
    if (known) return known
    const superclasses = this.#neighbours(name, 0)
    this.#superclasses.set(name, superclasses)
    return superclasses
  }

  inOrder(names: Iterable<number>): number[] {
    return [...names]
      .map(name => ({ name, key: this.#placeKeyOf(name) }))
      .sort((one, other) => this.#compare(one.key, one.name, other.key, other.name))
      .map(({ name }) => name)
  }

  /** The classes directly above this one (0) or below it (1), without owl:Thing and its like. */
  #neighbours(name: number, place: 0 | 1): number[] {
    const defined = [...(place === 0 ? definedAbove : definedBelow)(this.ontology, name)]
    // In an order that does not depend on how the definition is written.
    if (place === 0) defined.sort((one, other) => (this.iriOf(one) < this.iriOf(other) ? -1 : 1))
    return [...this.#stated(name, place), ...this.#otherClasses(name, defined)]
  }

  #stated(name: number, place: 0 | 1): number[] {
    const { nodes } = this.ontology.table
    const axioms = this.ontology.having(name, SUBCLASS, place)
    return this.#otherClasses(
      name,
      axioms.map(axiom => nodes.operand(axiom, 1 - place)),
    )
  }

  #otherClasses(name: number, others: readonly number[]): number[] {
    return others.filter(other => this.#isOtherClass(name, other))
  }

  #isOtherClass(name: number, other: number): boolean {
    return other !== name && this.#isNamedClass(other)
  }

  #placeClasses(names: Iterable<number>): void {
    for (const [name, isRoot] of findRoots(names, node => this.superclasses(node)))
      this.#listAtTop(name, isRoot && this.isListed(name, "Class"))
  }

  #listAtTop(name: number, isTopLevel: boolean): void {
    // Whoever comes and goes leaves no trace.
    if (this.#put(this.#topLevel, name, this.#placeKeyOf(name), isTopLevel))
      this.#topLevelMark ^= Math.imul(name + 1, 0x9e3779b1)
  }

  /** Looks through the stated labels of a name for the one to show. */
  #readLabel(name: number): void {
    let best = 3
    for (const value of this.#statedLabels(name)) {
      const rank = this.#labelRank(value)
      // Of several equal labels the first counts.
      if (rank >= best) continue
      best = rank
      this.#setLabel(name, value)
    }
  }

  /** The values of its labels, in their order. */
  #statedLabels(name: number): number[] {
    const { table } = this.ontology
    const label = table.findName(rdfs("label"))
    return this.ontology
      .having(name, ANNOTATION, 1)
      .filter(axiom => table.nodes.operand(axiom, 0) === label)
      .map(axiom => table.nodes.operand(axiom, 2))
      .filter(value => this.#labelRank(value) < 3)
  }

  /** Of the labels that are not shown. */
  #otherKeysOf(name: number): ReadonlySet<string> {
    const keys = new Set(this.#statedLabels(name).map(value => searchKey(this.ontology.table.textAt(value))))
    keys.delete(this.keyOf(name))
    return keys
  }

  /** 0 = a label without a language, the best one; 1 = an English one; 2 = another; 3 = none. */
  #labelRank(value: number): number {
    const { table } = this.ontology
    const kind = table.nodes.kind(value)
    if (kind === nodeKinds.NAME) return 3
    const language = kind === nodeKinds.LITERAL && table.nodes.size(value) > 1 ? table.textAt(value, 1) : ""
    return language === "" ? 0 : language.toLowerCase() === "en" ? 1 : 2
  }

  #compare(oneKey: string, one: number, otherKey: string, other: number): number {
    if (oneKey !== otherKey) return oneKey < otherKey ? -1 : 1
    return one === other ? 0 : this.iriOf(one) < this.iriOf(other) ? -1 : 1
  }
}

interface NameInList {
  readonly name: number
  readonly key: string
}

function* sideBySide(entries: readonly NameInList[]): Steps<KeyedNames> {
  const names = yield* mapping(entries, ({ name }) => name)
  return { names, keys: yield* mapping(entries, ({ key }) => key) }
}

/** Like `map`. */
function* mapping<Item, Value>(items: readonly Item[], take: (item: Item) => Value): Steps<Value[]> {
  const values: Value[] = []
  for (const item of items) if (values.push(take(item)) % stepSize === 0) yield
  return values
}

/** Two lists side by side; mostly in the order of the keys. */
interface KeyedNames {
  readonly names: number[]
  readonly keys: string[]
}

/** With the texts in which typed ones are looked for. */
interface ListedNames extends KeyedNames {
  readonly texts: string[]
}

function copyOf({ names, keys }: KeyedNames): KeyedNames {
  return { names: names.slice(), keys: keys.slice() }
}

function withKey({ names, keys }: KeyedNames, key: string): number[] {
  const start = firstPlace(keys.length, at => keys[at]! >= key)
  const end = firstPlace(keys.length, at => keys[at]! > key)
  return names.slice(start, end)
}

/** The last part of an IRI; an anonymous individual has no other name than its own. */
export function localName(iri: Iri): string {
  return iri.startsWith("_:") ? iri : iri.slice(localNameStart(iri)).replace(/[/#]$/, "")
}

/** What stands before the local name. */
export function namespaceOfIri(iri: Iri): string {
  return iri.slice(0, localNameStart(iri))
}

function localNameStart(iri: Iri): number {
  const last = iri.length - 2
  return Math.max(iri.lastIndexOf("#", last), iri.lastIndexOf("/", last), iri.lastIndexOf(":", last)) + 1
}

/** The first of `length` places for which `isBehind` holds. */
function firstPlace(length: number, isBehind: (place: number) => boolean): number {
  let low = 0
  let high = length
  while (low < high) {
    const middle = (low + high) >>> 1
    if (isBehind(middle)) high = middle
    else low = middle + 1
  }
  return low
}
