/*
 * Lists the ontologies that a user may read, split into own and shared ones, and deletes single
 * ones. An entry joins two sources: the project record gives name, owner and members, and the
 * import record gives status and figures. The list is worked out anew for each request, and both
 * list routes share one handler.
 */
import type { OntologyLists } from "../../protocol/routes/files.ts"
import type { Router } from "../http/Router.ts"
import { importWords } from "../imports/importWords.ts"
import type { Project } from "../projects/Project.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"

/** The ontologies that somebody can open, whatever project they belong to. */
export function ontologyRoutes(router: Router, services: Services): void {
  const { projects, access, imports } = services

  const entriesOf = (project: Project) =>
    [...project.files.values()].flatMap(file => {
      const id = projects.ontologyId(project, file)
      const record = imports.get(id)
      // A file that nobody has asked to read has no import record and is left out, so a project
      // with three files of which one was read in gives one entry.
      if (!record) return []
      const { ownerId, members, share = [], updatedAt } = project.record
      // Figures exist only after a finished import; until then, and after a failed one, the counts
      // below are 0.
      const figures = record.state === "done" ? record.figures : undefined
      return {
        id,
        projectId: id,
        filename: file.name,
        name: project.record.name,
        status: importWords[record.state],
        updatedAt,
        ownerEmail: members.find(({ userId }) => userId === ownerId)?.email ?? "",
        sharedWith: share.map(({ email }) => email),
        memberCount: Math.max(1, members.length),
        members,
        metadata: {
          classCount: figures?.classCount ?? 0,
          objectPropertyCount: figures?.objectPropertyCount ?? 0,
          individualCount: figures?.individualCount ?? 0,
          tripleCount: figures?.tripleCount ?? 0,
        },
      }
    })

  const list = ({ user }: { readonly user: User }): OntologyLists => {
    const readable = [...projects.all()].filter(project => access.may(project, user, "read"))
    // The two lists are split by this one test, so a readable project is in exactly one of them.
    const isOwn = ({ record }: Project) => record.ownerId === user.id
    return {
      success: true,
      myFiles: readable.filter(isOwn).flatMap(entriesOf),
      sharedFiles: readable.filter(project => !isOwn(project)).flatMap(entriesOf),
    }
  }
  router.on("GET /api/projects", list)
  router.on("GET /api/ontology/projects", list)

  router.on("DELETE /api/ontology/projects/{id}", ({ params, user }) =>
    deleteOntology(services, params.id, user),
  )
}

/** Deletes one ontology with its stored file. */
export async function deleteOntology(services: Services, ontologyId: string, user: User): Promise<undefined> {
  const { projects, access, release } = services
  const stored = projects.find(ontologyId)
  const project = projects.projectOf(ontologyId)
  // Both are looked up before any right is checked, so an unknown id is answered as missing and
  // not as forbidden.
  if (!stored || !project) throw new Refusal("missing", "This ontology does not exist any more.")
  // The right to read the project is only the first hurdle; requireFile then decides about the
  // file itself.
  access.require(project, user, "read")
  const file = access.requireFile(project, project.files.get(stored.fileId), user)
  // A project with a plainId goes as a whole; from others only the file is removed and the project
  // stays. Both get release from the services.
  if (project.record.plainId !== undefined) await projects.remove(project.record.id, release)
  else await projects.removeFile(project.record.id, file.id, release)
}
