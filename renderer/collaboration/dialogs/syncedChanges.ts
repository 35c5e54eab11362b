/*
 * Turns a flat list of changes into groups by user, finds and counts the pending ones, and words
 * the age of a change. It is plain data in and out: the arguments are left untouched and changed
 * groups are new objects. The order of groups is settled in groupByUser alone, so after withStatus
 * a group with nothing left to decide keeps its place until the changes are grouped again.
 */
import type { ReviewStatus, SyncedChange } from "../../../protocol/routes/collaboration.ts"

/** What one person has changed. */
export interface SyncedChangeGroup {
  readonly userId: string
  readonly username: string
  readonly changes: readonly SyncedChange[]
  readonly expanded: boolean
}

/** Whoever waits for a decision comes first; else people stand as their changes come. */
export function groupByUser(changes: readonly SyncedChange[]): readonly SyncedChangeGroup[] {
  const byUser = new Map<string, SyncedChange[]>()
  for (const change of changes) {
    // Changes without a userId share one group instead of being dropped.
    const { userId = "" } = change
    byUser.set(userId, [...(byUser.get(userId) ?? []), change])
  }
  // A Map keeps its keys in order of first insertion, so groups follow each user's first change.
  // That change also gives the name, and the id stands in for a missing or empty one.
  const groups = [...byUser].map(([userId, ofUser]) => ({
    userId,
    username: ofUser[0]?.username || userId,
    changes: ofUser,
    expanded: true,
  }))
  const waits = (group: SyncedChangeGroup) => pendingIn(group).length > 0
  // Both filters keep the order within their half: A with nothing pending, then B and C with
  // something, become B, C, A.
  return [...groups.filter(waits), ...groups.filter(group => !waits(group))]
}

export function pendingIn({ changes }: Pick<SyncedChangeGroup, "changes">): readonly SyncedChange[] {
  return changes.filter(({ status }) => status === "PENDING")
}

export function countPending(groups: readonly SyncedChangeGroup[]): number {
  return groups.reduce((total, group) => total + pendingIn(group).length, 0)
}

/** The groups with another status of one change. */
export function withStatus(
  groups: readonly SyncedChangeGroup[],
  changeId: string,
  status: ReviewStatus,
): readonly SyncedChangeGroup[] {
  // Groups without the change keep their identity; the one that holds it is copied, as is the
  // change itself.
  return groups.map(group =>
    group.changes.some(({ id }) => id === changeId)
      ? {
          ...group,
          changes: group.changes.map(change => (change.id === changeId ? { ...change, status } : change)),
        }
      : group,
  )
}

const minute = 60_000
const hour = 60 * minute
const day = 24 * hour

/** Nothing for a time that is missing or cannot be read. */
export function formatRelativeTime(time: SyncedChange["timestamp"], now = Date.now()): string {
  if (time === undefined) return ""
  // A time in parts counts months from 1 and Date counts them from 0, so [2024, 3, 5] becomes 5
  // March. A missing year, month or day turns into NaN and ends as an empty text. Such times are
  // shown as a date, however recent.
  if (typeof time === "object") {
    const [year = Number.NaN, month = Number.NaN, dayOfMonth = Number.NaN, ...clock] = time
    return localDate(new Date(year, month - 1, dayOfMonth, ...clock))
  }
  const date = new Date(time)
  // An unreadable time makes the age NaN, which fails each comparison below and so reaches
  // localDate. A time ahead of now has a negative age and reads "just now"; an age of 150,000 ms
  // gives "2m ago".
  const age = now - date.getTime()
  if (age < minute) return "just now"
  if (age < hour) return `${Math.floor(age / minute)}m ago`
  return age < day ? `${Math.floor(age / hour)}h ago` : localDate(date)
}

function localDate(date: Date): string {
  return Number.isNaN(date.getTime()) ? "" : date.toLocaleDateString()
}
