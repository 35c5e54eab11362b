import { searchPattern } from "../../protocol/searchWords.ts"
import { countLineFeeds } from "./SourceText.ts"
import { type SliceOptions, workInSlices } from "./workInSlices.ts"

interface SearchCallbacks {
  readonly onProgress: (percent: number) => void
  /** The lines, counted from 0, that contain the term. */
  readonly onDone: (matches: readonly number[]) => void
}

/** Looks for a term in every line of a text, a little at a time. */
export function searchLines(
  text: string,
  term: string,
  isCaseSensitive: boolean,
  { onProgress, onDone }: SearchCallbacks,
  options?: SliceOptions,
): { cancel(): void } {
  const pattern = searchPattern(term, isCaseSensitive)
  const matches: number[] = []
  let lineCount = 0
  let line = 0
  let start = 0
  return workInSlices(
    () => {
      const end = text.indexOf("\n", start)
      if (text.slice(start, end < 0 ? text.length : end).search(pattern) >= 0) matches.push(line)
      line++
      start = end + 1
      return end >= 0
    },
    {
      onPause() {
        lineCount ||= line + 1 + countLineFeeds(text, start)
        onProgress(Math.floor((line / lineCount) * 100))
      },
      onDone: () => onDone(matches),
    },
    options,
  )
}

/** The matches that the list of results shows: the block of them that holds the current one. */
export function matchListWindow(total: number, current: number, size = 500): { start: number; end: number } {
  if (total <= size) return { start: 0, end: total }
  const start = Math.floor(Math.min(Math.max(current, 0), total - 1) / size) * size
  return { start, end: Math.min(start + size, total) }
}
