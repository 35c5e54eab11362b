import type { EntityKind } from "../ontology/entityItem.ts"
import type { DescriptionProps } from "./EntityEditor.tsx"
import type { RelatedEntity, RelatedLists, RelationName, RelationSection } from "./entityRelations.ts"
import { MultiItemSection } from "./MultiItemSection.tsx"

interface RelationSectionsProps
  extends Pick<
    DescriptionProps<EntityKind>,
    "subject" | "isDescriptionLoaded" | "edits" | "isViewOnly" | "onViewOnlyAction" | "onNavigate"
  > {
  readonly sections: readonly RelationSection[]
  readonly entity: RelatedEntity
  /** What a reasoner adds. */
  readonly inferred?: RelatedLists
  /** Opens the dialog for a new entry, or for the one that is given. */
  readonly onAdd?: (relation: RelationName, item?: string) => void
  readonly onRemove?: (relation: RelationName, item: string) => Promise<unknown>
}

/** What an entity is related to, as a table says it. An empty section to which nothing can be added is left out. */
export function RelationSections({
  sections,
  entity,
  inferred = {},
  subject,
  isDescriptionLoaded,
  edits,
  onAdd,
  onRemove,
  ...shared
}: RelationSectionsProps) {
  return sections
    .filter(({ field }) => onAdd || entity[field]?.length || inferred[field]?.length)
    .map(({ title, meaning, field, relation, entries, colour, addName, emptyMessage, removalFailure }) => (
      <MultiItemSection
        key={title}
        {...shared}
        title={title}
        meaning={meaning.replace("{name}", () => entity.label)}
        items={entity[field]}
        inferredItems={inferred[field]}
        names={entity.names}
        addName={addName}
        emptyMessage={isDescriptionLoaded ? emptyMessage : undefined}
        itemEntityType={entries}
        themeColor={colour}
        copy={subject.copy}
        parentEntityIri={subject.iri}
        onAddClick={onAdd && (item => onAdd(relation, item))}
        onDelete={
          onRemove &&
          (item =>
            edits.editOrTell(
              { title: "Remove Failed", text: removalFailure ?? `Failed to remove from “${title}”` },
              () => onRemove(relation, item),
            ))
        }
      />
    ))
}
