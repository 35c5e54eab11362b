/*
 * Lets authors ask for their draft to be published, and lets reviewers approve, reject, revert or
 * reapply such requests. A request is a stored record that covers the draft up to a fixed step
 * time. Once it is published, the ontology's change log has the last word: its entry is laid over
 * the record, the status is derived from the result, and the outcome is written back so that it
 * outlives the log. The POST routes take turns by ontology, so a check and the write that relies
 * on it are not split by another decision.
 */
import { isDeepStrictEqual } from "node:util"
import type { DraftPrChangeSet, DraftPullRequest } from "../../protocol/routes/pullRequests.ts"
import { opposite } from "../changes/makeChanges.ts"
import { renamesOf } from "../changes/renames.ts"
import { clockTime, nextStepTime } from "../changes/stepTime.ts"
import { asDraft, type Draft } from "../drafts/Draft.ts"
import { draftNotes } from "../drafts/draftNotes.ts"
import { draftDiff } from "../drafts/draftRecords.ts"
import { publish, readBesideShared } from "../drafts/exchange.ts"
import type { PullRequestRecord } from "../drafts/PullRequests.ts"
import { restore } from "../drafts/restore.ts"
import { changeTexts } from "../entities/changeTexts.ts"
import type { Fields } from "../http/Fields.ts"
import type { RequestContext, Router } from "../http/Router.ts"
import { newId } from "../projects/ids.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import type { HistoryEntry } from "../store/ChangeHistory.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { NamedTurns } from "../Turns.ts"
import { draftChoices } from "./conflictChoices.ts"
import { inAll } from "./drafts.ts"
import { copyOf, draftOf, maySee, operationsIn, ownDraft, snapshotKeyOf } from "./draftsOf.ts"
import { withImporters } from "./moveImports.ts"
import { takeNamedStep } from "./undo.ts"
import { whenOpen } from "./whenOpen.ts"

const longestTitle = 200
const longestDescription = 2_000

type Context<Body extends string = never> = RequestContext<"/{shared}/{prId}", never, Body>

