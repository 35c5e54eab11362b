/*
 * Lists, adds and deletes the definitions of datatypes. A definition is known to the client by an
 * id computed from its axiom, and deleting computes the ids again to find it, so listing and
 * deleting must use the same `idOf`. Both edits go through the local `commit`, which names the
 * datatype in the label.
 */
import type { DatatypeDefinition } from "../../protocol/entities.ts"
import { bulkEdit } from "../changes/ChangeSet.ts"
import { textAfterRenames } from "../edits/afterRenames.ts"
import { readEntity, readRange } from "../edits/naming.ts"
import { state } from "../edits/stating.ts"
import { axiomId } from "../entities/axiomId.ts"
import { datatypesIn } from "../entities/propertyValues.ts"
import { writeWithNames } from "../entities/writeWithNames.ts"
import type { Router } from "../http/Router.ts"
import type { AxiomChanges, AxiomOf, DataRange, Iri } from "../owl/axioms.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { done } from "./edits.ts"
import { whenOpen } from "./whenOpen.ts"

type Definition = AxiomOf<"DatatypeDefinition">

/** What a datatype of the ontology's own stands for. */
export function datatypeDefinitionRoutes(router: Router, services: Services): void {
  router.on("GET /api/ontology/datatypes/definitions/{pid}", async ({ params, query }) => {
    const open = await whenOpen(services, params.pid)
    const stated = open.ontology.find("DatatypeDefinition", "datatype", query.text("datatypeIri"))
    return { success: true, data: stated.map(axiom => recordOf(open, axiom)) }
  })

  router.on("POST /api/ontology/datatypes/definitions/{pid}", async ({ params, body, user }) => {
    const open = await whenOpen(services, params.pid)
    // Names in both texts are first brought up to date with renames, so the names are resolved
    // against the ontology as it is now.
    const datatype = readEntity(open, textAfterRenames(open, body.text("datatypeIri")), ["Datatype"])
    const range = readRange(open, textAfterRenames(open, body.text("expression")))
    // Defining Age as `Age or xsd:integer`, for example, is refused here, before anything is
    // committed.
    if (datatypesIn(open, range).has(datatype))
      throw new Refusal("invalid", "A datatype cannot be defined by itself.")
    const axiom: Definition = { type: "DatatypeDefinition", datatype, range }
    const change = await commit(open, user, datatype, "Define datatype", state(open, axiom))
    return { ...done(change), data: recordOf(open, axiom) }
  })

  router.on("DELETE /api/ontology/datatypes/definitions/{pid}/{id}", async ({ params, user }) => {
    const open = await whenOpen(services, params.pid)
    // Every axiom with this id is collected and removed in one commit; the first one supplies the
    // datatype for its label.
    const stated = [...open.ontology.axioms("DatatypeDefinition")].filter(axiom => idOf(axiom) === params.id)
    const [first] = stated
    // Deleting a definition that is already gone is answered without a commit and without an
    // error.
    if (!first) return done(undefined)
    return done(
      await commit(open, user, first.datatype, "Delete definition of", { added: [], removed: stated }),
    )
  })
}

function commit(open: OpenOntology, user: User, datatype: Iri, action: string, changes: AxiomChanges) {
  // The name is read before the commit, so the label keeps what the datatype was called at that
  // moment.
  const name = open.names.label(datatype)
  const label = `${action} ${name}`
  return open.commit(changes, {
    user,
    label,
    entityIri: datatype,
    entityLabel: name,
    operations: [bulkEdit(label, changes)],
  })
}

function recordOf(open: OpenOntology, axiom: Definition): DatatypeDefinition {
  // `names` belongs to the written expression: it covers the entities named while the range was
  // written.
  const { definition: expression, names } = writeWithNames(open, write => write(axiom.range))
  return {
    id: idOf(axiom),
    datatypeIri: axiom.datatype,
    expression,
    names,
    definitionType: definitionType(axiom.range),
  }
}

function idOf(axiom: Definition): string {
  // Only the prefix `_:` is cut off, and the id in the path of a deletion is compared in this
  // shortened form.
  return axiomId(axiom).slice("_:".length)
}

function definitionType(range: DataRange): DatatypeDefinition["definitionType"] {
  // A range that is a mere IRI counts as `builtin`, whichever datatype it names. Whatever has none
  // of the types tested below ends as `restriction`.
  if (typeof range === "string") return "builtin"
  if (range.type === "DataOneOf") return "enumeration"
  if (range.type === "DataUnionOf") return "union"
  return range.type === "DataIntersectionOf" ? "intersection" : "restriction"
}
