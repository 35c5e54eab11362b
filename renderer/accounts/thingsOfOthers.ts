/*
 * Words the warning about other people's projects and drafts that a deletion takes along.
 */
import type { ThingsOfOthers } from "../../protocol/routes/accounts.ts"
import { countOf } from "../core/countOf.ts"

const mostNames = 5

/** What others lose with a workspace or project; undefined for nothing. */
export function thingsOfOthers({ projects, drafts }: ThingsOfOthers): string | undefined {
  // With seven projects, five are named and `more` is 2, giving "and 2 more".
  const names = projects.slice(0, mostNames).map(name => `“${name}”`)
  const more = projects.length - names.length
  // A count of zero leaves `false`, which the filter removes.
  const lost = [
    projects.length > 0 &&
      `${countOf(projects.length, "project")} (${names.join(", ")}${more > 0 ? ` and ${more} more` : ""})`,
    drafts > 0 && `${countOf(drafts, "private draft")} with unpublished changes`,
  ].filter(Boolean)
  return lost.length > 0 ? `Of other people, this also deletes ${lost.join(" and ")}.` : undefined
}
