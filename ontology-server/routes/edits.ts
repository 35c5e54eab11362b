/*
 * Registers the HTTP routes through which an ontology is edited, along with a few that only read
 * or check what a user types before an edit. A handler waits for the project with whenOpen, reads
 * its fields from the body and turns them into changes. These go in through open.commit, or
 * through applyOps and renameEntity, and done shapes the answer. Bad input is thrown as a Refusal,
 * except in the parse route, which turns it into an ordinary answer. The bulk mutation route also
 * derives an id from the request, so that a repeated request can be recognised.
 */
import { createHash, randomUUID } from "node:crypto"
import type { AppliedChange } from "../../protocol/changes.ts"
import type { Edited } from "../../protocol/routes/answers.ts"
import { textAfterRenames } from "../edits/afterRenames.ts"
import { applyOps } from "../edits/applyOps.ts"
import { type EditOp, readOp } from "../edits/EditRule.ts"
import { iriForName, newIri, readClass } from "../edits/naming.ts"
import { relate as relateClass } from "../edits/relatingClasses.ts"
import { readRelation, relate, retractRelation } from "../edits/relatingProperties.ts"
import { renameEntity } from "../edits/renameEntity.ts"
import { nothing, refuseStale, replace } from "../edits/stating.ts"
import type { ClassAxiomType } from "../entities/classRows.ts"
import { completeExpression, readEntityName } from "../entities/completeExpression.ts"
import type { PropertyRelationName } from "../entities/propertyRelations.ts"
import { readClassExpression } from "../entities/readClassExpression.ts"
import { entityWords } from "../entities/writeWithNames.ts"
import { Fields } from "../http/Fields.ts"
import type { RequestContext, Router } from "../http/Router.ts"
import { entityKinds } from "../owl/Ontology.ts"
import { adviceOnProperty } from "../owl/rdf/rdfXmlWords.ts"
import { SyntaxFault } from "../owl/SyntaxFault.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import { whenOpen } from "./whenOpen.ts"

/** The relations that the property editor edits in place, with the typed edits that do the same. */
const relationOps = {
  subProperty: "SubPropertyOf",
  inverse: "InverseProperty",
  disjoint: "DisjointProperty",
  equivalent: "EquivalentProperty",
  domain: "PropertyDomain",
  range: "PropertyRange",
} as const satisfies Record<PropertyRelationName, string>

