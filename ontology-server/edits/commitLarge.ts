import type { AppliedChange } from "../../protocol/changes.ts"
import type { ChangeOrigin } from "../changes/ChangeSet.ts"
import type { Iri } from "../owl/axioms.ts"
import { entityKinds } from "../owl/Ontology.ts"
import { areLong } from "../owl/PackedChanges.ts"
import { tasksOf } from "../owl/runInThread.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import type { LargeEditRequest, threadTasks } from "./largeEdits.ts"

/** So many axioms that name an entity are changed before anybody notices. */
const manyUses = 3_000

const largeEdit = tasksOf<typeof threadTasks>(new URL("./largeEdits.ts", import.meta.url))

/** Whether it takes long to change all that names an entity. */
export function takesLong({ ontology }: Pick<NamedOntology, "ontology">, iri: Iri): boolean {
  return (
    entityKinds.some(kind => ontology.countUses(iri, kind) > manyUses) ||
    areLong({ added: [], removed: ontology.find("AnnotationAssertion", "subject", iri) })
  )
}

/** Works edits out, and makes them, where nobody has to wait for it. */
export function commitLarge(
  open: OpenOntology,
  request: LargeEditRequest,
  origin: ChangeOrigin & { readonly label?: string },
): Promise<AppliedChange | undefined> {
  const imports = open.imports.map(({ iri, ontology }) => ({ iri, packed: ontology.pack(false) }))
  return open.commitLarge((packed, format) => largeEdit("edit", { packed, imports, format }, request), origin)
}
