/*
 * Picks one property from a tree and reports its IRI together with a flag for the inverse. The
 * chosen node and the flag are separate state, and the flag also decides whether the unavailable
 * entries apply. Both are combined only in the status line and on confirming.
 */
import { useState } from "react"
import { useNameOf } from "../hierarchy/EntityNames.ts"
import { findNode } from "../ontology/entityTree.ts"
import type { PropertyItem } from "../ontology/propertyItem.ts"
import { CheckBox } from "../ui/CheckBox.tsx"
import { whileOpen } from "../ui/whileOpen.tsx"
import type { CreateInTree } from "./NewEntityBar.tsx"
import { PickerFrame } from "./PickerFrame.tsx"
import { TreePicker } from "./TreePicker.tsx"
import type { SearchedOntology } from "./useTreeSearch.ts"

interface PropertySelectorDialogProps extends SearchedOntology {
  readonly onClose: () => void
  readonly onConfirm: (propertyIri: string, isInverse: boolean) => unknown
  /** Of object or of data properties. */
  readonly objectPropertyHierarchy: readonly PropertyItem[]
  readonly title: string
  readonly subtitle?: string | undefined
  /**
   * Selects the kind of entity for the tree, object by default. It does not affect the check box,
   * which showInverseOption alone controls and which is shown unless that is false.
   */
  readonly propertyType?: "object" | "data"
  readonly initialSelectedId?: string | undefined
  readonly initialIsInverse?: boolean
  readonly showInverseOption?: boolean
  /** Properties that cannot be chosen, with the reason; their inverses can. */
  readonly unavailable?: ReadonlyMap<string, string>
  readonly onAddProperty?: CreateInTree | undefined
  readonly onRefresh?: () => unknown
}

/** Picks one object or data property, or the inverse of an object property. */
export const PropertySelectorDialog = whileOpen(OpenDialog)

function OpenDialog(props: PropertySelectorDialogProps) {
  const { objectPropertyHierarchy: tree, propertyType = "object" } = props
  // The initializer is a function, so the tree is searched once on mounting and not on each
  // render. An id that is not found in the tree given at that time leaves nothing chosen.
  const [chosen, setChosen] = useState(() => findNode(tree, props.initialSelectedId ?? "") ?? null)
  const [isInverse, setInverse] = useState(props.initialIsInverse ?? false)
  // Ticking the inverse lifts the restrictions, for the tree as well as for confirming. Unticking
  // it brings them back: a property chosen meanwhile stays selected, but cannot be confirmed if it
  // is unavailable.
  const unavailable = isInverse ? undefined : props.unavailable
  const nameOf = useNameOf()
  // Stays null without a choice. For hasParent the status reads 'hasParent', or inverse
  // ('hasParent') when the box is ticked.
  const name = chosen && `'${nameOf(chosen)}'`
  // The null check inside onConfirm repeats the one in canConfirm because the type of the chosen
  // node has to be narrowed there.
  return (
    <PickerFrame
      title={props.title}
      subtitle={props.subtitle}
      canConfirm={chosen !== null && !unavailable?.has(chosen.id)}
      onConfirm={() => chosen && props.onConfirm(chosen.id, isInverse)}
      onClose={props.onClose}
      status={
        chosen && (
          <div role="status" title={chosen.id} className="truncate">
            Selected: <span className="font-mono text-ink">{isInverse ? `inverse (${name})` : name}</span>
          </div>
        )
      }
    >
      <TreePicker
        kind={propertyType === "object" ? "ObjectProperties" : "DataProperties"}
        tree={tree}
        copy={props.copy}
        selected={chosen}
        onSelect={setChosen}
        {...(unavailable && { unavailable })}
        onAdd={props.onAddProperty}
        onRefresh={props.onRefresh}
      />
      {(props.showInverseOption ?? true) && (
        <CheckBox
          className="border-t border-line px-4 pt-2"
          label="Inverse Property"
          checked={isInverse}
          onChange={event => setInverse(event.target.checked)}
        />
      )}
    </PickerFrame>
  )
}
