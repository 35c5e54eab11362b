/** Waits; ends at once when the signal says that nobody waits any more. */
export function delay(milliseconds: number, signal?: AbortSignal): Promise<void> {
  return new Promise(resolve => {
    const wake = () => {
      clearTimeout(timer)
      signal?.removeEventListener("abort", wake)
      resolve()
    }
    const timer = setTimeout(wake, milliseconds)
    if (signal?.aborted) wake()
    else signal?.addEventListener("abort", wake)
  })
}
