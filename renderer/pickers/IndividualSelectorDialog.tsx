import { useState } from "react"
import type { EntityName } from "../../protocol/entities.ts"
import { countOf } from "../core/countOf.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import { SimpleConfirmDialog } from "../dialogs/SimpleConfirmDialog.tsx"
import { useNameOf } from "../hierarchy/EntityNames.ts"
import type { IndividualItem } from "../ontology/individualItem.ts"
import { whileOpen } from "../ui/whileOpen.tsx"
import { ChosenEntities } from "./ChosenEntities.tsx"
import { PickerFrame } from "./PickerFrame.tsx"
import { TreePicker } from "./TreePicker.tsx"
import { entitiesOf, useSelection } from "./useSelection.ts"

interface IndividualSelectorDialogProps {
  readonly onClose: () => void
  /** Takes the individuals in the order in which they were picked. */
  readonly onConfirm: (individuals: readonly IndividualItem[]) => unknown
  readonly individuals: readonly IndividualItem[]
  /** With it the search finds individuals that the list lacks. */
  readonly copy?: OntologyCopy | undefined
  readonly title?: string
  /** The class whose instances are chosen. */
  readonly classLabel?: string | undefined
  readonly excludeIndividualIds?: readonly string[]
  /** 0 allows to confirm without any. */
  readonly minSelection?: number
  readonly initialSelectedIds?: readonly string[]
  readonly onAddIndividual?: (name: string, label?: string) => Promise<unknown>
  readonly onDeleteIndividual?: (iri: string) => Promise<unknown>
}

/** Picks several individuals. */
export const IndividualSelectorDialog = whileOpen(OpenDialog)

function OpenDialog(props: IndividualSelectorDialogProps) {
  const { individuals, title = "Select Individuals", classLabel, excludeIndividualIds = [] } = props
  const { minSelection = 1, initialSelectedIds = [], onAddIndividual, onDeleteIndividual } = props
  const { items, ids, toggle, remove } = useSelection<IndividualItem>(
    entitiesOf(initialSelectedIds, iri => individuals.find(({ id }) => id === iri)),
  )
  const [current, setCurrent] = useState<IndividualItem | null>(items[0] ?? null)
  const [shown, setShown] = useState<readonly EntityName[]>(individuals)
  const [deleted, setDeleted] = useState<IndividualItem | null>(null)

  const nameOf = useNameOf()
  const excluded = new Set(excludeIndividualIds)
  const available = shown.filter(({ id }) => !excluded.has(id)).length
  const added = shown.length - available
  const status = [
    `${countOf(available, "individual")} available`,
    added > 0 && ` (${added} already added)`,
    minSelection > 1 && ` • Select at least ${minSelection}`,
  ]

  const deleteIndividual = async ({ id }: IndividualItem) => {
    try {
      await onDeleteIndividual?.(id)
    } catch (error) {
      // The opener has told the user.
      return console.error("Failed to delete an individual:", error)
    }
    setCurrent(null)
    remove(id)
  }

  return (
    <PickerFrame
      title={title}
      subtitle={classLabel && `Instances of ${classLabel}`}
      confirmLabel={initialSelectedIds.length > 0 ? "Save" : `Add (${items.length})`}
      canConfirm={items.length >= minSelection}
      onConfirm={() => props.onConfirm(items)}
      onClose={props.onClose}
      status={status.filter(Boolean).join("")}
    >
      <ChosenEntities
        heading="Selected Individuals"
        empty="Click individuals below to select them"
        items={items}
        onRemove={toggle}
      />
      <TreePicker
        kind="Individuals"
        tree={individuals}
        copy={props.copy}
        searchesIris
        onSearched={setShown}
        selected={current}
        onSelect={setCurrent}
        checkedIds={ids}
        onCheck={toggle}
        unavailable={new Map(excludeIndividualIds.map(id => [id, "Already added"]))}
        instanceOf={classLabel}
        onAdd={
          onAddIndividual &&
          (async (_placement, _reference, ...typed) => {
            await onAddIndividual(...typed)
            return undefined
          })
        }
        onDelete={onDeleteIndividual && (() => setDeleted(current))}
      />
      <SimpleConfirmDialog
        isOpen={deleted !== null}
        danger
        isUndoable
        title="Delete individual"
        message={`Are you sure you want to delete "${deleted && nameOf(deleted)}"?`}
        confirmLabel="Delete"
        onConfirm={() => deleted && void deleteIndividual(deleted)}
        onClose={() => setDeleted(null)}
      />
    </PickerFrame>
  )
}
