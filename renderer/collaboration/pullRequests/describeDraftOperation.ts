/*
 * Turns the raw fields of a draft operation into a label and lines of text. The operation's type
 * selects a describer from a table, and wordsOf gives it readers that already cope with missing
 * fields and formatting. Describers for similar operations are shared or built by small factories.
 * A type without an entry, or an operation without data, yields undefined.
 */
import type { DraftOperation } from "../../../protocol/routes/drafts.ts"
import { compactIri, iriLocalName } from "../../core/iriNames.ts"
import { readText } from "../../core/readField.ts"
import { formatIriRef, formatLiteral, formatValue, isBlankValue } from "../drafts/formatValues.ts"

/** An edit in words. */
interface OperationDescription {
  readonly label: string
  /**
   * May be empty when the label says it all, as for a graph edit without a value.
   */
  readonly lines: readonly string[]
}

type OperationData = DraftOperation["operationData"]

/** The fields of an operation as they are written. */
function wordsOf(data: OperationData) {
  // A missing field reads as an empty string, so the describers can join it or fall back with ||
  // without checking first.
  const text = (name: string) => readText(data, name) ?? ""
  return {
    text,
    // Asks whether a field has content, unlike firstOf, which accepts an empty string as present.
    has: (name: string) => !isBlankValue(data[name]),
    value: (name: string) => formatValue(data[name]),
    /** The first of the fields that is there, even if it is empty. */
    firstOf: (...names: readonly string[]) =>
      names.map(name => data[name]).find(value => value !== undefined && value !== null),
    literal: (name: string) => formatLiteral(data[name], text("language")),
    property: (name = "property") => compactIri(text(name)),
    // Anything but an array gives an empty list, so callers can spread the result unchecked.
    texts: (name: string) => (Array.isArray(data[name]) ? data[name].map(String) : []),
    subject: () => text("label") || iriLocalName(text("iri")),
  }
}

type Words = ReturnType<typeof wordsOf>

const ontologyIri = ({ value }: Words): OperationDescription => {
  // Compares the formatted texts, not the raw values. A missing old version and a new one of "2"
  // give "Version IRI: (none) → 2", while two missing ones are equal and drop out. If nothing
  // differs, the current IRI is told instead.
  const changed = [
    ["Ontology IRI", value("oldValue"), value("value")],
    ["Version IRI", value("oldVersionIri"), value("versionIri")],
  ].filter(([, before, now]) => before !== now)
  return {
    label: "Ontology IRI",
    lines:
      changed.length > 0
        ? changed.map(([name, before, now]) => `${name}: ${before} → ${now}`)
        : [`Ontology IRI: ${value("value")}`],
  }
}

const changedAnnotation = ({ has, value, literal, property }: Words): OperationDescription => {
  const before = `"${value("oldValue")}"`
  const now = literal("value")
  return {
    label: `Annotation ${property()}`,
    lines: [
      has("oldProperty")
        ? `${property("oldProperty")} ${before} → ${property()} ${now}`
        : `${before} → ${now}`,
    ],
  }
}

const changedPrefix = ({ has, text, value }: Words): OperationDescription => {
  const prefix = text("prefix")
  const now = formatIriRef(text("value"))
  // An empty old prefix gives no rename line, and an unchanged value gives no arrow. When both are
  // absent the value alone is shown, so the description never lacks a line.
  const lines = [
    ...(has("oldPrefix") ? [`Renamed ${text("oldPrefix")}: → ${prefix}:`] : []),
    ...(value("oldValue") === value("value") ? [] : [`${formatIriRef(text("oldValue"))} → ${now}`]),
  ]
  return { label: `Prefix ${prefix}:`, lines: lines.length > 0 ? lines : [now] }
}

/**
 * Builds the describers for adding and removing domains and ranges, which differ in these two
 * words only.
 */
const relation =
  (what: "Domain" | "Range", done: "added" | "removed") =>
  ({ value, subject }: Words): OperationDescription => ({
    label: subject(),
    lines: [`${what} ${done}: ${value("value")}`],
  })

