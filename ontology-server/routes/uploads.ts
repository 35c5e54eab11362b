/*
 * Receives ontologies that belong to no project, whole or in pieces, and tells whether a file name
 * is in use already. Both ways of uploading end in storePlainOntology, which settles the id,
 * stores the file and starts reading it. Pieces gather in a folder for each upload, and the last
 * one joins them into the file. Two sets of turns keep order: one by folder for the pieces, one by
 * chosen id for the storing, and the second is taken inside the first.
 */
import { basename } from "node:path"
import { largestFile, sameName } from "../../protocol/ontologyFiles.ts"
import type { StoredOntology } from "../../protocol/routes/files.ts"
import type { Router } from "../http/Router.ts"
import { receiveForm } from "../http/receiveForm.ts"
import { receiveFile, takeOntologyFile } from "../http/takeOntologyFile.ts"
import { ChunkedUploads } from "../projects/ChunkedUploads.ts"
import { newId } from "../projects/ids.ts"
import { lastSegment } from "../projects/names.ts"
import type { Project } from "../projects/Project.ts"
import { storeWithinLimit } from "../projects/storedBytes.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import { NamedTurns } from "../Turns.ts"

/**
 * In bytes: 20 × 1024 × 1024.
 */
const largestPiece = 20_971_520
/** By the ids that pages choose: two that come together would else both find theirs free. */
const storing = new NamedTurns()

/** Ontologies of people without a workspace: each is known by a plain id. */
export function uploadRoutes(router: Router, services: Services): void {
  const { projects, dataFolder } = services
  const chunks = new ChunkedUploads(dataFolder, largestFile)
  /** By folder: a piece that is sent again may overtake its first copy. */
  const pieces = new NamedTurns()

  // Shared by both routes, which differ in how receive puts the file at the given path and learns
  // its name.
  const store = async (
    id: string,
    user: User,
    action: string,
    receive: (path: string) => Promise<string>,
    uploadKey?: string,
  ) => {
    // A fixed word of a path would hide the ontology behind it.
    const usable = router.isWord("/api/ontology", id) || router.isWord("/api/projects", id) ? newId() : id
    const { projectId, filename } = await storePlainOntology(services, usable, user, receive, {
      replace: action === "replace",
      uploadKey,
    })
    return { success: true as const, projectId, filename }
  }

  router.on(
    "POST /api/ontology/upload/{id}",
    context => {
      const { params, query, user } = context
      return store(params.id, user, query.text("action", ""), path => receiveFile(context, path))
    },
    { carriesText: true },
  )

  router.on("POST /api/ontology/upload-chunk/{id}", async context => {
    const { params, user } = context
    // The piece is received into a place of its own before its turn comes, so a slow copy does not
    // hold up another one of the same upload.
    const piece = await projects.receive()
    try {
      const { fields } = await receiveForm(context, piece.path, largestPiece)
      const index = fields.number("chunkIndex")
      const count = fields.number("totalChunks")
      // As the index must be at least 0 and below the count, a count of 0 is refused too. The
      // upper bound keeps a page from announcing more pieces than the largest file has kilobytes.
      if (!Number.isInteger(index) || index < 0 || index >= count || count > largestFile / 1024)
        throw new Refusal("invalid", "This part of an upload has an impossible number.")
      const folder = await chunks.folderFor(user, fields.text("uploadId"))
      // The key is stored with the file, so a repeated upload can be recognised even when the
      // folder is gone.
      const uploadKey = basename(folder)
      return await pieces.run(folder, async () => {
        // Looked up before anything is kept: a piece of a finished upload gets the old answer and
        // does not begin a new one.
        const answer = (await chunks.answerOf(folder)) ?? storedFrom(services, user, uploadKey)
        if (answer) return answer
        await chunks.keep(folder, piece.path, index, fields.text("chunkHash", ""))
        // Of three pieces, 0 and 1 are only kept, and 2 goes on to join them. The last piece
        // therefore has to be sent after the others.
        if (index < count - 1) return undefined
        const join = async (path: string) => {
          await chunks.join(folder, count, path)
          return fields.text("fileName")
        }
        const stored = await store(params.id, user, fields.text("action", ""), join, uploadKey)
        // Comes after the storing. If the server stops between the two, storedFrom finds the
        // answer by the upload key.
        await chunks.finish(folder, stored)
        return stored
      })
    } finally {
      // Runs after a refusal as well, so that no received piece is left behind.
      await projects.dismiss(piece)
    }
  })

  router.on("GET /api/ontology/check-duplicate", ({ query, user }) => {
    const name = lastSegment(query.text("filename"))
    // Only the user's own ontologies are searched, so the same name at somebody else's is no
    // duplicate.
    for (const project of plainOntologiesOf(services, user)) {
      const file = [...project.files.values()].find(file => sameName(file.name, name))
      if (file)
        return { isDuplicate: true, projectId: project.record.plainId, existingFile: { fileName: file.name } }
    }
    return { isDuplicate: false }
  })
}

