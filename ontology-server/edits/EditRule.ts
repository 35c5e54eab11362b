import type { AxiomChanges } from "../owl/axioms.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"

/** One edit as the page sends it. Which fields there are depends on the type. */
export interface EditOp {
  readonly type: string
  /** Whom the edit is about; for a deletion by id the id of the axiom. */
  readonly iri: string
  readonly label: string
  readonly parent: string
  readonly target: string
  readonly value: string
  readonly oldValue: string
  readonly property: string
  readonly language: string
  readonly datatype: string
  readonly valueType: string
  readonly classIri: string
  readonly restrictionType: string
  /** A number as text. */
  readonly cardinality: string
  readonly axiomType: string
  readonly ancestorIri: string
}

/** What one type of edit does to the axioms. Refusals are thrown. */
export interface EditRule {
  /** Stands before the entity's name in the history: "Create class". */
  readonly title: string
  readonly changes: (open: NamedOntology, op: EditOp) => AxiomChanges
  /** What the change notes say beside the fields that were sent. */
  readonly value?: (open: NamedOntology, op: EditOp) => string
}

const fieldNames = [
  "type",
  "iri",
  "label",
  "parent",
  "target",
  "value",
  "oldValue",
  "property",
  "language",
  "datatype",
  "valueType",
  "classIri",
  "restrictionType",
  "cardinality",
  "axiomType",
  "ancestorIri",
] as const satisfies readonly (keyof EditOp)[]

/** The fields of a request, read as texts; a missing one without a fallback is refused. */
interface SentFields {
  text(name: keyof EditOp, fallback?: string): string
}

/** Fields that were not sent are empty. */
export function readOp(sent: SentFields): EditOp {
  const text = (name: keyof EditOp) => sent.text(name, "")
  return {
    type: sent.text("type"),
    iri: text("iri").trim(),
    label: text("label").trim(),
    parent: text("parent").trim(),
    target: text("target").trim(),
    value: text("value"),
    oldValue: text("oldValue"),
    property: text("property").trim(),
    language: text("language").trim(),
    datatype: text("datatype").trim(),
    valueType: text("valueType").trim(),
    classIri: text("classIri").trim(),
    restrictionType: text("restrictionType").trim(),
    cardinality: text("cardinality").trim(),
    axiomType: text("axiomType").trim(),
    ancestorIri: text("ancestorIri").trim(),
  }
}

/** The fields that were sent, as the history keeps them. */
export function sentFields(op: EditOp): Record<string, string> {
  const sent = fieldNames.filter(name => name !== "type" && op[name] !== "")
  return Object.fromEntries(sent.map(name => [name, op[name]]))
}