/** Edits of entities: typed ones, and those that are written as expressions. */
export function editRoutes(router: Router, services: Services): void {
  router.on(
    "POST /api/ontology/mutations/{pid}",
    async ({ params, body, user }) => {
      const open = await whenOpen(services, params.pid)
      const ops = body.records("ops").map(readOp)
      const id = requestId(user.id, body.text("sessionId", ""), ops)
      // An id that is already in the history is not handed over again. The repeated edits are then
      // applied without one, and if that fails, the catch below can still answer with the first
      // change set.
      const isKnown = open.history.get(id) !== undefined
      try {
        return done(await applyOps(open, ops, user, isKnown ? undefined : id))
      } catch (error) {
        // Whoever has missed the answer asks again for what is there by now.
        await open.settled()
        // Only a change set that is in the history and has nothing undone counts as the missed
        // answer. With no entry the optional chain gives undefined, which is not 0, so the error
        // is thrown on, as it is when part of the set was undone.
        if (open.history.get(id)?.undone.size !== 0) throw error
        return { success: true, changeSetId: id }
      }
    },
    { carriesText: true },
  )

  router.on("POST /api/ontology/entity/{pid}/rename", async ({ params, body, user }) => {
    const open = await whenOpen(services, params.pid)
    const oldIri = body.text("oldIri").trim()
    const iri = body.text("newIri").trim()
    // A blank label counts as none: the option is then left out altogether instead of being passed
    // as an empty string.
    const newLabel = body.text("label", "").trim()
    return done(await renameEntity(open, oldIri, iri, user, newLabel ? { newLabel } : {}))
  })

  router.on("PUT /api/ontology/{pid}/relation", async ({ params, body, user }) => {
    const open = await whenOpen(services, params.pid)
    const iri = body.text("entityIri")
    const relation = body.text("relationshipType")
    if (!isRelation(relation)) throw new Refusal("invalid", `There is no relation “${relation}”.`)
    const [oldTarget, target] = [body.text("oldTargetIri").trim(), body.text("targetIri").trim()]
    // The old axiom must still be found, because this edit replaces it. If someone has changed it
    // meanwhile, refuseStale takes over, whereas the delete route further down goes on with no
    // changes.
    const old = retractRelation(open, relation, iri, oldTarget) ?? refuseStale()
    const name = open.names.label(iri)
    const change = await open.commit(replace(old, readRelation(open, relation, iri, target).axiom), {
      user,
      label: `Change ${relation} of ${name}`,
      entityIri: iri,
      entityLabel: name,
      operations: [
        { operationType: `delete${relationOps[relation]}`, operationData: { iri, target: oldTarget } },
        { operationType: `add${relationOps[relation]}`, operationData: { iri, target } },
      ],
    })
    return done(change)
  })

  router.on(
    "POST /api/ontology/{pid}/expression/parse",
    async ({ params, body }) => {
      const open = await whenOpen(services, params.pid)
      // Names that were renamed since the user typed them are brought up to date first. The fault
      // position below is looked up in this same text.
      const text = textAfterRenames(open, body.text("expression"))
      try {
        const expression = readClassExpression(open, text)
        // A plain string is the IRI of a named class, and anything else is a compound expression
        // with a type of its own. So “Person” gives type “Class” and an iri, while “Person or Dog”
        // gives no iri.
        const isAnonymous = typeof expression !== "string"
        return {
          success: true,
          manchester: open.names.expression(expression),
          type: isAnonymous ? expression.type : "Class",
          isAnonymous,
          ...(typeof expression === "string" && { iri: expression }),
        }
      } catch (error) {
        // Text that can't be read is an expected outcome while someone is typing, so a Refusal
        // becomes success: false. Other errors are thrown on. A position is given only for a
        // SyntaxFault.
        if (!(error instanceof Refusal)) throw error
        const position = error instanceof SyntaxFault ? error.positionIn(text) : undefined
        return { success: false, error: error.message, position }
      }
    },
    { reads: true },
  )

  router.on(
    "POST /api/ontology/{pid}/expression/complete",
    async ({ params, body }) => ({
      offers: completeExpression(await whenOpen(services, params.pid), body.text("expression")),
    }),
    { reads: true },
  )

  router.on(
    "POST /api/ontology/{pid}/expression/name",
    async ({ params, body }) => {
      const type = body.text("type")
      const kind = entityKinds.find(known => entityWords[known] === type)
      if (!kind) throw new Refusal("invalid", `There is no entity type “${type}”.`)
      return readEntityName(await whenOpen(services, params.pid), body.text("name"), kind)
    },
    { reads: true },
  )

  router.on(
    "POST /api/ontology/{pid}/new-iri",
    async ({ params, body }) => {
      const open = await whenOpen(services, params.pid)
      const iri = body.text("iri")
      const name = body.text("name", "")
      // Without a name the given IRI itself is checked, and it is taken as soon as it is known as
      // any kind of entity. With a name, iriForName works out both the IRI and whether it is
      // taken.
      const found =
        name === "" ? { iri, isTaken: open.names.kindsOf(iri).length > 0 } : iriForName(open, iri, name)
      // The type is matched by its ending, so “ObjectProperty” asks for advice and “Class” does
      // not. An IRI that is taken gets no advice.
      const isNewProperty = !found.isTaken && /Property$/.test(body.text("type"))
      return { ...found, advice: isNewProperty ? adviceOnProperty(found.iri) : undefined }
    },
    { reads: true },
  )

  router.on("POST /api/ontology/{pid}/expression/add-class-axiom", async ({ params, body, user }) => {
    const open = await whenOpen(services, params.pid)
    const iri = body.text("classIri")
    const axiomType = body.text("axiomType")
    if (!isClassAxiomType(axiomType)) throw new Refusal("invalid", `There is no class axiom “${axiomType}”.`)
    const expression = readClass(open, body.text("expression"))
    const name = open.names.label(iri)
    const value = open.names.expression(expression)
    const change = await open.commit(relateClass(open, axiomType, iri, expression), {
      user,
      label: `Add condition to ${name}`,
      entityIri: iri,
      entityLabel: name,
      operations: [{ operationType: "addClassExpression", operationData: { iri, axiomType, value } }],
    })
    return done(change)
  })

  // Adds or deletes a domain or range; the two routes below differ only in the action they pass.
  const editPropertyAxiom = async (
    action: "add" | "delete",
    { params, body, user }: RequestContext<"/{pid}">,
  ) => {
    const open = await whenOpen(services, params.pid)
    const iri = body.text("propertyIri")
    // Case doesn't matter here: “Domain” becomes “domain”. The check that follows narrows the type
    // to two keys of relationOps, which the operation type needs: “add” and “domain” give
    // “addPropertyDomain”.
    const relation = body.text("relationType").toLowerCase()
    if (relation !== "domain" && relation !== "range")
      throw new Refusal("invalid", `There is no relation “${relation}”.`)
    const value = body.text("expression").trim()
    // Deleting an axiom that is not there commits nothing instead of refusing.
    const changes =
      action === "add"
        ? relate(open, relation, iri, readRelation(open, relation, iri, value))
        : (retractRelation(open, relation, iri, value) ?? nothing)
    const name = open.names.label(iri)
    const change = await open.commit(changes, {
      user,
      label: action === "add" ? `Add ${relation} to ${name}` : `Delete ${relation} of ${name}`,
      entityIri: iri,
      entityLabel: name,
      operations: [{ operationType: `${action}${relationOps[relation]}`, operationData: { iri, value } }],
    })
    return done(change)
  }
  router.on("POST /api/ontology/{pid}/expression/add-property-axiom", context =>
    editPropertyAxiom("add", context),
  )
  router.on("POST /api/ontology/{pid}/expression/delete-property-axiom", context =>
    editPropertyAxiom("delete", context),
  )

  router.on("POST /api/ontology/{pid}/dl/add", async ({ params, body, user }) => {
    const open = await whenOpen(services, params.pid)
    const name = body.text("className").trim()
    // The class name stands in for both the IRI and the label when the body leaves them out.
    const iri = newIri(open, body.text("iri", name))
    const label = body.text("label", name)
    // Both edits go through one applyOps call, with the class created before the axiom that refers
    // to it. Wrapping them in Fields lets readOp check them just as it checks edits sent by a
    // client.
    const ops = [
      { type: "createClass", iri, label },
      { type: "addEquivalentClass", iri, target: body.text("expression") },
    ]
    return done(
      await applyOps(
        open,
        ops.map(op => readOp(new Fields(op))),
        user,
      ),
    )
  })
}

/** The same for the same edits of the same session. */
function requestId(userId: string, sessionId: string, ops: readonly EditOp[]): string {
  // Without a session, equal requests can't be told from deliberate repeats, so each gets an id of
  // its own.
  if (sessionId === "") return randomUUID()
  // Serialising as an array keeps the parts apart: user “ab” with session “c” differs from user
  // “a” with session “bc”.
  const request = JSON.stringify([userId, sessionId, ops])
  // 22 characters of base64url hold 132 bits of the hash, which keeps the id short with collisions
  // still out of reach.
  return createHash("sha256").update(request).digest("base64url").slice(0, 22)
}

/** The answer to a write; one that changes nothing has no change set. */
export function done(change: AppliedChange | undefined): Edited {
  return { success: true, changeSetId: change?.changeSetId, change }
}

function isRelation(name: string): name is PropertyRelationName {
  // Own keys only: with the in operator, inherited names such as “constructor” would pass as
  // relations.
  return Object.hasOwn(relationOps, name)
}

function isClassAxiomType(name: string): name is ClassAxiomType {
  return name === "SubClassOf" || name === "EquivalentTo" || name === "DisjointWith"
}
