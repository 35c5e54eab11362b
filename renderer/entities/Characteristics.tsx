/*
 * Shows a property's characteristics as check boxes and saves each click as a single mutation. A
 * click is held in a local map that overrides the loaded entity until its edit has settled; then
 * the entity's own list decides again.
 */
import { useState } from "react"
import { mutationService } from "../editing/mutationService.ts"
import { characteristicIri, propertyCharacteristics } from "../ontology/propertyItem.ts"
import { CheckBox } from "../ui/CheckBox.tsx"
import type { DescriptionProps } from "./EntityEditor.tsx"

/**
 * An object rather than a bare boolean, so that two clicks with the same value can still be told
 * apart by identity.
 */
interface Click {
  readonly isOn: boolean
}

/** What kind of relation a property is: functional, symmetric and the like. */
export function Characteristics({
  subject,
  entity,
  edits,
  isViewOnly,
  onViewOnlyAction,
}: DescriptionProps<"ObjectProperties" | "DataProperties">) {
  /** A tick shows at once; the reading after its edit takes over. */
  const [clicks, setClicks] = useState<ReadonlyMap<string, Click>>(new Map())
  const { copy, iri, kind } = subject

  const toggleCharacteristic = async (key: string, label: string, isOn: boolean) => {
    if (isViewOnly) return onViewOnlyAction?.()
    const own: Click = { isOn }
    setClicks(before => new Map(before).set(key, own))
    const failure = { title: "Save Failed", text: `Failed to change “${label}”` }
    const type = isOn ? "addCharacteristic" : "deleteCharacteristic"
    await edits.editOrTell(failure, () =>
      mutationService.applyMutations(copy, [{ type, iri, target: characteristicIri(key) }]),
    )
    // Only the latest click on a box may clear its entry. Ticking and quickly unticking leaves the
    // second object in the map: the first edit finds it is not its own and returns the map
    // unchanged, so the box does not jump back.
    setClicks(before =>
      before.get(key) === own ? new Map([...before].filter(([id]) => id !== key)) : before,
    )
  }
  return (
    <fieldset className="mt-2">
      <legend className="flex h-6 items-center pl-4 text-sm font-semibold text-muted">Characteristics</legend>
      <div className="flex flex-wrap gap-x-5 gap-y-1 py-0.5 pr-3 pl-4">
        {propertyCharacteristics
          .filter(({ forDataProperties }) => forDataProperties || kind === "ObjectProperties")
          .map(({ key, label }) => (
            <CheckBox
              key={key}
              label={label}
              checked={clicks.get(key)?.isOn ?? entity.characteristics?.includes(key) ?? false}
              onChange={({ target }) => toggleCharacteristic(key, label, target.checked)}
            />
          ))}
      </div>
    </fieldset>
  )
}
