import type { ReactNode } from "react"
import { classNames } from "../ui/classNames.ts"

/**
 * The sections of a description: below each other, and where its own width allows it in two columns. Each section keeps
 * its column, so that it is always found in the same corner. A column is as high as the pane: its long lists share what room there is.
 */
export function SectionColumns({ first, second }: { readonly first: ReactNode; readonly second: ReactNode }) {
  return (
    <div className="@container/columns">
      <div className="flex flex-wrap gap-x-4 pt-2 pb-6">
        {/* Side by side the second column takes all that is left; below each other each fills its line. */}
        <div className={classNames(column, "grow basis-[clamp(560px,50%,704px)]")}>{first}</div>
        <div className={classNames(column, "grow-[9999] basis-96")}>{second}</div>
      </div>
    </div>
  )
}

const column =
  "flow-root min-w-0 @[960px]/columns:flex @[960px]/columns:max-h-[calc(100cqh-2rem)] @[960px]/columns:flex-col"
