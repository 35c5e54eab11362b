import { shortIriName } from "../core/iriNames.ts"
import { useNameOf } from "../hierarchy/EntityNames.ts"

interface ChosenEntityProps {
  readonly entity: { readonly id: string; readonly label?: string | undefined } | null | undefined
}

/** What is picked, with its IRI: two entities can have one label. */
export function ChosenEntity({ entity }: ChosenEntityProps) {
  const nameOf = useNameOf()
  if (!entity) return null
  const { id, label } = entity
  return (
    <div role="status" title={id}>
      <div className="truncate">
        Selected:{" "}
        <span className="font-mono text-ink">{nameOf({ id, label: label || shortIriName(id) })}</span>
      </div>
      <div className="truncate font-mono text-xs text-faint">{id}</div>
    </div>
  )
}
