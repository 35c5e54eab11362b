/*
 * Shows a banner with the names of the sections that are still loading, and folds it away when
 * they are done. A delay before showing keeps short loads from flashing. The banner stays mounted
 * for a moment after the end, with the last names it had, so that the closing can be seen.
 */
import { useEffect, useRef, useState } from "react"
import { classNames } from "../../ui/classNames.ts"
import { Spinner } from "../../ui/Spinner.tsx"
import { useDelayedSpinner } from "../../ui/useDelayedSpinner.ts"
import { useEditorScreen } from "../model/EditorScreenContext.ts"
import { loadingSections } from "./loadingSections.ts"

/**
 * Slightly longer than the 300 ms of the transition; with less, the banner would vanish before it
 * has folded.
 */
const closingMs = 320

/** Names the sections that still load while the rest can be used already. */
export function LoadingSections() {
  const sections = useEditorScreen(loadingSections)
  const isBusy = useDelayedSpinner(sections.length > 0, { showDelayMs: 180, minVisibleMs: 400 })
  const [isDrawn, setDrawn] = useState(false)
  const lastSections = useRef(sections)
  // An empty list does not overwrite the names, as the closing banner still needs them.
  if (sections.length > 0) lastSections.current = sections

  useEffect(() => {
    if (isBusy) return setDrawn(true)
    const timer = setTimeout(() => setDrawn(false), closingMs)
    // Loading that starts again within the closing time cancels the timer, and the banner stays.
    return () => clearTimeout(timer)
  }, [isBusy])

  if (!isDrawn) return null
  return <LoadingSectionsBanner sections={lastSections.current} open={isBusy && sections.length > 0} />
}

export function LoadingSectionsBanner({
  sections,
  open = true,
}: {
  readonly sections: readonly string[]
  readonly open?: boolean
}) {
  if (sections.length === 0) return null
  return (
    <div
      role="status"
      aria-live="polite"
      aria-hidden={!open}
      className={classNames(
        "grid shrink-0 bg-accent-tint text-sm transition-[grid-template-rows,opacity] duration-300",
        open ? "grid-rows-[1fr] opacity-100" : "grid-rows-[0fr] opacity-0",
      )}
    >
      <div className="overflow-hidden">
        <div className="flex items-center gap-2 px-3 py-1">
          <Spinner size={12} className="text-accent" />
          <span>Loading {joinNames(sections)}…</span>
          <span className="hidden text-muted lg:inline">You can browse classes while the rest finishes.</span>
        </div>
      </div>
    </div>
  )
}

function joinNames(names: readonly string[]): string {
  // Three names give "a, b and c". With a single name the first part is empty and filtered out, so
  // no "and" stands before it.
  return [names.slice(0, -1).join(", "), names.at(-1)].filter(Boolean).join(" and ")
}
