import { mkdir, readdir, rename, rm } from "node:fs/promises"
import { join } from "node:path"
import { sameName } from "../../protocol/ontologyFiles.ts"
import { readRecord } from "../disk/readRecord.ts"
import { replaceFile, syncFolder, writeFlushed } from "../disk/replaceFile.ts"
import { Refusal } from "../Refusal.ts"
import { severalAtOnce } from "../severalAtOnce.ts"
import { Turns } from "../Turns.ts"
import { newId, ontologyIdOf } from "./ids.ts"
import { shortened } from "./names.ts"
import type { FileRecord, Project, ProjectRecord } from "./Project.ts"
import type { StoredFile } from "./StoredFile.ts"
import { desktopUser, type User } from "./User.ts"

interface HeldProject extends Project {
  record: ProjectRecord
  readonly files: Map<string, FileRecord>
}

/** A file on its way in. It lies in a folder of its own until `addFile` moves that folder to its project. */
export interface IncomingFile {
  readonly id: string
  readonly path: string
}

/** Ends everything that works on an ontology, so that its file can be deleted. */
export type Release = (ontologyId: string) => Promise<void>

interface AddedFile extends Pick<FileRecord, "uploadKey" | "replaces"> {
  /** For the file that is replaced. */
  readonly release?: Release
}

/** Told how a project was and how it is now; undefined before it was made and when it is gone. */
type ProjectFollower = (before: ProjectRecord | undefined, after: ProjectRecord | undefined) => void

/** How long the time of an edit may wait for the disk; the edit itself never waits. */
const touchDelay = 2_000

/**
 * Projects and their files on disk. The folders are the truth: a project or file exists from the moment its
 * finished folder is moved into its place until it is moved away again, so a kill leaves no half of either.
 *
 *     incoming/{fileId}/                 uploads that have not ended, and what is being deleted
 *     projects/{projectId}/project.json
 *     projects/{projectId}/files/{fileId}/file.json, content, and what belongs to the open ontology
 */
export class ProjectStore {
  readonly #folder: string
  readonly #projects = new Map<string, HeldProject>()
  /** Files whose records cannot be read, with their projects. */
  readonly #unreadableFiles = new Map<string, string>()
  /** Projects whose records cannot be read, with those who have added files to them: nobody knows more about whose they are. */
  readonly #unreadableProjects = new Map<string, ReadonlySet<string>>()
  #fileChanges = 0
  readonly #touched = new Set<string>()
  #touchTimer: NodeJS.Timeout | undefined
  readonly #turns = new Turns()
  readonly #followers = new Set<ProjectFollower>()

  private constructor(folder: string) {
    this.#folder = folder
  }

  static async open(dataFolder: string): Promise<ProjectStore> {
    const store = new ProjectStore(dataFolder)
    await rm(join(dataFolder, "incoming"), { recursive: true, force: true })
    await mkdir(join(dataFolder, "incoming"))
    await mkdir(join(dataFolder, "projects"), { recursive: true })
    const ids = await readdir(join(dataFolder, "projects"))
    await severalAtOnce(ids, id => store.#load(id))
    return store
  }

  async #load(id: string): Promise<void> {
    const folder = this.#projectFolder(id)
    // Some systems leave files of their own everywhere.
    if (id.startsWith(".")) return
    const record = await readRecord<ProjectRecord>(join(folder, "project.json"))
    if (record) await mkdir(join(folder, "files"), { recursive: true })
    const fileIds = await readdir(join(folder, "files")).catch(error => {
      if (record) throw error
      return []
    })
    const files = await severalAtOnce(fileIds, async fileId => {
      const file = await readRecord<FileRecord>(join(folder, "files", fileId, "file.json"))
      if (!file && !fileId.startsWith(".")) this.#unreadableFiles.set(fileId, id)
      return file
    })
    const found = files.filter(file => file !== undefined)
    if (!record) {
      this.#unreadableProjects.set(id, new Set(found.map(({ uploadedByUserId }) => uploadedByUserId)))
      return
    }
    const replaced = new Set(found.map(({ replaces }) => replaces))
    for (const file of found) if (replaced.has(file.id)) await this.#discard(this.#fileFolder(id, file.id))
    const inOrder = found
      .filter(file => !replaced.has(file.id))
      .sort((one, other) => one.uploadedAt.localeCompare(other.uploadedAt))
    this.#projects.set(id, { record, files: new Map(inOrder.map(file => [file.id, file])) })
  }

