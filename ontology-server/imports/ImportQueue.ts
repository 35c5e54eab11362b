import { readFile, stat } from "node:fs/promises"
import { join } from "node:path"
import type { EntityCounts } from "../../protocol/routes/opening.ts"
import { replaceFile } from "../disk/replaceFile.ts"
import type { StoredFile } from "../projects/StoredFile.ts"
import { Refusal } from "../Refusal.ts"
import { severalAtOnce } from "../severalAtOnce.ts"

/** What is known of an ontology without opening it. */
export interface OntologyFigures extends EntityCounts {
  readonly tripleCount: number
  readonly topLevelClasses: number
  readonly ontologyIri?: string
  readonly versionIri?: string
  readonly imports: readonly string[]
}

type EndedImport =
  | { readonly state: "done"; readonly figures: OntologyFigures }
  | { readonly state: "failed"; readonly reason: string }

/** What is stored about the import of one ontology. "unfinished" begins again after a restart. */
type StoredImport = (EndedImport | { readonly state: "unfinished" }) & {
  /** How many readings have begun that never ended: the server ended meanwhile, as when a file needs more memory than there is. */
  readonly brokenOff?: number
}

export type ImportRecord =
  | EndedImport
  | { readonly state: "waiting" }
  /** Times in milliseconds; the end is a guess from the size of the file and how long others took. */
  | { readonly state: "running"; readonly startTime: number; readonly expectedTime: number }

interface Reading {
  readonly file: StoredFile
  readonly isShort: boolean
  readonly brokenOff: number
}

interface Waiting extends Reading {
  readonly start: () => void
  readonly cancel: (reason: Refusal) => void
}

const atOnce = 2
/** In bytes. These are read in a moment, and need not wait until long ones are. */
const longestShort = 10_000_000
/** After so many readings that ended the server, a file is only read again when somebody asks for that. */
const mostBrokenOff = 2

/**
 * Every stored file that somebody has asked to read has a record here. Files are read two at a time, the others
 * wait in order, but short ones for short ones only; a record that says "done" keeps saying so while the ontology is read again after a restart.
 */
export class ImportQueue {
  readonly #records = new Map<string, ImportRecord>()
  readonly #followers = new Set<(ontologyId: string) => void>()
  readonly #running = new Map<string, Reading>()
  readonly #brokenOff = new Map<string, number>()
  #waiting: Waiting[] = []
  #lastStore: Promise<void> = Promise.resolve()
  #finished = 0
  #notes = 0
  #time = 0
  #timePerByte = 1e-4
  #isStopped = false

  /** Takes up what is stored; gives the imports that a restart has interrupted. */
  async restore(files: Iterable<StoredFile>): Promise<StoredFile[]> {
    const interrupted = await severalAtOnce(files, async file => {
      const stored = await readStored(file)
      if (!stored) return
      const { brokenOff = 0, ...record } = stored
      if (brokenOff > 0) this.#brokenOff.set(file.ontologyId, brokenOff)
      if (brokenOff >= mostBrokenOff)
        this.#records.set(file.ontologyId, { state: "failed", reason: tooLarge })
      else if (record.state === "unfinished") return file
      else this.#records.set(file.ontologyId, record)
    })
    return interrupted.filter(file => file !== undefined)
  }

  get(ontologyId: string): ImportRecord | undefined {
    return this.#records.get(ontologyId)
  }

