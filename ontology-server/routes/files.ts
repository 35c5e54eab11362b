import { stat } from "node:fs/promises"
import { extname } from "node:path"
import { HttpError } from "../http/HttpError.ts"
import type { Router } from "../http/Router.ts"
import { receiveOntologyFile } from "../http/receiveOntologyFile.ts"
import type { User } from "../http/User.ts"
import type { Services } from "../Services.ts"
import { lastSegment, ontologyFileName } from "../store/names.ts"
import type { FileRecord, Project } from "../store/Project.ts"
import { fileNamed } from "../store/ProjectStore.ts"

export function fileRoutes(router: Router, services: Services): void {
  const { projects, access } = services

  router.get("/api/projects/{projectId}/files", async ({ params, user }) => {
    const project = access.require(projects.get(params.projectId), user, "read")
    return {
      files: await Promise.all(
        [...project.files.values()].map(async file => ({
          id: file.id,
          name: file.name,
          size: await sizeOf(services, project, file),
          type: extname(file.name).slice(1).toLowerCase(),
          uploadedAt: file.uploadedAt,
          uploadedBy: file.uploadedBy,
          uploadedByUserId: file.uploadedByUserId,
        })),
      ),
      userProjectRole: access.roleIn(project, user),
    }
  })

  router.get("/api/projects/{projectId}/files/check", ({ params, query, user }) => {
    const project = access.require(projects.get(params.projectId), user, "read")
    const file = fileNamed(project, lastSegment(query.text("fileName")))
    return file ? { exists: true, existingFile: { fileId: file.id, fileName: file.name } } : { exists: false }
  })

  router.post("/api/projects/{projectId}/files", async context => {
    const { params, user } = context
    access.require(projects.get(params.projectId), user, "upload")
    return receiveOntologyFile(context, projects, async (received, name) => {
      const file = await projects.addFile(params.projectId, received, name, user)
      return { fileId: file.id, filename: file.name }
    })
  })

  router.patch("/api/projects/{projectId}/files/{fileId}/rename", async ({ params, body, user }) => {
    const project = access.require(projects.get(params.projectId), user, "read")
    access.requireFile(project, project.files.get(params.fileId), user)
    const fileName = ontologyFileName(body.text("fileName"))
    await projects.renameFile(params.projectId, params.fileId, fileName)
    return { fileName }
  })

  router.delete("/api/projects/{projectId}/files/{fileId}", async ({ params, user }) => {
    const project = access.require(projects.get(params.projectId), user, "read")
    const file = access.requireFile(project, project.files.get(params.fileId), user)
    await projects.removeFile(params.projectId, file.id, services.release)
  })

  router.delete("/api/ontology/projects/{id}", ({ params, user }) =>
    deleteOntology(services, params.id, user),
  )

  router.get("/api/projects/storage-usage", async ({ query, user }) => {
    const workspaceId = services.desktopMode ? "" : query.text("workspaceId", "")
    let bytes = 0
    for (const project of projects.all()) {
      if (workspaceId !== "" && project.record.workspaceId !== workspaceId) continue
      if (!access.may(project, user, "read") && !access.workspaceRole(project.record.workspaceId, user))
        continue
      for (const file of project.files.values()) bytes += await sizeOf(services, project, file)
    }
    return { usedMB: Math.round((bytes / 1024 / 1024) * 10) / 10, limitGB: -1, usagePercent: 0 }
  })
}

/** Deletes one ontology with its stored file. */
export async function deleteOntology(services: Services, ontologyId: string, user: User): Promise<undefined> {
  const { projects, access, release } = services
  const stored = projects.find(ontologyId)
  const project = projects.projectOf(ontologyId)
  if (!stored || !project) throw new HttpError(404, "This ontology does not exist any more.")
  access.require(project, user, "read")
  const file = access.requireFile(project, project.files.get(stored.fileId), user)
  if (project.record.workspaceId === "") await projects.remove(project.record.id, release)
  else await projects.removeFile(project.record.id, file.id, release)
}

async function sizeOf({ projects }: Services, project: Project, file: FileRecord): Promise<number> {
  const stored = projects.find(projects.ontologyId(project, file))
  // Deleted meanwhile.
  return stored ? (await stat(stored.path).catch(() => ({ size: 0 }))).size : 0
}
