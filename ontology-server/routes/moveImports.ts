import type { Iri } from "../owl/axioms.ts"
import type { Services } from "../Services.ts"
import { OntologyHeader } from "../store/OntologyHeader.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import type { User } from "../store/User.ts"

interface MovedImport {
  readonly name: string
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

/**
 * Makes an edit, undo or redo that may give the ontology another IRI: the others that import it follow, where the asker
 * may edit them.
 */
export async function withImporters<Result>(
  services: Services,
  open: OpenOntology,
  user: User,
  edit: () => Promise<Result>,
): Promise<{ result: Result; moved: MovedImports }> {
  const iriNow = () => OntologyHeader.of(open).statements("OntologyIri")[0]?.iri
  const oldIri = iriNow()
  const result = await edit()
  const newIri = iriNow()
  // Others import what everybody sees.
  const isMoved = !open.base && oldIri !== undefined && newIri !== undefined && oldIri !== newIri
  const moved = isMoved && (await moveImports(services, open.id, oldIri, newIri, user))
  return { result, moved: moved || { updatedImports: [], skippedImports: [] } }
}

async function moveImports(
  { projects, access, imports, ontologies }: Services,
  movedId: string,
  oldIri: Iri,
  newIri: Iri,
  user: User,
): Promise<MovedImports> {
  const updatedImports: MovedImport[] = []
  const skippedImports: SkippedImport[] = []
  for (const { ontologyId, name } of [...projects.files()]) {
    const record = imports.get(ontologyId)
    const project = projects.projectOf(ontologyId)
    if (ontologyId === movedId || record?.state !== "done" || !project) continue
    // Nobody learns here of projects that are closed to them.
    if (!record.figures.imports.includes(oldIri) || !access.may(project, user, "read")) continue
    const moved = { name, projectId: ontologyId }
    const { ownerId, members } = project.record
    const skip = (reason: string) => {
      const owner = members.find(({ userId }) => userId === ownerId)?.username ?? user.name
      skippedImports.push({ ...moved, owner, reason })
    }
    if (!access.may(project, user, "edit")) {
      skip("You have no edit rights there.")
      continue
    }
    try {
      const open = await ontologies.open(ontologyId)
      const change = await open.commit(
        { added: [{ type: "Import", iri: newIri }], removed: [{ type: "Import", iri: oldIri }] },
        {
          user,
          label: "Follow the new IRI of an import",
          operations: [{ operationType: "addOntologyImport", operationData: { value: newIri } }],
        },
      )
      if (change) updatedImports.push(moved)
    } catch (error) {
      console.error("An import could not follow its ontology:", error)
      skip("The update failed.")
    }
  }
  return { updatedImports, skippedImports }
}