  unreadableFilesIn(projectId: string): number {
    return [...this.#unreadableFiles.values()].filter(id => id === projectId).length
  }

  /** How many projects the user may miss. */
  unreadableOf({ id, isAdministrator }: User): number {
    const authors = [...this.#unreadableProjects.values()]
    return authors.filter(ids => isAdministrator || id === desktopUser.id || ids.has(id)).length
  }

  /** Whether the path of a request names a project or file whose record cannot be read. */
  isUnreadable(path: string): boolean {
    const ids = [...this.#unreadableProjects.keys(), ...this.#unreadableFiles.keys()]
    return ids.some(id => path.includes(id))
  }

  /** Calls back when a project was made, described otherwise, shared or deleted. */
  follow(follower: ProjectFollower): void {
    this.#followers.add(follower)
  }

  #tell(before: ProjectRecord | undefined, after: ProjectRecord | undefined): void {
    for (const follower of this.#followers) follower(before, after)
  }

  all(): Iterable<Project> {
    return this.#projects.values()
  }

  get(projectId: string): Project | undefined {
    return this.#find(projectId)
  }

  #find(projectId: string): HeldProject | undefined {
    const project = this.#projects.get(projectId)
    if (project) return project
    for (const other of this.#projects.values()) if (other.record.plainId === projectId) return other
    return undefined
  }

  /** The project of an ontology id, or of a project id. */
  projectOf(id: string): Project | undefined {
    return this.#find(id.split("--", 1)[0] ?? "")
  }

  /** The stored file of an ontology. Ids come from requests: nothing but a known one gives a path. */
  find(ontologyId: string): StoredFile | undefined {
    const project = this.projectOf(ontologyId)
    if (!project) return undefined
    const { files, record } = project
    const file =
      record.plainId !== undefined ? [...files.values()][0] : files.get(ontologyId.split("--")[1] ?? "")
    if (!file || this.ontologyId(project, file) !== ontologyId) return undefined
    const folder = this.#fileFolder(project.record.id, file.id)
    return {
      ontologyId,
      projectId: record.id,
      fileId: file.id,
      folder,
      path: join(folder, "content"),
      name: file.name,
    }
  }

  /** How often a file was added, renamed or deleted. */
  get fileChanges(): number {
    return this.#fileChanges
  }

  *files(): Generator<StoredFile> {
    for (const project of this.#projects.values())
      for (const file of project.files.values()) {
        const stored = this.find(this.ontologyId(project, file))
        if (stored) yield stored
      }
  }

  ontologyId({ record }: Project, file: FileRecord): string {
    return record.plainId ?? ontologyIdOf(record.id, file.id)
  }

  /** Notes that an ontology was edited or saved. */
  touch(ontologyId: string): void {
    const project = this.#find(ontologyId.split("--", 1)[0] ?? "")
    if (project) this.#touch(project)
  }

  #touch(project: HeldProject): void {
    project.record = { ...project.record, updatedAt: new Date().toISOString() }
    this.#touched.add(project.record.id)
    this.#touchTimer ??= setTimeout(() => void this.#writeTouched(), touchDelay).unref()
  }

  async #writeTouched(): Promise<void> {
    this.#touchTimer = undefined
    const ids = [...this.#touched]
    this.#touched.clear()
    for (const id of ids) {
      await this.#turns
        .run(async () => {
          const project = this.#projects.get(id)
          if (project) await this.#write(project.record)
        })
        .catch(error => console.error("The time of a change could not be stored:", error))
    }
  }

  /** Waits for everything that is being written. */
  async close(): Promise<void> {
    clearTimeout(this.#touchTimer)
    await this.#writeTouched()
    await this.#turns.finished()
  }

  async create(fields: Omit<ProjectRecord, "id" | "createdAt" | "updatedAt">): Promise<Project> {
    return this.#turns.run(async () => {
      this.#refuseProjectName(fields)
      const id = newId()
      const now = new Date().toISOString()
      const project: HeldProject = {
        record: { ...fields, id, createdAt: now, updatedAt: now },
        files: new Map(),
      }
      const prepared = join(this.#folder, "incoming", id)
      await mkdir(join(prepared, "files"), { recursive: true })
      await writeFlushed(join(prepared, "project.json"), JSON.stringify(project.record))
      await syncFolder(prepared)
      await this.#move(prepared, this.#projectFolder(id))
      this.#projects.set(id, project)
      this.#tell(undefined, project.record)
      return project
    })
  }

  isNameTaken(workspaceId: string, name: string, except?: string): boolean {
    if (workspaceId === "") return false
    for (const { record } of this.#projects.values()) {
      if (record.workspaceId === workspaceId && record.id !== except && sameName(record.name, name))
        return true
    }
    return false
  }

  #refuseProjectName(
    { workspaceId, name }: Pick<ProjectRecord, "workspaceId" | "name">,
    except?: string,
  ): void {
    if (this.isNameTaken(workspaceId, name, except))
      throw new Refusal("conflict", `There is a project named “${shortened(name)}” already.`)
  }

  /** Changes what is stored about a project; `change` sees it as it is when its turn has come. */
  async change(
    projectId: string,
    change: (record: ProjectRecord) => Partial<ProjectRecord>,
  ): Promise<Project> {
    return this.#turns.run(async () => {
      const project = this.#held(projectId)
      const changed = { ...project.record, ...change(project.record) }
      if (changed.name !== project.record.name) this.#refuseProjectName(changed, project.record.id)
      const renewed = { ...changed, updatedAt: new Date().toISOString() }
      await this.#write(renewed)
      const { record } = project
      project.record = renewed
      this.#tell(record, renewed)
      return project
    })
  }

