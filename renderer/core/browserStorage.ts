/** Browser storage that may be blocked or full: a failed read counts as nothing stored, a failed write changes nothing. */
interface BrowserStorage {
  get(key: string): string | null
  /** The stored JSON value; undefined when there is none or it cannot be read. */
  getJson(key: string): unknown
  set(key: string, value: string): void
  remove(...keys: readonly string[]): void
}

export const localStore = forgiving(() => window.localStorage)
export const sessionStore = forgiving(() => window.sessionStorage)

function forgiving(storage: () => Storage): BrowserStorage {
  const attempt = <Result>(action: () => Result, otherwise: Result): Result => {
    try {
      return action()
    } catch {
      return otherwise
    }
  }
  return {
    get: key => attempt(() => storage().getItem(key), null),
    getJson: key => attempt(() => JSON.parse(storage().getItem(key) ?? "") as unknown, undefined),
    set: (key, value) => attempt(() => storage().setItem(key, value), undefined),
    remove: (...keys) => {
      for (const key of keys) attempt(() => storage().removeItem(key), undefined)
    },
  }
}
