import type { CommittedChange } from "../../protocol/pageEvents.ts"

/** Whether an answer is out of date: a change names the entity that was asked for, or one that stands in it. */
export function isOutdated(
  { change }: Pick<CommittedChange, "change">,
  iri: string,
  answer: unknown,
): boolean {
  if (!change?.iris) return true
  const iris = new Set(change.iris)
  return iris.has(iri) || names(answer, iris)
}

function names(part: unknown, iris: ReadonlySet<string>): boolean {
  if (typeof part === "string") return iris.has(part)
  return typeof part === "object" && part !== null && Object.values(part).some(inner => names(inner, iris))
}