  async remove(projectId: string, release: Release): Promise<void> {
    // May take a while when one is just being read, and others need not wait for that.
    const held = this.#held(projectId)
    for (const file of held.files.values()) await release(this.ontologyId(held, file))
    await this.#turns.run(async () => {
      const project = this.#held(projectId)
      const ontologyIds = [...project.files.values()].map(file => this.ontologyId(project, file))
      this.#projects.delete(project.record.id)
      this.#fileChanges++
      try {
        for (const id of ontologyIds) await release(id)
        await this.#discard(this.#projectFolder(project.record.id))
      } catch (error) {
        this.#projects.set(project.record.id, project)
        throw error
      }
      this.#tell(project.record, undefined)
    })
  }

  /** A place for the bytes of a new file. */
  async receive(): Promise<IncomingFile> {
    const id = newId()
    const folder = join(this.#folder, "incoming", id)
    await mkdir(folder)
    return { id, path: join(folder, "content") }
  }

  /** Deletes an upload that came to nothing. */
  async dismiss({ id }: IncomingFile): Promise<void> {
    await rm(join(this.#folder, "incoming", id), { recursive: true, force: true })
  }

  /** Gives a received file, whose bytes are flushed, its place in a project, or that of another file. */
  async addFile(
    projectId: string,
    { id }: IncomingFile,
    name: string,
    user: User,
    { uploadKey, replaces, release }: AddedFile = {},
  ): Promise<FileRecord> {
    const added = await this.#turns.run(async () => {
      const project = this.#held(projectId)
      this.#refuseFileName(project, name, replaces)
      const file: FileRecord = {
        id,
        name,
        uploadedAt: new Date().toISOString(),
        uploadedBy: user.name,
        uploadedByUserId: user.id,
        ...(uploadKey !== undefined && { uploadKey }),
        ...(replaces !== undefined && { replaces }),
      }
      const received = join(this.#folder, "incoming", id)
      await writeFlushed(join(received, "file.json"), JSON.stringify(file))
      await syncFolder(received)
      // From here on it counts, also after a kill.
      await this.#move(received, this.#fileFolder(project.record.id, id))
      const former = replaces === undefined ? undefined : project.files.get(replaces)
      if (former) project.files.delete(former.id)
      project.files.set(id, file)
      this.#fileChanges++
      this.#touch(project)
      return { project, file, former }
    })
    const { project, file, former } = added
    if (former) {
      await release?.(this.ontologyId(project, former))
      await this.#discard(this.#fileFolder(project.record.id, former.id))
    }
    return file
  }

  #refuseFileName(project: Project, name: string, except?: string): void {
    const same = fileNamed(project, name)
    if (same && same.id !== except)
      throw new Refusal("conflict", `The project has a file named “${shortened(same.name)}” already.`)
  }

  async renameFile(projectId: string, fileId: string, name: string): Promise<void> {
    await this.#turns.run(async () => {
      const project = this.#held(projectId)
      const file = heldFile(project, fileId)
      this.#refuseFileName(project, name, fileId)
      const renamed = { ...file, name }
      await replaceFile(
        join(this.#fileFolder(project.record.id, fileId), "file.json"),
        JSON.stringify(renamed),
      )
      project.files.set(fileId, renamed)
      this.#fileChanges++
      this.#touch(project)
    })
  }

  async removeFile(projectId: string, fileId: string, release: Release): Promise<void> {
    const held = this.#held(projectId)
    await release(this.ontologyId(held, heldFile(held, fileId)))
    await this.#turns.run(async () => {
      const project = this.#held(projectId)
      const file = heldFile(project, fileId)
      project.files.delete(fileId)
      this.#fileChanges++
      try {
        await release(this.ontologyId(project, file))
        await this.#discard(this.#fileFolder(project.record.id, fileId))
      } catch (error) {
        project.files.set(fileId, file)
        throw error
      }
      this.#touch(project)
    })
  }

  #projectFolder(projectId: string): string {
    return join(this.#folder, "projects", projectId)
  }

  #fileFolder(projectId: string, fileId: string): string {
    return join(this.#projectFolder(projectId), "files", fileId)
  }

  #held(projectId: string): HeldProject {
    const project = this.#find(projectId)
    if (!project) throw new Refusal("missing", "This project does not exist any more.")
    return project
  }

  async #write(record: ProjectRecord): Promise<void> {
    await replaceFile(join(this.#projectFolder(record.id), "project.json"), JSON.stringify(record))
  }

  async #move(from: string, to: string): Promise<void> {
    await rename(from, to)
    await syncFolder(join(to, ".."))
  }

  /** Gone at once; what is left of it is deleted afterwards, at the next start if need be. */
  async #discard(folder: string): Promise<void> {
    const away = join(this.#folder, "incoming", newId())
    await rename(folder, away)
    await syncFolder(join(folder, ".."))
    await rm(away, { recursive: true, force: true }).catch(error =>
      console.warn("Deleted files will be removed from the disk at the next start:", error),
    )
  }
}

export function fileNamed(project: Project, name: string): FileRecord | undefined {
  return [...project.files.values()].find(file => sameName(file.name, name))
}

function heldFile(project: Project, fileId: string): FileRecord {
  const file = project.files.get(fileId)
  if (!file) throw new Refusal("missing", "This file does not exist any more.")
  return file
}
