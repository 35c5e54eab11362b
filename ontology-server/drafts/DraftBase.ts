import type { ChangeSet, Renames } from "../changes/ChangeSet.ts"
import { opposite } from "../changes/makeChanges.ts"
import { type NumberedChanges, numbered, statesIn } from "../changes/numberedChanges.ts"
import { nextStepTime } from "../changes/stepTime.ts"
import type { AppendLog } from "../disk/AppendLog.ts"
import { changesOf } from "../indexes/OntologyHeader.ts"
import { type AxiomTable, kindOf } from "../owl/AxiomTable.ts"
import type { Axiom, AxiomChanges, Iri } from "../owl/axioms.ts"
import { topicOf } from "../owl/entityBlocks.ts"
import { entityKinds, Ontology } from "../owl/Ontology.ts"
import { undeclaredNames } from "../owl/undeclaredNames.ts"
import { isStandardIri } from "../owl/vocabulary.ts"
import type { LogRecord, SettledRecord } from "../store/LogRecord.ts"
import type { SharedOntology } from "../store/SharedOntology.ts"
import { DraftSteps } from "./DraftSteps.ts"

const DECLARATION = kindOf("Declaration")

/** What a draft takes over from the shared ontology, by the numbers of the axioms. */
export interface Settling {
  /** Its steps forget these, and what it wants otherwise becomes one step on top. */
  readonly settled: ReadonlySet<number>
  readonly wanted: ReadonlySet<number>
  /** What the shared ontology says about the settled axioms, as far as the draft knows. Without it the draft knows all that it says. */
  readonly known?: ReadonlyMap<number, boolean>
  /**
   * What the draft does not take over all the same: it uses an entity that is gone there, or has removed one that is used there.
   * People decide about that, as in any conflict.
   */
  readonly leftOut?: ReadonlySet<number>
  /** What the draft wants to call otherwise. */
  readonly renames?: Renames
}

/** A line for the draft's log. */
interface Line {
  readonly record: LogRecord
  readonly body?: readonly AxiomChanges[]
  /** Without it the line may wait for the next step, since it follows from what is on disk. */
  readonly takeBack?: () => void
}

/** What holds while the draft says what the shared ontology says. */
function knownNow(shared: SharedOntology, draft: Ontology) {
  return {
    mine: draft.changesFromNow(),
    theirs: shared.ontology.changesFromNow(),
    version: shared.sourceVersion,
  }
}

/**
 * What a private draft knows of the ontology that everybody sees. Nobody stores that state: it follows from what each of the
 * two has changed since, told by the numbers of axioms in the table that both share.
 */
export class DraftBase {
  readonly shared: SharedOntology
  /** Whose draft it is. */
  readonly author: string
  readonly steps = new DraftSteps()
  readonly #draft: Ontology
  /** It belongs to a pull request, and nobody works in it. */
  readonly isCopy: boolean
  #known: ReturnType<typeof knownNow>
  /** How often the draft has taken something over. */
  #settlings = 0
  /** What was published since then and the draft knows all the same. */
  readonly #learned = new Set<string>()
  #lines: Line[] = []

  /** For a draft that says what the shared ontology says now. Nothing of a copy comes to the draft's log. */
  constructor(shared: SharedOntology, author: string, draft: Ontology, isCopy: boolean) {
    this.shared = shared
    this.author = author
    this.#draft = draft
    this.isCopy = isCopy
    this.#known = knownNow(shared, draft)
    this.begin()
  }

  /** The `sourceVersion` of the shared ontology that the draft knows. */
  get version(): number {
    return this.#known.version
  }

