import type { RecordedOperation } from "../changes/ChangeSet.ts"
import { asDraft, type Draft } from "../drafts/Draft.ts"
import { ownParts } from "../drafts/exchange.ts"
import type { PullRequestRecord } from "../drafts/PullRequests.ts"
import type { RequestContext } from "../http/Router.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import { whenOpen } from "./whenOpen.ts"

/** Undefined for whoever has no draft: it would be what everybody sees. */
export async function draftOf(services: Services, pid: string, userId: string): Promise<Draft | undefined> {
  const name = await services.drafts.nameOf(pid, userId)
  return name === undefined ? undefined : asDraft(await whenOpen(services, name))
}

export function ownDraft(services: Services, { params, user }: RequestContext<"/{shared}">) {
  return draftOf(services, params.shared, user.id)
}

/** The draft as it was when its author raised the request. */
export async function copyOf(
  services: Services,
  pid: string,
  { author, upTo }: PullRequestRecord,
): Promise<Draft> {
  const name = services.drafts.copyOf(pid, author.id, upTo)
  if (name === undefined) throw new Refusal("missing", "This ontology does not exist any more.")
  return asDraft(await whenOpen(services, name))
}

/** Stands for a request's copy where a draft is named by its user. No id of a user has a hyphen. */
export function snapshotKeyOf({ id }: PullRequestRecord): string {
  return `request-${id}`
}

/** The asker's draft, or the copy that belongs to a request which they have raised or may review. */
export async function draftWithKey(
  services: Services,
  context: RequestContext<"/{shared}", "userId">,
): Promise<Draft | undefined> {
  const { params, query, user } = context
  const key = query.text("userId", user.id)
  if (key === user.id) return ownDraft(services, context)
  const requests = await services.pullRequests.of(params.shared)
  const request = requests.find(request => snapshotKeyOf(request) === key)
  if (!request || !maySee(services, params.shared, request, user))
    throw new Refusal("forbidden", "Nobody sees the private draft of somebody else.")
  return copyOf(services, params.shared, request)
}

/** Its author and whoever reviews. */
export function maySee(
  { projects, access }: Services,
  pid: string,
  { author }: PullRequestRecord,
  user: User,
): boolean {
  const project = projects.projectOf(pid)
  return author.id === user.id || (project !== undefined && access.may(project, user, "review"))
}

/** What the user did in a draft, the oldest first. */
export function operationsIn(draft: Draft): readonly RecordedOperation[] {
  return ownParts(draft).flatMap(({ operations }) => operations)
}
