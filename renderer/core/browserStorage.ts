/**
 * Browser storage that may be full: a failed write changes nothing. Where the browser denies it, as to some pages in a frame of another
 * site, everything lasts as long as the page.
 */
interface BrowserStorage {
  get(key: string): string | null
  /** The stored JSON value; undefined when there is none or it cannot be read. */
  getJson(key: string): unknown
  set(key: string, value: string): void
  remove(...keys: readonly string[]): void
  /** Removes everything whose key begins so. */
  removeAll(...beginnings: readonly string[]): void
}

export const localStore = forgiving(() => window.localStorage)
export const sessionStore = forgiving(() => window.sessionStorage)

function forgiving(storage: () => Storage): BrowserStorage {
  let opened: Entries | undefined
  const entries = () => {
    opened ??= openEntries(storage)
    return opened
  }
  const attempt = <Result>(action: () => Result, otherwise: Result): Result => {
    try {
      return action()
    } catch {
      return otherwise
    }
  }
  const store: BrowserStorage = {
    get: key => attempt(() => entries().read(key), null),
    getJson: key => attempt(() => JSON.parse(entries().read(key) ?? "") as unknown, undefined),
    set: (key, value) => attempt(() => entries().write(key, value), undefined),
    remove: (...keys) => {
      for (const key of keys) attempt(() => entries().drop(key), undefined)
    },
    removeAll: (...beginnings) => {
      const keys = attempt(() => entries().keys(), [])
      store.remove(...keys.filter(key => beginnings.some(beginning => key.startsWith(beginning))))
    },
  }
  return store
}

interface Entries {
  read(key: string): string | null
  write(key: string, value: string): void
  drop(key: string): void
  keys(): readonly string[]
}

function openEntries(grant: () => Storage): Entries {
  try {
    const storage = grant()
    return {
      read: key => storage.getItem(key),
      write: (key, value) => storage.setItem(key, value),
      drop: key => storage.removeItem(key),
      keys: () => Object.keys(storage),
    }
  } catch {
    const memory = new Map<string, string>()
    return {
      read: key => memory.get(key) ?? null,
      write: (key, value) => void memory.set(key, value),
      drop: key => void memory.delete(key),
      keys: () => [...memory.keys()],
    }
  }
}
