import { randomUUID } from "node:crypto"
import { access, mkdir, rm } from "node:fs/promises"
import { dirname, join } from "node:path"
import { syncFolder } from "../disk/replaceFile.ts"
import { draftsIn, lookAgain } from "../projects/filesBeside.ts"
import type { StoredFile } from "../projects/StoredFile.ts"
import type { DraftToOpen } from "../store/OpenOntologies.ts"
import { Draft } from "./Draft.ts"

/** Where a private draft lies, and of which ontology it is one. */
export interface DraftPlace {
  readonly ontologyId: string
  readonly folder: string
  /** The id of the user whose draft it is. */
  readonly author: string
  /** Only so much of it is meant: the time of the last step that counts. */
  readonly upTo?: string
}

/**
 * Who has a private draft of what. Each draft is an ontology of its own, which `OpenOntologies` knows by a name that no request
 * can carry: whoever has it was given it here.
 */
export class Drafts {
  readonly #findFile: (ontologyId: string) => StoredFile | undefined
  readonly #places = new Map<string, DraftPlace>()
  /** By folder, and for copies also by time. */
  readonly #names = new Map<string, string>()

  constructor(findFile: (ontologyId: string) => StoredFile | undefined) {
    this.#findFile = findFile
  }

  /** The name of a user's draft. Undefined while there is none; it begins with the first edit. */
  async nameOf(ontologyId: string, userId: string, isEdited = false): Promise<string | undefined> {
    const place = this.#placeOf(ontologyId, userId)
    if (!place) return undefined
    const { folder } = place
    if (this.#names.has(folder)) return this.#names.get(folder)
    const exists = await access(folder).then(
      () => true,
      () => false,
    )
    if (!exists && !isEdited) return undefined
    if (!exists) {
      await mkdir(folder, { recursive: true })
      for (const parent of [dirname(folder), dirname(dirname(folder))]) await syncFolder(parent)
      lookAgain(dirname(dirname(folder)))
    }
    return this.#nameFor(place)
  }

  /** The name of a draft as it was after the last step before a time. */
  copyOf(ontologyId: string, userId: string, upTo: string): string | undefined {
    const place = this.#placeOf(ontologyId, userId)
    return place && this.#nameFor({ ...place, upTo })
  }

  /** Deletes all drafts that somebody has of an ontology. */
  async remove(ontologyId: string, userId: string, release: (name: string) => Promise<void>): Promise<void> {
    const place = this.#placeOf(ontologyId, userId)
    if (!place) return
    for (const [name, { folder }] of this.#places) {
      if (folder !== place.folder) continue
      await release(name)
      this.#places.delete(name)
    }
    for (const [key, name] of this.#names) if (!this.#places.has(name)) this.#names.delete(key)
    await rm(place.folder, { recursive: true, force: true })
  }

  #placeOf(ontologyId: string, author: string): DraftPlace | undefined {
    const file = this.#findFile(ontologyId)
    return file && { ontologyId, folder: join(draftsIn(file.folder), author), author }
  }

  #nameFor(place: DraftPlace): string {
    const key = [place.folder, place.upTo].join(" ").trim()
    const name = this.#names.get(key) ?? randomUUID()
    this.#names.set(key, name)
    this.#places.set(name, place)
    return name
  }

  find(name: string): DraftToOpen | undefined {
    const place = this.#places.get(name)
    return place && { ontologyId: place.ontologyId, open: shared => Draft.open(shared, place) }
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
