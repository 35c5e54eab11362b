/** One request that is given up after a while. The time runs until the answer's head is there. */
export async function fetchWithTimeout(
  address: string,
  options: RequestInit = {},
  timeoutMs = 30_000,
): Promise<Response> {
  const abort = new AbortController()
  const timer = setTimeout(() => abort.abort(), timeoutMs)
  try {
    return await fetch(address, { ...options, signal: abort.signal })
  } catch (error) {
    if (!abort.signal.aborted) throw error
    throw new Error(`Request timed out after ${Math.round(timeoutMs / 1000)}s.`)
  } finally {
    clearTimeout(timer)
  }
}
