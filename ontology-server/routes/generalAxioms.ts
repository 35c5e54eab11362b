/*
 * Lists, adds, changes and deletes the general class axioms of an ontology. Requests carry class
 * expressions as text, which readAxiom turns into an axiom and textOf turns back. Changes go
 * through commit, which records them with a label and an operation for the history. Existing
 * axioms are identified by what the request says of them, not by their place in the list.
 */
import { textAfterRenames } from "../edits/afterRenames.ts"
import { readClass } from "../edits/naming.ts"
import { nothing, refuseStale, retract, state } from "../edits/stating.ts"
import { axiomId } from "../entities/axiomId.ts"
import { generalAxiomText } from "../entities/generalAxiomsNaming.ts"
import type { Router } from "../http/Router.ts"
import { OntologyHeader } from "../indexes/OntologyHeader.ts"
import type { AxiomChanges, AxiomOf, GeneralAxiom } from "../owl/axioms.ts"
import type { User } from "../projects/User.ts"
import type { Services } from "../Services.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { done } from "./edits.ts"
import { whenOpen } from "./whenOpen.ts"

/** Class axioms that are about no single class. */
export function generalAxiomRoutes(router: Router, services: Services): void {
  const list = "/api/ontology/metadata/{pid}/gci"

  router.on(`GET ${list}`, async ({ params }) => ({
    data: generalAxiomList(await whenOpen(services, params.pid)),
  }))

  const add = async (pid: string, subClass: string, superClass: string, user: User) => {
    const open = await whenOpen(services, pid)
    const axiom = readAxiom(open, subClass, superClass)
    // The text is made before the commit, from the names as they stand then.
    return commit(open, user, "Add", state(open, axiom), { value: textOf(open, axiom) })
  }
  router.on(`POST ${list}`, ({ params, body, user }) =>
    add(params.pid, body.text("subClass"), body.text("superClass"), user),
  )
  router.on("POST /api/ontology/{pid}/expression/add-gca", ({ params, body, user }) =>
    add(params.pid, body.text("subClassExpression"), body.text("superClassExpression"), user),
  )

  // The index in the path is not used: oldValue decides which axiom is meant, so a list that has
  // shifted does no harm.
  router.on(`PUT ${list}/{index}`, async ({ params, body, user }) => {
    const open = await whenOpen(services, params.pid)
    const axiom = readAxiom(open, body.text("subClass"), body.text("superClass"))
    // An axiom that is no longer there refuses the change, as somebody may have edited it first.
    const old = findAxiom(open, body.text("oldValue")) ?? refuseStale()
    // The request knows nothing of annotations, so those of the old axiom are carried over. They
    // would be lost otherwise.
    const added = { ...axiom, ...(old.annotations && { annotations: old.annotations }) }
    const texts = { value: textOf(open, axiom), oldValue: textOf(open, old) }
    return commit(open, user, "Change", { added: [added], removed: [old] }, texts)
  })

  router.on(`DELETE ${list}`, async ({ params, query, user }) => {
    const open = await whenOpen(services, params.pid)
    // Unlike a change, deleting an axiom that is already gone is no error: an empty change is
    // committed.
    const old = findAxiom(open, query.text("value"))
    return commit(open, user, "Delete", old ? retract(open, old) : nothing, {
      value: old && textOf(open, old),
    })
  })
}

/**
 * The keys serve twice, to choose the operation type and as the first word of the label, such as
 * "Change general class axiom".
 */
const operationTypes = { Add: "addGCI", Change: "updateGCI", Delete: "deleteGCI" } as const

async function commit(
  open: OpenOntology,
  user: User,
  action: keyof typeof operationTypes,
  changes: AxiomChanges,
  operationData: Readonly<Record<string, unknown>>,
) {
  const operations = [{ operationType: operationTypes[action], operationData }]
  return done(await open.commit(changes, { user, label: `${action} general class axiom`, operations }))
}

/** In the order of the file. */
export function generalAxiomList(open: OpenOntology) {
  // An axiom with several classes is squeezed into two sides: for A, B and C, subClass is A and
  // superClass is "B, C".
  return OntologyHeader.of(open).generalAxioms.map(axiom => {
    const [first, ...others] =
      axiom.type === "SubClassOf" ? [axiom.subClass, axiom.superClass] : axiom.classes
    return {
      id: axiomId(axiom),
      value: textOf(open, axiom),
      subClass: first ? open.names.expression(first) : "",
      superClass: others.map(other => open.names.expression(other)).join(", "),
      type: axiom.type,
    }
  })
}

function textOf(open: OpenOntology, axiom: GeneralAxiom): string {
  return generalAxiomText(axiom, expression => open.names.expression(expression))
}

/** By its id, else by its whole text, else by its first side. */
function findAxiom(open: OpenOntology, sent: string): GeneralAxiom | undefined {
  const axioms = OntologyHeader.of(open).generalAxioms
  // The text may have been written before a rename, so it is brought up to the present names
  // before comparing.
  const text = textAfterRenames(open, sent.trim())
  return (
    axioms.find(axiom => axiomId(axiom) === text) ??
    axioms.find(axiom => textOf(open, axiom) === text) ??
    axioms.find(axiom => axiom.type === "SubClassOf" && open.names.expression(axiom.subClass) === text)
  )
}

/**
 * The result is a SubClassOf whatever it replaces, so changing an equivalence through the PUT
 * route turns it into a subclass axiom.
 */
function readAxiom(open: OpenOntology, subClass: string, superClass: string): AxiomOf<"SubClassOf"> {
  const read = (text: string) => readClass(open, textAfterRenames(open, text))
  return { type: "SubClassOf", subClass: read(subClass), superClass: read(superClass) }
}
