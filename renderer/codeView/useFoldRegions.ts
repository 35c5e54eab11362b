/*
 * Keeps the fold regions of a source text up to date. Each new source or format cancels the
 * waiting timer or the running search and starts over, while the earlier regions are returned
 * until the next ones are reported.
 */
import { useEffect, useState } from "react"
import { computeFoldRegions, type FoldRegions } from "./folding.ts"
import type { SourceText } from "./SourceText.ts"

const FOLD_DEBOUNCE_MS = 300
/** A longer text is looked through only when typing pauses. */
const longText = 500_000

const none: FoldRegions = new Map()

export function useFoldRegions(source: SourceText, format: string): FoldRegions {
  const [regions, setRegions] = useState(none)
  useEffect(() => {
    let search: { cancel(): void } | undefined
    const timer = setTimeout(
      () => {
        search = computeFoldRegions(source, format, setRegions)
      },
      source.length > longText ? FOLD_DEBOUNCE_MS : 0,
    )
    return () => {
      clearTimeout(timer)
      search?.cancel()
    }
  }, [source, format])
  return regions
}
