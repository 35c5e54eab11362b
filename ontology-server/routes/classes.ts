/*
 * Answers questions about classes: their place in the tree, their details, instances and usages,
 * and the texts that annotate them. Each route first waits for the ontology named in the path,
 * then builds a `ClassTree` or `Instances` from it for this one request, so nothing is kept here
 * between requests that an edit could make stale. Nothing in these routes commits a change. Lists
 * go out under `data`, while answers with several parts of their own put them side by side.
 */
import { annotationsOf, preferredText } from "../entities/annotationsOf.ts"
import { ClassTree, type Scope } from "../entities/ClassTree.ts"
import { classDetails, classNode, classNodes } from "../entities/classRecords.ts"
import { individualItem } from "../entities/individualItem.ts"
import { Instances } from "../entities/instances.ts"
import { classUsages } from "../entities/usages.ts"
import type { Fields } from "../http/Fields.ts"
import type { Router } from "../http/Router.ts"
import { OntologyHeader } from "../indexes/OntologyHeader.ts"
import type { Iri } from "../owl/axioms.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import { laterIri } from "../store/formerEntities.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { orWarming, whenOpen } from "./whenOpen.ts"

/** More than anybody deletes in one go. */
const mostDescendants = 100_000

/** The class tree and what is shown of a class. */
export function classRoutes(router: Router, services: Services): void {
  // Wraps what `read` returns in `data` and passes the whole promise through `orWarming`, so the
  // opening and the reading are both covered by it. `read` may answer at once or with a promise.
  const list = <Data>(id: string, read: (open: OpenOntology) => Data | Promise<Data>) =>
    orWarming(whenOpen(services, id).then(async open => ({ data: await read(open) })))

  router.on("GET /api/ontology/classes/top-level/{pid}", ({ params, query }) =>
    orWarming(
      whenOpen(services, params.pid).then(open => {
        const tree = new ClassTree(open, scopeIn(query))
        const offset = query.number("offset", 0)
        // Without a limit the rest of the top level is returned, starting at the offset.
        const limit = query.number("limit", Number.MAX_SAFE_INTEGER)
        const { classes, total } = tree.topLevelFrom(offset, limit)
        // `truncated` compares the end of this page with the total: offset 2 with 2 classes out of
        // 8 gives 4 < 8, so more follow. `sharedVersion` is present for a draft only, next to the
        // draft's own version.
        return {
          classes: classes.map(iri => classNode(open, tree, iri)),
          truncated: offset + classes.length < total,
          topLevelTotal: total,
          hierarchyReady: true,
          sourceVersion: open.sourceVersion,
          ...(open.isDraft && { sharedVersion: open.shared.sourceVersion }),
          ...OntologyHeader.of(open).counts,
        }
      }),
    ),
  )

  router.on("GET /api/ontology/classes/children/{pid}", ({ params, query }) =>
    list(params.pid, open => {
      const tree = new ClassTree(open, scopeIn(query))
      // The children are handed over as a function, which leaves it to `classNodes` when the tree
      // is walked.
      return classNodes(open, tree, () => tree.children(query.text("parentIri")))
    }),
  )

  router.on("GET /api/ontology/classes/descendants/{pid}", async ({ params, query }) => {
    const open = await whenOpen(services, params.pid)
    // Who is only defined by a class is no part of it: deleting the one must not take the other along.
    const isStated = !query.flag("withDefined", false)
    // One more than the maximum is asked for, so that a full answer can be told from a cut one.
    // With 100,001 found, 100,000 are returned as truncated; with exactly 100,000 nothing is cut.
    const iris = new ClassTree(open).descendants(query.text("parentIri"), mostDescendants + 1, isStated)
    return { iris: iris.slice(0, mostDescendants), truncated: iris.length > mostDescendants }
  })

  // Needs no tree: names and labels come straight from the entity index, up to 5000 unless the
  // query sets another limit.
  router.on("GET /api/ontology/classes/all/{pid}", ({ params, query }) =>
    list(params.pid, ({ entities }) =>
      entities
        .entities("Class")
        .slice(0, query.number("limit", 5000))
        .map(name => ({ id: entities.iriOf(name), label: entities.labelOf(name) })),
    ),
  )

  router.on("GET /api/ontology/classes/annotations/{pid}", async ({ params, query }) => {
    const open = await whenOpen(services, params.pid)
    const id = query.text("classIri")
    return { id, label: open.names.label(id), ...annotationsOf(open, id) }
  })

  router.on("GET /api/ontology/classes/details/{pid}", async ({ params, query }) => {
    const open = await whenOpen(services, params.pid)
    const iri = query.text("classIri")
    // `refuseUnknown` never returns, so the answer is either the details or a refusal that may
    // name the new IRI.
    return classDetails(open, iri) ?? refuseUnknown(open, iri)
  })

  router.on("GET /api/ontology/classes/instances/{pid}", ({ params, query }) =>
    list(params.pid, open =>
      new Instances(open).of(query.text("classIri")).map(({ iri, isInferred }) => {
        const { id, label, types } = individualItem(open, iri)
        return { id, iri, label, types, isInferred }
      }),
    ),
  )

  // The counts arrive as pairs of a class and its numbers, and become an object with the class IRI
  // as key.
  router.on("GET /api/ontology/classes/instance-counts/{pid}", ({ params }) =>
    list(params.pid, open => Object.fromEntries(new Instances(open).counts())),
  )

  router.on("GET /api/ontology/classes/usage/{pid}", async ({ params, query }) => ({
    data: await classUsages(await whenOpen(services, params.pid), query.text("classIri")),
  }))

  // A POST that changes nothing: the list of IRIs travels in the body, and `reads` declares the
  // route as a reading one.
  router.on(
    "POST /api/ontology/annotations/batch/{pid}",
    async ({ params, body }) => {
      const open = await whenOpen(services, params.pid)
      const property = open.names.expand(body.text("propertyIri")) ?? ""
      // Each IRI is paired with its text first; those without one are then dropped, so callers
      // must expect fewer entries than they asked for.
      const texts = body.texts("iris").map(iri => [iri, preferredText(open, iri, property)] as const)
      return {
        data: Object.fromEntries(texts.flatMap(([iri, text]) => (text === undefined ? [] : [[iri, text]]))),
      }
    },
    { reads: true, carriesText: true },
  )
}

/** For an entity that has another IRI now the answer names it. */
export function refuseUnknown(open: OpenOntology, iri: Iri): never {
  // The field is left out when no later IRI is known, so its presence alone tells that the entity
  // was renamed.
  const renamedTo = laterIri(open, iri)
  throw new Refusal(
    "missing",
    "This entity does not exist any more.",
    renamedTo === undefined ? {} : { renamedTo },
  )
}

/**
 * Any word other than `closure` means the active ontology; an unknown scope is not refused.
 */
export function scopeIn(query: Fields): Scope {
  return query.text("scope", "active") === "closure" ? "closure" : "active"
}
