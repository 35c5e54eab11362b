/*
 * Serves object and data properties with one editor, as both have the same tabs, usage source and
 * layout and differ in their `kind`. The description reads the reasoner's additions separately and
 * merges them with the asserted relations. That reading joins the editor's others, so it is
 * repeated after a committed change. A failure shows a notice with a retry, while the asserted
 * relations remain in place.
 */
import { apiClient } from "../core/apiClient.ts"
import { normalizeReasonerType } from "../editing/reasoning/reasoners.ts"
import type { EntitySubject } from "../ontology/entityItem.ts"
import { Characteristics } from "./Characteristics.tsx"
import { type DescriptionProps, EntityEditor } from "./EntityEditor.tsx"
import { useEntityReading } from "./EntityReadings.ts"
import type { EntityEditorProps } from "./entityEditorProps.ts"
import { entityRelations, type RelatedLists } from "./entityRelations.ts"
import { namesOfEntities } from "./itemPieces.ts"
import { ReadingFailureNotice } from "./ReadingFailureNotice.tsx"
import { RelationSections } from "./RelationSections.tsx"
import { relationEdits } from "./relationEdits.tsx"
import { SectionColumns } from "./SectionColumns.tsx"
import type { UsageSource } from "./UsageTab.tsx"
import { usualTabs } from "./usualTabs.ts"

type PropertyKind = "ObjectProperties" | "DataProperties"

export function ObjectPropertyEditor(props: EntityEditorProps) {
  return <PropertyEditor {...props} kind="ObjectProperties" />
}

export function DataPropertyEditor(props: EntityEditorProps) {
  return <PropertyEditor {...props} kind="DataProperties" />
}

/** Everything that the ontology says about an object or data property. */
function PropertyEditor(props: EntityEditorProps & { readonly kind: PropertyKind }) {
  return <EntityEditor {...props} tabs={usualTabs} description={PropertyDescription} usage={propertyUsage} />
}

/**
 * With `isGrouped` set, the uses are meant to stand under a heading for each kind. The keys must
 * equal the types the server gives its entries, and their order here is the order of the groups.
 */
const propertyUsage: UsageSource = {
  read: (copy, propertyIri, signal) =>
    apiClient.request("GET /api/ontology/properties/usage/{pid}", {
      copy,
      query: { propertyIri },
      signal,
    }),
  isGrouped: true,
  kinds: new Map([
    ["assertion_object", "Object assertions"],
    ["assertion_data", "Data assertions"],
    ["negative_object", "Negative object assertions"],
    ["negative_data", "Negative data assertions"],
    ["characteristic", "Characteristics"],
    ["domain", "Domain"],
    ["range", "Range"],
    ["superProperty", "Super properties"],
    ["subProperty", "Sub properties"],
    ["inverse", "Inverse properties"],
    ["equivalent", "Equivalent properties"],
    ["disjoint", "Disjoint properties"],
    ["propertyChain", "Property chains"],
    ["restriction", "Restrictions"],
    ["key", "Keys"],
    ["union", "Disjoint unions"],
    ["rule", "Rules"],
  ]),
}

function PropertyDescription(props: DescriptionProps<PropertyKind>) {
  const { subject, entity, readings } = props
  // As no `isOutdated` is passed, each committed change repeats the request, since inferences can
  // depend on axioms of other entities.
  const inferred = useEntityReading(readings, signal => loadInferredPropertyDetails(subject, signal), {
    timeLimit: 45_000,
  })
  // A reasoner tells IRIs alone.
  const [known, type] =
    subject.kind === "DataProperties"
      ? ([props.dataProperties, "dataProperty"] as const)
      : ([props.objectProperties, "objectProperty"] as const)
  // Gathers the IRIs of all inferred lists into one set, so an IRI that is both an equivalent and
  // a super property is looked up once. Before the answer arrives the set is empty.
  const found = new Set(Object.values(inferred.answer ?? {}).flat())
  // Labels for the inferred IRIs come from the loaded properties of the same kind. If the answer
  // holds `a` and `b` and only `a` is among them, only `a` gains a name here. The entity's own
  // names are spread last and take precedence.
  const names = {
    ...namesOfEntities(
      known.filter(({ id }) => found.has(id)),
      type,
    ),
    ...entity.names,
  }
  // Both columns receive all of the inferred lists; each section picks its own by field name, so a
  // list reaches only the column where its section stands.
  const relations = {
    ...props,
    ...relationEdits(props),
    entity: { ...entity, names },
    inferred: inferred.answer ?? {},
  }
  // The subject's kind chooses the table of sections, and `isAside` divides it between the columns
  // without overlap.
  const sections = entityRelations[subject.kind]
  return (
    <>
      <Characteristics {...props} />
      <ReadingFailureNotice reading={inferred} title="Inferred axioms unavailable" />
      <SectionColumns
        first={<RelationSections {...relations} sections={sections.filter(({ isAside }) => !isAside)} />}
        second={<RelationSections {...relations} sections={sections.filter(({ isAside }) => isAside)} />}
      />
    </>
  )
}

/** What the reasoner adds to a property's relations; in the asserted view nothing is asked. */
async function loadInferredPropertyDetails(
  { copy, iri, viewMode, selectedReasoner }: EntitySubject,
  signal: AbortSignal,
): Promise<RelatedLists> {
  // An empty object means that no section has inferred entries, and no request is sent.
  if (viewMode === "asserted") return {}
  const answer = await apiClient.request("GET /api/ontology/{pid}/reasoner/inferred-property-details", {
    copy,
    query: { propertyIri: iri, reasonerType: normalizeReasonerType(selectedReasoner) },
    signal,
  })
  // The keys must match the `field` names of the relation sections, or the entries would not be
  // found there. The sub-property axioms fill `superProperties` because, seen from this property,
  // the other end of such an axiom is its super property. Lists absent from the answer become
  // empty.
  return {
    equivalentProperties: answer.inferredEquivalentPropertiesAxioms ?? [],
    superProperties: answer.inferredSubPropertyOfAxioms ?? [],
  }
}
