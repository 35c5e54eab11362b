/*
 * Lists, adds and deletes annotations on the axioms behind a row, which is found by an entity, a
 * related entity and a section. Since annotations are part of the axiom, adding and deleting both
 * end in commit, which exchanges the axiom for a copy with another list. The helpers take their
 * fields from the query or the body alike and refuse when no axiom matches or the property's name
 * cannot be expanded.
 */
import { refuseOtherKind } from "../edits/naming.ts"
import { annotationRecord } from "../entities/annotationsOf.ts"
import { chooseAnnotation } from "../entities/chooseAnnotation.ts"
import { findRowAxiom } from "../entities/findRowAxiom.ts"
import { asExpected, readTags } from "../entities/readAnnotationValue.ts"
import type { Fields } from "../http/Fields.ts"
import type { Router } from "../http/Router.ts"
import type { Annotation, OwlAxiom } from "../owl/axioms.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { done } from "./edits.ts"
import { whenOpen } from "./whenOpen.ts"

const path = "/api/ontology/{pid}/axiom-annotations"

/** What is said about single axioms; it is kept in the axioms themselves. */
export function axiomAnnotationRoutes(router: Router, services: Services): void {
  router.on(`GET ${path}`, async ({ params, query }) => {
    const axioms = axiomsIn(await whenOpen(services, params.pid), query)
    // A row may stand for several axioms; their annotations are told as one list.
    const annotations = axioms.flatMap(axiom => axiom.annotations ?? [])
    return { annotations: annotations.map(annotationRecord) }
  })

  router.on(`POST ${path}`, async ({ params, body, user }) => {
    const open = await whenOpen(services, params.pid)
    // axiomsIn refuses instead of returning an empty list, so a first axiom exists. It alone gets
    // the annotation, even if the row stands for several.
    const [axiom] = axiomsIn(open, body)
    const annotation: Annotation = asExpected({
      property: propertyIn(open, body),
      value: { value: body.text("value") },
    })
    // Comes before the commit, so a property of another kind leaves the axiom as it was.
    refuseOtherKind(open, annotation.property, ["AnnotationProperty"])
    const annotations = [...(axiom!.annotations ?? []), annotation]
    return commit(open, user, body, "Add", axiom!, annotations)
  })

  router.on(`DELETE ${path}`, async ({ params, query, user }) => {
    const open = await whenOpen(services, params.pid)
    const property = propertyIn(open, query)
    const tags = readTags(open, {
      language: query.text("language", ""),
      datatype: query.text("datatype", ""),
    })
    for (const axiom of axiomsIn(open, query)) {
      // The filter below compares objects, not contents, so this has to be the entry from the
      // axiom's own list. The first axiom with a match is changed, and the rest are left alone.
      const gone = chooseAnnotation(axiom.annotations ?? [], property, query.text("value"), tags)
      if (gone)
        return commit(
          open,
          user,
          query,
          "Delete",
          axiom,
          axiom.annotations!.filter(annotation => annotation !== gone),
        )
    }
    // Deleting what is not there is no error; nothing is committed.
    return done(undefined)
  })
}

function axiomsIn(open: OpenOntology, fields: Fields): readonly OwlAxiom[] {
  const axioms = findRowAxiom(
    open,
    fields.text("entityIri"),
    fields.text("relatedIri"),
    fields.text("sectionName", ""),
  )
  if (axioms.length === 0) throw new Refusal("missing", "This axiom does not exist any more.")
  return axioms
}

function propertyIn({ names }: OpenOntology, fields: Fields) {
  const text = fields.text("annotationProperty")
  // Trimmed for expanding only; the refusal quotes the text as it was sent.
  const iri = names.expand(text.trim())
  if (iri === undefined) throw new Refusal("invalid", `“${text}” is no annotation property.`)
  return iri
}

async function commit(
  open: OpenOntology,
  user: User,
  fields: Fields,
  action: "Add" | "Delete",
  axiom: OwlAxiom,
  annotations: readonly Annotation[],
) {
  const iri = fields.text("entityIri")
  const name = open.names.label(iri)
  const { annotations: _, ...bare } = axiom
  // When the last annotation goes, the axiom loses the field altogether instead of keeping an
  // empty list.
  const changed = annotations.length > 0 ? { ...bare, annotations } : bare
  // The old axiom leaves and the new one comes in a single commit, so the two steps cannot be
  // undone apart.
  const change = await open.commit(
    { added: [changed], removed: [axiom] },
    {
      user,
      label: `${action} annotation on an axiom of ${name}`,
      entityIri: iri,
      entityLabel: name,
      operations: [
        {
          operationType: `${action.toLowerCase()}AxiomAnnotation`,
          operationData: {
            iri,
            property: fields.text("annotationProperty"),
            value: fields.text("value"),
            axiomType: axiom.type,
            target: fields.text("relatedIri"),
          },
        },
      ],
    },
  )
  return done(change)
}
