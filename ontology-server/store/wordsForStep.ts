/*
 * Turns one step in the life of an ontology into the words of a notice: a type, the entity it is
 * about, its parent, a label or description, and sometimes a reviewer. Publications, merges,
 * source edits and sets of several parts get one sentence under CHANGE_SET_APPLIED. A set with a
 * single part is told by the axioms it added and removed: a rename comes first, then a
 * declaration, then the first axiom found. The open ontology supplies the kinds, labels and
 * subjects for this.
 */
import type { AppliedChange } from "../../protocol/changes.ts"
import type { RemoteEditMessage } from "../../protocol/records.ts"
import type { ChangeSet } from "../changes/ChangeSet.ts"
import type { Axiom, AxiomChanges, AxiomOf, EntityKind, Iri } from "../owl/axioms.ts"
import { subjectsOf } from "../owl/entityBlocks.ts"
import { rdfs } from "../owl/vocabulary.ts"
import type { NamedOntology } from "./NamedOntology.ts"

/** What a notice says of a step. It comes from the axioms, so that an undo or a merge has its words like any edit. */
type Words = Pick<RemoteEditMessage, "type" | "nodeId" | "parent" | "metadata" | "reviewerId">

export interface StepWords extends Words {
  readonly timestamp: number
}

/**
 * These words begin the types built below. A Datatype shares its word with Class, so a new one is
 * told as CLASS_ADDED.
 */
const kindWords: Readonly<Record<EntityKind, string>> = {
  Class: "CLASS",
  Datatype: "CLASS",
  ObjectProperty: "PROPERTY",
  DataProperty: "PROPERTY",
  AnnotationProperty: "PROPERTY",
  NamedIndividual: "INDIVIDUAL",
}

/** Edits that are told as a whole, however many axioms they change. */
const wholes: Readonly<Record<string, (operation: Readonly<Record<string, unknown>>) => string>> = {
  ontologyMerge: ({ value }) => `Merged ${value}`,
  editSource: () => "Edited the source text",
}

/** `made` is missing after very many changes. */
export function wordsForStep(
  open: NamedOntology,
  direction: AppliedChange["direction"],
  set: Pick<ChangeSet, "label" | "parts" | "previousIri" | "entityIri" | "publishes">,
  made: readonly AxiomChanges[] | undefined,
): Words {
  // Asked before the direction counts, so that undoing a merge is not told by its many axioms
  // either: it becomes “Undid” with the set's label.
  const done = describeWhole(set)
  if (made && !done && set.parts.length === 1) return wordsForChanges(open, direction, set, made)
  const step = direction === "UNDO" ? "Undid" : "Redid"
  const description = direction === "APPLY" ? (done ?? "Made a large change") : `${step} “${set.label}”`
  const reviewerId = direction === "APPLY" ? set.publishes?.reviewer : undefined
  return { type: "CHANGE_SET_APPLIED", metadata: { description }, ...(reviewerId && { reviewerId }) }
}

/** Undefined for a single edit, which is told by what it has changed. */
function describeWhole({ label, parts, publishes }: Pick<ChangeSet, "label" | "parts" | "publishes">) {
  if (publishes) return publishes.request === undefined ? "Published a draft" : `Published “${label}”`
  // Only the first operation decides whether the set is told as a whole. Without a match, three
  // parts give “Made 3 changes” and a single part gives undefined.
  const [operation] = parts.flatMap(({ operations }) => operations)
  const whole = operation && wholes[operation.operationType]
  if (whole) return whole(operation.operationData)
  return parts.length > 1 ? `Made ${parts.length} changes` : undefined
}