/** Requests to publish a draft: raised by its author, decided about by others. */
export function pullRequestRoutes(router: Router, services: Services): void {
  const { desktopMode, pullRequests, drafts, live } = services
  if (desktopMode) return

  /** By ontology. Whoever decides about a request sees what others have decided before. */
  const turns = new NamedTurns()
  // The pages are told only after the work has succeeded; a refusal passes by the call.
  const inTurn = async <Result>(pid: string, work: () => Promise<Result>): Promise<Result> => {
    const result = await turns.run(pid, work)
    live?.tellPullRequests(pid)
    return result
  }

  const tellAuthor = (
    { author, title }: PullRequestRecord,
    status: "APPROVED" | "REJECTED" | "REVERTED",
    { params, user }: Context<string>,
    note: string,
  ) => {
    // Authors who decide themselves, for example by withdrawing a request, need no message about
    // it.
    if (author.id === user.id) return
    const decision = { title, status, reviewer: user.name, ...(note && { note }) }
    live?.tellPullRequests(params.shared, decision, author.id)
  }

  /** Lets a request's own record say what the change log says of it. */
  const noteOutcome = async (shared: OpenOntology, id: string): Promise<void> => {
    // Reads the record afresh, because another turn may have changed it since the caller did.
    // Reading and keeping are two steps, so callers must hold the ontology's turn. A failed write
    // is only logged: the change has already happened, and the log still tells of it.
    const request = await pullRequests.get(shared.id, id)
    const noted = withOutcome(request, mergedIn(shared).get(id))
    if (isDeepStrictEqual(noted, request)) return
    // Whoever looks at it next tries again.
    await pullRequests
      .keep(shared.id, noted)
      .catch(error => console.error("The outcome of a pull request could not be stored:", error))
  }

  /** A request that is still as the action needs it, or a refusal. */
  const requestThatIs = async (status: DraftPullRequest["status"], { params }: Context<string>) => {
    const shared = await whenOpen(services, params.shared)
    const request = await pullRequests.get(params.shared, params.prId)
    const merged = mergedIn(shared).get(request.id)
    // The change log is asked as well as the record. A request that was published but whose record
    // could not be stored counts as approved and cannot be approved twice.
    const now = statusOf(withOutcome(request, merged))
    if (now !== status) throw new Refusal("conflict", `This pull request is ${statusWords[now]}.`)
    return { shared, request, merged }
  }

  router.on("GET /api/ontology/{shared}/draft-prs", async context => {
    const { params, query, user } = context
    const requests = await pullRequests.of(params.shared)
    // Without requests the ontology need not be opened at all.
    if (requests.length === 0) return { prs: [], openCount: 0 }
    const shared = await whenOpen(services, params.shared)
    const merged = mergedIn(shared)
    const prs: DraftPullRequest[] = []
    // Reversed, so that the request raised last comes first.
    for (const known of requests.toReversed()) {
      const request = withOutcome(known, merged.get(known.id))
      // Writes back an outcome that an earlier attempt failed to store. It takes the turn without
      // inTurn, so that reading the list does not tell the pages of a change.
      if (!isDeepStrictEqual(request, known))
        await turns.run(params.shared, () => noteOutcome(shared, known.id))
      const isOpen = statusOf(request) === "OPEN"
      // Any status parameter, whatever its value, leaves just the open requests.
      if (query.has("status") && !isOpen) continue
      // The draft is fetched only where the answer depends on it: for open requests to compare it
      // with what was raised, and for one's own published ones to see whether they were restored.
      // Elsewhere the current count is 0.
      const isOwn = request.author.id === user.id
      const draft =
        isOpen || (isOwn && merged.has(request.id))
          ? await draftOf(services, params.shared, request.author.id)
          : undefined
      prs.push(recordOf(request, draft))
    }
    return { prs, openCount: prs.filter(({ status }) => status === "OPEN").length }
  })

  router.on(
    "POST /api/ontology/{shared}/draft-prs",
    ({ params, body, user, ...context }) =>
      inTurn(params.shared, async () => {
        // The search for an open request and the storing of the new one share a turn. Otherwise
        // two raised at once could both find none.
        const shared = await whenOpen(services, params.shared)
        if (await hasOpenRequest(services, shared, user))
          throw new Refusal("conflict", "You have an open pull request already.")
        const draft = await ownDraft(services, { ...context, params, body, user })
        // A title of nothing but spaces is empty after trimming and gets the default too.
        const title = shortText(body, "title", longestTitle) || `Draft changes by ${user.name}`
        const description = shortText(body, "description", longestDescription)
        const request: PullRequestRecord = {
          id: newId(),
          title,
          ...(description && { description }),
          author: { id: user.id, name: user.name },
          createdAt: new Date().toISOString(),
          ...(await snapshotOf(draft)),
        }
        await pullRequests.keep(params.shared, request)
        return { success: true, pr: recordOf(request, draft) }
      }),
    { needs: "draft" },
  )

  router.on("GET /api/ontology/{shared}/draft-prs/{prId}/changes", async ({ params, user }) => {
    const request = await pullRequests.get(params.shared, params.prId)
    if (!maySee(services, params.shared, request, user))
      throw new Refusal("forbidden", "Only its author and those who review see what a pull request changes.")
    // Shows the draft as far as the request reaches; steps the author has made since are left out.
    return { drafts: draftNotes(await copyOf(services, params.shared, request)) }
  })

  router.on(
    "POST /api/ontology/{shared}/draft-prs/{prId}/update",
    context =>
      inTurn(context.params.shared, async () => {
        const { request } = await requestThatIs("OPEN", context)
        refuseOthers(request, context)
        const snapshot = await snapshotOf(await ownDraft(services, context))
        // Title, author and id stay; only the extent and the count are new. The new extent is also
        // a new revision, so an approval sent for the old one is refused.
        await pullRequests.keep(context.params.shared, { ...request, ...snapshot })
      }),
    { needs: "draft" },
  )

  router.on(
    "POST /api/ontology/{shared}/draft-prs/{prId}/reject",
    context =>
      inTurn(context.params.shared, async () => {
        // Rejecting needs no more than the right to read, so that authors without review rights
        // can withdraw. The check below is what keeps everybody else out.
        const { request } = await requestThatIs("OPEN", context)
        if (!maySee(services, context.params.shared, request, context.user))
          throw new Refusal("forbidden", "Only its author and those who review may close a pull request.")
        const note = context.body.text("reviewNote", "").trim()
        const rejected = { time: new Date().toISOString(), ...(note && { note }) }
        await pullRequests.keep(context.params.shared, { ...request, rejected })
        tellAuthor(request, "REJECTED", context, note)
      }),
    // Its author takes it back that way.
    { needs: "read" },
  )

  router.on(
    "POST /api/ontology/{shared}/draft-prs/{prId}/approve",
    context =>
      inTurn(context.params.shared, async () => {
        const { params, body, user } = context
        const { request, shared } = await requestThatIs("OPEN", context)
        // The revision is the extent the reviewer has looked at. A body without one falls back to
        // the current extent and passes.
        if (body.text("revision", request.upTo) !== request.upTo)
          throw new Refusal(
            "conflict",
            "The author has brought this pull request up to date meanwhile. Look at its changes again.",
          )
        const copy = await copyOf(services, params.shared, request)
        const note = body.text("reviewNote", "").trim()
        const { author, title, upTo, id } = request
        // The request's id goes along into the published change set. By it the log is matched to
        // the request later, for the status as well as for a revert.
        const { result } = await withImporters(services, shared, user, () =>
          publish(copy, draftChoices(body), {
            author,
            label: title,
            isByAuthor: false,
            upTo,
            request: id,
            reviewer: user.id,
            ...(note && { note }),
          }),
        )
        // Only a result that lists conflicts means that nothing was published. An undefined result
        // counts as success.
        if (!result || !("conflicts" in result)) {
          await noteOutcome(shared, request.id)
          tellAuthor(request, "APPROVED", context, note)
          return { success: true as const, change: result }
        }
        // Works out the differences again for the reviewer and keeps just those that need a
        // choice. The reviewer sends the approval once more with these choices.
        const diff = await readBesideShared(copy, draftDiff)
        const conflicts = {
          ...diff,
          changes: diff.changes.filter(({ conflict }) => conflict),
          header: diff.header.filter(({ conflict }) => conflict),
          otherAxioms: { added: 0, removed: 0, items: [] },
        }
        throw new Refusal("conflict", "This draft conflicts with the shared ontology. Choose what to keep.", {
          conflicts,
        })
      }),
    { needs: "review" },
  )

  router.on("POST /api/ontology/{shared}/draft-prs/{prId}/revert", context => takeBack("revert", context), {
    needs: "review",
  })
  router.on("POST /api/ontology/{shared}/draft-prs/{prId}/reapply", context => takeBack("reapply", context), {
    needs: "review",
  })

  // Both directions share one path. Reverting needs an approved request and reapplying a reverted
  // one, so each is refused when done twice in a row.
  function takeBack(
    action: "revert" | "reapply",
    context: RequestContext<"/{shared}/{prId}", "dryRun", "reason" | "userId" | "username">,
  ) {
    const { params, query, body, user } = context
    return inTurn(params.shared, async () => {
      const dryRun = query.flag("dryRun", false)
      const reason = body.text("reason", "").trim()
      const isRevert = action === "revert"
      const { shared, request, merged } = await requestThatIs(isRevert ? "APPROVED" : "REVERTED", context)
      // A reason is asked only for a real revert. A dry run and a reapply go without.
      if (isRevert && !dryRun && reason === "")
        throw new Refusal("invalid", "Say why this pull request is taken back.")
      // Throws when the log was deleted: the status may still be right then, but there is no
      // change set left to undo or redo.
      const { set } = knownChange(merged)
      const { result } = await withImporters(services, shared, user, () =>
        takeNamedStep(shared, isRevert ? "undo" : "redo", set.id, { user, dryRun, reason }, true),
      )
      const reasons = result.skipped.map(each => each.reason)
      const canRevert = reasons.length === 0
      // For a revert the listed changes undo the request. Their opposites describe the request
      // itself, so the page reads "Create Dog" and not its deletion. Without such a list, the
      // labels stored at publishing serve.
      const changes = result.wouldChange?.map(each => (isRevert ? opposite(each) : each))
      const labels = changes ? changeTexts(shared, changes, renamesOf(set)) : set.publishes?.labels
      const items = labels?.map(label => ({ label }))
      const changeSets: DraftPrChangeSet[] = [{ alreadyUndone: false, canRevert, reasons, items }]
      // A single skipped change refuses the whole step, in a dry run as well. The reasons go
      // along, so that the page can show what stands in the way.
      if (!canRevert)
        throw new Refusal("conflict", `Later changes stand in the way: ${reasons.join(" ")}`, { changeSets })
      // The log is already changed at this point, and the record follows it. A dry run has changed
      // nothing, so it neither stores an outcome nor tells the author.
      if (!dryRun) await noteOutcome(shared, request.id)
      if (!dryRun) tellAuthor(request, isRevert ? "REVERTED" : "APPROVED", context, reason)
      const done = isRevert ? "The pull request was reverted." : "The pull request was applied again."
      const message = dryRun ? "Nothing stands in the way." : done
      return { success: true as const, message, changeSets, change: result.change }
    })
  }

  router.on(
    "POST /api/ontology/{shared}/draft-prs/{prId}/restore",
    context =>
      inTurn(context.params.shared, async () => {
        const { params, user } = context
        const { request, merged } = await requestThatIs("REVERTED", context)
        refuseOthers(request, context)
        const name = await drafts.nameOf(params.shared, user.id, true)
        const draft = asDraft(await whenOpen(services, name!))
        // The draft remembers which requests were restored into it, and a second time would bring
        // the same changes twice.
        if (draft.restoredAt(request.id) !== undefined)
          throw new Refusal("conflict", "These changes are in your draft again already.")
        // The change set is looked up before anything is restored, so a deleted log refuses here
        // and leaves the draft as it is.
        const { changes, leftOut } = await restore(draft, knownChange(merged), user)
        const message = "Restored into your draft."
        return { success: true as const, message, leftOut, change: inAll(changes) }
      }),
    { needs: "draft" },
  )
}

