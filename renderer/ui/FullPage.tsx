import type { ReactNode } from "react"
import { ScreenTitle } from "./ScreenTitle.tsx"

/** A page with one thing to say, in the middle of the window. */
export function FullPage({
  icon,
  title,
  children,
}: {
  readonly icon: ReactNode
  readonly title: string
  readonly children?: ReactNode
}) {
  return (
    <main className="flex h-full items-center justify-center overflow-auto p-6">
      <div className="flex max-h-full w-[520px] flex-col items-center gap-3 text-center">
        <span className="text-faint">{icon}</span>
        <ScreenTitle className="text-xl">{title}</ScreenTitle>
        {children}
      </div>
    </main>
  )
}
