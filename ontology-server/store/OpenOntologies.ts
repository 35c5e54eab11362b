import { totalmem } from "node:os"
import type { Ontology } from "../owl/Ontology.ts"
import type { StoredFile } from "../projects/StoredFile.ts"
import { Refusal } from "../Refusal.ts"
import type { OpenOntology } from "./OpenOntology.ts"
import { readStored } from "./readStored.ts"
import { SharedOntology } from "./SharedOntology.ts"

/** A private draft that is not in memory. */
export interface DraftToOpen {
  readonly ontologyId: string
  readonly open: (shared: SharedOntology) => Promise<OpenOntology>
}

interface OpenOntologiesOptions {
  /** Undefined for an id that nobody has; ids come unchecked from requests. */
  readonly find: (ontologyId: string) => StoredFile | undefined
  /** Runs the reading of a file when its turn has come, and keeps whatever record there is of it. */
  readonly whenItsTurn?: (file: StoredFile, read: () => Promise<OpenOntology>) => Promise<OpenOntology>
  readonly drafts?: { readonly find: (name: string) => DraftToOpen | undefined }
  /** Told of every edit and save, but nothing of private drafts. */
  readonly touched?: (ontologyId: string) => void
  /** Told of every ontology and draft that has come into memory. */
  readonly opened?: (open: OpenOntology) => void
  /** Stored files of this many bytes in all may be open while nobody uses them. */
  readonly idleBytes?: number
}

/** An open ontology takes about this many times the size of its stored file. */
const memoryPerByte = 20
/** A draft shares most of that with its ontology. */
const draftShare = 0.02

interface Held {
  readonly opening: Promise<OpenOntology>
  open?: OpenOntology
  bytes: number
}

/**
 * The ontologies in memory, each only once. Those used least recently leave it when they take too much; whoever
 * still works with one keeps it alive, and gets the same one again.
 */
export class OpenOntologies {
  readonly #options: OpenOntologiesOptions
  readonly #idleBytes: number
  /** The one used last comes last. */
  readonly #held = new Map<string, Held>()
  readonly #left = new Map<string, WeakRef<OpenOntology>>()
  /** Whoever holds only the axioms, as ontologies do that import them, keeps them the ones that are edited. */
  readonly #keptBy = new WeakMap<Ontology, OpenOntology>()

  constructor(options: OpenOntologiesOptions) {
    this.#options = options
    this.#idleBytes = options.idleBytes ?? totalmem() / 2 / memoryPerByte
  }

  /** Reads the ontology or draft in when it is not in memory. */
  open(id: string): Promise<OpenOntology> {
    const held = this.#held.get(id)
    if (held) {
      this.#held.delete(id)
      this.#held.set(id, held)
      return held.opening
    }
    const opening = this.#open(id)
    this.#held.set(id, { opening, bytes: 0 })
    // The next one to ask tries again.
    opening.catch(() => this.#held.delete(id))
    return opening
  }

  /** The ontology when it is in memory and ready. */
  get(id: string): OpenOntology | undefined {
    return this.#held.get(id)?.open
  }

  /** Lets go of an ontology whose file is about to be deleted. */
  async release(id: string): Promise<void> {
    const held = this.#held.get(id)
    const open = this.#left.get(id)?.deref() ?? (await held?.opening.catch(() => undefined))
    // Only then may anybody read the file again.
    await open?.close()
    this.#held.delete(id)
    this.#left.delete(id)
  }

  /** Waits until every edit and save is on disk. */
  async close(): Promise<void> {
    for (const id of [...this.#held.keys(), ...this.#left.keys()]) await this.release(id)
  }

  async #open(id: string): Promise<OpenOntology> {
    const open = this.#left.get(id)?.deref() ?? (await this.#read(id))
    this.#left.delete(id)
    this.#keptBy.set(open.ontology, open)
    const held = this.#held.get(id)
    if (held) Object.assign(held, { open, bytes: open.storedBytes * (open.isDraft ? draftShare : 1) })
    this.#leaveIdle(id)
    return open
  }

  async #read(id: string): Promise<OpenOntology> {
    const { find, drafts, whenItsTurn = (_, read) => read(), touched, opened } = this.#options
    const draft = drafts?.find(id)
    const file = find(draft?.ontologyId ?? id)
    if (!file) throw new Refusal("missing", "This ontology does not exist any more.")
    const open = draft
      ? await draft.open((await this.open(draft.ontologyId)).shared)
      : await whenItsTurn(file, async () =>
          SharedOntology.restore(file, await readStored(file.path, file.folder), touched),
        )
    opened?.(open)
    return open
  }

  #leaveIdle(newest: string): void {
    let bytes = 0
    for (const held of this.#held.values()) bytes += held.bytes
    for (const [id, held] of this.#held) {
      if (bytes <= this.#idleBytes) return
      if (id === newest || !held.open) continue
      this.#held.delete(id)
      this.#left.set(id, new WeakRef(held.open))
      bytes -= held.bytes
    }
  }
}