/** Somebody may still decide about a draft of this user. */
export async function hasOpenRequest(
  { pullRequests }: Services,
  shared: OpenOntology,
  { id }: User,
): Promise<boolean> {
  // The log counts here too: a request whose approval is missing from its record must not keep its
  // author from raising the next one.
  const merged = mergedIn(shared)
  const requests = await pullRequests.of(shared.id)
  return requests.some(
    request => request.author.id === id && statusOf(withOutcome(request, merged.get(request.id))) === "OPEN",
  )
}

function refuseOthers({ author }: PullRequestRecord, { user }: Context<string>): void {
  // Reviewers are refused as well, because these actions read or change the author's own draft.
  if (author.id !== user.id)
    throw new Refusal("forbidden", "Only its author may do this with a pull request.")
}

function shortText(
  fields: Fields<"title" | "description">,
  name: "title" | "description",
  longest: number,
): string {
  const text = fields.text(name, "").trim()
  // Spaces at the ends are not counted, and a text of exactly the longest length passes.
  if (text.length <= longest) return text
  throw new Refusal("invalid", `The ${name} may have ${longest} letters at most.`)
}

/** How far a draft is now, for a request that is raised or brought up to date. */
async function snapshotOf(
  draft: Draft | undefined,
): Promise<Pick<PullRequestRecord, "upTo" | "changeCount">> {
  // A kill must not take away what somebody reviews.
  await draft?.settled()
  // A missing draft counts as an empty one, and both are refused, so a request has at least one
  // change when it is stored.
  const changeCount = draft ? operationsIn(draft).length : 0
  if (changeCount === 0) throw new Refusal("conflict", "Your draft has no changes to publish.")
  // Nothing is awaited between the count and this time, so both describe the same state. Steps
  // made later lie beyond the request until it is brought up to date.
  return { upTo: nextStepTime(), changeCount }
}

