import { Plus } from "lucide-react"
import type { ReactNode } from "react"
import { Button } from "../../ui/Button.tsx"

/** The title of a list, with the way to a new entry. */
export function PanelHeader({
  title,
  addLabel,
  onAdd,
  children,
}: {
  readonly title: ReactNode
  readonly addLabel: string
  readonly onAdd?: (() => void) | undefined
  readonly children?: ReactNode
}) {
  return (
    <div className="flex min-h-9 shrink-0 flex-wrap items-center gap-x-3 px-4 py-1">
      <h2 className="min-w-0 flex-1 font-semibold">{title}</h2>
      {children}
      {onAdd && (
        <Button size="small" look="quiet" icon={<Plus size={14} />} onClick={onAdd}>
          {addLabel}
        </Button>
      )}
    </div>
  )
}
