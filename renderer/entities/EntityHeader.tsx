/*
 * Draws the top of an entity's editor: a large type badge, the name with any actions beside it,
 * and the IRI beneath. Long names and IRIs are cut to one line; the IRI stays readable in full
 * through its tooltip.
 */
import type { ReactNode } from "react"
import type { EntityKind } from "../ontology/entityItem.ts"
import { entityKindLooks } from "../ontology/entityKinds.ts"
import { EntityTypeBadge } from "../ui/EntityTypeIcon.tsx"

/** Who the entity is: kind, name and IRI, with what can be done to it as a whole. */
export function EntityHeader({
  kind,
  label,
  iri,
  actions,
}: {
  readonly kind: EntityKind
  readonly label: string
  readonly iri: string
  readonly actions?: ReactNode
}) {
  // One table lookup by kind feeds both the badge's mark and its tooltip, so the two agree.
  const { type, singular } = entityKindLooks[kind]
  return (
    <header className="flex shrink-0 items-start gap-2.5 bg-surface px-4 pt-2.5 pb-2">
      <EntityTypeBadge type={type} isLarge tooltip={singular} />
      <div className="min-w-0 flex-1 select-text">
        <div className="flex items-center gap-1 pointer-coarse:-my-1">
          <h2 dir="auto" className="truncate text-lg font-semibold">
            {label}
          </h2>
          {actions}
        </div>
        <div title={iri} className="truncate font-mono text-sm text-faint">
          {iri}
        </div>
      </div>
    </header>
  )
}
