import type { ReactNode } from "react"

/**
 * The sections of a description: below each other, and where its own width allows it in two columns. Each section keeps
 * its column, so that it is always found in the same corner.
 */
export function SectionColumns({ first, second }: { readonly first: ReactNode; readonly second: ReactNode }) {
  return (
    <div className="flex flex-wrap gap-x-4 pt-2 pb-6">
      {/* Side by side the second column takes all that is left; below each other each fills its line. */}
      <div className="flow-root min-w-0 grow basis-[clamp(560px,50%,704px)]">{first}</div>
      <div className="flow-root min-w-0 grow-[9999] basis-96">{second}</div>
    </div>
  )
}
