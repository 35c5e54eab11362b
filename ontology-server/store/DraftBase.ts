import type { Ontology } from "../owl/Ontology.ts"
import type { AppendLog } from "./AppendLog.ts"
import type { LogRecord } from "./ChangeSet.ts"
import type { OpenOntology } from "./OpenOntology.ts"

/** What holds while the draft says what the shared ontology says. */
function knownNow(shared: OpenOntology, draft: Ontology) {
  return {
    mine: draft.changesFromNow(),
    theirs: shared.ontology.changesFromNow(),
    fingerprint: draft.fingerprint,
    version: shared.sourceVersion,
  }
}

/**
 * What a private draft knows of the ontology that everybody sees. Nobody stores that state: it follows from what each of the
 * two has changed since, told by the numbers of axioms in the table that both share.
 */
export class DraftBase {
  readonly shared: OpenOntology
  readonly #draft: Ontology
  #known: ReturnType<typeof knownNow>
  /** The version that the draft's log knows of; undefined while it knows of no draft. */
  #noted: number | undefined

  /** For a draft that says what the shared ontology says now. */
  constructor(shared: OpenOntology, draft: Ontology) {
    this.shared = shared
    this.#draft = draft
    this.#known = knownNow(shared, draft)
  }

  /** The `sourceVersion` of the shared ontology that the draft knows. */
  get version(): number {
    return this.#known.version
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
    const { fingerprint } = this.#known
    return this.#draft.fingerprint === fingerprint && this.shared.ontology.fingerprint !== fingerprint
  }

  /** What the shared ontology has done since, one change after the other. */
  get missed(): Int32Array {
    return this.#known.theirs.steps
  }

  /** The draft says now what the shared ontology says. */
  renew(): void {
    this.#known = knownNow(this.shared, this.#draft)
  }

  /** The draft says now what the shared ontology said at an earlier version; these changes led back there. */
  goBack(version: number, changes: Int32Array): void {
    const { theirs } = this.#known
    for (const node of changes) theirs.toggle(node)
    this.#known = { ...knownNow(this.shared, this.#draft), theirs, version }
    this.#noted = version
  }

  /** Tells the draft's log on what the next step builds, unless it knows. */
  note(log: AppendLog<LogRecord, object>): void {
    const [noted, { version }] = [this.#noted, this.#known]
    if (noted === version) return
    this.#noted = version
    const type = noted === undefined ? "begins" : "settles"
    const forget = () => {
      this.#noted = noted
    }
    // It goes to disk together with the step, which tells whoever waits when that fails.
    log.append({ type, version, time: new Date().toISOString() }, undefined, forget).catch(() => {})
  }
}