/** The change sets by which requests were published, by the ids of these. */
function mergedIn({ history }: OpenOntology): ReadonlyMap<string | undefined, HistoryEntry> {
  // Change sets published without a request share the key undefined, which matches no request's
  // id.
  return new Map(history.publications.map(entry => [entry.set.publishes?.request, entry]))
}

/** A change set of which only the request's own record tells any more can neither be undone nor made again. */
function knownChange(merged: HistoryEntry | undefined): HistoryEntry {
  if (merged) return merged
  throw new Refusal(
    "conflict",
    "What this pull request has changed is no longer known, because the ontology's change log was deleted.",
  )
}

/** A request as the change log tells of it. */
function withOutcome(request: PullRequestRecord, merged: HistoryEntry | undefined): PullRequestRecord {
  // Without an entry the record stands as it is. This is how outcomes survive a deleted log.
  if (!merged) return request
  const { set, undone, latest } = merged
  // Drops an earlier revert from the record first. Otherwise a request that was applied again
  // would stay reverted.
  const { reverted: _, ...published } = {
    ...request,
    published: { time: clockTime(set), ...(set.publishes?.note && { note: set.publishes.note }) },
  }
  // Counts as reverted only when all parts are undone. With one of two undone, the request stays
  // published.
  if (undone.size < set.parts.length || !latest) return published
  return {
    ...published,
    reverted: { time: clockTime(latest), ...(latest.reason && { reason: latest.reason }) },
  }
}

