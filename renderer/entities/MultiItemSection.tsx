/*
 * Shows asserted and inferred items in one titled section, where only the asserted ones can be
 * edited or removed. The handlers are wrapped so that in view-only mode each attempt to add, edit
 * or delete runs `onViewOnlyAction` instead. A handler that was not passed stays undefined rather
 * than becoming an empty function.
 */
import type { EntityWord } from "../../protocol/entities.ts"
import { SectionFrame, type SectionTheme } from "./SectionFrame.tsx"
import { SectionItemRow, type SectionItemRowProps } from "./SectionItemRow.tsx"

interface MultiItemSectionProps
  extends Pick<SectionItemRowProps, "onNavigate" | "copy" | "parentEntityIri" | "names"> {
  readonly title: string
  readonly meaning?: string
  readonly items: readonly string[] | undefined
  readonly inferredItems?: readonly string[]
  /** Opens the dialog for a new item, or for the one that is given. */
  readonly onAddClick?: (item?: string) => void
  readonly addName?: string | undefined
  readonly emptyMessage?: string | undefined
  readonly onDelete?: (item: string) => Promise<void> | void
  /**
   * Falls back to `onAddClick`, which opens the same dialog for an existing item when it is given
   * one.
   */
  readonly onEdit?: (item: string) => void
  readonly themeColor?: SectionTheme
  readonly itemEntityType?: EntityWord
  readonly isViewOnly?: boolean
  readonly onViewOnlyAction?: (() => void) | undefined
}

/** A titled list of what a property or an individual is related to. */
export function MultiItemSection({
  title,
  meaning,
  items = [],
  inferredItems = [],
  onAddClick,
  addName,
  emptyMessage,
  onDelete,
  onEdit = onAddClick,
  themeColor = "blue",
  itemEntityType,
  isViewOnly = false,
  onViewOnlyAction,
  ...shared
}: MultiItemSectionProps) {
  const row = { ...shared, entityType: itemEntityType, sectionName: title, themeColor, isViewOnly }
  // Asserted items come first. An item in both lists gives two rows, which is why the row key
  // starts with the flag: "false x" and "true x" stay distinct.
  const rows = [
    ...items.map(item => ({ item, isInferred: false })),
    ...inferredItems.map(item => ({ item, isInferred: true })),
  ]
  // `onAdd` calls `onAddClick` without an argument, because an argument would mean editing that
  // item. Inferred rows get neither handler, as they have no statement of their own to change.
  return (
    <SectionFrame
      title={title}
      meaning={meaning}
      testId={`multi-section-${title}`}
      rows={rows}
      {...{ addName, emptyMessage }}
      rowKey={({ item, isInferred }) => `${isInferred} ${item}`}
      themeColor={themeColor}
      onAdd={onAddClick && (() => (isViewOnly ? onViewOnlyAction?.() : onAddClick()))}
      renderRow={({ item, isInferred }) =>
        isInferred ? (
          <SectionItemRow {...row} item={item} isInferred />
        ) : (
          <SectionItemRow
            {...row}
            item={item}
            onEdit={onEdit && (item => (isViewOnly ? onViewOnlyAction?.() : onEdit(item)))}
            onDelete={onDelete && (item => (isViewOnly ? onViewOnlyAction?.() : onDelete(item)))}
          />
        )
      }
    />
  )
}
