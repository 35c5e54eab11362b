/*
 * Turns edit history entries into short English sentences and their times into ages or dates.
 * Neither function keeps state, and the present can be passed in, so results can be repeated.
 */
import type { EditHistoryEntry } from "../../../protocol/routes/collaboration.ts"

const minute = 60_000
const hour = 60 * minute
const day = 24 * hour

/** What stands behind the last "#", else behind the last "/". */
function shortName(nodeId = ""): string {
  const behindHash = nodeId.includes("#") ? nodeId.slice(nodeId.lastIndexOf("#") + 1) : ""
  return behindHash || nodeId.slice(nodeId.lastIndexOf("/") + 1) || "Entity"
}

export function describeHistoryEntry(entry: EditHistoryEntry): string {
  const { type, property, previousValue, value, nodeId } = entry
  const name = shortName(nodeId)
  // Only null, undefined and empty text count as none; 0 and false are shown in quotes.
  const shown = (value: unknown) => (value == null || value === "" ? "(none)" : `"${value}"`)
  switch (type) {
    case "CREATE":
      return `Created ${name}`
    case "DELETE":
      return `Deleted ${name}`
    case "UPDATE":
      if (property === "label") return `Changed label from ${shown(previousValue)} to ${shown(value)}`
      return property ? `Updated ${property} of ${name}` : `Updated ${name}`
    case "ADD":
      return property ? `Added ${property} to ${name}` : `Added ${name}`
    case "REMOVE":
      return property ? `Removed ${property} from ${name}` : `Removed ${name}`
    case "ANNOTATION":
      return `Modified annotation on ${name}`
    default:
      return `Modified ${name}`
  }
}

/** Nothing for a time that is missing or cannot be read. */
export function formatHistoryTime(time: string | number | undefined, now = Date.now()): string {
  const date = new Date(time ?? Number.NaN)
  const age = now - date.getTime()
  // Must come before the comparisons, which are all false for NaN and would lead to "Invalid
  // Date".
  if (Number.isNaN(age)) return ""
  if (age < minute) return "Just now"
  // Ordered from short to long, as the first fit wins: 90 minutes is past the hour limit but below
  // a day, so it reads "1 hour ago".
  const unit = [
    { name: "minute", length: minute, most: hour },
    { name: "hour", length: hour, most: day },
    { name: "day", length: day, most: 7 * day },
  ].find(({ most }) => age < most)
  if (unit) {
    const count = Math.floor(age / unit.length)
    return `${count} ${unit.name}${count > 1 ? "s" : ""} ago`
  }
  return date.toLocaleString("en-US", {
    month: "short",
    day: "numeric",
    hour: "2-digit",
    minute: "2-digit",
    hour12: true,
  })
}