/**
 * Stores an ontology without a project under the id that the page has chosen, or under a new one when that is taken,
 * and begins to read it.
 */
export async function storePlainOntology(
  services: Services,
  id: string,
  user: User,
  receive: (path: string) => Promise<string>,
  { replace = false, uploadKey }: { readonly replace?: boolean; readonly uploadKey?: string } = {},
): Promise<{ projectId: string; fileId: string; filename: string; notice?: string }> {
  const { projects, imports, ontologies, release, web } = services
  // The turn begins only when the file has been received. Everything that depends on the id being
  // free happens within it, so the second of two uploads sees what the first has stored.
  return takeOntologyFile(projects, receive, (received, name) =>
    storing.run(id, async () => {
      const holder = projects.projectOf(id)
      // The id may also be that of a real project or of somebody else's ontology. Neither may be
      // replaced, so both the plain id and the owner must match.
      const isOwn = holder?.record.plainId === id && holder.record.ownerId === user.id
      // An own project without a file gives no former one, and the upload goes into it even
      // without replace.
      const [former] = isOwn ? holder.files.values() : []
      if (former && !replace)
        throw new Refusal("conflict", `You have an ontology “${former.name}” already.`, {
          success: false,
          isDuplicate: true,
          projectId: id,
          filename: former.name,
        })
      const owned = { workspaceId: "", ownerId: user.id }
      const store = async () => {
        // Two hyphens join the ids of a project and a file, so a plain id must not contain them.
        // “a--b” becomes “ab” with a new short id behind it.
        const isFree = !id.includes("--") && (!holder || isOwn)
        const plainId = isFree ? id : `${id.replaceAll("-", "")}${newId(6)}`
        const { record } = isOwn
          ? holder
          : await projects.create({
              workspaceId: "",
              plainId,
              name,
              description: "",
              ownerId: user.id,
              visibility: "PRIVATE",
              members: [{ userId: user.id, username: user.name, email: user.email, role: "OWNER" }],
            })
        // The former file is named in the same call that adds the new one, so replacing is one
        // step for the project and not a removal followed by an upload.
        const file = await projects.addFile(record.id, received, name, user, {
          uploadKey,
          ...(former && { replaces: former.id, release }),
        })
        return { plainId, file }
      }
      const { plainId, file } = await storeWithinLimit(services, web?.storageLimit, owned, received, store)
      const stored = projects.find(plainId)
      if (stored) await imports.announce(stored)
      // Not awaited: the answer does not wait for the reading, and an ontology that cannot be read
      // is still stored.
      ontologies.open(plainId).catch(() => {}) // The import's record says why.
      return { projectId: plainId, fileId: file.id, filename: name }
    }),
  )
}

/** What was answered to an upload that is sent again, should the answer not have been written down. */
function storedFrom(services: Services, user: User, uploadKey: string): StoredOntology | undefined {
  for (const { record, files } of plainOntologiesOf(services, user))
    for (const file of files.values())
      if (file.uploadKey === uploadKey && record.plainId !== undefined)
        return { success: true, projectId: record.plainId, filename: file.name }
  return undefined
}

/**
 * A project without a plain id is an ordinary one and is left out, even if the user owns it.
 */
function plainOntologiesOf({ projects }: Services, user: User): Project[] {
  return [...projects.all()].filter(
    ({ record }) => record.plainId !== undefined && record.ownerId === user.id,
  )
}
