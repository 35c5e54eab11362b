/*
 * Reads the user's projects and the files of a single project from the server, and puts them in
 * the screen's state in one uniform shape. The project list comes from one of two routes, and its
 * answer is split into own and shared files, with differing field names evened out on the way.
 * Failures are logged and turned into null or an empty list, so a caller has no rejection to
 * handle.
 */
import type { OntologyLists } from "../../../../protocol/routes/files.ts"
import { apiClient } from "../../../core/apiClient.ts"
import { failureStatus, fieldIn, listIn } from "../../../core/serverAnswers.ts"
import { fetchProjectFiles, type ProjectFile } from "../../../files/projectFiles.ts"
import type { FileLists } from "../drafts/copyInUse.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import type { EditorScreenModel, ProjectEntry, ProjectFileEntry } from "../types.ts"

interface ProjectListGroup {
  readonly ofScreen: {
    readonly projects: readonly ProjectEntry[]
    readonly myFiles: readonly ProjectEntry[]
    readonly sharedFiles: readonly ProjectEntry[]
    readonly projectFiles: readonly ProjectFileEntry[]
    /** The user's role in the parent project. */
    readonly userProjectRole: string | null
  }
  readonly operations: {
    /** Reads the user's projects and files; null when the server does not tell them. */
    fetchProjects(): Promise<FileLists | null>
    /** Reads the files of a project and the user's role in it; empty when that fails. */
    fetchProjectFiles(projectId: string | null): Promise<readonly ProjectFileEntry[]>
  }
}

export const projectListGroup: ScreenGroup<ProjectListGroup> = {
  ofScreen: { projects: [], myFiles: [], sharedFiles: [], projectFiles: [], userProjectRole: null },
  operations: (set, get) => ({
    async fetchProjects() {
      try {
        const answer = await readProjects(get())
        // A request can succeed and still carry no success mark. The throw sends such an answer
        // down the same path as a failed request.
        if (fieldIn(answer, "success") !== true) throw new Error("The server sent no projects")
        const { projects, ...lists } = readLists(answer)
        set({ ...lists, projects })
        return lists
      } catch (error) {
        console.error("[Dashboard] Could not read the projects:", error)
        set({ myFiles: [], sharedFiles: [] })
        // Null tells the caller that the lists are unknown, which differs from a user who has no
        // files.
        return null
      }
    },

    async fetchProjectFiles(projectId) {
      if (!projectId) return []
      try {
        const { files, role } = await fetchProjectFiles(projectId)
        const projectFiles = files.map(toEntry)
        // The screen may have moved to another project while the request ran, so the state changes
        // only if the answer still belongs to the project shown. The caller gets the files either
        // way. An answer without a role leaves the stored role as it is.
        if (projectId === get().parentProjectId) set({ projectFiles, ...(role && { userProjectRole: role }) })
        return projectFiles
      } catch (error) {
        console.error("[Dashboard] Could not read the project's files:", error)
        return []
      }
    },
  }),
}

/** Servers without separate lists send one for all files. */
type SentLists = Partial<OntologyLists> & { readonly projects?: readonly SentProject[] }

/** A workspace has projects, without one there are single ontologies. */
async function readProjects({ user }: EditorScreenModel): Promise<SentLists> {
  if (user?.workspaceId) {
    try {
      // Without the await, a rejection would leave the function without passing the catch, and the
      // fallback for a 404 would not run.
      return await apiClient.request("GET /api/projects")
    } catch (error) {
      if (failureStatus(error) !== 404) throw error
      console.warn("[Dashboard] This server has no workspace projects — asking for single ontologies")
    }
  }
  return apiClient.request("GET /api/ontology/projects")
}

function readLists(answer: SentLists): FileLists & Pick<EditorScreenModel, "projects"> {
  const [my, shared] = [listIn(answer, "myFiles"), listIn(answer, "sharedFiles")]
  // Both lists must be present to be used. With one of them missing, the answer is treated as a
  // single list and split by sharedBy: an entry with sharedBy "u1" is a shared file, one without
  // it is the user's own.
  if (my && shared) {
    const [myFiles, sharedFiles] = [toEntries(my), toEntries(shared)]
    return { myFiles, sharedFiles, projects: [...myFiles, ...sharedFiles] }
  }
  const projects = toEntries(listIn(answer, "projects") ?? [])
  return {
    projects,
    myFiles: projects.filter(({ sharedBy }) => !sharedBy),
    sharedFiles: projects.filter(({ sharedBy }) => sharedBy),
  }
}

interface SentProject extends Partial<ProjectEntry> {
  readonly projectId?: string
  readonly _id?: string
  readonly contentType?: string
  readonly length?: number
}

function toEntries(sent: readonly SentProject[]): readonly ProjectEntry[] {
  return sent.flatMap(entry => {
    // An entry without an id under one of these three names is dropped, since nothing could open
    // it.
    const id = entry.id || entry.projectId || entry._id
    if (!id) return []
    if (entry.contentType && entry.length && !entry.name && !entry.filename) {
      console.warn("[Dashboard] Skipping a stored file that belongs to no project:", id)
      return []
    }
    // The name and the filename stand in for each other, and the id for both: { _id: "7", name:
    // "Wine" } gets id "7" and filename "Wine".
    return [
      {
        ...entry,
        id,
        filename: entry.filename || entry.name || id,
        name: entry.name || entry.filename || id,
      },
    ]
  })
}

/**
 * The type "owl" becomes application/rdf+xml, while another such as "ttl" is inserted unchanged,
 * as application/ttl. A missing upload time becomes the present moment.
 */
function toEntry({ id, name, type, size, uploadedAt, uploadedBy }: ProjectFile): ProjectFileEntry {
  return {
    id,
    filename: name || id,
    contentType: `application/${type === "owl" ? "rdf+xml" : type}`,
    uploadDate: uploadedAt || new Date().toISOString(),
    length: size || 0,
    uploadedBy,
  }
}
