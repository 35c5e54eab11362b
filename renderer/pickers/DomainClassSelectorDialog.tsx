import type { ClassItem } from "../ontology/classItem.ts"
import { type ClassSource, ClassTreePicker } from "./ClassTreePicker.tsx"
import { alreadySelected, IriPicker, type IriPickerProps } from "./IriPicker.tsx"

interface DomainClassSelectorDialogProps extends Omit<IriPickerProps, "title">, ClassSource {
  readonly title?: string
  /** The domains that the property has. */
  readonly selectedDomains?: readonly string[]
}

/** Picks a domain of an annotation property. */
export function DomainClassSelectorDialog(props: DomainClassSelectorDialogProps) {
  const {
    isOpen,
    title = "Domain (intersection)",
    selectedDomains = [],
    onConfirm,
    onClose,
    ...source
  } = props
  if (!isOpen) return null
  return (
    <IriPicker<ClassItem>
      {...{ title, onConfirm, onClose }}
      tabLabel="Select Class"
      iriLabel="Enter IRI for domain:"
      iriPlaceholder="http://example.org/ontology#Pizza"
      iriHint="Enter a valid IRI to restrict this annotation property to entities of this type."
      unavailable={alreadySelected(selectedDomains)}
    >
      {choice => <ClassTreePicker {...source} {...choice} />}
    </IriPicker>
  )
}
