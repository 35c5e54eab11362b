import { mkdir, readdir } from "node:fs/promises"
import { join } from "node:path"
import { isMissing } from "../disk/isMissing.ts"
import { readRecord } from "../disk/readRecord.ts"
import { replaceFile, syncFolder } from "../disk/replaceFile.ts"
import type { StoredFile } from "../projects/StoredFile.ts"
import { Refusal } from "../Refusal.ts"

/** Somebody's wish to have a draft published. */
export interface PullRequestRecord {
  readonly id: string
  readonly title: string
  readonly description?: string
  readonly author: { readonly id: string; readonly name: string }
  readonly createdAt: string
  /** The time of the last step in the author's log that belongs to it. The log is never rewritten, so that is its copy. */
  readonly upTo: string
  readonly changeCount: number
  readonly rejected?: { readonly time: string; readonly note?: string }
  /** Whether it was published, and taken back, is what the change log says. This is for when somebody has deleted that. */
  readonly published?: { readonly time: string; readonly note?: string }
  readonly reverted?: { readonly time: string; readonly reason?: string }
}

/** The pull requests of all ontologies, each a small file beside the ontology's own. */
export class PullRequests {
  readonly #findFile: (ontologyId: string) => StoredFile | undefined
  /** By folder. */
  readonly #known = new Map<string, Promise<Map<string, PullRequestRecord>>>()

  constructor(findFile: (ontologyId: string) => StoredFile | undefined) {
    this.#findFile = findFile
  }

  /** The oldest first. */
  async of(ontologyId: string): Promise<readonly PullRequestRecord[]> {
    const known = await this.#read(this.#folderOf(ontologyId))
    return [...known.values()].sort((one, other) => (one.createdAt < other.createdAt ? -1 : 1))
  }

  async get(ontologyId: string, id: string): Promise<PullRequestRecord> {
    const request = (await this.#read(this.#folderOf(ontologyId))).get(id)
    if (request) return request
    throw new Refusal("missing", "This pull request does not exist any more.")
  }

  async keep(ontologyId: string, request: PullRequestRecord): Promise<void> {
    const folder = this.#folderOf(ontologyId)
    const known = await this.#read(folder)
    if (known.size === 0) {
      await mkdir(folder, { recursive: true })
      await syncFolder(join(folder, ".."))
    }
    await replaceFile(join(folder, `${request.id}.json`), JSON.stringify(request))
    known.set(request.id, request)
  }

  #folderOf(ontologyId: string): string {
    const file = this.#findFile(ontologyId)
    if (!file) throw new Refusal("missing", "This ontology does not exist any more.")
    return join(file.folder, "requests")
  }

  #read(folder: string): Promise<Map<string, PullRequestRecord>> {
    const known = this.#known.get(folder) ?? readAll(folder)
    this.#known.set(folder, known)
    known.catch(() => this.#known.delete(folder))
    return known
  }
}

async function readAll(folder: string): Promise<Map<string, PullRequestRecord>> {
  const names = await readdir(folder).catch(error => {
    if (isMissing(error)) return []
    throw error
  })
  const records = await Promise.all(
    names
      .filter(name => name.endsWith(".json"))
      .map(name => readRecord<PullRequestRecord>(join(folder, name))),
  )
  return new Map(records.flatMap(record => (record ? [[record.id, record]] : [])))
}
