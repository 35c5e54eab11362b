export interface SliceOptions {
  /** How long a slice may hold up the page, in milliseconds. */
  readonly sliceBudgetMs?: number
  readonly schedule?: (step: () => void) => void
  readonly now?: () => number
  readonly isCancelled?: () => boolean
}

const clockCheckInterval = 1024

/**
 * Does long work item by item without holding up the page. `step` does one item and tells whether there are more.
 * Nothing runs before this returns, and nothing is called once the work is cancelled.
 */
export function workInSlices(
  step: () => boolean,
  { onPause, onDone }: { readonly onPause?: () => void; readonly onDone: () => void },
  {
    sliceBudgetMs = 12,
    schedule = slice => void setTimeout(slice, 0),
    now = () => performance.now(),
    isCancelled = () => false,
  }: SliceOptions = {},
): { cancel(): void } {
  let hasEnded = false
  let count = 0
  const slice = () => {
    if (hasEnded || isCancelled()) return
    const deadline = now() + sliceBudgetMs
    while (step()) {
      if (++count % clockCheckInterval !== 0 || now() < deadline) continue
      onPause?.()
      schedule(slice)
      return
    }
    onDone()
  }
  schedule(slice)
  return {
    cancel() {
      hasEnded = true
    },
  }
}
