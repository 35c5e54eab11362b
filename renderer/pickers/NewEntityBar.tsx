import { Trash2 } from "lucide-react"
import { useState } from "react"
import type { EntityKind } from "../entities/entityItem.ts"
import { addButtons } from "../hierarchy/HierarchyHeader.tsx"
import { IconButton } from "../ui/IconButton.tsx"
import { NewEntityForm } from "./NewEntityForm.tsx"

/** Rejects when nothing was created. */
export type CreateInTree = (
  placement: "subclass" | "sibling",
  referenceIri: string | undefined,
  name: string,
) => Promise<void>

interface NewEntityBarProps {
  readonly kind: EntityKind
  readonly selected: { readonly id: string; readonly label: string } | null
  readonly onAdd: CreateInTree | undefined
  readonly onDelete: (() => unknown) | undefined
}

const texts: Readonly<Partial<Record<EntityKind, Record<"noun" | "subclass" | "top", string>>>> = {
  Classes: { noun: "class", subclass: "subclass", top: "owl:Thing" },
  ObjectProperties: { noun: "object property", subclass: "sub property", top: "owl:topObjectProperty" },
  DataProperties: { noun: "data property", subclass: "sub property", top: "owl:topDataProperty" },
}

/** What creates or deletes an entity without leaving the picker that needs it. */
export function NewEntityBar({ kind, selected, onAdd, onDelete }: NewEntityBarProps) {
  const [placement, setPlacement] = useState<"subclass" | "sibling" | null>(null)
  const text = texts[kind]
  if (!text) return null
  return (
    <>
      <div role="toolbar" aria-label="New entities" className="flex px-2 pt-1">
        {onAdd &&
          addButtons(kind, "asserted", selected?.label).map(({ mode, name, icon }) => (
            <IconButton
              key={mode}
              label={name}
              icon={icon}
              pressed={placement === mode}
              onClick={() => setPlacement(mode === "individual" ? null : mode)}
            />
          ))}
        {onDelete && (
          <IconButton
            label="Delete selected entity"
            icon={<Trash2 size={15} />}
            danger
            disabled={!selected}
            onClick={() => onDelete()}
          />
        )}
      </div>
      {placement && onAdd && (
        <NewEntityForm
          key={placement}
          caption={`New ${placement === "sibling" ? placement : text.subclass} of ${selected?.label ?? text.top}:`}
          placeholder={`Enter ${text.noun} name...`}
          onCreate={name =>
            selected ? onAdd(placement, selected.id, name) : onAdd("sibling", undefined, name)
          }
          onClose={() => setPlacement(null)}
        />
      )}
    </>
  )
}
