import { createStore, del, get, set } from "idb-keyval"
import type { ZoteroItem } from "../../protocol/records.ts"
import { zoteroLibraryPath } from "../../protocol/zotero.ts"
import { zoteroService } from "./zoteroService.ts"

/** The library as it was last loaded, so that it can be shown at once and without a connection. */
export interface CachedLibrary {
  readonly items: readonly ZoteroItem[]
  readonly totalResults: number
  readonly updatedAt: number
  /** Whose library it is; older records do not say. */
  readonly library?: string
}

let store: ReturnType<typeof createStore> | undefined

export function openCitationStore(): ReturnType<typeof createStore> {
  store ??= createStore("kelvarinCitationStore", "zoteroLibrary")
  return store
}

const presentLibrary = () => {
  const config = zoteroService.getConfig()
  return config && zoteroLibraryPath(config)
}

export async function readCachedLibrary(): Promise<CachedLibrary | undefined> {
  try {
    await zoteroService.ready
    const record = await get<CachedLibrary>("default", openCitationStore())
    const isPresent = record?.library === undefined || record.library === presentLibrary()
    return record && isPresent && record.items.length > 0
      ? { ...record, items: record.items.filter(isReference) }
      : undefined
  } catch {
    // The picker works without.
    return undefined
  }
}

export async function writeCachedLibrary(record: Omit<CachedLibrary, "library">): Promise<void> {
  const library = presentLibrary()
  await set("default", { ...record, ...(library && { library }) }, openCitationStore()).catch(() => {})
}

export async function clearCachedLibrary(): Promise<void> {
  await del("default", openCitationStore()).catch(() => {})
}

export const itemKey = (item: ZoteroItem): string => item.data?.key ?? item.key

/** People's own notes and highlights lie in a library, too. */
export function isReference({ data }: ZoteroItem): boolean {
  return data?.itemType !== "note" && data?.itemType !== "annotation"
}

/** The items of the first list, and those of the second that are not among them. */
export function mergeCitationItems(
  first: readonly ZoteroItem[],
  second: readonly ZoteroItem[],
): readonly ZoteroItem[] {
  const known = new Set(first.map(itemKey))
  return [...first, ...second.filter(item => !known.has(itemKey(item)))]
}
