import { HttpError } from "../http/HttpError.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { OpenOntology } from "./OpenOntology.ts"
import type { StoredFile } from "./StoredFile.ts"

/** How the open ontologies reach what lies on disk. */
export interface OntologyFiles {
  /** Undefined for an id that nobody has; ids come unchecked from requests. */
  find(ontologyId: string): StoredFile | undefined
  read(file: StoredFile): Promise<Ontology>
}

/** The ontologies in memory, each only once. */
export class OpenOntologies {
  readonly #files: OntologyFiles
  readonly #open = new Map<string, Promise<OpenOntology>>()

  constructor(files: OntologyFiles) {
    this.#files = files
  }

  /** Reads the ontology in when it is not in memory. */
  open(id: string): Promise<OpenOntology> {
    const known = this.#open.get(id)
    if (known) return known
    const opening = this.#read(id)
    this.#open.set(id, opening)
    // The next one to ask tries again.
    opening.catch(() => this.#open.delete(id))
    return opening
  }

  async #read(id: string): Promise<OpenOntology> {
    const file = this.#files.find(id)
    if (!file) throw new HttpError(404, "This ontology does not exist any more.")
    return OpenOntology.restore(file, await this.#files.read(file))
  }
}
