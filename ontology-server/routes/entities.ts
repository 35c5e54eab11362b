/*
 * Answers GET requests about an ontology's properties, individuals and datatypes. Each request
 * first waits for whenOpen to supply the ontology for the id in the path, then reads from it
 * through the helpers in the entities folder. Lists go through orWarming and come back wrapped in
 * a data field. Single records come back bare, and refuseUnknown takes over when no record can be
 * made. Usage answers are wrapped in data too, but do not pass through orWarming.
 */
import type { Scope } from "../entities/ClassTree.ts"
import { individualDetails, individualItem } from "../entities/individualItem.ts"
import { Instances } from "../entities/instances.ts"
import { propertyItem } from "../entities/propertyItem.ts"
import type { PropertyKind } from "../entities/propertyRelations.ts"
import { datatypeItems, irisOf } from "../entities/statedLists.ts"
import {
  annotationPropertyUsages,
  datatypeUsages,
  individualUsages,
  propertyUsages,
  type UsagesOf,
} from "../entities/usages.ts"
import type { Router } from "../http/Router.ts"
import type { Iri } from "../owl/axioms.ts"
import { ReasonedOntology } from "../reasoning/ReasonedOntology.ts"
import type { Services } from "../Services.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { refuseUnknown, scopeIn } from "./classes.ts"
import { orWarming, whenOpen } from "./whenOpen.ts"

/**
 * Applies when the query gives no limit of its own.
 */
const mostIndividuals = 10_000

/** Properties, individuals and datatypes: their lists, their records and where they are used. */
export function entityRoutes(router: Router, services: Services): void {
  // The reading runs inside the promise that orWarming receives, so opening and reading are both
  // covered by it.
  const list = <Data>(id: string, read: (open: OpenOntology) => Data) =>
    orWarming(whenOpen(services, id).then(open => ({ data: read(open) })))
  // The kind is left out by the route that knows just an IRI; the routes for one kind pass theirs
  // on to propertyItem.
  const property = async (id: string, iri: Iri, kind?: PropertyKind) => {
    const open = await whenOpen(services, id)
    return propertyItem(open, iri, kind) ?? refuseUnknown(open, iri)
  }
  const individual = async (id: string, iri: Iri) => {
    const open = await whenOpen(services, id)
    // There may be no reasoned ontology. The optional call then yields undefined, and the details
    // are built without inferred relations instead of failing.
    const inferred = await ReasonedOntology.of(open)?.relationsOf(iri)
    return individualDetails(open, iri, inferred) ?? refuseUnknown(open, iri)
  }

  // Object properties come first, then data properties, both narrowed by the same scope.
  // Annotation properties have their own route.
  router.on("GET /api/ontology/properties/{pid}", ({ params, query }) =>
    list(params.pid, open => [
      ...propertiesOf(open, "ObjectProperty", scopeIn(query)),
      ...propertiesOf(open, "DataProperty", scopeIn(query)),
    ]),
  )
  router.on("GET /api/ontology/annotation-properties/{pid}", ({ params, query }) =>
    list(params.pid, open => propertiesOf(open, "AnnotationProperty", scopeIn(query))),
  )
  router.on("GET /api/ontology/object-properties/{pid}", ({ params }) =>
    list(params.pid, open => namesOf(open, "ObjectProperty")),
  )
  router.on("GET /api/ontology/data-properties/{pid}", ({ params }) =>
    list(params.pid, open => namesOf(open, "DataProperty")),
  )
  router.on("GET /api/ontology/properties/detail/{pid}", ({ params, query }) =>
    property(params.pid, query.text("iri")),
  )
  router.on("GET /api/ontology/{pid}/object-properties/{iri}", ({ params }) =>
    property(params.pid, params.iri, "ObjectProperty"),
  )
  router.on("GET /api/ontology/{pid}/data-properties/{iri}", ({ params }) =>
    property(params.pid, params.iri, "DataProperty"),
  )
  router.on("GET /api/ontology/{pid}/annotation-properties/{iri}", ({ params }) =>
    property(params.pid, params.iri, "AnnotationProperty"),
  )

  // One path serves two answers: with an iri it gives the bare record of that individual, without
  // one the wrapped list.
  router.on("GET /api/ontology/individuals/{pid}", ({ params, query }) =>
    query.has("iri")
      ? individual(params.pid, query.text("iri"))
      : list(params.pid, open => {
          // A classIri takes precedence: the instances of that class are listed and the scope in
          // the query is not read.
          const iris = query.has("classIri")
            ? new Instances(open).of(query.text("classIri")).map(({ iri }) => iri)
            : irisOf(open, "NamedIndividual", scopeIn(query))
          // Cutting comes before mapping, so records are built just for what is sent. With five
          // IRIs and a limit of 2, individualItem runs twice.
          return iris.slice(0, query.number("limit", mostIndividuals)).map(iri => individualItem(open, iri))
        }),
  )
  router.on("GET /api/ontology/individual-details/{pid}", ({ params, query }) =>
    individual(params.pid, query.text("individualIri")),
  )
  router.on("GET /api/ontology/{pid}/individuals/{iri}", ({ params }) => individual(params.pid, params.iri))

  router.on("GET /api/ontology/datatypes/{pid}", ({ params, query }) =>
    list(params.pid, open => datatypeItems(open, scopeIn(query))),
  )

  // The caller passes the function that collects usages, so the four usage routes differ in that
  // function and in the query field that holds the IRI.
  const usages = async (id: string, iri: Iri, usagesOf: UsagesOf) => ({
    data: await usagesOf(await whenOpen(services, id), iri),
  })
  router.on("GET /api/ontology/properties/usage/{pid}", ({ params, query }) =>
    usages(params.pid, query.text("propertyIri"), propertyUsages),
  )
  router.on("GET /api/ontology/individuals/usage/{pid}", ({ params, query }) =>
    usages(params.pid, query.text("individualIri"), individualUsages),
  )
  router.on("GET /api/ontology/datatypes/usage/{pid}", ({ params, query }) =>
    usages(params.pid, query.text("datatypeIri"), datatypeUsages),
  )
  router.on("GET /api/ontology/annotation-properties/{pid}/usage", ({ params, query }) =>
    usages(params.pid, query.text("propertyIri"), annotationPropertyUsages),
  )
}

function propertiesOf(open: OpenOntology, kind: PropertyKind, scope: Scope) {
  // An IRI without a record becomes an empty list, which flatMap drops: three IRIs of which one
  // has no record give two items.
  return irisOf(open, kind, scope).flatMap(iri => propertyItem(open, iri, kind) ?? [])
}

function namesOf(open: OpenOntology, kind: PropertyKind) {
  // No scope is passed here, unlike in propertiesOf, and each entry holds just the id and its
  // label.
  return irisOf(open, kind).map(id => ({ id, label: open.names.label(id) }))
}
