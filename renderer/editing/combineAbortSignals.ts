// Waits for reasoner runs in the editor.
/** One signal that fires with any of the given ones. */
export function combineAbortSignals(...signals: readonly (AbortSignal | undefined)[]): AbortSignal {
  const given = signals.filter(signal => signal !== undefined)
  return given.length === 1 && given[0] ? given[0] : AbortSignal.any(given)
}
