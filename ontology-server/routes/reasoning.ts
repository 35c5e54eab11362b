/*
 * Registers the routes that tell what follows from an ontology, from the whole snapshot down to
 * the types of one individual. Most handlers give aboutConclusions the ontology's pid, a job type,
 * the request's parameters and a callback that turns the open ontology and its conclusions into a
 * record. The result goes to answerOrJob, where long work may be answered with a job id, or to
 * answerOnly for smaller lookups. The consistency check describes its work by hand, and the last
 * two lists need no reasoner at all.
 */
import { individualItem } from "../entities/individualItem.ts"
import { inferredClassDetails, inferredPropertyDetails, inferredTypes } from "../entities/inferredDetails.ts"
import { largeRecord } from "../entities/largeRecords.ts"
import {
  consistencyRecord,
  hierarchiesOf,
  hierarchyRecord,
  snapshotRecord,
} from "../entities/reasoningRecords.ts"
import { annotationPropertyTree, datatypeItems, irisOf } from "../entities/statedLists.ts"
import type { Router } from "../http/Router.ts"
import { owl } from "../owl/vocabulary.ts"
import type { Services } from "../Services.ts"
import { timeSlices } from "../timeSlices.ts"
import { aboutConclusions, answerOnly, answerOrJob, reasonerIn } from "./askReasoner.ts"
import { whenOpen } from "./whenOpen.ts"

