import type { ReactNode } from "react"
import type { EntityKind } from "../ontology/entityItem.ts"
import { entityKindLooks } from "../ontology/entityKinds.ts"
import { classNames } from "../ui/classNames.ts"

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
  const { icon: Icon, ink, tint, singular } = entityKindLooks[kind]
  return (
    <header className="flex shrink-0 items-start gap-2.5 bg-surface px-4 pt-2.5 pb-2">
      <span
        title={singular}
        className={classNames("mt-px flex size-5 shrink-0 items-center justify-center rounded-sm", ink, tint)}
      >
        <Icon size={13} strokeWidth={2.25} />
      </span>
      <div className="min-w-0 flex-1 select-text">
        <h2 className="truncate text-lg font-semibold">{label}</h2>
        <div title={iri} className="truncate font-mono text-sm text-faint">
          {iri}
        </div>
      </div>
      {actions}
    </header>
  )
}
