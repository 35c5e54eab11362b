/*
 * Gives an entity a plain description page by handing the shared editor a single tab and a local
 * component to fill it. That component stacks annotations, characteristics and relations, and adds
 * assertions for individuals alone.
 */
import { Badge } from "../ui/Badge.tsx"
import { AssertionSections } from "./AssertionSections.tsx"
import { EntityAnnotations } from "./EntityAnnotations.tsx"
import { type DescriptionProps, type EditorTab, EntityEditor } from "./EntityEditor.tsx"
import type { EntityEditorProps } from "./entityEditorProps.ts"
import type { EntityKind } from "./entityItem.ts"
import { entityRelations } from "./entityRelations.ts"
import { PROPERTY_CHARACTERISTICS } from "./propertyItem.ts"
import { RelationSections } from "./RelationSections.tsx"
import { relationEdits } from "./relationEdits.tsx"

const onlyTab: readonly EditorTab<EntityKind>[] = [{ id: "description", label: "Description" }]

/** An entity that has no editor of its own yet: what is known of it and what it is related to. */
export function EntityOverview(props: EntityEditorProps & { readonly kind: EntityKind }) {
  return <EntityEditor {...props} tabs={onlyTab} description={Overview} />
}

function Overview(props: DescriptionProps<EntityKind>) {
  const { subject, entity } = props
  // Not every kind of entity has this field, so `in` narrows the type first, and a missing list
  // becomes an empty one that draws no badges. The badges are made by filtering the table of known
  // characteristics, so they follow the table's order, and a key that the table lacks is not
  // shown.
  const characteristics = "characteristics" in entity ? (entity.characteristics ?? []) : []
  return (
    <div className="border-t border-line pb-6">
      <EntityAnnotations {...props} />
      {characteristics.length > 0 && (
        <div className="flex flex-wrap gap-1 px-4 py-1.5">
          {PROPERTY_CHARACTERISTICS.filter(({ key }) => characteristics.includes(key)).map(
            ({ key, label }) => (
              <Badge key={key}>{label}</Badge>
            ),
          )}
        </div>
      )}
      <RelationSections {...props} {...relationEdits(props)} sections={entityRelations[subject.kind]} />
      {subject.kind === "Individuals" && <AssertionSections {...props} />}
    </div>
  )
}
