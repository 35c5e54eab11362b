import type { ReactNode } from "react"
import { ScreenTitle } from "../ui/ScreenTitle.tsx"

/** The head of a screen: where the user is, and what can be done here. On a phone the actions have a line of their own. */
export function ScreenHeader({
  leading,
  title,
  subtitle,
  children,
}: {
  /** A logo or the way back. */
  readonly leading: ReactNode
  readonly title: string
  readonly subtitle: ReactNode
  /** The actions at the right end. */
  readonly children: ReactNode
}) {
  return (
    <header className="flex shrink-0 items-center gap-3 border-b border-line bg-surface px-5 py-2.5 max-md:flex-wrap max-md:gap-y-2">
      {leading}
      <div className="min-w-0 flex-1">
        <ScreenTitle className="truncate text-lg" title={title}>
          {title}
        </ScreenTitle>
        <div className="truncate text-sm text-faint max-md:whitespace-normal">{subtitle}</div>
      </div>
      <div className="flex shrink-0 items-center gap-1.5 max-md:w-full max-md:flex-wrap max-md:justify-between">
        {children}
      </div>
    </header>
  )
}
