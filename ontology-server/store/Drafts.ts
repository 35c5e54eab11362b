import { randomUUID } from "node:crypto"
import { access, mkdir } from "node:fs/promises"
import { dirname, join } from "node:path"
import { syncFolder } from "./AppendLog.ts"
import type { StoredFile } from "./StoredFile.ts"

/** Where a private draft lies, and of which ontology it is one. */
interface DraftPlace {
  readonly ontologyId: string
  readonly folder: string
}

/**
 * Who has a private draft of what. Each draft is an ontology of its own, which `OpenOntologies` knows by a name that no request
 * can carry: whoever has it was given it here.
 */
export class Drafts {
  readonly #findFile: (ontologyId: string) => StoredFile | undefined
  readonly #places = new Map<string, DraftPlace>()
  /** By folder. */
  readonly #names = new Map<string, string>()

  constructor(findFile: (ontologyId: string) => StoredFile | undefined) {
    this.#findFile = findFile
  }

  /** The name of a user's draft. Undefined while there is none; it begins with the first edit. */
  async nameOf(ontologyId: string, userId: string, isEdited = false): Promise<string | undefined> {
    const file = this.#findFile(ontologyId)
    if (!file) return undefined
    const folder = join(file.folder, "drafts", userId)
    if (this.#names.has(folder)) return this.#names.get(folder)
    const exists = await access(folder).then(
      () => true,
      () => false,
    )
    if (!exists && !isEdited) return undefined
    if (!exists) {
      await mkdir(folder, { recursive: true })
      for (const parent of [dirname(folder), file.folder]) await syncFolder(parent)
    }
    const name = this.#names.get(folder) ?? randomUUID()
    this.#names.set(folder, name)
    this.#places.set(name, { ontologyId, folder })
    return name
  }

  find(name: string): DraftPlace | undefined {
    return this.#places.get(name)
  }

  /** The id of the ontology that a request is about, whether its draft stands there or not. */
  ontologyOf(idOrName: string): string {
    return this.#places.get(idOrName)?.ontologyId ?? idOrName
  }

  /** The drafts of an ontology that were asked for. */
  of(ontologyId: string): string[] {
    return [...this.#places].filter(([, place]) => place.ontologyId === ontologyId).map(([name]) => name)
  }
}
