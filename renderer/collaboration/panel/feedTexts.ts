import type { RollbackRequest, TrackedChange } from "../../../protocol/routes/collaboration.ts"
import { isSyntheticOntologyIri } from "../../ontology/newEntityName.ts"

/** What the words of a change type say about the change; the first that fits. */
const kinds = [
  { words: ["add", "create"], action: "added", prefix: "+ ", color: "text-success" },
  { words: ["delete", "remove"], action: "deleted", prefix: "− ", color: "text-error" },
  { words: ["update", "edit", "rename", "modify"], action: "modified", prefix: "✎ ", color: "text-info" },
] as const

function kindOf(changeType = "") {
  const text = changeType.toLowerCase()
  return kinds.find(({ words }) => words.some(word => text.includes(word)))
}

export function changeTypePrefix(changeType?: string): string {
  return kindOf(changeType)?.prefix ?? "• "
}

export function changeTypeColorClass(changeType?: string): string {
  return kindOf(changeType)?.color ?? "text-warning"
}

/** The server names a single edit by its operation: "updateClassLabel" is told as "Update class label". */
export function changeWords(changeType = ""): string {
  if (!/^[a-z]+[A-Za-z]*$/.test(changeType)) return changeType
  const words = changeType.replace(/(?<=[a-z])(?=[A-Z])|(?<=[A-Z])(?=[A-Z][a-z])/g, " ").toLowerCase()
  return words.charAt(0).toUpperCase() + words.slice(1)
}

export function actionOf({ changeType, operationType }: TrackedChange): RollbackRequest["action"] {
  return kindOf(changeType ?? operationType)?.action ?? "modified"
}

/** A merge or another text is about the whole ontology. */
export function isAboutEntity(entityIRI?: string): entityIRI is string {
  return Boolean(entityIRI) && !isSyntheticOntologyIri(entityIRI)
}

/** Whether the change was itself a rollback. */
export function isRollbackRecord({ operationType }: TrackedChange): boolean {
  return operationType?.startsWith("ROLLBACK_") ?? false
}

/** The local time of day, behind the date when that is another one; nothing for no time. */
export function formatClockTime(time: string | number | undefined, now = new Date()): string {
  const date = new Date(time ?? Number.NaN)
  if (Number.isNaN(date.getTime())) return ""
  return date.toLocaleString(undefined, {
    ...(date.toDateString() !== now.toDateString() && { month: "short", day: "numeric" }),
    ...(date.getFullYear() !== now.getFullYear() && { year: "numeric" }),
    hour: "2-digit",
    minute: "2-digit",
  })
}

export function formatActivityAge(lastActivity: number | undefined, now = Date.now()): string {
  if (lastActivity === undefined) return ""
  const minutes = Math.floor((now - lastActivity) / 60_000)
  if (minutes < 1) return "Just now"
  return minutes < 60 ? `${minutes}m ago` : `${Math.floor(minutes / 60)}h ago`
}

/** The parts that there are, as in "Create class · Ann · 10:15". */
export function joined(...parts: readonly (string | undefined)[]): string {
  return parts.filter(Boolean).join(" · ")
}
