/**
 * A signal that ends after so many milliseconds. One of `AbortSignal.timeout` is forgotten at the next garbage collection when only
 * `AbortSignal.any` knows of it (Node 20), and then never ends anything.
 */
export function timeLimit(milliseconds: number): AbortSignal {
  const limit = new AbortController()
  setTimeout(() => limit.abort(new DOMException("This took too long.", "TimeoutError")), milliseconds).unref()
  return limit.signal
}
