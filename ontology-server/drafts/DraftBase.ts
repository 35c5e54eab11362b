import type { ChangeSet, Renames } from "../changes/ChangeSet.ts"
import { axiomsOf, type NumberedChanges, numbered, statesIn } from "../changes/numberedChanges.ts"
import type { NamesInTurn } from "../changes/renames.ts"
import { nextStepTime } from "../changes/stepTime.ts"
import type { Item } from "../comparing/itemOf.ts"
import { between, wasKnown } from "../comparing/oneName.ts"
import type { AppendLog } from "../disk/AppendLog.ts"
import type { AxiomTable } from "../owl/AxiomTable.ts"
import type { Axiom, AxiomChanges, Iri } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import type { LogRecord, SettledRecord } from "../store/LogRecord.ts"
import type { SharedOntology } from "../store/SharedOntology.ts"
import { DraftSteps, type StepPart } from "./DraftSteps.ts"
import type { RemadeSteps } from "./remakeSteps.ts"

/** What a draft's base becomes, and what the draft says beyond that, by the numbers of the axioms. */
export interface Settling {
  /** The axioms that the draft states otherwise than its base from then on. */
  readonly own: ReadonlySet<number>
  /** The axioms that its base states otherwise. Without them the base is all that the shared ontology says. */
  readonly learned?: ReadonlySet<number>
  /** Steps that are no longer the draft's own. */
  readonly dropped?: readonly StepPart[]
  /** Entities about which people have decided: what the draft keeps of its steps about them is one step. */
  readonly decided?: ReadonlySet<Item>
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
  /** What was published since then and the draft knows all the same, and what it knows by that. */
  readonly #learned = new Set<string>()
  #learnedStates = new Map<number, boolean>()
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

  /** The axioms that it knows by those, each with whether it is stated. */
  get learnedStates(): ReadonlyMap<number, boolean> {
    return this.#learnedStates
  }

  /** All names of what others have renamed since. */
  get othersNames(): readonly NamesInTurn[] {
    const { history } = this.shared
    const base = { ontology: this.#draft, changed: this.mine }
    const isDeclined = (name: Iri, madeBy: string) =>
      history.get(madeBy)?.set.publishes?.declined?.includes(name) === true
    return history.namesSince(
      this.version,
      (name, madeBy) => this.#learned.has(madeBy) && wasKnown(base, name) && !isDeclined(name, madeBy),
    )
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
    const published = this.shared.history.publications.map(({ set }) => set)
    return published.filter(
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
    this.#learnedStates.clear()
    this.#lines = [{ record: { type: "begins", version, time: nextStepTime() } }]
  }

  /** The draft says now what the shared ontology said at an earlier version, but for what it learned since; these changes led there. */
  goBack(
    version: number,
    changes: ReadonlySet<number>,
    learned: Iterable<string>,
    states: ReadonlyMap<number, boolean>,
  ): void {
    const { theirs } = this.#known
    for (const node of changes) theirs.toggle(node)
    this.#learnedStates = new Map(states)
    this.#known = { ...knownNow(this.shared, this.#draft), theirs, version }
    for (const id of learned) this.#learned.add(id)
    this.#lines = []
  }

  /** The axioms that the draft states otherwise when something is settled. */
  changesFor({ own, learned = this.theirs }: Settling): ReadonlySet<number> {
    return between(between(this.mine, learned), own)
  }

  /** Takes note of what the draft says by now; `about` is for its log. Gives the way back. */
  settle(
    settling: Settling,
    { steps: remade, wanted }: RemadeSteps,
    about: Omit<SettledRecord, "type" | "version" | "dropped" | "remade">,
    takeBack?: () => void,
  ): () => void {
    this.#settlings++
    const { own, learned, dropped = [] } = settling
    const former = this.#known
    // Very much may have been published, and stands in the log already.
    const isToldBySteps = learned !== undefined && between(this.steps.changedBy(dropped), learned).size === 0
    const remember = this.steps.remake([...remade].map(([{ id, part }, changes]) => [[id, part], changes]))
    const known = new Map(this.#learnedStates)
    if (learned)
      for (const node of learned) {
        this.#known.theirs.toggle(node)
        this.#known.mine.toggle(node)
        const isStated = this.#draft.isStated(node) !== this.#known.mine.changed.has(node)
        this.#learnedStates.set(node, isStated)
      }
    else {
      this.#known = knownNow(this.shared, this.#draft)
      for (const node of own) this.#known.mine.toggle(node)
      this.#learnedStates.clear()
    }
    if (about.learns) this.#learned.add(about.learns)
    const body = [
      this.#changes((!isToldBySteps && learned) || [], node => this.#learnedStates.get(node)!),
      this.#changes(wanted, node => this.#draft.isStated(node)),
      ...[...remade.values()].map(changes => axiomsOf(this.#draft.table, changes)),
    ]
    const record = {
      type: "settles",
      ...about,
      ...(!learned && { version: this.#known.version }),
      ...(isToldBySteps && { dropped }),
      remade: [...remade.keys()].map(({ id, part }) => [id, part] as const),
    } as const
    this.#lines.push({ record, body, ...(takeBack && { takeBack }) })
    return () => {
      remember()
      if (learned)
        for (const node of learned) {
          former.theirs.toggle(node)
          former.mine.toggle(node)
        }
      this.#known = former
      this.#learnedStates = known
      if (about.learns) this.#learned.delete(about.learns)
    }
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

/** The same in logs from when a change set said which axioms the draft takes over. */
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
