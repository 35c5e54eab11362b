/*
 * Puts together the editor of an individual: the shared editor supplies the frame, and this module
 * supplies the tabs, the source of usages and the description. The description lays out what is
 * asserted in two columns and mixes in the types a reasoner finds. Those types are a separate
 * reading, registered with the editor's other readings, so a committed change causes them to be
 * fetched again. If that reading fails, a notice with a retry appears above the columns, which are
 * still drawn.
 */
import { apiClient } from "../core/apiClient.ts"
import { normalizeReasonerType } from "../editing/reasoning/reasoners.ts"
import type { EntitySubject } from "../ontology/entityItem.ts"
import { AssertionSections } from "./AssertionSections.tsx"
import { CollapsiblePanel } from "./CollapsiblePanel.tsx"
import { AnnotationsPanel } from "./EntityAnnotations.tsx"
import { type DescriptionProps, type EditorTab, EntityEditor } from "./EntityEditor.tsx"
import { useEntityReading } from "./EntityReadings.ts"
import type { EntityEditorProps } from "./entityEditorProps.ts"
import { entityRelations } from "./entityRelations.ts"
import { FuzzyMemberships } from "./FuzzyMemberships.tsx"
import { namesOfEntities } from "./itemPieces.ts"
import { ReadingFailureNotice } from "./ReadingFailureNotice.tsx"
import { RelationSections } from "./RelationSections.tsx"
import { relationEdits } from "./relationEdits.tsx"
import { SectionColumns } from "./SectionColumns.tsx"
import type { UsageSource } from "./UsageTab.tsx"

const tabs: readonly EditorTab<"Individuals">[] = [
  { id: "description", label: "Types & Assertions" },
  { id: "usage", label: "Usage" },
]

/** Everything that the ontology says about an individual. */
export function IndividualEditor(props: EntityEditorProps) {
  return (
    <EntityEditor
      {...props}
      kind="Individuals"
      tabs={tabs}
      description={IndividualDescription}
      usage={individualUsage}
    />
  )
}

/**
 * The keys are the usage types and the values are the words shown for them.
 */
const individualUsage: UsageSource = {
  read: (copy, individualIri, signal) =>
    apiClient.request("GET /api/ontology/individuals/usage/{pid}", {
      copy,
      query: { individualIri },
      signal,
    }),
  kinds: new Map([
    ["assertion", "assertions"],
    ["same", "same as"],
    ["different", "different from"],
  ]),
}

function IndividualDescription(props: DescriptionProps<"Individuals">) {
  const { subject, entity, readings, onNavigate } = props
  // No `isOutdated` is given, so any committed change counts as making the inferred types stale:
  // an edit elsewhere in the ontology can alter what a reasoner concludes about this individual.
  const inferred = useEntityReading(readings, signal => loadInferredTypes(subject, signal), {
    timeLimit: 45_000,
  })
  // Until the first answer arrives this is an empty list, so the sections show the asserted facts
  // without waiting for the reasoner.
  const types = (inferred.answer ?? []).map(({ iri, label }) => ({ id: iri, label }))
  // The inferred types bring labels that the entity may not know, so they are added to its names.
  // `entity.names` is spread last and therefore wins where both name the same IRI.
  const relations = {
    ...props,
    ...relationEdits(props),
    entity: { ...entity, names: { ...namesOfEntities(types, "class"), ...entity.names } },
  }
  // `isAside` splits one table of relations over the two columns, so each section lands in exactly
  // one of them. The inferred types go to the first column alone, while positive assertions stand
  // in the first and negative ones in the second.
  return (
    <>
      <AnnotationsPanel {...props} />
      <CollapsiblePanel title="Description" isScrolling={false}>
        <ReadingFailureNotice reading={inferred} title="Inferred types unavailable" />
        <SectionColumns
          first={
            <>
              <RelationSections
                {...relations}
                sections={entityRelations.Individuals.filter(({ isAside }) => !isAside)}
                inferred={{ types: types.map(({ id }) => id) }}
              />
              <FuzzyMemberships memberships={entity.fuzzyMemberships} onNavigate={onNavigate} />
              <AssertionSections {...props} isNegative={false} />
            </>
          }
          second={
            <>
              <AssertionSections {...props} isNegative />
              <RelationSections
                {...relations}
                sections={entityRelations.Individuals.filter(({ isAside }) => isAside)}
              />
            </>
          }
        />
      </CollapsiblePanel>
    </>
  )
}

/** The classes to which the reasoner adds the individual; in the asserted view nothing is asked. */
async function loadInferredTypes(
  { copy, iri, viewMode, selectedReasoner }: EntitySubject,
  signal: AbortSignal,
) {
  // Returning early spares the server a reasoner run, and the empty list makes the description
  // show asserted types only.
  if (viewMode === "asserted") return []
  const { inferredTypes } = await apiClient.request(
    "GET /api/ontology/{pid}/reasoner/inferred-individual-types",
    {
      copy,
      query: { individualIri: iri, reasonerType: normalizeReasonerType(selectedReasoner) },
      signal,
    },
  )
  return inferredTypes ?? []
}
