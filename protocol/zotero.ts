import type { ZoteroConfig, ZoteroItem } from "./records.ts"

/** Where Zotero is asked, by the page and by the desktop's bridge. */
export const zoteroAddresses = {
  api: "https://api.zotero.org",
  keySettings: "https://www.zotero.org/settings/keys",
  newKey: "https://www.zotero.org/settings/keys/new",
} as const

export interface ZoteroPage {
  readonly items: readonly ZoteroItem[]
  /** How many there are in all; infinite when Zotero gives no number, and the last page is then the one that is not full. */
  readonly totalResults: number
}

export const zoteroPageSize = 100

/** The own library, or a group's when one is named. */
export function zoteroLibraryPath({ libraryType, groupId, userId }: ZoteroConfig): string {
  return libraryType === "group" && groupId
    ? `groups/${encodeURIComponent(groupId)}`
    : `users/${encodeURIComponent(userId)}`
}

export function zoteroHeaders({ apiKey }: Pick<ZoteroConfig, "apiKey">): Record<string, string> {
  return { "Zotero-API-Key": apiKey, "Zotero-API-Version": "3" }
}

interface ZoteroQuestion {
  readonly start?: number
  readonly limit?: number
  readonly search?: string
  /** The answer takes longer, because Zotero wants to be left alone for a while. */
  readonly onPause?: (() => void) | undefined
}

export async function fetchZoteroItems(
  address: string,
  config: ZoteroConfig,
  { start = 0, limit = zoteroPageSize, search = "", onPause }: ZoteroQuestion,
): Promise<ZoteroPage> {
  const query = new URLSearchParams({
    limit: String(limit),
    start: String(start),
    format: "json",
    include: "data",
    itemType: "-attachment",
    ...(search.trim() && { q: search.trim() }),
  })
  const answer = await askPatiently(`${address}/${zoteroLibraryPath(config)}/items?${query}`, config, onPause)
  if (answer.status === 403) throw new Error("Invalid Zotero API key")
  if (answer.status === 404) throw new Error("Zotero user/group not found")
  if (isPause(answer)) throw new Error("Zotero asks for a longer pause. Please try again later.")
  if (!answer.ok) throw new Error(`Zotero API error: ${answer.status}`)
  const total = Number.parseInt(answer.headers.get("Total-Results") ?? "0", 10)
  return { items: await answer.json(), totalResults: Number.isNaN(total) ? Number.POSITIVE_INFINITY : total }
}

const mostAttempts = 6
/** In seconds. */
const longestPause = 60
/** Until then Zotero wants to be left alone, in milliseconds. */
let pauseEnd = 0

/** Large libraries take many requests: between them Zotero asks for pauses, by refusing one or ahead of that. */
async function askPatiently(url: string, config: ZoteroConfig, onPause = () => {}): Promise<Response> {
  for (let attempt = 1; ; attempt++) {
    const rest = pauseEnd - Date.now()
    if (rest > 0) {
      onPause()
      await new Promise(resolve => setTimeout(resolve, rest))
    }
    const answer = await fetch(url, { headers: zoteroHeaders(config) })
    const told = Number(answer.headers.get(isPause(answer) ? "Retry-After" : "Backoff"))
    const pause = told > 0 ? told : isPause(answer) ? attempt : 0
    if (isPause(answer) && (pause > longestPause || attempt === mostAttempts)) return answer
    pauseEnd = Date.now() + Math.min(pause, longestPause) * 1000
    if (!isPause(answer)) return answer
  }
}

function isPause({ status }: Response): boolean {
  return status === 429 || status === 503
}
