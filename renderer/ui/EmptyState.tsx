/*
 * Centres an icon, a title, a text and a row of actions in one column. Only the title is required;
 * the others bring their wrapper and its spacing only when given.
 */
import type { ReactNode } from "react"
import { classNames } from "./classNames.ts"

/** Tells why nothing is here and what to do about it. */
export function EmptyState({
  icon,
  title,
  actions,
  className,
  children,
}: {
  readonly icon?: ReactNode
  readonly title: ReactNode
  readonly actions?: ReactNode
  readonly className?: string
  readonly children?: ReactNode
}) {
  // The `[&_svg]` selector reaches an svg at any depth, so the icon may come wrapped in other
  // elements.
  return (
    <div
      className={classNames(
        "flex flex-col items-center justify-center gap-1 px-6 py-10 text-center",
        className,
      )}
    >
      {icon && <div className="mb-2 text-faint [&_svg]:icon-picture">{icon}</div>}
      <div className="text-lg font-medium">{title}</div>
      {children && <div className="max-w-96 text-muted">{children}</div>}
      {actions && <div className="mt-3 flex gap-2">{actions}</div>}
    </div>
  )
}
