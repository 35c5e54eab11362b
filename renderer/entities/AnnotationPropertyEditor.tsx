/*
 * Sets up the shared EntityEditor for annotation properties: the tabs with their counts, the
 * request that finds usages, and the description. The description shows the relation sections
 * listed for this kind, with their editing supplied by relationEdits.
 */
import { apiClient } from "../core/apiClient.ts"
import { type DescriptionProps, type EditorTab, EntityEditor } from "./EntityEditor.tsx"
import type { EntityEditorProps } from "./entityEditorProps.ts"
import { entityRelations } from "./entityRelations.ts"
import { RelationSections } from "./RelationSections.tsx"
import { relationEdits } from "./relationEdits.tsx"
import type { UsageSource } from "./UsageTab.tsx"
import { usualTabs } from "./usualTabs.ts"

type Kind = "AnnotationProperties"

/**
 * Taken by position: usualTabs must keep the order annotations, description, usage, or a tab would
 * get another's settings.
 */
const [annotations, description, usage] = usualTabs

const tabs: readonly EditorTab<Kind>[] = [
  { ...annotations, count: entity => annotations.count(entity) || undefined },
  {
    ...description,
    // One domain, two ranges and no super-property give 3. With none of them the sum 0 becomes
    // undefined, so that 0 is not passed on as a count.
    count: ({ domains = [], ranges = [], superProperties = [] }) =>
      domains.length + ranges.length + superProperties.length || undefined,
  },
  usage,
]

/** Everything that the ontology says about an annotation property. */
export function AnnotationPropertyEditor(props: EntityEditorProps) {
  return (
    <EntityEditor
      {...props}
      kind="AnnotationProperties"
      tabs={tabs}
      startTab="annotations"
      description={AnnotationPropertyDescription}
      usage={annotationPropertyUsage}
    />
  )
}

const annotationPropertyUsage: UsageSource = {
  read: (copy, propertyIri, signal) =>
    apiClient.request("GET /api/ontology/annotation-properties/{pid}/usage", {
      copy,
      query: { propertyIri },
      signal,
    }),
  kinds: new Map([["annotation", "annotations"]]),
}

function AnnotationPropertyDescription(props: DescriptionProps<Kind>) {
  return (
    <div className="flow-root pt-2 pb-6">
      <RelationSections
        {...props}
        {...relationEdits(props)}
        sections={entityRelations.AnnotationProperties}
      />
    </div>
  )
}
