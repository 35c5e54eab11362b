import type { ReactNode } from "react"

/** Stands at the top of an editor's tab: what is shown, and of which entity. */
export function PanelHeading({
  actions,
  children,
}: {
  readonly actions?: ReactNode
  readonly children: ReactNode
}) {
  return (
    <div className="flex h-9 items-center gap-2 pr-3 pl-4">
      <h2 className="min-w-0 flex-1 truncate text-sm text-faint">{children}</h2>
      {actions}
    </div>
  )
}
