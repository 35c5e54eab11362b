import type { EntityKind } from "../../ontology/entityItem.ts"
import { entityKindLooks } from "../../ontology/entityKinds.ts"
import { classNames } from "../../ui/classNames.ts"
import { EntityTypeIcon, entityTypeLooks } from "../../ui/EntityTypeIcon.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { CountBadge } from "./CountBadge.tsx"
import { entityKinds } from "./entityKinds.ts"

/** Switches the hierarchy panel between the kinds of entities. */
export function EntityKindRow() {
  const store = useEditorScreenStore()
  const selected = useEditorScreen(model => model.entitiesTab)
  // Flat, so that only a changed badge draws the row again.
  const badges = useEditorScreen(model =>
    entityKinds(model).flatMap(kind => [kind.id, kind.count, kind.isLoading]),
  )
  return (
    <nav
      aria-label="Kinds of entities"
      // Labels for readers lie in it alone, else they would make the page wider.
      className="relative flex shrink-0 gap-1 overflow-x-auto border-b [scrollbar-width:none] border-line bg-surface px-2 py-1"
    >
      {Array.from({ length: badges.length / 3 }, (_, index) => {
        const [id, count, isLoading] = badges.slice(index * 3) as [EntityKind, number, boolean]
        const { label, type, meaning } = entityKindLooks[id]
        const isSelected = id === selected
        return (
          <button
            key={id}
            type="button"
            title={`${label}: ${meaning}`}
            aria-pressed={isSelected}
            onClick={() => store.getState().showKind(id)}
            className={classNames(
              "flex h-6 shrink-0 items-center gap-1.5 rounded px-2 whitespace-nowrap select-none",
              isSelected ? entityTypeLooks[type].tint : "text-muted hover:bg-hover hover:text-ink",
            )}
          >
            <EntityTypeIcon type={type} />
            {/* In a narrow window the sign and the count say enough. */}
            <span className={isSelected ? "" : "max-lg:sr-only"}>{label}</span>
            <CountBadge loading={isLoading} count={count} />
          </button>
        )
      })}
    </nav>
  )
}
