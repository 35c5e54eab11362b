/*
 * Lets the user pick a single class from the tree and hands it to the opener on OK. The choice
 * lives here, starts empty and is passed down to the tree and the status line.
 */
import { useState } from "react"
import type { ClassItem } from "../ontology/classItem.ts"
import { whileOpen } from "../ui/whileOpen.tsx"
import { ChosenEntity } from "./ChosenEntity.tsx"
import { type ClassSource, ClassTreePicker } from "./ClassTreePicker.tsx"
import { PickerFrame } from "./PickerFrame.tsx"

interface ClassSelectorDialogProps extends ClassSource {
  readonly onClose: () => void
  /**
   * Receives the whole tree node, not just its IRI.
   */
  readonly onSelect: (node: ClassItem) => unknown
  readonly title?: string
  /** Classes that cannot be picked, with the reason. */
  readonly unavailable?: ReadonlyMap<string, string>
}

/** Picks one class. */
export const ClassSelectorDialog = whileOpen(OpenDialog)

function OpenDialog({
  title = "Select Class",
  onSelect,
  onClose,
  unavailable,
  ...source
}: ClassSelectorDialogProps) {
  const [chosen, setChosen] = useState<ClassItem | null>(null)
  // OK checks the unavailable map itself, so even if such a class becomes the choice it cannot be
  // confirmed.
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
