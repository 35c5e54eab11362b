import { useState } from "react"
import type { ClassItem } from "../ontology/classItem.ts"
import { findNode } from "../ontology/entityTree.ts"
import { whileOpen } from "../ui/whileOpen.tsx"
import { ChosenEntities } from "./ChosenEntities.tsx"
import { type ClassSource, ClassTreePicker } from "./ClassTreePicker.tsx"
import { PickerFrame } from "./PickerFrame.tsx"
import { entitiesOf, useSelection } from "./useSelection.ts"

interface MultiClassSelectorDialogProps extends ClassSource {
  readonly onClose: () => void
  /** Takes the classes in the order in which they were picked. */
  readonly onConfirm: (classes: readonly ClassItem[]) => unknown
  readonly title?: string
  readonly excludeClassIds?: readonly string[]
  readonly minSelection?: number
  readonly initialSelectedIds?: readonly string[]
}

/** Picks several classes. */
export const MultiClassSelectorDialog = whileOpen(OpenDialog)

function OpenDialog({
  title = "Select Classes",
  excludeClassIds = [],
  minSelection = 1,
  initialSelectedIds = [],
  onConfirm,
  onClose,
  ...source
}: MultiClassSelectorDialogProps) {
  const { items, ids, toggle } = useSelection<ClassItem>(
    entitiesOf(initialSelectedIds, id => findNode(source.classHierarchy, id)),
  )
  const [current, setCurrent] = useState<ClassItem | null>(null)
  return (
    <PickerFrame
      title={title}
      confirmLabel={`Add (${items.length})`}
      canConfirm={items.length >= minSelection}
      onConfirm={() => onConfirm(items)}
      onClose={onClose}
      status={minSelection > 1 ? `Select at least ${minSelection} classes` : "Select one or more classes"}
    >
      <ChosenEntities
        heading="Selected Classes"
        empty="Click classes below to select them"
        items={items}
        onRemove={toggle}
      />
      <ClassTreePicker
        {...source}
        selected={current}
        onSelect={setCurrent}
        checkedIds={ids}
        onCheck={toggle}
        unavailable={new Map(excludeClassIds.map(id => [id, ""]))}
      />
    </PickerFrame>
  )
}
