import { RefreshCw, Trash2 } from "lucide-react"
import { useState } from "react"
import type { EntityName } from "../../protocol/entities.ts"
import { useNameOf } from "../hierarchy/EntityNames.ts"
import { addCommands } from "../hierarchy/hierarchyCommands.ts"
import type { EntityKind } from "../ontology/entityItem.ts"
import { commandName } from "../ui/command.ts"
import { IconButton } from "../ui/IconButton.tsx"
import { NewEntityForm } from "./NewEntityForm.tsx"

/** Gives what was created, for the picker to choose it; rejects when nothing was. */
export type CreateInTree = (
  placement: "subclass" | "sibling",
  referenceIri: string | undefined,
  name: string,
  label?: string,
) => Promise<EntityName | undefined>

interface NewEntityBarProps {
  readonly kind: EntityKind
  readonly selected: { readonly id: string; readonly label: string } | null
  readonly onAdd?: CreateInTree | undefined
  /** The class whose instances new individuals are. */
  readonly instanceOf?: string | undefined
  readonly onDelete?: (() => unknown) | undefined
  readonly onRefresh?: (() => unknown) | undefined
}

interface BarTexts {
  readonly noun: string
  readonly child: string
  readonly top: string
  readonly deleted: string
}

const texts: Readonly<Partial<Record<EntityKind, BarTexts>>> = {
  Classes: { noun: "class", child: "subclass", top: "owl:Thing", deleted: "entity" },
  ObjectProperties: {
    noun: "object property",
    child: "subproperty",
    top: "owl:topObjectProperty",
    deleted: "property",
  },
  DataProperties: {
    noun: "data property",
    child: "subproperty",
    top: "owl:topDataProperty",
    deleted: "property",
  },
  Individuals: { noun: "individual", child: "instance", top: "class", deleted: "individual" },
}

/** What creates or deletes an entity without leaving the picker that needs it. */
export function NewEntityBar(props: NewEntityBarProps) {
  const { kind, selected, onAdd, onDelete, onRefresh } = props
  const [placement, setPlacement] = useState<"subclass" | "sibling" | null>(null)
  const text = texts[kind]
  const nameOf = useNameOf()
  if (!text) return null
  const reference = selected ? nameOf(selected) : text.top
  const caption =
    kind === "Individuals"
      ? `New instance of ${props.instanceOf ?? text.top}:`
      : `New ${selected && placement === "sibling" ? placement : text.child} of ${reference}:`
  return (
    <>
      <div role="toolbar" aria-label="New entities" className="flex px-2 pt-1">
        {onAdd &&
          addCommands[kind].map(command => (
            <IconButton
              key={command.mode}
              label={commandName(command, { kind, viewMode: "asserted", entity: selected })}
              icon={<command.icon size={15} />}
              pressed={placement === command.mode}
              onClick={() => setPlacement(command.mode === "individual" ? "sibling" : command.mode)}
            />
          ))}
        {onDelete && (
          <IconButton
            label={`Delete selected ${text.deleted}`}
            icon={<Trash2 size={15} />}
            danger
            disabled={!selected}
            onClick={() => onDelete()}
          />
        )}
        {onRefresh && (
          <IconButton label="Refresh" icon={<RefreshCw size={14} />} onClick={() => onRefresh()} />
        )}
      </div>
      {placement && onAdd && (
        <NewEntityForm
          key={placement}
          caption={caption}
          placeholder={`Enter ${text.noun} name...`}
          onCreate={(...typed) =>
            selected ? onAdd(placement, selected.id, ...typed) : onAdd("sibling", undefined, ...typed)
          }
          onClose={() => setPlacement(null)}
        />
      )}
    </>
  )
}
