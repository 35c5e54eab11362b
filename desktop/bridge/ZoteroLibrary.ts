/*
 * Loads a Zotero library page by page and posts each batch to the page as a message. A first load
 * puts a new paging record in place and fetches from offset 0; a next load continues that shared
 * record from where the last batch ended. Both fetch through one method, which reads the key and
 * the library settings anew for each request. A failed fetch is posted as an error message instead
 * of rejecting, and what is posted carries the session number of the record it belongs to.
 */
import type { HostToPageMessage } from "../../protocol/hostMessages.ts"
import type { ZoteroItem } from "../../protocol/records.ts"
import { fetchZoteroItems, type ZoteroPage, zoteroAddresses } from "../../protocol/zotero.ts"
import type { HostSurroundings } from "./HostSurroundings.ts"

interface Paging {
  /** Items delivered so far. */
  start: number
  /**
   * Infinity until the first answer; a total that is not finite is left out of the messages.
   */
  totalResults: number
  readonly pageSize: number
  loading: boolean
  done: boolean
  /** The request's number, by which the page drops answers to an older one. */
  readonly sessionId: number
  readonly searchQuery: string
}

/** Fetches the user's Zotero library for the page, one page of items after the other. */
export class ZoteroLibrary {
  #zoteroLibrarySessionSeq = 0
  #zoteroPaging: Paging | undefined
  readonly #surroundings: Pick<HostSurroundings, "request" | "localStorage" | "postToPage">
  readonly #address: string

  constructor(
    surroundings: Pick<HostSurroundings, "request" | "localStorage" | "postToPage">,
    address: string = zoteroAddresses.api,
  ) {
    this.#surroundings = surroundings
    this.#address = address
  }

  async loadFirstZoteroPage(query: string | undefined): Promise<void> {
    const paging: Paging = {
      start: 0,
      totalResults: Number.POSITIVE_INFINITY,
      pageSize: 100,
      loading: true,
      done: false,
      sessionId: ++this.#zoteroLibrarySessionSeq,
      searchQuery: query?.trim() ?? "",
    }
    // Set before the first await, so a next-page call in the meantime finds `loading` true and
    // returns. An older load still under way keeps its own record and session number.
    this.#zoteroPaging = paging
    try {
      const { items, totalResults: total } = await this.#fetchZoteroPage(paging)
      paging.totalResults = total
      paging.start = items.length
      paging.done = items.length === 0 || paging.start >= total
      paging.loading = false
      this.#answer("zoteroLibraryData", items, paging)
    } catch (error) {
      // `loading` stays true, so next-page calls do nothing until a new first load succeeds.
      this.#fail(error, "Failed to load Zotero library", paging)
    }
  }

  async loadNextZoteroPage(): Promise<void> {
    const paging = this.#zoteroPaging
    if (!paging || paging.done || paging.loading) return
    paging.loading = true
    try {
      const { items, totalResults: total } = await this.#fetchZoteroPage(paging)
      // A later answer without a usable total leaves the earlier one standing.
      if (Number.isFinite(total) && total > 0) paging.totalResults = total
      paging.start += items.length
      // With 250 items the batches are 100, 100 and 50, and `start` reaches 250 with the third. A
      // short batch ends the list even if the total is unknown.
      paging.done =
        items.length === 0 || paging.start >= paging.totalResults || items.length < paging.pageSize
      // The page may ask for the next ones while it takes these.
      paging.loading = false
      this.#answer("zoteroLibraryDataAppend", items, paging)
    } catch (error) {
      // `start` grows only after a successful fetch, so the next call asks for the same batch
      // again.
      paging.loading = false
      this.#fail(error, "Failed to load more Zotero items", paging)
    }
  }

  #answer(
    type: "zoteroLibraryData" | "zoteroLibraryDataAppend",
    items: readonly ZoteroItem[],
    { done, sessionId, start, totalResults }: Paging,
  ): void {
    const { postToPage } = this.#surroundings
    const total = Number.isFinite(totalResults)
      ? { totalResults: Math.floor(totalResults), loadedSoFar: start }
      : {}
    // An empty first batch is still an answer; an empty later one is dropped, and only the
    // completion message follows.
    if (type === "zoteroLibraryData" || items.length > 0) {
      postToPage({ type, items, hasMore: !done, librarySessionId: sessionId, ...total })
    }
    if (done) postToPage({ type: "zoteroLibraryDataComplete", librarySessionId: sessionId })
  }

  #fail(error: unknown, otherwise: string, { sessionId }: Paging): void {
    const text = error instanceof Error && error.message ? error.message : otherwise
    const message: HostToPageMessage = {
      type: "zoteroLibraryError",
      error: text,
      librarySessionId: sessionId,
    }
    this.#surroundings.postToPage(message)
  }

  async #fetchZoteroPage(paging: Paging): Promise<ZoteroPage> {
    const { start, pageSize, searchQuery } = paging
    const { request, localStorage } = this.#surroundings
    // A failed key request counts as no key, so the local storage entry is tried next.
    const sealed = await request("zoteroKey:get").catch(() => ({ value: "" }))
    const apiKey = sealed.value || localStorage.getItem("zoteroApiKey")
    const userId = localStorage.getItem("zoteroUserId")
    if (!apiKey || !userId) throw new Error("ZOTERO_NOT_CONFIGURED")
    const libraryType = localStorage.getItem("zoteroLibraryType") === "group" ? "group" : "user"
    const config = {
      apiKey,
      userId,
      libraryType,
      groupId: localStorage.getItem("zoteroGroupId") ?? "",
    } as const
    // During the first load a pause posts an empty batch: `done` is still false and the total
    // infinite, so it says `hasMore` and names no total.
    return fetchZoteroItems(this.#address, config, {
      start,
      limit: pageSize,
      search: searchQuery,
      // The page would give up waiting for the first ones.
      ...(start === 0 && { onPause: () => this.#answer("zoteroLibraryData", [], paging) }),
    })
  }
}