  /** Reading the file has ended the server again and again. */
  isGivenUp(ontologyId: string): boolean {
    return (this.#brokenOff.get(ontologyId) ?? 0) >= mostBrokenOff
  }

  /** Calls back when an import has been asked for, has begun or has ended. */
  follow(follower: (ontologyId: string) => void): void {
    this.#followers.add(follower)
  }

  #tell(ontologyId: string): void {
    for (const follower of this.#followers) follower(ontologyId)
  }

  /** Makes sure that there is a record that says that the file is to be read, after a failure once more. */
  async announce(file: StoredFile): Promise<void> {
    const state = this.#records.get(file.ontologyId)?.state
    if (state && state !== "failed") return
    this.#records.set(file.ontologyId, { state: "waiting" })
    if (this.#brokenOff.has(file.ontologyId)) this.#brokenOff.set(file.ontologyId, mostBrokenOff - 1)
    this.#tell(file.ontologyId)
    await this.#store(file)
  }

  /**
   * Reads a file in when its turn comes, and keeps the record. What failed is only tried again when announced, but a file that could be
   * read before has not failed for good.
   */
  async run<Result>(
    file: StoredFile,
    read: () => Promise<Result>,
    figuresOf: (result: Result) => OntologyFigures,
  ): Promise<Result> {
    const { ontologyId } = file
    const known = this.#records.get(ontologyId)
    if (known?.state === "failed") throw new Refusal("failed", known.reason)
    // After a restart it is read again, which is no news.
    const isImport = known?.state !== "done"
    await this.announce(file)
    const { size } = await stat(file.path).catch(() => ({ size: 0 }))
    const brokenOff = this.#brokenOff.get(ontologyId) ?? 0
    await this.#turn({ file, isShort: size <= longestShort, brokenOff })
    const startTime = performance.now()
    if (isImport) {
      const expectedTime = size * this.#timePerByte
      this.#records.set(ontologyId, { state: "running", startTime, expectedTime })
      this.#tell(ontologyId)
    }
    // Whatever may end the server comes later than this is on disk.
    this.#brokenOff.set(ontologyId, brokenOff + 1)
    void this.#store(file)
    try {
      const result = await read().finally(() => this.#brokenOff.delete(ontologyId))
      const done = { state: "done", figures: figuresOf(result) } as const
      await this.#store(file, done)
      // Said last: whoever hears it finds the ontology open.
      this.#learn(file, done)
      const time = performance.now() - startTime
      this.#finished++
      this.#time += time
      // Small files say little about large ones.
      if (size > 1e6) this.#timePerByte = time / size
      return result
    } catch (error) {
      const reason = reasonOf(error)
      if (isImport) this.#records.set(ontologyId, { state: "failed", reason })
      await this.#store(file)
      throw new Refusal("failed", reason)
    } finally {
      this.#running.delete(ontologyId)
      for (const next of this.#waiting.splice(0))
        if (this.#hasRoom(next)) next.start()
        else this.#waiting.push(next)
      if (isImport) this.#tell(ontologyId)
    }
  }

  /** An open ontology looks like this now, whenever the disk learns of it. */
  async note(file: StoredFile, figures: OntologyFigures): Promise<void> {
    const done = { state: "done", figures } as const
    this.#learn(file, done)
    await this.#store(file, done)
  }

  #learn({ ontologyId }: StoredFile, done: ImportRecord): void {
    this.#records.set(ontologyId, done)
    this.#notes++
  }

  /** How often something new was learned about an ontology. */
  get notes(): number {
    return this.#notes
  }

  /**
   * One after the other, so that the newest record stays. Ontologies can be read on a full disk too: what is lost
   * with a record is only that somebody has asked for the file.
   */
  #store(file: StoredFile, record = this.#records.get(file.ontologyId)): Promise<void> {
    const hasEnded = record?.state === "done" || record?.state === "failed"
    const brokenOff = this.#brokenOff.get(file.ontologyId)
    const stored: StoredImport = {
      ...(hasEnded ? record : { state: "unfinished" }),
      ...(brokenOff && { brokenOff }),
    }
    this.#lastStore = this.#lastStore
      .then(() => replaceFile(join(file.folder, "import.json"), JSON.stringify(stored)))
      .catch(error => console.error("The record of an import could not be stored:", error))
    return this.#lastStore
  }

  /** Begins no further reading; the next start does. */
  stop(): void {
    this.#isStopped = true
    for (const { cancel } of this.#waiting) cancel(stopping())
    this.#waiting = []
    // It is not these that end the server.
    for (const { file, brokenOff } of this.#running.values()) {
      this.#brokenOff.set(file.ontologyId, brokenOff)
      void this.#store(file)
    }
  }

  /** Waits until every record is on disk. */
  async finished(): Promise<void> {
    await this.#lastStore
  }

  #hasRoom({ isShort, brokenOff }: Reading): boolean {
    const running = [...this.#running.values()]
    // One at a time, so that the right one is given up when the server ends again.
    if (brokenOff > 0 && running.some(reading => reading.brokenOff > 0)) return false
    return running.length < atOnce || (isShort && running.filter(reading => reading.isShort).length < atOnce)
  }

  #turn(reading: Reading): Promise<void> {
    if (this.#isStopped) return Promise.reject(stopping())
    return new Promise((resolve, cancel) => {
      const start = () => {
        this.#running.set(reading.file.ontologyId, reading)
        resolve()
      }
      if (this.#hasRoom(reading)) start()
      else this.#waiting.push({ ...reading, start, cancel })
    })
  }

  /** The ontology is being deleted. */
  forget(ontologyId: string): void {
    this.#records.delete(ontologyId)
    this.#brokenOff.delete(ontologyId)
    const waiting = this.#waiting.find(({ file }) => file.ontologyId === ontologyId)
    this.#waiting = this.#waiting.filter(entry => entry !== waiting)
    waiting?.cancel(new Refusal("missing", "This ontology does not exist any more."))
  }

  get running(): readonly string[] {
    return [...this.#running.keys()].filter(this.#isImport)
  }

  /** In the order in which they will be read. */
  get waiting(): readonly string[] {
    return this.#waiting.map(({ file }) => file.ontologyId).filter(this.#isImport)
  }

  /** Nobody hears of the end when an ontology is only read again after a restart: so it counts for nothing. */
  readonly #isImport = (ontologyId: string) => this.#records.get(ontologyId)?.state !== "done"

  get averageTime(): number {
    return this.#finished === 0 ? 0 : Math.round(this.#time / this.#finished)
  }

  /** In milliseconds, for the one at this place of the queue (the first is 1). */
  estimatedWait(position: number): number {
    return Math.ceil(position / atOnce) * this.averageTime
  }
}

/** Lists have room for two lines. */
const tooLarge = "This file may be too large: the server has ended twice while reading it."

function stopping(): Refusal {
  return new Refusal("notReady", "The server is stopping.")
}

function reasonOf(error: unknown): string {
  if (error instanceof Refusal) return error.message
  console.error("An ontology could not be read:", error)
  return "The file could not be read."
}

async function readStored(file: StoredFile): Promise<StoredImport | undefined> {
  const text = await readFile(join(file.folder, "import.json"), "utf8").catch(() => undefined)
  if (text === undefined) return undefined
  try {
    return JSON.parse(text)
  } catch {
    // Damaged: reading the ontology makes the record anew.
    return { state: "unfinished" }
  }
}
