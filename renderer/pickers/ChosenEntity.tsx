import { useNameOf } from "../hierarchy/EntityNames.ts"

interface ChosenEntityProps {
  readonly entity: { readonly id: string; readonly label?: string | undefined } | null | undefined
}

/** What is picked, with its IRI: two entities can have one label. */
export function ChosenEntity({ entity }: ChosenEntityProps) {
  const nameOf = useNameOf()
  if (!entity) return null
  return (
    <div role="status" title={entity.id}>
      <div className="truncate">
        Selected: <span className="font-mono text-ink">{nameOf(entity)}</span>
      </div>
      <div className="truncate font-mono text-xs text-faint">{entity.id}</div>
    </div>
  )
}