const axiomAnnotation =
  (done: "Added" | "Removed") =>
  ({ text, literal, property, subject }: Words): OperationDescription => {
    const axiom = [text("axiomType"), text("targetLabel") || iriLocalName(text("target"))]
      .filter(Boolean)
      .join(" ")
    // With no axiom known this is the empty string itself, so the sentence simply ends after the
    // literal.
    const on = axiom && ` on ${axiom}`
    return { label: subject(), lines: [`${done} axiom annotation ${property()} ${literal("value")}${on}`] }
  }

const rewritten = ({ has, text, value }: Words): OperationDescription => ({
  label: text("label"),
  lines: has("value") ? [value("value")] : [],
})

/**
 * The keys must match the operation types exactly. The type promises a describer for every string,
 * but a lookup can still find none, which is why the call further down is optional.
 */
const descriptions: Readonly<Record<string, (words: Words) => OperationDescription>> = {
  updateOntologyIri: ontologyIri,
  addOntologyAnnotation: ({ literal, property }) => ({
    label: `Annotation ${property()}`,
    lines: [`Added ${literal("value")}`],
  }),
  updateOntologyAnnotation: changedAnnotation,
  deleteOntologyAnnotation: ({ literal, property }) => ({
    label: `Annotation ${property()}`,
    lines: [`Removed ${literal("value")}`],
  }),
  addOntologyImport: ({ value }) => ({ label: "Import added", lines: [value("value")] }),
  deleteOntologyImport: ({ value }) => ({ label: "Import removed", lines: [value("value")] }),
  addPrefix: ({ text }) => ({
    label: `Prefix ${text("prefix")}:`,
    lines: [`Added ${formatIriRef(text("value"))}`],
  }),
  updatePrefix: changedPrefix,
  // The old value comes first and counts even when empty: with the value "n" and an old value of
  // "" the line is "Removed (none)".
  deletePrefix: ({ text, firstOf }) => ({
    label: `Prefix ${text("prefix")}:`,
    lines: [`Removed ${formatIriRef(String(firstOf("oldValue", "value") ?? ""))}`],
  }),
  addGCI: ({ value }) => ({ label: "GCI", lines: [`Added: ${value("value")}`] }),
  updateGCI: ({ value }) => ({ label: "GCI", lines: [`${value("oldValue")} → ${value("value")}`] }),
  // Here the value comes first and the old value is the fallback, the reverse of a deleted prefix.
  deleteGCI: ({ firstOf }) => ({
    label: "GCI",
    lines: [`Removed: ${formatValue(firstOf("value", "oldValue"))}`],
  }),
  addPropertyDomain: relation("Domain", "added"),
  addPropertyRange: relation("Range", "added"),
  deletePropertyDomain: relation("Domain", "removed"),
  deletePropertyRange: relation("Range", "removed"),
  addClassExpression: ({ value, subject }) => ({
    label: subject(),
    lines: [`Class expression ${value("axiomType")}: ${value("value")}`],
  }),
  addAxiomAnnotation: axiomAnnotation("Added"),
  deleteAxiomAnnotation: axiomAnnotation("Removed"),
  // Falls back to the IRI of the entity when the citation itself was not recorded.
  deleteCitation: ({ firstOf }) => ({
    label: "Citation",
    lines: [`Removed ${formatValue(firstOf("value", "iri"))}`],
  }),
  // Removed statements come before added ones. The closing line stands for statements counted but
  // not listed: a further of 3 gives "… and 3 more".
  editSource: ({ has, value, texts }) => ({
    label: "Source text",
    lines: [
      ...texts("removed").map(statement => `Removed: ${statement}`),
      ...texts("added").map(statement => `Added: ${statement}`),
      ...(has("further") ? [`… and ${value("further")} more`] : []),
    ],
  }),
  bulkGraphEdit: rewritten,
  structuralGraphEdit: rewritten,
}

/** Nothing for an edit that its name and whom it concerns tell well enough. */
export function describeDraftOperation(
  type: string,
  data: OperationData | undefined,
): OperationDescription | undefined {
  // The optional call makes an unknown type yield undefined instead of throwing, so new operation
  // types do no harm before they have a describer.
  return data && descriptions[type]?.(wordsOf(data))
}