/** What follows from an ontology. */
export function reasoningRoutes(router: Router, services: Services): void {
  // A request for an ontology that is not known gets status 410 through the option at the end, not
  // 404.
  router.on(
    "GET /api/ontology/{pid}/reasoner/snapshot",
    context =>
      answerOrJob(
        services,
        context,
        aboutConclusions(context.params.pid, "SNAPSHOT", context.query, (open, reasoned, type) =>
          snapshotRecord(open, type, reasoned),
        ),
      ),
    // The page takes "missing" for a server without snapshots, and never asks again.
    { unknown: "gone" },
  )

  // Parameters come from the body here, while the GET routes take them from the query.
  router.on(
    "POST /plugin-service/api/reasoner/{pid}/classify",
    context =>
      answerOrJob(
        services,
        context,
        aboutConclusions(context.params.pid, "CLASSIFY", context.body, (open, reasoned, type, signal) =>
          largeRecord("classification", open, type, reasoned, signal),
        ),
      ),
    { reads: true },
  )

  router.on(
    "POST /plugin-service/api/reasoner/{pid}/consistency",
    context => {
      // Chosen before the work is described, because both needs and the callback depend on it. A
      // body without a reasonerType yields HERMIT.
      const type = reasonerIn(context.body)
      return answerOrJob(services, context, {
        pid: context.params.pid,
        type: "CONSISTENCY",
        needs: type,
        // Calls checkConsistency itself and does not read conclusions. The signal is passed on so
        // that a check under way can be stopped.
        work: async (open, reasoned, signal) =>
          consistencyRecord(open, type, await reasoned.checkConsistency(type, signal)),
      })
    },
    { reads: true },
  )

  router.on("GET /plugin-service/api/reasoner/{pid}/inferred-axioms", context =>
    answerOrJob(
      services,
      context,
      aboutConclusions(context.params.pid, "INFERRED_AXIOMS", context.query, (open, reasoned, type, signal) =>
        largeRecord("inferredAxioms", open, type, reasoned, signal),
      ),
    ),
  )

  router.on("GET /api/ontology/{pid}/reasoner/inferred-class-hierarchy", context =>
    answerOrJob(
      services,
      context,
      aboutConclusions(context.params.pid, "HIERARCHY", context.query, (open, reasoned, type, signal) =>
        largeRecord("classHierarchy", open, type, reasoned, signal),
      ),
    ),
  )
  // Registers one route for object and one for data properties. `as const` keeps the names as
  // literal types, so that name fits the parameter of hierarchyRecord instead of widening to
  // string.
  for (const [kind, name] of [
    ["object", "objectProperties"],
    ["data", "dataProperties"],
  ] as const)
    router.on(`GET /api/ontology/{pid}/reasoner/inferred-${kind}-property-hierarchy`, context =>
      answerOrJob(
        services,
        context,
        aboutConclusions(context.params.pid, "HIERARCHY", context.query, (open, reasoned, type) =>
          hierarchyRecord(open, type, reasoned, name),
        ),
      ),
    )

  router.on("GET /api/ontology/{pid}/reasoner/inferred-subclasses", context =>
    answerOnly(
      services,
      context,
      aboutConclusions(context.params.pid, "SUBCLASSES", context.query, (open, reasoned) => {
        const { classes } = hierarchiesOf(open, reasoned.conclusions)
        // Without a classIri the list starts at owl:Thing, which gives the top level of the
        // hierarchy.
        const children = classes.children(context.query.text("classIri", owl("Thing")))
        // hasChildren tells the client whether asking for the next level is worthwhile. What
        // describe returns is spread last, so its keys win over equal ones before it.
        return {
          inferredSubClasses: children.map(child => ({
            ...child,
            hasChildren: classes.hasChildren(child.iri),
            ...classes.describe(child.iri),
          })),
        }
      }),
    ),
  )

  router.on("GET /api/ontology/{pid}/reasoner/inferred-class-details", context => {
    // Unlike the route for subclasses, this one gives no fallback class.
    const iri = context.query.text("classIri")
    return answerOnly(
      services,
      context,
      aboutConclusions(context.params.pid, "CLASS_DETAILS", context.query, (open, reasoned) =>
        inferredClassDetails(open, reasoned, iri),
      ),
    )
  })

  router.on("GET /api/ontology/{pid}/reasoner/inferred-property-details", context => {
    const iri = context.query.text("propertyIri")
    return answerOnly(
      services,
      context,
      aboutConclusions(context.params.pid, "PROPERTY_DETAILS", context.query, (open, reasoned) => {
        const details = inferredPropertyDetails(open, reasoned, iri)
        // The same details are sent twice, at the top level and under data, so a change to them
        // shows in both places.
        return { ...details, data: details }
      }),
    )
  })

  router.on("GET /api/ontology/{pid}/reasoner/inferred-individual-types", context => {
    const iri = context.query.text("individualIri")
    return answerOnly(
      services,
      context,
      aboutConclusions(context.params.pid, "TYPES", context.query, (open, reasoned) => ({
        inferredTypes: inferredTypes(open, reasoned, iri),
      })),
    )
  })

  router.on("GET /api/ontology/{pid}/reasoner/inferred-individuals", context =>
    answerOnly(
      services,
      context,
      aboutConclusions(context.params.pid, "INDIVIDUALS", context.query, async (open, reasoned) => {
        // The loop visits every named individual and works out types for each, which can take
        // long. Waiting whenever a slice is used up lets the server attend to other requests in
        // between; checking isDue first spares an await on each round.
        const pause = timeSlices()
        const individuals = []
        for (const iri of irisOf(open, "NamedIndividual")) {
          individuals.push({
            ...individualItem(open, iri),
            inferredTypes: inferredTypes(open, reasoned, iri),
          })
          if (pause.isDue) await pause.take()
        }
        return { individuals }
      }),
    ),
  )

  // Reasoners say nothing about these two; their lists are those that were stated.
  router.on("GET /api/ontology/{pid}/reasoner/inferred-datatypes", async ({ params }) => ({
    datatypes: datatypeItems(await whenOpen(services, params.pid)),
  }))
  router.on(
    "GET /api/ontology/{pid}/reasoner/inferred-annotation-property-hierarchy",
    async ({ params }) => ({
      hierarchy: annotationPropertyTree(await whenOpen(services, params.pid)),
    }),
  )
}
