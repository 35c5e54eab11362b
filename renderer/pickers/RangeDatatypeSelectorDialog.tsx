/*
 * Lets the user choose a range either from a tree of datatypes or by typing an IRI. IriPicker
 * supplies the frame and passes its selection props to the child function, which spreads them into
 * the tree.
 */
import type { DatatypeItem } from "../ontology/datatypeItem.ts"
import { annotationRangeDatatypes, type IriOption, withOwnEntries } from "../ontology/datatypes.ts"
import { alreadySelected, IriPicker, type IriPickerProps } from "./IriPicker.tsx"
import { TreePicker } from "./TreePicker.tsx"

interface RangeDatatypeSelectorDialogProps extends IriPickerProps {
  /**
   * Entries to offer along with the fixed list of annotation range datatypes; may be left out.
   */
  readonly datatypes?: readonly DatatypeItem[]
  /** The ranges that the property has. */
  readonly selectedRanges?: readonly string[]
}

/** Picks a range of an annotation property. */
export function RangeDatatypeSelectorDialog(props: RangeDatatypeSelectorDialogProps) {
  // What this dialog uses itself is taken out here, and the rest goes on to IriPicker unchanged.
  const { isOpen, datatypes = [], selectedRanges = [], ...frame } = props
  // Returning null while closed unmounts the picker, so its React state starts afresh at the next
  // opening.
  if (!isOpen) return null
  return (
    <IriPicker<IriOption>
      {...frame}
      tabLabel="Select Datatype"
      iriLabel="Enter IRI for range:"
      iriPlaceholder="http://www.w3.org/2001/XMLSchema#string"
      iriHint="Enter a valid IRI to specify the range for this annotation property. This can be a datatype IRI (e.g., xsd:string) or any other valid IRI."
      unavailable={alreadySelected(selectedRanges)}
    >
      {choice => (
        <TreePicker
          {...choice}
          kind="Datatypes"
          tree={withOwnEntries(annotationRangeDatatypes, datatypes)}
          searchesIris
        />
      )}
    </IriPicker>
  )
}