function statusOf({ rejected, published, reverted }: PullRequestRecord): DraftPullRequest["status"] {
  // Published comes first, so the log's word outweighs a rejection in the record.
  if (published) return reverted ? "REVERTED" : "APPROVED"
  return rejected ? "REJECTED" : "OPEN"
}

const statusWords = {
  OPEN: "open",
  APPROVED: "approved",
  REJECTED: "rejected",
  REVERTED: "reverted",
} as const

/** `draft` is that of the author, as it is now. */
function recordOf(request: PullRequestRecord, draft: Draft | undefined): DraftPullRequest {
  const { id, title, description, author, createdAt, upTo, changeCount } = request
  const { rejected, published, reverted } = request
  const status = statusOf(request)
  // An author without a draft has 0 changes, which marks an open request as changed. Equal counts
  // prove nothing: whoever discards Dog and drafts Fish has 1 and 1, so the steps since the
  // request's extent are looked at too.
  const currentChangeCount = draft ? operationsIn(draft).length : 0
  // The revert is the later decision, so its time is shown in place of the approval's.
  const reviewedAt = (rejected ?? reverted ?? published)?.time
  return {
    id,
    title,
    ...(description && { description }),
    status,
    authorId: author.id,
    authorUsername: author.name,
    createdAt,
    ...(reviewedAt && { reviewedAt }),
    changeCount,
    currentChangeCount,
    // Whoever discards a draft leaves no steps behind.
    draftChanged:
      status === "OPEN" && (currentChangeCount === 0 || draft?.base.steps.changedSince(upTo).size !== 0),
    needsCopy: false,
    snapshotKey: snapshotKeyOf(request),
    revision: upTo,
    reviewNote: (rejected ?? published)?.note,
    revertReason: reverted?.reason,
    restoredAt: status === "REVERTED" ? draft?.restoredAt(id) : undefined,
  }
}
