import { entityKindLooks } from "../../entities/entityKinds.ts"
import { EmptyState } from "../../ui/EmptyState.tsx"
import { useEditorScreen } from "../model/EditorScreenContext.ts"

/** What is known of the selected entity. */
export function EntityPane() {
  const { selectedItem, entitiesTab } = useEditorScreen(({ selectedItem, entitiesTab }) => ({
    selectedItem,
    entitiesTab,
  }))
  const { label, icon: Icon, ink } = entityKindLooks[entitiesTab]
  return (
    <section aria-label="Selected entity" className="flex min-h-0 min-w-0 flex-1 flex-col bg-canvas">
      {selectedItem ? (
        <header className="border-b border-line bg-surface px-4 py-2.5">
          <h2 className="flex items-center gap-2 text-lg font-semibold">
            <Icon size={16} aria-hidden className={ink} />
            <span className="truncate">{selectedItem.label}</span>
          </h2>
          <div className="truncate font-mono text-sm text-faint select-text">{selectedItem.id}</div>
        </header>
      ) : (
        <EmptyState
          className="flex-1"
          icon={<Icon size={28} />}
          title="Nothing selected"
        >{`Choose one of the ${label.toLowerCase()} to see and edit it.`}</EmptyState>
      )}
    </section>
  )
}
