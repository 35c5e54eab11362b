/*
 * Lets the user choose a super-property for an annotation property, from a tree or by typing an
 * IRI. The reasons that block entries are gathered first and given to IriPicker, which passes its
 * selection props on to the tree through the child function.
 */
import { builtinAnnotationProperties, type IriOption, withOwnEntries } from "../ontology/datatypes.ts"
import type { PropertyItem } from "../ontology/propertyItem.ts"
import { alreadySelected, IriPicker, type IriPickerProps } from "./IriPicker.tsx"
import { TreePicker } from "./TreePicker.tsx"
import type { SearchedOntology } from "./useTreeSearch.ts"

interface SuperPropertySelectorDialogProps extends IriPickerProps, SearchedOntology {
  readonly annotationPropertyHierarchy: readonly PropertyItem[]
  readonly currentPropertyId?: string
  /** The super-properties that the property has. */
  readonly selectedSuperproperties?: readonly string[]
}

/** Picks a super-property of an annotation property. */
export function SuperPropertySelectorDialog(props: SuperPropertySelectorDialogProps) {
  // The ontology copy is taken out of the frame props because the tree needs it, not IriPicker.
  const {
    isOpen,
    annotationPropertyHierarchy,
    copy,
    currentPropertyId,
    selectedSuperproperties = [],
    ...frame
  } = props
  if (!isOpen) return null
  // A new map is made so that adding the current property does not alter the one that
  // alreadySelected returned.
  const unavailable = new Map(alreadySelected(selectedSuperproperties))
  // Keeps a property from being picked as its own super-property. As this is set last, its reason
  // replaces an earlier one for the same IRI.
  if (currentPropertyId) unavailable.set(currentPropertyId, "current property")
  return (
    <IriPicker<IriOption>
      {...frame}
      tabLabel="Select Property"
      iriLabel="Enter IRI for superproperty:"
      iriPlaceholder="http://www.w3.org/2000/01/rdf-schema#label"
      iriHint="Enter a valid annotation property IRI to add as a superproperty."
      unavailable={unavailable}
    >
      {choice => (
        <TreePicker
          {...choice}
          kind="AnnotationProperties"
          copy={copy}
          tree={withOwnEntries(builtinAnnotationProperties, annotationPropertyHierarchy)}
        />
      )}
    </IriPicker>
  )
}
