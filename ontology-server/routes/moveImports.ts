/*
 * Lets ontologies that import another one follow when its IRI changes: their import of the old IRI
 * is swapped for the new one. withImporters stores a record of the move in the "moves" folder
 * before the edit runs and removes it once edit and follow-up have ended, so a record found at
 * start belongs to a process that died in between. resumeMoves takes up those records and runs the
 * same follow-up. Both paths compare the IRI the ontology has now with the recorded old one, so a
 * move whose edit never took place changes nothing.
 */
import { mkdir, readdir, rm } from "node:fs/promises"
import { join } from "node:path"
import { readRecord } from "../disk/readRecord.ts"
import { replaceFile } from "../disk/replaceFile.ts"
import { OntologyHeader } from "../indexes/OntologyHeader.ts"
import type { Iri } from "../owl/axioms.ts"
import { newId } from "../projects/ids.ts"
import type { StoredFile } from "../projects/StoredFile.ts"
import type { User } from "../projects/User.ts"
import type { Services } from "../Services.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"

interface MovedImport {
  readonly name: string
  /**
   * Filled with the ontology id of the importing file, not with the bare id of its project.
   */
  readonly projectId: string
}

interface SkippedImport extends MovedImport {
  readonly owner: string
  readonly reason: string
}

interface MovedImports {
  readonly updatedImports: readonly MovedImport[]
  readonly skippedImports: readonly SkippedImport[]
}

/** An ontology is about to get another IRI, and others import it by this one. */
interface BegunMove {
  readonly ontologyId: string
  readonly oldIri: Iri
  readonly user: User
}

/**
 * Makes an edit, undo or redo that may give the ontology another IRI: the others that import it follow, where the asker
 * may edit them. That goes on after a kill. The edit has to be worked out in `edit`, because others may come before it.
 */
export async function withImporters<Result>(
  services: Services,
  open: OpenOntology,
  user: User,
  edit: () => Promise<Result>,
): Promise<{ result: Result; moved: MovedImports }> {
  // Has to be read before the edit runs, since afterwards the ontology may only know its new IRI.
  const oldIri = iriOf(open)
  // Others import what everybody sees.
  if (open.isDraft || oldIri === undefined || importersOf(services, open.id, oldIri).length === 0)
    return { result: await edit(), moved: nobody }
  const folder = join(services.dataFolder, "moves")
  const record = join(folder, newId())
  const move: BegunMove = { ontologyId: open.id, oldIri, user }
  await mkdir(folder, { recursive: true })
  // Must be on disk before the edit starts. If the process died between the edit and a later
  // write, nothing would tell the next start which IRI the importers still use.
  await replaceFile(record, JSON.stringify(move))
  try {
    // The properties are evaluated in order, so the follow-up starts only when the edit has ended
    // and sees the IRI that it left behind.
    return { result: await edit(), moved: await follow(services, open, move) }
  } finally {
    // Runs also when the edit or the follow-up throws. The caller hears of that at once, so the
    // next start has nothing to take up.
    await rm(record, { force: true })
  }
}

/** Lets importers follow that a kill has kept from it. */
export async function resumeMoves(services: Services): Promise<void> {
  const folder = join(services.dataFolder, "moves")
  // A missing folder counts as an empty one: it is created with the first recorded move.
  for (const name of await readdir(folder).catch(() => [])) {
    const move = await readRecord<BegunMove>(join(folder, name))
    if (!move) continue
    try {
      // If the ontology has been deleted since, there is no IRI to follow, and only the record
      // goes.
      if (services.projects.find(move.ontologyId))
        await follow(services, await services.ontologies.open(move.ontologyId), move)
      // Reached only when the follow-up did not throw; otherwise the record stays for the next
      // start. Failures of single importers are caught in moveImports and do not keep it.
      await rm(join(folder, name), { force: true })
    } catch (error) {
      console.error(`Those who import ${move.oldIri} will follow at the next start:`, error)
    }
  }
}

const nobody: MovedImports = { updatedImports: [], skippedImports: [] }

function iriOf(open: OpenOntology): Iri | undefined {
  return OntologyHeader.of(open).statements("OntologyIri")[0]?.iri
}

async function follow(
  services: Services,
  open: OpenOntology,
  { oldIri, user }: BegunMove,
): Promise<MovedImports> {
  const iri = iriOf(open)
  // An ontology that has lost its IRI gives importers nothing to point to, so their imports stay
  // as they are.
  return iri === undefined || iri === oldIri ? nobody : moveImports(services, open.id, oldIri, iri, user)
}

function importersOf({ projects, imports }: Services, movedId: string, iri: Iri): StoredFile[] {
  return [...projects.files()].filter(({ ontologyId }) => {
    const record = imports.get(ontologyId)
    // Importers are found by the figures of finished imports, so a file that has not been read in
    // is not among them. The moved ontology is left out even if it imports itself.
    return ontologyId !== movedId && record?.state === "done" && record.figures.imports.includes(iri)
  })
}

async function moveImports(
  services: Services,
  movedId: string,
  oldIri: Iri,
  newIri: Iri,
  user: User,
): Promise<MovedImports> {
  const { projects, access, ontologies } = services
  const updatedImports: MovedImport[] = []
  const skippedImports: SkippedImport[] = []
  for (const { ontologyId, name } of importersOf(services, movedId, oldIri)) {
    const project = projects.projectOf(ontologyId)
    // Nobody learns here of projects that are closed to them.
    if (!project || !access.may(project, user, "read")) continue
    const moved = { name, projectId: ontologyId }
    const { ownerId, members } = project.record
    const skip = (reason: string) => {
      // If the owner is not among the members, the name of the asker stands in.
      const owner = members.find(({ userId }) => userId === ownerId)?.username ?? user.name
      skippedImports.push({ ...moved, owner, reason })
    }
    if (!access.may(project, user, "edit")) {
      skip("You have no edit rights there.")
      continue
    }
    try {
      const open = await ontologies.open(ontologyId)
      // Adding and removing go into one commit, so the importer is never left with both imports or
      // with neither.
      const change = await open.commit(
        { added: [{ type: "Import", iri: newIri }], removed: [{ type: "Import", iri: oldIri }] },
        {
          user,
          label: "Follow the new IRI of an import",
          operations: [{ operationType: "addOntologyImport", operationData: { value: newIri } }],
        },
      )
      // A commit that gives back nothing puts the importer in neither list.
      if (change) updatedImports.push(moved)
    } catch (error) {
      console.error("An import could not follow its ontology:", error)
      skip("The update failed.")
    }
  }
  return { updatedImports, skippedImports }
}
