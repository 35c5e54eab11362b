import { useState } from "react"
import type { ClassItem } from "../ontology/classItem.ts"
import { ChosenEntity } from "./ChosenEntity.tsx"
import { type ClassSource, ClassTreePicker } from "./ClassTreePicker.tsx"
import { PickerFrame } from "./PickerFrame.tsx"

interface ClassSelectorDialogProps extends ClassSource {
  readonly isOpen: boolean
  readonly onClose: () => void
  readonly onSelect: (node: ClassItem) => unknown
  readonly title?: string
  /** Classes that cannot be picked, with the reason. */
  readonly unavailable?: ReadonlyMap<string, string>
}

/** Picks one class. */
export function ClassSelectorDialog({ isOpen, ...rest }: ClassSelectorDialogProps) {
  return isOpen ? <OpenDialog {...rest} /> : null
}

function OpenDialog({
  title = "Select Class",
  onSelect,
  onClose,
  unavailable,
  ...source
}: Omit<ClassSelectorDialogProps, "isOpen">) {
  const [chosen, setChosen] = useState<ClassItem | null>(null)
  return (
    <PickerFrame
      title={title}
      canConfirm={chosen !== null && !unavailable?.has(chosen.id)}
      onConfirm={() => chosen && onSelect(chosen)}
      onClose={onClose}
      status={<ChosenEntity entity={chosen} />}
    >
      <ClassTreePicker
        {...source}
        selected={chosen}
        onSelect={setChosen}
        {...(unavailable && { unavailable })}
      />
    </PickerFrame>
  )
}
