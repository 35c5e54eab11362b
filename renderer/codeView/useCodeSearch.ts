/*
 * Turns what is typed into a search field into the matching lines of a source text, and keeps the
 * user's place among them. The input becomes the term after a pause, the term starts a search that
 * can be cancelled, and the end of that search fills the results. When only the source changes,
 * the old results stay until the repeated search replaces them; another term or case setting
 * empties them at once.
 */
import { useEffect, useRef, useState } from "react"
import type { SourceText } from "./SourceText.ts"
import { searchLines } from "./searchLines.ts"

const SEARCH_DEBOUNCE_MS = 400
const progressRestMs = 500

interface Results {
  /** The search has ended. */
  readonly isComplete: boolean
  readonly matches: readonly number[]
  /** Index into the matches. */
  readonly current: number
  readonly isListOpen: boolean
  /** Another object whenever the current match is to come into sight. */
  readonly shown: object
}

const nothing: Results = { isComplete: false, matches: [], current: 0, isListOpen: false, shown: {} }

export type CodeSearch = ReturnType<typeof useCodeSearch>

/** The search in a source text. It ends with each typed change and another format, and goes on when the text is refreshed. */
export function useCodeSearch(source: SourceText, format: string, isTyped: boolean) {
  const [input, setInput] = useState("")
  const [term, setTerm] = useState("")
  const [isCaseSensitive, setCaseSensitive] = useState(false)
  const [results, setResults] = useState(nothing)
  /** How much has been searched; null while nothing is. */
  const [progress, setProgress] = useState<number | null>(null)

  const clear = () => {
    // Input and term are emptied together: with the input alone, the old term would stay in force
    // until the debounce ran out.
    setInput("")
    setTerm("")
    setResults(nothing)
    setProgress(null)
  }

  const [searched, setSearched] = useState({ source, format })
  // Setting state while rendering makes React render again at once, so the stored pair has to
  // change in the same pass or this would loop.
  if (searched.source !== source || searched.format !== format) {
    setSearched({ source, format })
    if (isTyped || searched.format !== format) clear()
    // The lines found are those of the text before.
    else setResults(known => ({ ...known, matches: known.matches.filter(line => line < source.lineCount) }))
  }

  useEffect(() => {
    const timer = setTimeout(() => setTerm(input), SEARCH_DEBOUNCE_MS)
    return () => clearTimeout(timer)
  }, [input])

  /** What the results are for. */
  const found = useRef("")
  useEffect(() => {
    const search = term && `${isCaseSensitive} ${term}`
    // The key joins case setting and term, as in "false owl". A new key empties `found` until its
    // search is done, so one that was cut short does not count as a repeat.
    const isAgain = search === found.current
    if (!isAgain) setResults(nothing)
    found.current = isAgain ? search : ""
    setProgress(term ? 0 : null)
    if (!term) return
    let resting: ReturnType<typeof setTimeout> | undefined
    const running = searchLines(source.text, term, isCaseSensitive, {
      onProgress: setProgress,
      onDone(matches) {
        found.current = search
        // A repeat keeps the place within the new bounds: with `current` at 7, five matches give 4
        // and none give 0. The same `shown` object means that the view does not jump.
        setResults(({ current, isListOpen, shown }) =>
          isAgain
            ? {
                isComplete: true,
                matches,
                current: Math.max(0, Math.min(current, matches.length - 1)),
                isListOpen,
                shown,
              }
            : { isComplete: true, matches, current: 0, isListOpen: matches.length > 0, shown: {} },
        )
        setProgress(100)
        resting = setTimeout(() => setProgress(null), progressRestMs)
      },
    })
    // A rest timer left running would set the progress of the next search to null.
    return () => {
      running.cancel()
      clearTimeout(resting)
    }
  }, [term, source, isCaseSensitive])

  const step = (by: number) =>
    setResults(known => {
      // Adding the length keeps the remainder from turning negative: with 3 matches, a step back
      // from 0 gives (0 - 1 + 3) % 3 = 2.
      const { length } = known.matches
      return length === 0 ? known : { ...known, current: (known.current + by + length) % length, shown: {} }
    })

  return {
    input,
    term,
    isCaseSensitive,
    progress,
    ...results,
    isSearching: progress !== null && progress < 100,
    setInput,
    clear,
    toggleCase: () => setCaseSensitive(is => !is),
    next: () => step(1),
    previous: () => step(-1),
    setListOpen: (isListOpen: boolean) => setResults(known => ({ ...known, isListOpen })),
    choose: (current: number) => setResults(known => ({ ...known, current, isListOpen: false, shown: {} })),
  }
}
