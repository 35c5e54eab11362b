/*
 * Takes a picked library item, looks for a DOI in it and has that DOI checked; a proven one goes
 * straight to `onProven`, anything else opens a prompt. While the prompt is open, typed text is
 * checked after a pause, and confirming checks once more before handing over. These paths share
 * one `check`, which marks its question in `latest`, so that an overtaken answer is dropped.
 * Handing over and closing both reset the whole state.
 */
import { useEffect, useRef, useState } from "react"
import type { ZoteroItem } from "../../protocol/records.ts"
import { readText } from "../core/readField.ts"
import { yearIn } from "./citationFields.ts"
import { extractItemDoi, isValidDoi, normalizeDoi } from "./doi.ts"
import { type DoiCheckState, stateOf, validateDoi } from "./validateDoi.ts"

const typingPause = 600
const idle: DoiCheckState = { status: "idle" }

/** Lets a chosen citation through when its DOI is proven, and asks the user otherwise. */
export function useDoiPrompt(onProven: (item: ZoteroItem) => void) {
  const [selected, setSelected] = useState<ZoteroItem | null>(null)
  const [manualDoi, setManualDoi] = useState("")
  const [checkState, setCheckState] = useState(idle)
  const [isOpen, setOpen] = useState(false)
  const [confirmError, setConfirmError] = useState<string | null>(null)
  /** An answer counts only for the choice that asked for it. */
  const latest = useRef<symbol>(undefined)
  // Clearing the mark on unmount turns a pending answer into undefined, so that it neither sets
  // state nor reaches `onProven`.
  useEffect(
    () => () => {
      latest.current = undefined
    },
    [],
  )

  const check = async (item: ZoteroItem, doi: string) => {
    // A fresh symbol for each call keeps two checks of the same DOI apart; the earlier one then
    // resolves to undefined.
    const question = Symbol(doi)
    latest.current = question
    setCheckState({ status: "checking" })
    const { title, date } = item.data
    const publicationTitle = readText(item.data, "publicationTitle")
    const result = await validateDoi({ doi, title, publicationTitle, year: yearIn(date) })
    return latest.current === question ? result : undefined
  }
  const resetDoiPrompt = () => {
    latest.current = undefined
    setOpen(false)
    setSelected(null)
    setManualDoi("")
    setConfirmError(null)
    setCheckState(idle)
  }
  const handOver = (item: ZoteroItem, doi?: string) => {
    resetDoiPrompt()
    // Without a `doi` the item goes on unchanged; otherwise a copy carries it under both
    // spellings, and the library's own item stays as it was.
    onProven(doi ? { ...item, data: { ...item.data, DOI: doi, doi } } : item)
  }

  const selectCitationItem = async (item: ZoteroItem) => {
    const doi = extractItemDoi(item.data)
    setSelected(item)
    setManualDoi(doi)
    setConfirmError(null)
    if (!doi) {
      latest.current = undefined
      setCheckState(idle)
      return setOpen(true)
    }
    setOpen(false)
    const result = await check(item, doi)
    if (!result) return
    if (result.valid && result.relevant) return handOver(item, result.normalizedDoi ?? doi)
    setCheckState(stateOf(result))
    setOpen(true)
  }

  const confirmWithDoi = async () => {
    if (!selected) return
    const doi = normalizeDoi(manualDoi)
    if (!isValidDoi(doi)) return setConfirmError("DOI looks malformed")
    // A registered DOI of another work needs a second yes: confirming without a warning on show
    // brings the warning up, confirming while it shows lets the item through.
    const wasWarned = checkState.status === "warn"
    const result = await check(selected, doi)
    if (!result) return
    if (!result.valid || (!result.relevant && !wasWarned)) return setCheckState(stateOf(result))
    handOver(selected, result.normalizedDoi ?? doi)
  }

  const isMalformed = manualDoi.trim() !== "" && !isValidDoi(manualDoi)
  // The last text already dealt with. The returned `selectCitationItem` fills it before any state
  // changes, so that the item's own DOI is not checked a second time.
  const checked = useRef("")
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is typed is checked when typing pauses
  useEffect(() => {
    // The one that opened the prompt has been checked.
    if (!isOpen || !selected || checked.current === manualDoi) return
    checked.current = manualDoi
    // An answer still under way belongs to the earlier text and must not land on this one.
    latest.current = undefined
    if (manualDoi.trim() === "" || isMalformed) return setCheckState(idle)
    setCheckState({ status: "checking" })
    const timer = setTimeout(
      () => void check(selected, manualDoi).then(result => result && setCheckState(stateOf(result))),
      typingPause,
    )
    // Each further change clears the timer, so that only text left alone for 600 ms is sent.
    return () => clearTimeout(timer)
  }, [manualDoi])

  return {
    selected,
    isChecking: checkState.status === "checking" && !isOpen,
    selectCitationItem: (item: ZoteroItem) => {
      checked.current = extractItemDoi(item.data)
      void selectCitationItem(item)
    },
    resetDoiPrompt,
    prompt: isOpen &&
      selected && {
        citation: selected,
        manualDoi,
        manualDoiError: isMalformed ? "DOI looks malformed" : confirmError,
        checkState,
        onClose: resetDoiPrompt,
        onChange: (text: string) => {
          setConfirmError(null)
          setManualDoi(text)
        },
        onConfirmWithoutDoi: () => handOver(selected),
        onConfirmWithDoi: () => void confirmWithDoi(),
      },
  }
}
