import type { HostToPageMessage } from "../../protocol/hostMessages.ts"
import type { ZoteroItem } from "../../protocol/records.ts"
import { onHostMessage } from "../core/hostEnvironment.ts"
import { wordsOf } from "../core/readField.ts"
import {
  type CachedLibrary,
  isReference,
  mergeCitationItems,
  readCachedLibrary,
  writeCachedLibrary,
} from "./libraryCache.ts"

interface LibraryState {
  readonly items: readonly ZoteroItem[]
  readonly total: number
  /** There is nothing to show yet. */
  readonly isLoading: boolean
  readonly error: string | null
  readonly isFetchingMore: boolean
  readonly hasMore: boolean
  /** All of it has come, so that its size is known. */
  readonly isComplete: boolean
}

type PageMessage = Extract<HostToPageMessage, { type: "zoteroLibraryData" | "zoteroLibraryDataAppend" }>

const firstAnswerMs = 15_000
const typingPauseMs = 420
const cacheWriteMs = 600

const nothing: LibraryState = {
  items: [],
  total: 0,
  isLoading: true,
  error: null,
  isFetchingMore: false,
  hasMore: false,
  isComplete: false,
}

/** The user's library as the page's host delivers it, page by page, over what the last full load has left. */
export class CitationLibrary {
  #state = nothing
  readonly #listeners = new Set<() => void>()
  #cached: Promise<CachedLibrary | undefined> = Promise.resolve(undefined)
  /** What the current request has brought. A full load replaces the cached items by it, one after the other. */
  #delivered: readonly ZoteroItem[] = []
  #left: readonly ZoteroItem[] = []
  #search = ""
  /** The number of the newest request that has been answered. */
  #current = 0
  /** A newer one has been sent: what still comes for the last one is of no use. */
  #isAwaited = false
  #isFull = true
  #nextIsFull = true
  #isFromCache = false
  /** A page waits for the cache, and whatever follows it waits too. */
  #turn: Promise<void> = Promise.resolve()
  #timeout = 0
  #typing = 0
  #writing = 0
  #paging = 0

  get state(): LibraryState {
    return this.#state
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  /** Begins with what is known, asks for the library, and goes on until the returned function is called. */
  open(search: string): () => void {
    this.#search = search
    const unsubscribe = onHostMessage(this.#onMessage)
    this.reloadLibrary()
    return () => {
      unsubscribe()
      for (const timer of [this.#timeout, this.#typing, this.#paging]) clearTimeout(timer)
    }
  }

  reloadLibrary(): void {
    this.#delivered = []
    this.#isFromCache = false
    this.#set(nothing)
    this.#cached = readCachedLibrary()
    this.#turn = this.#cached.then(cached => {
      if (!cached || !this.#state.isLoading) return
      this.#isFromCache = true
      const total = cached.totalResults || cached.items.length
      this.#set({ items: cached.items, total, isLoading: false, hasMore: total > cached.items.length })
    })
    clearTimeout(this.#timeout)
    this.#timeout = window.setTimeout(() => {
      if (this.#state.isLoading)
        this.#set({ isLoading: false, error: "Request timed out. Please try again." })
    }, firstAnswerMs)
    this.#request()
  }

  search(text: string): void {
    this.#search = text
    clearTimeout(this.#typing)
    this.#typing = window.setTimeout(() => this.#request(), typingPauseMs)
  }

  requestMoreItems(): void {
    if (this.#state.isFetchingMore || !this.#state.hasMore || this.#isAwaited) return
    this.#set({ isFetchingMore: true })
    window.vscode?.postMessage({ type: "requestZoteroLibraryMore" })
  }

  #request(): void {
    clearTimeout(this.#paging)
    const searchQuery = this.#search.trim()
    this.#nextIsFull = searchQuery === ""
    this.#isAwaited = true
    this.#set({ isFetchingMore: false, isComplete: false })
    window.vscode?.postMessage({ type: "requestZoteroLibrary", ...(searchQuery && { searchQuery }) })
  }

  readonly #onMessage = (message: HostToPageMessage) => {
    switch (message.type) {
      case "zoteroLibraryData": {
        if (isOlder(message.librarySessionId, this.#current)) return
        this.#current = message.librarySessionId ?? this.#current
        this.#isFull = this.#nextIsFull
        this.#isAwaited = false
        clearTimeout(this.#timeout)
        return this.#inTurn(message, async () => {
          const cached = this.#isFull ? await this.#cached : undefined
          this.#delivered = []
          this.#left = cached?.items ?? []
          this.#isFromCache = cached !== undefined
          this.#take(message, cached?.totalResults ?? 0)
        })
      }
      case "zoteroLibraryDataAppend":
        return this.#inTurn(message, () => {
          this.#take(message, this.#state.total)
          if (this.#isFull) this.#scheduleCacheWrite()
        })
      case "zoteroLibraryDataComplete":
        return this.#inTurn(message, () => {
          // What the library no longer has did not come.
          const items = this.#delivered
          this.#set({ items, total: items.length, hasMore: false, isFetchingMore: false, isComplete: true })
          if (this.#isFull) this.#writeCache()
        })
      case "zoteroLibraryError":
        if (isOlder(message.librarySessionId, this.#current)) return
        clearTimeout(this.#timeout)
        return this.#set({
          error: wordsOf(message.error) || "Failed to load citation library",
          isLoading: false,
          hasMore: false,
          isFetchingMore: false,
        })
    }
  }

  /** Answers come one after the other, and those to an older request are dropped. */
  #inTurn(
    { librarySessionId }: { readonly librarySessionId?: number },
    work: () => void | Promise<void>,
  ): void {
    const isCurrent = () =>
      !this.#isAwaited && (librarySessionId === undefined || librarySessionId === this.#current)
    if (isCurrent()) this.#turn = this.#turn.then(() => (isCurrent() ? work() : undefined))
  }

  #take({ items: page, totalResults = 0, hasMore }: PageMessage, knownTotal: number): void {
    this.#delivered = mergeCitationItems(this.#delivered, page.filter(isReference))
    const items = mergeCitationItems(this.#delivered, this.#left)
    const total = Math.max(totalResults, knownTotal, items.length)
    this.#set({ items, total, hasMore, isLoading: false, isFetchingMore: false, error: null })
    if (!hasMore) return
    const pause = this.#isFull ? (this.#isFromCache ? 160 : 100) : 70
    clearTimeout(this.#paging)
    this.#paging = window.setTimeout(() => this.requestMoreItems(), pause)
  }

  #scheduleCacheWrite(): void {
    clearTimeout(this.#writing)
    this.#writing = window.setTimeout(() => this.#writeCache(), cacheWriteMs)
  }

  #writeCache(): void {
    clearTimeout(this.#writing)
    const { items, total } = this.#state
    if (!this.#isFull || items.length === 0) return
    void writeCachedLibrary({ items, totalResults: Math.max(total, items.length), updatedAt: Date.now() })
  }

  #set(changes: Partial<LibraryState>): void {
    this.#state = { ...this.#state, ...changes }
    for (const listener of this.#listeners) listener()
  }
}

function isOlder(request: number | undefined, current: number): boolean {
  return request !== undefined && request < current
}
