import type { DraftPullRequest, PullRequestStatus } from "../../../protocol/routes/pullRequests.ts"
import { countOf } from "../../core/countOf.ts"

const firstMilliseconds = 100_000_000_000

/** A day for people. Servers write times as text, in seconds or in milliseconds. */
export function formatPullRequestDate(value: string | number | null | undefined): string {
  if (value === undefined || value === null || value === "") return "—"
  const number = Number(value)
  const date = new Date(number > 0 ? (number < firstMilliseconds ? number * 1000 : number) : value)
  return Number.isNaN(date.getTime())
    ? String(value)
    : date.toLocaleDateString(undefined, { month: "short", day: "numeric", year: "numeric" })
}

const outcomes: Partial<Record<PullRequestStatus, string>> = {
  APPROVED: "Approved",
  REVERTED: "Reverted",
  REJECTED: "Rejected",
}

/** By whom, when, how much, and what became of it. */
export function pullRequestFacts(request: DraftPullRequest): string {
  const { authorUsername, createdAt, changeCount, status, reviewedAt } = request
  const outcome = reviewedAt && outcomes[status]
  return [
    authorUsername,
    formatPullRequestDate(createdAt),
    countOf(changeCount, "change"),
    ...(outcome ? [`${outcome} ${formatPullRequestDate(reviewedAt)}`] : []),
  ].join(" · ")
}

/** Whether the author has other changes now that could take the place of those in the request. */
export function isUpdatable({ draftChanged, needsCopy, currentChangeCount }: DraftPullRequest): boolean {
  return (draftChanged || needsCopy) && currentChangeCount !== 0
}

/** What it means that the author has gone on editing. */
export function changedDraftText(request: DraftPullRequest, isAuthor: boolean): string {
  const { changeCount: count, currentChangeCount: current = "more", snapshotKey } = request
  if (!snapshotKey)
    return `This PR was raised with ${countOf(count, "change")}, and the draft now has ${current}. The list below shows the whole current draft, and approving publishes all of it.`
  if (current === 0)
    return `${isAuthor ? "Your" : "The author's"} draft has no changes any more, but this PR still has ${count}. Approving publishes ${count === 1 ? "it" : "them"}.`
  return isAuthor
    ? `Your draft now has ${current} changes and this PR has ${count}. The newer ones are not in this PR. They stay in your draft and go in your next PR. Approving this PR publishes only its ${count}.`
    : `The author's draft now has ${current} changes and this PR has ${count}. Approving publishes only the ${count} this PR was raised with.`
}