  /** Published change sets that the draft knows beyond that version. */
  get learned(): readonly string[] {
    return [...this.#learned]
  }

  /** Another one whenever the draft, the shared ontology or what the one knows of the other has changed. */
  get state(): string {
    return `${this.#draft.revision} ${this.shared.ontology.revision} ${this.#settlings}`
  }

  /** Axioms that the draft states otherwise than its base. */
  get mine(): ReadonlySet<number> {
    return this.#known.mine.changed
  }

  /** Axioms that the shared ontology states otherwise by now. */
  get theirs(): ReadonlySet<number> {
    return this.#known.theirs.changed
  }

  /** The draft has no changes of its own, and the shared ontology says something else by now. */
  get isOutdated(): boolean {
    return this.mine.size === 0 && this.#draft.fingerprint !== this.shared.ontology.fingerprint
  }

  /** What was published of the author's drafts and this one does not know. */
  get unlearned(): readonly ChangeSet[] {
    return this.shared.history.published.filter(
      ({ id, time, publishes }) =>
        publishes?.author === this.author && Date.parse(time) > this.#known.version && !this.#learned.has(id),
    )
  }

  /** For a draft that says what the shared ontology says, and in which nothing can be undone or redone. */
  begin(): void {
    this.#settlings++
    this.#known = knownNow(this.shared, this.#draft)
    const { version } = this.#known
    this.steps.clear()
    this.#learned.clear()
    this.#lines = [{ record: { type: "begins", version, time: nextStepTime() } }]
  }

  /** The draft says now what the shared ontology said at an earlier version, but for what it learned since; these changes led there. */
  goBack(version: number, changes: ReadonlySet<number>, learned: Iterable<string>): void {
    const { theirs } = this.#known
    for (const node of changes) theirs.toggle(node)
    this.#known = { ...knownNow(this.shared, this.#draft), theirs, version }
    for (const id of learned) this.#learned.add(id)
    this.#lines = []
  }

  /** What the draft takes over when a change set has published some of it. */
  learning(set: ChangeSet, content: readonly NumberedChanges[]): Settling {
    const { upTo = "", kept = [] } = set.publishes ?? {}
    // What its author has changed there meanwhile stays.
    const own = new Set([
      ...this.steps.changedSince(upTo),
      ...kept.map(axiom => this.#draft.table.find(axiom)),
    ])
    return this.knowing(
      publishedBy(set, content, this.#draft.table),
      (node, isStated) => own.has(node) && isStated !== this.#draft.isStated(node),
    )
  }

  /** What the draft takes over when it knows what the shared ontology says about some axioms, and wants some of them otherwise. */
  knowing(
    states: ReadonlyMap<number, boolean>,
    isWanted: (node: number, isStated: boolean) => boolean,
  ): Settling {
    const known = new Map(states)
    const leftOut = new Set<number>()
    for (;;) {
      const wanted = [...known].filter(([node, isStated]) => isWanted(node, isStated))
      const settling = {
        settled: new Set(known.keys()),
        wanted: new Set(wanted.map(([node]) => node)),
        known,
        leftOut,
      }
      const torn = namesTornBy(this.#draft, this.changesFor(settling), this.shared.ontology)
      if (torn.size === 0) return settling
      for (const node of known.keys())
        this.#draft.table.eachNameIn(node, name => {
          if (torn.has(name) && known.delete(node)) leftOut.add(node)
        })
    }
  }

  /** Axioms that the draft has to state otherwise to say what it takes over, or wants. */
  changesFor({ settled, wanted, known }: Settling): ReadonlySet<number> {
    const isWanted = (node: number) =>
      (known?.get(node) ?? this.shared.ontology.isStated(node)) !== wanted.has(node)
    return new Set([...settled].filter(node => this.#draft.isStated(node) !== isWanted(node)))
  }

  /** Axioms that the draft will state otherwise than the shared ontology when it knows all that this says. */
  ownAfter({ settled, wanted }: Settling): ReadonlySet<number> {
    return new Set([...wanted, ...[...this.mine].filter(node => !settled.has(node))])
  }

  /** Takes note of what the draft says by now; `about` is for its log. Gives the way back. */
  settle(
    settling: Settling,
    about: Omit<SettledRecord, "type" | "version">,
    takeBack?: () => void,
  ): () => void {
    this.#settlings++
    const { settled, wanted, known, leftOut = [] } = settling
    const former = this.#known
    const inSteps = this.#leavingSteps(settling)
    const remember = this.steps.forget(inSteps)
    const corrections: (() => void)[] = []
    if (known)
      corrections.push(
        former.theirs.correct(known.keys(), node => this.shared.ontology.isStated(node) !== known.get(node)),
        former.mine.correct(known.keys(), node => wanted.has(node)),
      )
    else {
      const own = this.ownAfter(settling)
      this.#known = knownNow(this.shared, this.#draft)
      for (const node of own) this.#known.mine.toggle(node)
    }
    if (about.learns) this.#learned.add(about.learns)
    const isKnown = (node: number) => known?.get(node) ?? this.shared.ontology.isStated(node)
    const alsoForgotten = known && [...inSteps].filter(node => !known.has(node))
    const body = [
      // What was published stands in the log of the shared ontology.
      this.#changes(about.learns ? leftOut : known ? settled : inSteps, isKnown),
      this.#changes(wanted, node => this.#draft.isStated(node)),
      ...(alsoForgotten?.length ? [this.#changes(alsoForgotten, isKnown)] : []),
    ]
    const record = { type: "settles", ...about, ...(!known && { version: this.#known.version }) } as const
    this.#lines.push({ record, body, ...(takeBack && { takeBack }) })
    return () => {
      remember()
      this.#known = former
      for (const takeBack of corrections) takeBack()
      if (about.learns) this.#learned.delete(about.learns)
    }
  }

  /**
   * What the steps forget: what is settled, and all that they say of entities that are deleted there, or used where a step
   * deletes them. Else a step could leave a name that is used without a declaration.
   */
  #leavingSteps(settling: Settling): ReadonlySet<number> {
    const { settled } = settling
    const inSteps = new Set(this.steps.axioms())
    const leaving = new Set([...inSteps].filter(node => settled.has(node)))
    if (inSteps.size === 0) return leaving
    const draft = this.#draft
    const { table } = draft
    const own = this.ownAfter(settling)
    // A value that was replaced leaves with the one that took its place: else undo would put both beside each other.
    for (const { added, removed } of this.steps.done()) {
      const replaced = removed.filter(node => !own.has(node) && !draft.isStated(node))
      if (replaced.length === 0) continue
      const topics = new Set(added.filter(node => leaving.has(node)).map(node => topicOf(draft, node)))
      for (const node of replaced) if (topics.has(topicOf(draft, node))) leaving.add(node)
    }
    const isDeclaration = (node: number) => table.nodes.kind(table.bare(node)) === DECLARATION
    const declared = new Set<number>()
    for (const node of inSteps) if (isDeclaration(node)) table.eachNameIn(node, name => declared.add(name))
    const torn = new Set<number>()
    for (const node of settled) {
      const isStated = draft.isStated(node)
      if (isStated ? declared.size > 0 : isDeclaration(node))
        table.eachNameIn(node, name => {
          if (isStated ? declared.has(name) : draft.kindsOf(table.nameAt(name)).length === 0) torn.add(name)
        })
    }
    if (torn.size === 0) return leaving
    for (const node of inSteps)
      table.eachNameIn(node, name => {
        if (torn.has(name) && !own.has(node)) leaving.add(node)
      })
    return leaving
  }

  #changes(nodes: Iterable<number>, isStated: (node: number) => boolean): AxiomChanges {
    const added: Axiom[] = []
    const removed: Axiom[] = []
    for (const node of nodes) (isStated(node) ? added : removed).push(this.#draft.read(node))
    return { added, removed }
  }

  /** Tells the draft's log on what the next step builds. */
  async write(log: AppendLog<LogRecord, readonly AxiomChanges[]>): Promise<void> {
    const lines = this.isCopy ? [] : this.#lines
    this.#lines = []
    await Promise.all(
      lines.map(line =>
        log.append(line.record, line.body, line.takeBack ?? (() => void this.#lines.unshift(line))),
      ),
    )
  }
}

/** What a change set has published: which axioms are stated since, and which are not. */
export function publishedBy(
  { publishes }: ChangeSet,
  content: readonly NumberedChanges[],
  table: AxiomTable,
): ReadonlyMap<number, boolean> {
  const states = new Map(statesIn(content))
  const named = new Set(publishes?.named?.map(name => table.findName(name)))
  if (named.size > 0)
    for (const node of states.keys())
      table.eachNameIn(node, name => {
        if (named.has(name)) states.delete(node)
      })
  const also = publishes?.also ? statesIn([numbered(table, publishes.also)]) : []
  return new Map([...states, ...also])
}

/**
 * The entities that changes of these axioms would leave without a declaration, though something still names them, or would describe
 * though only the shared ontology still has them.
 */
function namesTornBy(
  ontology: Ontology,
  changed: ReadonlySet<number>,
  shared: Ontology,
): ReadonlySet<number> {
  const torn = new Set<number>()
  if (!canTear(ontology, changed)) return torn
  const { added, removed } = opposite(changesOf(ontology, changed))
  const [more, less] = [Ontology.of(added), Ontology.of(removed)]
  const undeclared = new Set(undeclaredNames(ontology, more).map(({ entity }) => entity))
  for (const kind of entityKinds)
    for (const entity of new Set([...more.entities(kind), ...less.entities(kind)])) {
      const declaration = { type: "Declaration", kind, entity } as const
      const uses =
        ontology.countUses(entity, kind) + more.countUses(entity, kind) - less.countUses(entity, kind)
      const isLost = less.has(declaration)
      // Whoever says what an individual is needs no declaration.
      const isLacking =
        kind === "NamedIndividual"
          ? !more.has(declaration) && !more.hasAny("ClassAssertion", "individual", entity)
          : undeclared.has(entity)
      const isUnknown = ontology.kindsOf(entity).length === 0 && isLacking
      if (uses > 0 && !isStandardIri(entity) && (isLost || isUnknown))
        torn.add(ontology.table.findName(entity))
    }
  const isIn = (each: Ontology, subject: Iri) => each.kindsOf(subject).length > 0
  for (const { subject } of [...more.axioms("AnnotationAssertion"), ...more.axioms("Comment")])
    if (isIn(shared, subject) && !isIn(ontology, subject) && !isIn(more, subject))
      torn.add(ontology.table.findName(subject))
  return torn
}

/** Most changes take no declaration away, and name nothing new. */
function canTear(ontology: Ontology, changed: ReadonlySet<number>): boolean {
  const { table } = ontology
  const known = new Set<number>()
  const isNew = (name: number) => {
    if (!known.has(name) && ontology.kindsOf(table.nameAt(name)).length > 0) known.add(name)
    return !known.has(name)
  }
  for (const node of changed) {
    let isTearing = ontology.isStated(node) && table.nodes.kind(table.bare(node)) === DECLARATION
    if (!ontology.isStated(node))
      table.eachNameIn(node, name => {
        isTearing ||= isNew(name)
      })
    if (isTearing) return true
  }
  return false
}