function wordsForChanges(
  { ontology, names }: NamedOntology,
  direction: AppliedChange["direction"],
  { previousIri, entityIri }: Pick<ChangeSet, "previousIri" | "entityIri">,
  made: readonly AxiomChanges[],
): Words {
  const added = made.flatMap(changes => changes.added)
  const removed = made.flatMap(changes => changes.removed)
  // Leaves out the keys it has no value for, instead of setting them to undefined. The label is
  // looked for among the removed axioms before the current names are asked.
  const about = (type: string, iri: Iri | undefined, parent?: Iri): Words => ({
    type,
    ...(iri !== undefined && {
      nodeId: iri,
      metadata: { iri, label: labelIn(removed, iri) ?? names.label(iri) },
    }),
    ...(parent !== undefined && { parent }),
  })
  // Falls back to CLASS when there is no subject or when no kind is known for it.
  const wordOf = (iri: Iri | undefined) => kindWords[(iri && names.kindsOf(iri)[0]) || "Class"]

  // After an undo the entity bears its previous IRI again, so the notice must point there. Only
  // classes have a type for renaming; a renamed property gives PROPERTY_MODIFIED.
  if (previousIri !== undefined) {
    const iri = direction === "UNDO" ? previousIri : entityIri
    return about(wordOf(iri) === "CLASS" ? "CLASS_RENAMED" : `${wordOf(iri)}_MODIFIED`, iri)
  }
  // An edit also declares what it names for the first time.
  const isMeant = ({ entity }: AxiomOf<"Declaration">) => entityIri === undefined || entity === entityIri
  // Declarations are tried before other axioms, since creating an entity can bring a label and a
  // superclass along. Adding Declaration(Class(A)) and SubClassOf(A B) gives CLASS_ADDED for A
  // with parent B; removing both gives CLASS_DELETED.
  const begun = added.filter(isDeclaration).find(isMeant)
  if (begun) return about(`${kindWords[begun.kind]}_ADDED`, begun.entity, parentIn(added, begun.entity))
  const ended = removed.filter(isDeclaration).find(isMeant)
  if (ended) return about(`${kindWords[ended.kind]}_DELETED`, ended.entity)

  const [axiom] = [...added, ...removed]
  if (!axiom) return about("CHANGE_SET_APPLIED", undefined)
  const did = added.length === 0 ? "REMOVED" : "ADDED"
  // One annotation removed and another added in its place give MODIFIED here, whereas `did` knows
  // no third word and says ADDED.
  const changed = added.length === 0 ? "DELETED" : removed.length === 0 ? "ADDED" : "MODIFIED"
  const [subject] = subjectsOf(ontology.table, ontology.table.find(axiom)).map(name =>
    ontology.table.nameAt(name),
  )
  switch (axiom.type) {
    case "SubClassOf":
      // A named subclass is a string; anything else is a class expression, which is told as a GCI.
      return about(typeof axiom.subClass === "string" ? `SUBCLASS_${did}` : `GCI_${did}`, subject)
    case "EquivalentClasses":
      return about(subject === undefined ? `GCI_${did}` : `EQUIVALENT_${did}`, subject)
    case "DisjointClasses":
      return about(subject === undefined ? `GCI_${did}` : `DISJOINT_${did}`, subject)
    case "AnnotationAssertion":
      return about(
        axiom.property === rdfs("label") ? `${wordOf(subject)}_MODIFIED` : `ANNOTATION_${changed}`,
        subject,
      )
    case "Import":
      return about(`IMPORT_${did}`, undefined)
    case "OntologyAnnotation":
      return about(`ONTOLOGY_ANNOTATION_${changed}`, undefined)
    case "OntologyIri":
    case "VersionIri":
    case "Prefix":
    case "Comment":
      return about("HEADER_CHANGED", undefined)
    default:
      return about(`${wordOf(subject)}_MODIFIED`, subject)
  }
}

function isDeclaration(axiom: Axiom): axiom is AxiomOf<"Declaration"> {
  return axiom.type === "Declaration"
}

function parentIn(axioms: readonly Axiom[], iri: Iri): Iri | undefined {
  // Superclasses that are expressions are passed over, so a class that has only those is told
  // without a parent.
  for (const axiom of axioms)
    if (axiom.type === "SubClassOf" && axiom.subClass === iri && typeof axiom.superClass === "string")
      return axiom.superClass
  return undefined
}

/** Whoever deletes an entity takes its name away too. */
function labelIn(axioms: readonly Axiom[], iri: Iri): string | undefined {
  for (const axiom of axioms)
    if (axiom.type === "AnnotationAssertion" && axiom.subject === iri && axiom.property === rdfs("label"))
      return typeof axiom.value === "string" ? axiom.value : axiom.value.value
  return undefined
}
