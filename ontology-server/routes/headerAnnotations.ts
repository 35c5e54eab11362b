/*
 * Lists, adds, changes and removes the annotations on the ontology itself. Requests pass through
 * the same small helpers: propertyIn turns the sent property into an IRI, sentValue gathers the
 * text with its tags, and findAnnotation looks up the statement that is meant. Annotations have no
 * id here, so a client names one by property, text and tags. Changes end in commitHeader as a pair
 * of added and removed axioms, an edit being the removal of the old statement and the addition of
 * a new one.
 */
import { refuseOtherKind } from "../edits/naming.ts"
import { whoChanged } from "../edits/whoChanged.ts"
import { annotationRecord, annotationText } from "../entities/annotationsOf.ts"
import { chooseAnnotation } from "../entities/chooseAnnotation.ts"
import { asExpected, readAnnotationValue, readTags } from "../entities/readAnnotationValue.ts"
import type { Fields } from "../http/Fields.ts"
import type { Router } from "../http/Router.ts"
import { OntologyHeader } from "../indexes/OntologyHeader.ts"
import type { AxiomOf, Iri } from "../owl/axioms.ts"
import { xsd } from "../owl/vocabulary.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import { outdated } from "../store/formerEntities.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { commitHeader } from "./commitHeader.ts"
import { whenOpen } from "./whenOpen.ts"

/** What is said about the ontology itself. */
export function headerAnnotationRoutes(router: Router, services: Services): void {
  router.on("GET /api/ontology/metadata/{pid}/annotations", async ({ params }) => ({
    data: annotationList(await whenOpen(services, params.pid)),
  }))

  router.on("POST /api/ontology/metadata/{pid}/annotations", async ({ params, body, user }) => {
    const open = await whenOpen(services, params.pid)
    const property = propertyIn(open, body.text("propertyIri"))
    // Checked before the value is read, so that an IRI already used as another kind of entity does
    // not become an annotation property by this request.
    refuseOtherKind(open, property, ["AnnotationProperty"])
    const value = readAnnotationValue(open, sentValue(body, "value"))
    const added = asExpected<AxiomOf<"OntologyAnnotation">>({ type: "OntologyAnnotation", property, value })
    return commitHeader(
      open,
      user,
      { added: [added], removed: [] },
      "Add ontology annotation",
      "addOntologyAnnotation",
      {
        property,
        ...fieldsOf(added),
      },
    )
  })

  router.on("PUT /api/ontology/metadata/{pid}/annotations", async ({ params, body, user }) => {
    const open = await whenOpen(services, params.pid)
    const property = propertyIn(open, body.text("propertyIri"))
    // A client that changes just the value need not send the original property; a missing or empty
    // one means the same property.
    const oldProperty = propertyIn(open, body.text("originalPropertyIri", "") || property)
    // A property that stays is not checked again, so its value can still be edited whatever else
    // the IRI is used for.
    if (property !== oldProperty) refuseOtherKind(open, property, ["AnnotationProperty"])
    const oldValue = body.text("oldValue")
    const oldDatatype = body.text("oldDatatype", "")
    // A sent oldDatatype settles which statement is meant. Without it, the tags of the new value
    // are tried first, then the text alone: if “Pets” in English is to become German, the search
    // with the German tag may find nothing, and the second search finds the text.
    const old = oldDatatype
      ? findAnnotation(open, oldProperty, oldValue, readTags(open, { datatype: oldDatatype }))
      : (findAnnotation(open, oldProperty, oldValue, readTags(open, sentValue(body, "newValue"))) ??
        // The tags that were sent may be new ones.
        findAnnotation(open, oldProperty, oldValue))
    // Nothing has been changed at this point. The old value travels along so that whoChanged can
    // work out what to tell the user.
    if (!old) {
      const refusal = new Refusal("conflict", "This annotation was changed or removed meanwhile.", outdated)
      throw whoChanged(
        open,
        { type: "updateAnnotation", iri: "", property: oldProperty, value: "", oldValue },
        refusal,
      )
    }
    const sent = sentValue(body, "newValue")
    const { language, datatype } = readTags(open, sent)
    const { value: former } = old
    // A value that is a bare string carries no tags, so it is not of the same kind as any sent
    // literal.
    const isSameKind =
      typeof former !== "string" && datatype === former.datatype && language === former.language
    const isPlain = !language && (!datatype || datatype === xsd("string"))
    // A request without tags, or with just xsd:string, keeps the old ones unless it named the old
    // datatype: {value: "Pets", language: "en"} with the new text “Animals” becomes {value:
    // "Animals", language: "en"}. With oldDatatype sent, missing tags are meant, and the value is
    // read anew.
    const keepsTags = isSameKind || (isPlain && !oldDatatype)
    const value =
      keepsTags && typeof old.value !== "string"
        ? { ...old.value, value: sent.value }
        : readAnnotationValue(open, sent)
    // Spreading the old axiom first carries over its remaining fields; just property and value are
    // replaced.
    const added = asExpected({ ...old, property, value })
    return commitHeader(
      open,
      user,
      { added: [added], removed: [old] },
      "Change ontology annotation",
      "updateOntologyAnnotation",
      { property, oldProperty, oldValue: annotationText(old.value), ...fieldsOf(added) },
    )
  })

  router.on("DELETE /api/ontology/metadata/{pid}/annotations", async ({ params, query, user }) => {
    const open = await whenOpen(services, params.pid)
    const property = propertyIn(open, query.text("propertyIri"))
    // The details come from the query instead of a body; sentValue reads both alike.
    const old = findAnnotation(open, property, query.text("value"), readTags(open, sentValue(query, "value")))
    // Without a match the removal is empty and the details name the property alone, since
    // spreading undefined adds nothing.
    return commitHeader(
      open,
      user,
      { added: [], removed: old ? [old] : [] },
      "Delete ontology annotation",
      "deleteOntologyAnnotation",
      { property, ...(old && fieldsOf(old)) },
    )
  })
}

