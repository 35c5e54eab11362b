import type { ReactNode } from "react"

/**
 * The sections of a description: below each other, and where its own width allows it in two columns. Each section keeps
 * its column, so that it is always found in the same corner.
 */
export function SectionColumns({ first, second }: { readonly first: ReactNode; readonly second: ReactNode }) {
  return (
    <div className="@container">
      <div className="grid-cols-[clamp(560px,50%,704px)_minmax(0,1fr)] gap-x-4 pt-2 pb-6 @min-[960px]:grid">
        <div className="flow-root">{first}</div>
        <div className="flow-root">{second}</div>
      </div>
    </div>
  )
}
