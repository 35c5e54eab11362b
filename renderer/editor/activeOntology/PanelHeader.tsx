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
    <div className="flex min-h-9 shrink-0 flex-wrap items-center gap-x-2 px-4 py-1">
      <h2 className="font-semibold">{title}</h2>
      {onAdd && (
        // Here the keyboard goes on after an entry that is gone.
        <Button size="small" look="quiet" icon={<Plus size={13} />} data-focus-home onClick={onAdd}>
          {addLabel}
        </Button>
      )}
      {children}
    </div>
  )
}
