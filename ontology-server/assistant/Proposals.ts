import { mkdir, readdir, readFile, rm, stat } from "node:fs/promises"
import { join } from "node:path"
import type { ProposalCheck } from "../../protocol/routes/assistant.ts"
import { replaceFile } from "../disk/replaceFile.ts"
import type { AxiomChanges, Iri } from "../owl/axioms.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import type { StoredFile } from "../projects/StoredFile.ts"
import { Turns } from "../Turns.ts"

/** What a group does when it is applied; a rename takes along whatever names the entity by then. */
export type ProposedChange =
  { readonly changes: AxiomChanges } | { readonly rename: { readonly from: Iri; readonly to: Iri } }

export interface ProposedGroup {
  /** Also that of the change set, once it is applied. */
  readonly id: string
  readonly format: OntologyFormat
  /** Missing when the group failed a check. */
  readonly change?: ProposedChange
  /** Missing while that is still being worked out. */
  readonly consistency?: ProposalCheck
}

/** All that was proposed as the answer to one question. */
export interface Proposal {
  readonly userId: string
  readonly isDraft: boolean
  readonly groups: readonly ProposedGroup[]
}

const keptFor = 24 * 60 * 60_000

/**
 * Proposed groups, on disk beside the ontology that they would change, until they are applied or a day has passed. A question's id
 * says which ontology it was about.
 */
export class Proposals {
  readonly #fileOf: (ontologyId: string) => StoredFile | undefined
  readonly #turns = new Turns()

  constructor(fileOf: (ontologyId: string) => StoredFile | undefined) {
    this.#fileOf = fileOf
  }

  /** Undefined when there is none, or none of this user. */
  async find(questionId: string, userId: string): Promise<Proposal | undefined> {
    const path = await this.#pathOf(questionId)
    if (path === undefined || (await isOld(path))) return undefined
    const proposal: Proposal = JSON.parse(await readFile(path, "utf8"))
    return proposal.userId === userId ? proposal : undefined
  }

  /** Puts groups to those that the same question has proposed before. */
  add(questionId: string, { groups, ...proposal }: Proposal): Promise<void> {
    return this.#turns.run(async () => {
      const known = await this.find(questionId, proposal.userId)
      await this.#write(questionId, { ...proposal, groups: [...(known?.groups ?? []), ...groups] })
      await this.#removeOld(partsOf(questionId).ontologyId)
    })
  }

  /** Notes whether a group keeps its ontology consistent. */
  settle(questionId: string, userId: string, groupId: string, consistency: ProposalCheck): Promise<void> {
    return this.#turns.run(async () => {
      const known = await this.find(questionId, userId)
      if (!known) return
      const groups = known.groups.map(group => (group.id === groupId ? { ...group, consistency } : group))
      await this.#write(questionId, { ...known, groups })
    })
  }

  /** What nobody can apply any more. */
  async #removeOld(ontologyId: string): Promise<void> {
    const folder = this.#folderOf(ontologyId)
    for (const name of folder === undefined ? [] : await namesIn(folder)) {
      const path = join(folder!, name)
      if (await isOld(path)) await rm(path, { force: true })
    }
  }

  async #write(questionId: string, proposal: Proposal): Promise<void> {
    const { ontologyId, name } = partsOf(questionId)
    const folder = this.#folderOf(ontologyId)
    if (folder === undefined) return
    await mkdir(folder, { recursive: true })
    await replaceFile(join(folder, name), JSON.stringify(proposal))
  }

  /** An id from a request only finds what is there. */
  async #pathOf(questionId: string): Promise<string | undefined> {
    const { ontologyId, name } = partsOf(questionId)
    const folder = this.#folderOf(ontologyId)
    const found = folder === undefined ? undefined : (await namesIn(folder)).find(each => each === name)
    return found === undefined ? undefined : join(folder!, found)
  }

  #folderOf(ontologyId: string): string | undefined {
    const file = this.#fileOf(ontologyId)
    return file && join(file.folder, "proposals")
  }
}

export function ontologyOf(questionId: string): string {
  return partsOf(questionId).ontologyId
}

function partsOf(questionId: string): { readonly ontologyId: string; readonly name: string } {
  const dot = questionId.lastIndexOf(".")
  return { ontologyId: questionId.slice(0, Math.max(dot, 0)), name: `${questionId.slice(dot + 1)}.json` }
}

async function namesIn(folder: string): Promise<readonly string[]> {
  return readdir(folder).catch(() => [])
}

async function isOld(path: string): Promise<boolean> {
  const { mtimeMs } = await stat(path)
  return Date.now() - mtimeMs > keptFor
}
