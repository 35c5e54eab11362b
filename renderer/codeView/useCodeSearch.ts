import { useEffect, useState } from "react"
import type { SourceText } from "./SourceText.ts"
import { searchLines } from "./searchLines.ts"

const SEARCH_DEBOUNCE_MS = 400
const progressRestMs = 500

interface Results {
  readonly matches: readonly number[]
  /** Index into the matches. */
  readonly current: number
  readonly isListOpen: boolean
}

const nothing: Results = { matches: [], current: 0, isListOpen: false }

export type CodeSearch = ReturnType<typeof useCodeSearch>

/** The search in a source text. It begins anew with every text. */
export function useCodeSearch(source: SourceText, format: string) {
  const [input, setInput] = useState("")
  const [term, setTerm] = useState("")
  const [isCaseSensitive, setCaseSensitive] = useState(false)
  const [results, setResults] = useState(nothing)
  /** How much has been searched; null while nothing is. */
  const [progress, setProgress] = useState<number | null>(null)

  const clear = () => {
    setInput("")
    setTerm("")
    setResults(nothing)
    setProgress(null)
  }

  // The lines found are those of the text before.
  const [searched, setSearched] = useState({ source, format })
  if (searched.source !== source || searched.format !== format) {
    setSearched({ source, format })
    clear()
  }

  useEffect(() => {
    const timer = setTimeout(() => setTerm(input), SEARCH_DEBOUNCE_MS)
    return () => clearTimeout(timer)
  }, [input])

  useEffect(() => {
    setResults(nothing)
    setProgress(term ? 0 : null)
    if (!term) return
    let resting: ReturnType<typeof setTimeout> | undefined
    const search = searchLines(source.text, term, isCaseSensitive, {
      onProgress: setProgress,
      onDone(matches) {
        setResults({ matches, current: 0, isListOpen: matches.length > 0 })
        setProgress(100)
        resting = setTimeout(() => setProgress(null), progressRestMs)
      },
    })
    return () => {
      search.cancel()
      clearTimeout(resting)
    }
  }, [term, source, isCaseSensitive])

  const step = (by: number) =>
    setResults(known => {
      const { length } = known.matches
      return length === 0 ? known : { ...known, current: (known.current + by + length) % length }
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
    choose: (current: number) => setResults(known => ({ ...known, current, isListOpen: false })),
  }
}
