const restAfterEdit = 2_000
const restBetweenEdits = 5_000
const editsBelongTogether = 10_000
const longestWait = 20_000

interface EditDebounce {
  noteEdit(): void
  /** Drops the waiting run and forgets the edits so far. */
  cancel(): void
  /** For a display that may come. */
  isPending(): boolean
}

/** Calls back once the user pauses: soon after a single edit, later within a series, but never much later. */
export function createEditDebounce(callback: () => void): EditDebounce {
  let timer: ReturnType<typeof setTimeout> | undefined
  let firstEdit: number | undefined
  let lastEdit: number | undefined

  const run = () => {
    timer = undefined
    firstEdit = undefined
    callback()
  }
  return {
    noteEdit() {
      const now = Date.now()
      const isSeries = lastEdit !== undefined && now - lastEdit <= editsBelongTogether
      lastEdit = now
      firstEdit ??= now
      clearTimeout(timer)
      const rest = isSeries ? restBetweenEdits : restAfterEdit
      timer = setTimeout(run, Math.max(0, Math.min(rest, firstEdit + longestWait - now)))
    },
    cancel() {
      clearTimeout(timer)
      timer = undefined
      firstEdit = undefined
      lastEdit = undefined
    },
    isPending: () => timer !== undefined,
  }
}
