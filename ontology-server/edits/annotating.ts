/*
 * Works out which annotation axioms an edit adds and removes, and hands them back as changes
 * without applying them. Deleting and updating share one search, which matches property, text and
 * tags in the ontology itself and turns to the imports only after that fails, to refuse the edit.
 * Relabelling starts instead from the label by which the entity is known, and replaces that one
 * axiom.
 */
import { annotationText } from "../entities/annotationsOf.ts"
import { chooseAnnotation } from "../entities/chooseAnnotation.ts"
import { asExpected, readAnnotationValue, readTags } from "../entities/readAnnotationValue.ts"
import { refuseLongName } from "../entities/refuseLongName.ts"
import type { AxiomChanges, AxiomOf, Iri } from "../owl/axioms.ts"
import { oboInOwl, rdfs, xsd } from "../owl/vocabulary.ts"
import { Refusal } from "../Refusal.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import type { EditOp, EditRule } from "./EditRule.ts"
import { readEntity } from "./naming.ts"
import { nothing, refuseImported, refuseStale, state } from "./stating.ts"

type Assertion = AxiomOf<"AnnotationAssertion">

export const annotationRules = {
  addAnnotation: {
    title: "Add annotation to",
    changes(open, op) {
      const property = propertyOf(open, op)
      if (property === rdfs("label")) refuseLongName(op.value)
      const value = readAnnotationValue(open, op)
      return state<"AnnotationAssertion">(
        open,
        asExpected({ type: "AnnotationAssertion", property, subject: op.iri, value }),
      )
    },
  },
  deleteAnnotation: {
    title: "Delete annotation of",
    changes: (open, op) => {
      const old = findAnnotation(open, op, op.value)
      return old ? { added: [], removed: [old] } : nothing
    },
  },
  updateAnnotation: {
    title: "Change annotation of",
    changes: (open, op) => {
      const { language, datatype } = readTags(open, op)
      // No language, and either no datatype or xsd:string, counts as no tags sent. A literal found
      // with a language then keeps it, and only its text changes.
      const keepsTags = !language && (!datatype || datatype === xsd("string"))
      const old =
        findAnnotation(open, op, op.oldValue) ??
        // The tags that were sent may be new ones. The same text in another language is another annotation.
        findAnnotation(open, { ...op, language: "", datatype: xsd("string") }, op.oldValue)
      // If the old text is gone but the new one is already stated, the wish is fulfilled and
      // nothing changes; otherwise the edit rests on an outdated view.
      if (!old) return findAnnotation(open, op, op.value) ? nothing : refuseStale()
      // A value that is a plain string has no tags to keep, so it is read anew from the edit.
      const value =
        keepsTags && typeof old.value !== "string"
          ? { ...old.value, value: op.value }
          : readAnnotationValue(open, op)
      if (old.property === rdfs("label")) refuseLongName(op.value)
      // Spreading the old axiom keeps its subject, its property and whatever was said about it.
      return { added: [asExpected({ ...old, value })], removed: [old] }
    },
  },
  updateClassLabel: {
    title: "Change label of",
    changes: (open, { iri, label }) => relabel(open, iri, label),
  },
} as const satisfies Record<string, EditRule>

/** Gives an entity a label in the place of the one by which it is known. */
export function relabel(open: NamedOntology, iri: Iri, label: string): AxiomChanges {
  if (label === "") throw new Refusal("invalid", "A label cannot be empty.")
  refuseLongName(label)
  const old = shownLabel(open, iri)
  // The first label is stated without a language.
  if (!old)
    return state<"AnnotationAssertion">(open, {
      type: "AnnotationAssertion",
      property: rdfs("label"),
      subject: iri,
      value: { value: label },
    })
  // Only the text is replaced, so a label with a language stays in that language.
  const value = typeof old.value === "string" ? { value: label } : { ...old.value, value: label }
  // The same text again gives no change, rather than one axiom both removed and added.
  return annotationText(old.value) === label ? nothing : { added: [{ ...old, value }], removed: [old] }
}

/** An OBO file names each term by its id, and has no other line for that. */
export function refuseOboIds({ format, names }: OpenOntology, ops: readonly EditOp[]): void {
  const isId = ({ type, property }: EditOp) =>
    /Annotation$/.test(type) && names.expand(property) === oboInOwl("id")
  if (format === "obo" && ops.some(isId))
    throw new Refusal("invalid", "The id of a term follows from its IRI. “Edit IRI and Label” changes both.")
}

function propertyOf(open: NamedOntology, { property }: EditOp): Iri {
  return readEntity(open, property, ["AnnotationProperty"])
}

function findAnnotation(open: NamedOntology, op: EditOp, text: string): Assertion | undefined {
  const property = propertyOf(open, op)
  const stated = open.ontology.find("AnnotationAssertion", "subject", op.iri)
  const found = chooseAnnotation(stated, property, text, readTags(open, op))
  if (found) return found
  // Reached only when the ontology itself has no match, so its own copy is edited even if an
  // import states the same.
  const importing = open.imports.find(({ ontology }) =>
    chooseAnnotation(ontology.find("AnnotationAssertion", "subject", op.iri), property, text),
  )
  return importing && refuseImported(importing.iri)
}

/** The label by which the entity is known: without a language, else the English one, else the first. */
function shownLabel({ ontology, entities }: NamedOntology, iri: Iri): Assertion | undefined {
  const text = entities.ownLabel(iri)
  const labels = ontology.find("AnnotationAssertion", "subject", iri)
  // Undefined tells relabel to add a label instead of replacing one.
  return text === undefined ? undefined : chooseAnnotation(labels, rdfs("label"), text)
}
