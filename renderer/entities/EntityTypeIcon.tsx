/*
 * Maps entity kinds to small coloured marks and works out which mark an axiom's row deserves. The
 * choice for an axiom yields a key of the same table that the icon draws from, so the two share
 * one vocabulary.
 */
import type { EntityWord } from "../../protocol/entities.ts"
import { type AxiomEntry, isDataProperty, isTrueFlag } from "../ontology/classItem.ts"
import { classNames } from "../ui/classNames.ts"
import type { KnownProperties } from "./manchesterPieces.ts"

/** "mixed" stands for object and data properties together. */
export type EntityMark = EntityWord | "mixed"

/**
 * `satisfies` makes the compiler demand a look for each mark, while the wider string-keyed type
 * lets the icon still be written for a type that is not in the table: it then gets a faint round
 * dot and no tooltip.
 */
const looks: Readonly<Record<string, { readonly name: string; readonly shape: string }>> = {
  class: { name: "Class", shape: "rounded-full bg-class" },
  objectProperty: { name: "Object Property", shape: "bg-object-property" },
  dataProperty: { name: "Data Property", shape: "bg-data-property" },
  individual: { name: "Individual", shape: "rotate-45 scale-75 bg-individual" },
  datatype: { name: "Datatype", shape: "rounded-full bg-datatype" },
  annotationProperty: { name: "Annotation Property", shape: "bg-annotation-mark" },
  mixed: { name: "Properties", shape: "" },
} satisfies Record<EntityMark, unknown>

/** The small mark that tells the kind of an entity. */
export function EntityTypeIcon({
  type,
  size = "sm",
}: {
  readonly type: EntityMark
  readonly size?: "sm" | "md"
}) {
  const look = looks[type]
  const pixels = size === "sm" ? 10 : 12
  return (
    <span
      title={look?.name}
      aria-hidden
      style={{ width: pixels, height: pixels }}
      className={classNames("inline-flex shrink-0 gap-0.5", look ? look.shape : "rounded-full bg-faint")}
    >
      {type === "mixed" && (
        <>
          <i className="flex-1 bg-object-property" />
          <i className="flex-1 bg-data-property" />
        </>
      )}
    </span>
  )
}

/** The mark of an axiom's row: what the axiom is mainly about. */
export function axiomEntityType(
  axiom: AxiomEntry,
  { properties, dataProperties }: KnownProperties,
): EntityMark {
  // The checks run from the most specific to the most general, and the first that applies wins.
  if (axiom.type === "Instance") return "individual"
  if (axiom.type === "HasKey" && axiom.properties) {
    const isData = (iri: string) => dataProperties.some(({ id }) => id === iri)
    const isObject = (iri: string) => properties.some(({ id }) => id === iri)
    const hasData = axiom.properties.some(isData)
    // A key is mixed when a data property stands beside anything else, and an IRI found in neither
    // list counts as something else. With `d` as the only known data property, [d] gives
    // "dataProperty", [d, x] gives "mixed" and [x] gives "objectProperty".
    if (hasData && axiom.properties.some(iri => isObject(iri) || !isData(iri))) return "mixed"
    return hasData ? "dataProperty" : "objectProperty"
  }
  if (isTrueFlag(axiom.isRestriction) && axiom.propertyIri) {
    return isDataProperty(axiom.propertyIri, dataProperties) ? "dataProperty" : "objectProperty"
  }
  // What is left is judged by its text alone: a mention of an XML Schema type makes it a datatype,
  // and a missing definition ends as "class".
  return /xsd:|XMLSchema/.test(axiom.definition ?? "") ? "datatype" : "class"
}