export function annotationList(open: OpenOntology) {
  return OntologyHeader.of(open)
    .statements("OntologyAnnotation")
    .map(annotation => {
      // For “Pets” in English, both language and datatype of the answer are "en"; a typed literal
      // without a language gives its datatype.
      const { property, value, language, datatype } = annotationRecord(annotation)
      // The page reads the tag from either field.
      const type = language ?? datatype
      return {
        propertyIri: property,
        property,
        value,
        language,
        datatype: type,
      }
    })
}

/**
 * Details for the commit: the value as text, with the language left out when there is none.
 */
function fieldsOf({ value }: AxiomOf<"OntologyAnnotation">) {
  const language = typeof value === "string" ? undefined : value.language
  return { value: annotationText(value), ...(language && { language }) }
}

function findAnnotation(
  open: OpenOntology,
  property: Iri,
  text: string,
  tags?: { readonly language?: string; readonly datatype?: Iri },
): AxiomOf<"OntologyAnnotation"> | undefined {
  return chooseAnnotation(OntologyHeader.of(open).statements("OntologyAnnotation"), property, text, tags)
}

/**
 * The name of the value differs by route, “value” or “newValue”, but the tags have the same names
 * in each. Missing tags become empty strings, and the text itself is not trimmed.
 */
function sentValue(fields: Fields, name: string) {
  return {
    value: fields.text(name),
    language: fields.text("language", "").trim(),
    datatype: fields.text("datatype", "").trim(),
  }
}

/**
 * Returns the expanded IRI, so callers compare properties in one form and not as they were typed.
 */
function propertyIn({ names }: OpenOntology, text: string): Iri {
  const iri = names.expand(text.trim())
  if (iri === undefined) throw new Refusal("invalid", `“${text}” is no annotation property.`)
  return iri
}
