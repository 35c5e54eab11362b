import type { ShareNotification } from "../../protocol/records.ts"

const rememberedShares = 100

/** A test that lets every share through once, by whatever way it comes. */
export function createShareFilter(): (share: ShareNotification) => boolean {
  const seen: string[] = []
  return ({ id, shareId, projectId, sharedWithEmail, permission, timestamp }) => {
    const key = [id || shareId || projectId, sharedWithEmail, permission, timestamp].join("|")
    if (seen.includes(key)) return false
    seen.push(key)
    if (seen.length > rememberedShares) seen.shift()
    return true
  }
}
