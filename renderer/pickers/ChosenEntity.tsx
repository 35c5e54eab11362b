import { shortIriName } from "../core/iriNames.ts"

interface ChosenEntityProps {
  readonly entity: { readonly id: string; readonly label?: string | undefined } | null | undefined
}

/** What is picked, with its IRI: two entities can have one label. */
export function ChosenEntity({ entity }: ChosenEntityProps) {
  if (!entity) return null
  return (
    <div role="status" title={entity.id}>
      <div className="truncate">
        Selected: <span className="font-mono text-ink">{entity.label || shortIriName(entity.id)}</span>
      </div>
      <div className="truncate font-mono text-xs text-faint">{entity.id}</div>
    </div>
  )
}
