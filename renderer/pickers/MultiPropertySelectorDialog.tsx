import { useState } from "react"
import type { PropertyItem } from "../ontology/propertyItem.ts"
import { Tabs } from "../ui/Tabs.tsx"
import { whileOpen } from "../ui/whileOpen.tsx"
import { ChosenEntities } from "./ChosenEntities.tsx"
import { PickerFrame } from "./PickerFrame.tsx"
import type { PropertySource } from "./pickerSources.ts"
import { TreePicker } from "./TreePicker.tsx"
import { entitiesOf, useSelection } from "./useSelection.ts"

interface MultiPropertySelectorDialogProps extends PropertySource {
  readonly onClose: () => void
  /** Takes the IRIs in the order in which they were picked. */
  readonly onConfirm: (iris: readonly string[]) => unknown
  readonly expandedNodes?: readonly string[]
  readonly onToggleNode?: (id: string) => unknown
  readonly title?: string
  readonly minSelection?: number
  readonly initialSelectedIds?: readonly string[]
  /** The property that is being edited: none is disjoint with itself. */
  readonly currentPropertyIri?: string
}

/** Picks several object and data properties. */
export const MultiPropertySelectorDialog = whileOpen(OpenDialog)

function OpenDialog({
  title = "Select Properties",
  minSelection = 1,
  initialSelectedIds = [],
  currentPropertyIri,
  onConfirm,
  onClose,
  ...props
}: MultiPropertySelectorDialogProps) {
  const { objectProperties, dataProperties } = props
  const isIn = (list: readonly PropertyItem[]) => list.some(({ id }) => initialSelectedIds.includes(id))
  const [tab, setTab] = useState<"object" | "data">(
    isIn(dataProperties) && !isIn(objectProperties) ? "data" : "object",
  )
  const { items, ids, toggle } = useSelection<{ readonly id: string; readonly label: string }>(
    entitiesOf(initialSelectedIds, iri =>
      [...objectProperties, ...dataProperties].find(({ id }) => id === iri),
    ),
  )
  const [current, setCurrent] = useState<PropertyItem | null>(null)
  const isDisjointWithItself =
    /disjoint/i.test(title) && currentPropertyIri !== undefined && ids.includes(currentPropertyIri)
  const noun = minSelection === 1 ? "property" : "properties"
  const shown =
    tab === "object"
      ? {
          kind: "ObjectProperties" as const,
          tree: props.objectPropertyHierarchy ?? objectProperties,
          onAdd: props.onAddObjectProperty,
        }
      : {
          kind: "DataProperties" as const,
          tree: props.dataPropertyHierarchy ?? dataProperties,
          onAdd: props.onAddDataProperty,
        }

  return (
    <PickerFrame
      title={title}
      confirmLabel={`Confirm (${items.length})`}
      canConfirm={items.length >= minSelection && !isDisjointWithItself}
      onConfirm={() => onConfirm(ids)}
      onClose={onClose}
      status={
        isDisjointWithItself
          ? "Cannot make a property disjoint with itself"
          : `Select at least ${minSelection} ${noun} for the key`
      }
    >
      <ChosenEntities
        heading="Selected Properties"
        empty="No properties selected"
        items={items}
        onRemove={toggle}
      />
      <Tabs
        label="Kind of property"
        tabs={[
          { id: "object", label: `Object Properties (${objectProperties.length})` },
          { id: "data", label: `Data Properties (${dataProperties.length})` },
        ]}
        selected={tab}
        onSelect={id => {
          setTab(id)
          setCurrent(null)
        }}
      />
      <TreePicker
        key={tab}
        {...shown}
        copy={props.copy}
        expandedNodes={props.onToggleNode && props.expandedNodes}
        onToggleNode={props.onToggleNode}
        onDelete={props.onDeleteProperty}
        selected={current}
        onSelect={setCurrent}
        checkedIds={ids}
        onCheck={toggle}
      />
    </PickerFrame>
  )
}
