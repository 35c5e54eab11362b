import { type ReactNode, useState } from "react"
import { Field } from "../ui/Field.tsx"
import { IriInput } from "../ui/IriInput.tsx"
import { Tabs } from "../ui/Tabs.tsx"
import { ChosenEntity } from "./ChosenEntity.tsx"
import { PickerFrame } from "./PickerFrame.tsx"

/** What every picker of an annotation property's relations is given by its opener. */
export interface IriPickerProps {
  readonly isOpen: boolean
  readonly onClose: () => void
  readonly onConfirm: (iri: string) => unknown
  readonly title: string
}

interface IriPickerParts<Item> extends Omit<IriPickerProps, "isOpen"> {
  /** Of the tab with the tree or list. */
  readonly tabLabel: string
  readonly iriLabel: string
  readonly iriPlaceholder: string
  readonly iriHint: string
  /** Entities that cannot be chosen, with the reason. */
  readonly unavailable: ReadonlyMap<string, string>
  readonly children: (choice: {
    readonly selected: Item | null
    readonly onSelect: (item: Item) => void
    readonly unavailable: ReadonlyMap<string, string>
  }) => ReactNode
}

/** Picks an entity, or takes any IRI. Only the tab that is shown counts. */
export function IriPicker<Item extends { readonly id: string; readonly label: string }>(
  props: IriPickerParts<Item>,
) {
  const { unavailable } = props
  const [tab, setTab] = useState<"select" | "iri">("select")
  const [chosen, setChosen] = useState<Item | null>(null)
  const [iri, setIri] = useState("")
  const isList = tab === "select"
  const choice = isList ? (chosen && !unavailable.has(chosen.id) ? chosen.id : "") : iri.trim()
  return (
    <PickerFrame
      title={props.title}
      canConfirm={choice !== ""}
      onConfirm={() => props.onConfirm(choice)}
      onClose={props.onClose}
      typedText={iri}
      status={isList && choice && <ChosenEntity entity={chosen} />}
    >
      <Tabs
        label="How to choose"
        tabs={[
          { id: "select", label: props.tabLabel },
          { id: "iri", label: "Edit raw IRI" },
        ]}
        selected={tab}
        onSelect={setTab}
      />
      {/* Hidden, not gone: whoever looks at the other tab finds search and tree as they were. */}
      <div className={isList ? "flex min-h-0 flex-1 flex-col" : "hidden"}>
        {props.children({ selected: chosen, onSelect: setChosen, unavailable })}
      </div>
      {!isList && (
        <Field label={props.iriLabel} hint={props.iriHint} className="p-4">
          {field => (
            <IriInput
              {...field}
              autoFocus
              placeholder={props.iriPlaceholder}
              value={iri}
              onChange={event => setIri(event.target.value)}
            />
          )}
        </Field>
      )}
    </PickerFrame>
  )
}

export function alreadySelected(iris: readonly string[]): ReadonlyMap<string, string> {
  return new Map(iris.map(iri => [iri, "already selected"]))
}
