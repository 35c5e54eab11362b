import { readFile } from "node:fs/promises"
import { HttpError } from "../http/HttpError.ts"
import { readOntology } from "../owl/readOntology.ts"
import type { ReportProgress } from "./ImportQueue.ts"
import { OpenOntology } from "./OpenOntology.ts"
import type { StoredFile } from "./StoredFile.ts"

/** How the open ontologies reach what lies on disk. */
export interface OntologyFiles {
  /** Undefined for an id that nobody has; ids come unchecked from requests. */
  find(ontologyId: string): StoredFile | undefined
  /** Runs `read` when its turn comes, and keeps a record of how it goes. */
  import(file: StoredFile, read: (report: ReportProgress) => Promise<OpenOntology>): Promise<OpenOntology>
}

/** The ontologies in memory, each only once. */
export class OpenOntologies {
  readonly #files: OntologyFiles
  readonly #opening = new Map<string, Promise<OpenOntology>>()
  readonly #open = new Map<string, OpenOntology>()

  constructor(files: OntologyFiles) {
    this.#files = files
  }

  /** Reads the ontology in when it is not in memory. */
  open(id: string): Promise<OpenOntology> {
    const known = this.#opening.get(id)
    if (known) return known
    const opening = this.#read(id)
    this.#opening.set(id, opening)
    opening.then(
      open => this.#open.set(id, open),
      // The next one to ask tries again.
      () => this.#opening.delete(id),
    )
    return opening
  }

  /** The ontology when it is in memory already. */
  get(id: string): OpenOntology | undefined {
    return this.#open.get(id)
  }

  all(): Iterable<OpenOntology> {
    return this.#open.values()
  }

  /** Takes an ontology out of memory once everything that was answered is on disk. */
  async close(id: string): Promise<void> {
    const open = await this.#opening.get(id)?.catch(() => undefined)
    await open?.settled()
    this.#opening.delete(id)
    this.#open.delete(id)
  }

  async #read(id: string): Promise<OpenOntology> {
    const file = this.#files.find(id)
    if (!file) throw new HttpError(404, "This ontology does not exist any more.")
    return this.#files.import(file, async () => {
      const { ontology } = await readOntology(await readFile(file.path))
      return OpenOntology.restore(file, ontology)
    })
  }
}
