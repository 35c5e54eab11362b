/*
 * Registers the routes that list, look up, upload, rename and delete the files of a project, and
 * the one that reports the storage in use. Handlers look the project up and pass it through access
 * before they use it. Plain ontologies are the exception: their uploads are handed to
 * storePlainOntology. An upload is checked twice, before its bytes are received and again before
 * they are stored.
 */
import { extname } from "node:path"
import type { Router } from "../http/Router.ts"
import { receiveFile, takeOntologyFile } from "../http/takeOntologyFile.ts"
import { lastSegment, typedFileName } from "../projects/names.ts"
import { fileNamed } from "../projects/ProjectStore.ts"
import { gigabyte, sizeOf, storedBytes, storeWithinLimit } from "../projects/storedBytes.ts"
import type { Services } from "../Services.ts"
import { storePlainOntology } from "./uploads.ts"

export function fileRoutes(router: Router, services: Services): void {
  const { projects, access } = services

  router.on("GET /api/projects/{projectId}/files", async ({ params, user }) => {
    const project = access.require(projects.get(params.projectId), user, "read")
    const files = await Promise.all(
      [...project.files.values()].map(async file => {
        // Imports are recorded by ontology id, not by file id. A record in another state than
        // "failed" gives no reason.
        const record = services.imports.get(projects.ontologyId(project, file))
        return {
          id: file.id,
          name: file.name,
          size: await sizeOf(projects, project, file),
          type: extname(file.name).slice(1).toLowerCase(),
          uploadedAt: file.uploadedAt,
          uploadedBy: file.uploadedBy,
          uploadedByUserId: file.uploadedByUserId,
          importFailure: record?.state === "failed" ? record.reason : undefined,
        }
      }),
    )
    return {
      files,
      unreadable: projects.unreadableFilesIn(project.record.id),
      userProjectRole: access.roleIn(project, user),
    }
  })

  router.on("GET /api/projects/{projectId}/files/check", ({ params, query, user }) => {
    const project = access.require(projects.get(params.projectId), user, "read")
    // A path is cut to its last part, as for an upload, so the answer fits the name the file would
    // get.
    const file = fileNamed(project, lastSegment(query.text("fileName")))
    return file ? { exists: true, existingFile: { fileId: file.id, fileName: file.name } } : { exists: false }
  })

  router.on(
    "POST /api/projects/{projectId}/files",
    async context => {
      const { params, user } = context
      // The project may be missing here, and that is not refused yet: for a user without a
      // workspace the upload becomes a plain ontology.
      const project = projects.get(params.projectId)
      // Only wraps the request: nothing is received until this is called, so the access check
      // below comes before the body.
      const receive = (path: string) => receiveFile(context, path)
      // Whoever has no workspace keeps ontologies without projects.
      const isPlain = project
        ? project.record.plainId !== undefined
        : services.memberships.workspacesOf(user).length === 0
      if (isPlain) return storePlainOntology(services, params.projectId, user, receive)
      const { record } = access.require(project, user, "upload")
      // The callback runs once the file has arrived. It looks the project up anew, because the one
      // found above may have been deleted or closed to this user meanwhile.
      return takeOntologyFile(projects, receive, async (received, name) => {
        // It may have taken an hour to come.
        access.require(projects.get(params.projectId), user, "upload")
        // The file is added inside the callback, so that a refusal for lack of space comes before
        // anything is stored in the project. Without web settings there is no limit.
        const file = await storeWithinLimit(services, services.web?.storageLimit, record, received, () =>
          projects.addFile(params.projectId, received, name, user),
        )
        return { fileId: file.id, filename: file.name }
      })
    },
    { carriesText: true },
  )

  router.on("PATCH /api/projects/{projectId}/files/{fileId}/rename", async ({ params, body, user }) => {
    const project = access.require(projects.get(params.projectId), user, "read")
    // Reading the project is not enough to rename: this asks for the right to the particular file.
    access.requireFile(project, project.files.get(params.fileId), user)
    // A typed name is refused when it is not valid, not cut: "red/white.owl" gives 400.
    const fileName = typedFileName(body.text("fileName"))
    await projects.renameFile(params.projectId, params.fileId, fileName)
    return { fileName }
  })

  router.on("DELETE /api/projects/{projectId}/files/{fileId}", async ({ params, user }) => {
    const project = access.require(projects.get(params.projectId), user, "read")
    const file = access.requireFile(project, project.files.get(params.fileId), user)
    await projects.removeFile(params.projectId, file.id, services.release)
  })

  router.on("GET /api/projects/storage-usage", async ({ query, user }) => {
    // An empty id stands for all workspaces, both on the desktop and when the request names none.
    const workspaceId = services.desktopMode ? "" : query.text("workspaceId", "")
    // Projects also count when the user has a role in their workspace but may not read them. The
    // sum can thus exceed what the file lists show.
    const bytes = await storedBytes(
      projects,
      project =>
        (workspaceId === "" || project.record.workspaceId === workspaceId) &&
        (access.may(project, user, "read") ||
          access.workspaceRole(project.record.workspaceId, user) !== undefined),
    )
    const limit = services.web?.storageLimit
    // Without a limit the answer is -1 GB and 0 percent. With one, 600 of 1000 bytes give 60, and
    // the value may exceed 100.
    return {
      usedMB: Math.round((bytes / 1024 / 1024) * 10) / 10,
      limitGB: limit === undefined ? -1 : limit / gigabyte,
      usagePercent: limit === undefined ? 0 : Math.round((bytes / limit) * 100),
    }
  })
}
