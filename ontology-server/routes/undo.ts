/*
 * Serves undo and redo in two ways: the next step as the asking user sees it, and a change set
 * named by its id. The queue, the state in the answers and the step that is taken all get their
 * order from the same function, so what is offered is what will be taken. Steps of others, and
 * changes of others built on a step, are taken only when the request confirms them; until then a
 * conflict carries what the client needs to ask the user. Whatever changes the ontology here runs
 * inside withImporters.
 */
import type { AppliedChange } from "../../protocol/changes.ts"
import type { ChangeSetStep, StepAnswer, UndoRedoState, UndoStep } from "../../protocol/routes/undo.ts"
import type { ChangeSet } from "../changes/ChangeSet.ts"
import { isRead } from "../changes/LoggedContent.ts"
import { clockTime } from "../changes/stepTime.ts"
import { Draft } from "../drafts/Draft.ts"
import { axiomText } from "../entities/axiomText.ts"
import type { Fields } from "../http/Fields.ts"
import type { RequestContext, Router } from "../http/Router.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import { ChangeHistory, type HistoryEntry } from "../store/ChangeHistory.ts"
import type { OpenOntology, StepRequest, StepResult } from "../store/OpenOntology.ts"
import { ownContent } from "../store/ownContent.ts"
import { inAll } from "./drafts.ts"
import { withImporters } from "./moveImports.ts"
import { whenOpen } from "./whenOpen.ts"

type Direction = "undo" | "redo"

/** A history as one of its users sees it. */
interface OwnHistory {
  readonly history: ChangeHistory
  readonly isOwn: (user: ChangeSet["user"]) => boolean
  /** What could not be undone, so that the user has left it out. */
  readonly leftOut: ReadonlySet<string>
  /** Why a draft can't redo any more what was undone there. */
  readonly lostRedo: () => string | undefined
}

/** Nobody reads more of what could be undone. */
const mostSteps = 100
const historyChanged = "Your history changed. Try again."

/** Undo and redo: the next change set, or one named by its id. */
export function undoRoutes(router: Router, services: Services): void {
  /** Requests that are being worked on, by ontology and the id they gave themselves. */
  const running = new Set<string>()

  const historyOf = (
    open: OpenOntology,
    { user, query }: Pick<RequestContext, "user" | "query">,
  ): OwnHistory => ({
    history: open.history,
    // A function, so that the reason is read from the draft at the moment it is needed and not
    // when the request begins.
    lostRedo: () => (open instanceof Draft ? open.lostRedo : undefined),
    leftOut: new Set(query.text("leftOut", "").split(",")),
    // On the desktop and in a draft all steps count as the user's own, so nobody is asked to
    // confirm a step of somebody else.
    isOwn: ({ id }) => services.desktopMode || open.isDraft || id === user.id,
  })

  /** Whoever has not edited in their draft yet has done nothing there, whatever others did. */
  const openWithHistory = async (context: RequestContext<"/{pid}">) => {
    const open = await whenOpen(services, context.params.pid)
    const own = historyOf(open, context)
    return { open, own: context.inDraft && !open.isDraft ? { ...own, history: new ChangeHistory() } : own }
  }

  router.on("GET /api/ontology/{pid}/undo/queue", async context => {
    const { open, own } = await openWithHistory(context)
    const count = Math.floor(context.query.number("count", 1))
    // A count of 2.7 becomes 2, -3 becomes 0 and 500 becomes 100. Zero gives an empty list.
    const entries = stepsFor(own, "undo", Math.min(Math.max(count, 0), mostSteps))
    return { steps: await Promise.all(entries.map(entry => stepOf(open, entry))), serverTime: now() }
  })

  router.on("GET /api/ontology/{pid}/undo/next", async context => ({
    ...stateOf((await openWithHistory(context)).own),
    serverTime: now(),
  }))

  router.on("POST /api/ontology/{pid}/undo", context => takeNextStep("undo", context))
  router.on("POST /api/ontology/{pid}/redo", context => takeNextStep("redo", context))

  // Takes the next step and answers with the state after it. With an opId the request can be sent
  // again: while the first one runs the repeat is told so, and later it gets the stored answer or
  // the stored refusal without another step.
  async function takeNextStep(
    direction: Direction,
    { params, query, user }: RequestContext<"/{pid}">,
  ): Promise<StepAnswer> {
    const open = await whenOpen(services, params.pid)
    const own = historyOf(open, { user, query })
    const opId = query.text("opId", "")
    const key = `${params.pid} ${opId}`
    // Nothing is awaited between this test and the add, so two requests with one opId cannot both
    // pass. Requests without an opId are not held back.
    if (opId !== "" && running.has(key)) return { inProgress: true }
    running.add(key)
    try {
      // Looked up only after the key is set. A repeat that comes too late to find the key finds
      // the answer here.
      const known = open.history.answer(opId)
      if (known && "refusal" in known) throw new Refusal("conflict", known.refusal.text, known.refusal.extra)
      // The audit id is the one of the first answer, but the state is that of now, and the change
      // itself is not sent again.
      if (known) return { success: true, auditId: known.auditId, state: stateOf(own) }
      const { result: change } = await withImporters(services, open, user, () =>
        step(open, own, direction, query, user, opId),
      )
      return { success: true, auditId: change.auditId, state: stateOf(own), change }
    } finally {
      // Also after a refusal, or a repeat would be told for ever that the request is in progress.
      running.delete(key)
    }
  }

  // Chooses the next entry, checks it against what the client expects and has agreed to, and takes
  // it. If another request takes the same entry in between, the loop chooses and checks anew, so a
  // confirmation is never carried over to a different step without a check.
  async function step(
    open: OpenOntology,
    own: OwnHistory,
    direction: Direction,
    query: Fields,
    user: User,
    opId: string,
  ): Promise<AppliedChange> {
    const refuse = (reason: string, onTop: readonly HistoryEntry[]) => {
      const othersOnTop = onTop.map(each => ({ ...nameEntry(each), isOwn: own.isOwn(each.set.user) }))
      throw new Refusal("conflict", reason, { othersOnTop })
    }
    try {
      for (;;) {
        const [entry] = stepsFor(own, direction)
        // Throws when there is no entry, which is why entry can be used without a test from here
        // on.
        checkNext(own, direction, entry, query)
        const { id } = entry.set
        const withOthers = direction === "undo" && query.flag("confirmOther", false)
        const agreed = withOthers ? await open.builtOn(entry) : []
        // The id of the newest change the user was shown when asked. If another one heads the list
        // now, more was built on the step since, and the user has to be asked again with the new
        // list.
        const newest = query.text("newestOnTop", "")
        if (newest !== "" && agreed[0] && agreed[0].set.id !== newest)
          refuse("More was built on it meanwhile.", agreed)
        // What was built on the entry has to go before the entry itself, so that comes last. A
        // redo has nothing on top and takes the single step.
        const { change, skipped } = withOthers
          ? await undoTogether(open, [...agreed, entry], { user, opId })
          : await takeNamedStep(open, direction, id, { user, opId })
        // Neither a change nor a reason means that nothing was left to do. If the history still
        // holds the entry under the same audit id, trying again would never end, so it is refused
        // below. Otherwise the loop goes on to the next step.
        if (change) return change
        if (skipped[0]) refuse(skipped[0].reason, direction === "undo" ? await open.builtOn(entry) : [])
        // Another request has just taken it.
        if (open.history.get(id)?.auditId === entry.auditId)
          throw new Refusal("conflict", `There is nothing to ${direction}.`)
      }
    } catch (error) {
      // Only conflicts are stored under the opId. After another error a repeat with the same opId
      // tries again.
      if (!(error instanceof Refusal) || error.kind !== "conflict") throw error
      const extra = { success: false, ...error.extra, state: stateOf(own) }
      if (opId !== "") await open.refuse(opId, { text: error.message, extra })
      throw new Refusal("conflict", error.message, extra)
    }
  }

  router.on("POST /api/ontology/{pid}/change-sets/{changeSetId}/undo", context => takeStep("undo", context))
  router.on("POST /api/ontology/{pid}/change-sets/{changeSetId}/redo", context => takeStep("redo", context))

  // Takes as much of the named change set as later changes allow, and lists what was applied and
  // what was skipped. With dryRun the same answer is made as a preview.
  async function takeStep(
    direction: Direction,
    { params, query, user }: RequestContext<"/{pid}/{changeSetId}">,
  ): Promise<ChangeSetStep> {
    const open = await whenOpen(services, params.pid)
    const dryRun = query.flag("dryRun", false)
    const take = () => takeNamedStep(open, direction, params.changeSetId, { user, partly: true, dryRun })
    const { result } = await withImporters(services, open, user, take)
    const { done, skipped, change, alreadyReverted } = result
    const answer = {
      dryRun,
      direction: direction === "undo" ? ("UNDO" as const) : ("REDO" as const),
      applied: done.map(({ label }) => ({ label })),
      skipped: skipped.map(({ reason }) => ({ reason })),
      alreadyReverted,
      auditId: change?.auditId,
      change,
    }
    // One applied part is enough for success, even if others were skipped. So is an empty result
    // with nothing skipped, as for a change set that was undone before. Only when every attempt
    // was skipped is it a conflict, under the first reason.
    if (done.length > 0 || skipped.length === 0) return { success: true, ...answer }
    throw new Refusal("conflict", skipped[0]!.reason, { success: false, ...answer })
  }
}

/** The latest first. All of it or nothing, so that nobody loses anything to an undo that is refused in the end. */
export async function undoTogether(
  open: OpenOntology,
  all: readonly HistoryEntry[],
  request: Pick<StepRequest, "user" | "opId">,
): Promise<Pick<StepResult, "change"> & { readonly skipped: readonly { readonly reason: string }[] }> {
  // All are checked before the first is undone, so a pull request among them refuses the whole
  // while nothing has changed yet.
  for (const each of all) refuseOtherwiseUndone(open, "undo", each)
  const made = await open.undoAll(
    all.map(({ set }) => set.id),
    request,
  )
  // A text instead of changes is the reason of a refusal. It is passed on as a skipped part, the
  // form in which a single step reports it too.
  if (typeof made === "string") return { skipped: [{ reason: made }] }
  return { change: inAll(made.toReversed()), skipped: [] }
}

/** Undoes or redoes a change set, whatever came after it. One that brought a pull request only goes as that. */
export async function takeNamedStep(
  open: OpenOntology,
  direction: Direction,
  changeSetId: string,
  request: Omit<StepRequest, "later" | "from">,
  isPullRequest = false,
): Promise<StepResult & { readonly alreadyReverted: boolean }> {
  for (;;) {
    const entry = open.history.get(changeSetId)
    if (!entry) throw new Refusal("missing", "This change is not in the history.")
    // A caller that handles a whole pull request may pass this check, but not in a draft, where
    // published or discarded changes have to be refused as well.
    if (!isPullRequest || open.isDraft) refuseOtherwiseUndone(open, direction, entry)
    // The content and the later changes are read with waits in between. If the version has moved
    // on by then, an edit could be missing from later, so all is read again, including the entry.
    const { sourceVersion } = open
    const { content, ...own } = await ownContent(open, entry)
    const from = direction === "undo" ? own.from : undefined
    const later = await open.changesSince(direction, entry, from)
    if (open.sourceVersion !== sourceVersion) continue
    // Worked out before the step runs, so it tells that every part had been undone earlier and not
    // what this request did. For a redo it is false.
    const alreadyReverted = direction === "undo" && entry.undone.size === entry.set.parts.length
    return { alreadyReverted, ...(await open.step(direction, entry, content, { ...request, later, from })) }
  }
}

/**
 * What the user can undo or redo, the next one first. Their own steps come before those of others, the latest on top and what they
 * have left out at the end: nobody takes back what others do by accident.
 */
function stepsFor(
  { history, isOwn, leftOut }: OwnHistory,
  direction: Direction,
  count = 1,
): readonly HistoryEntry[] {
  const found: HistoryEntry[] = []
  const last: HistoryEntry[] = []
  // One pass for the user's own steps and one for those of others. If Olga made Dog and then Fish,
  // has left out Fish, and Eve made Horse, the order is Dog, Fish, Horse.
  for (const isMeant of [true, false]) {
    // The loop below stops only when the length equals count right after a push. If the list were
    // already full, it would grow past count without ever stopping.
    if (found.length === count) break
    // Only the id decides whether a step is meant, so the name can stay empty.
    for (const entry of history.next(direction, id => isOwn({ id, name: "" }) === isMeant))
      if (isMeant && leftOut.has(entry.set.id)) last.push(entry)
      else if (found.push(entry) === count) return found
    // What was left out fills the places that remain, still ahead of the steps of others.
    found.push(...last.splice(0, count - found.length))
  }
  return found
}

/** Whoever has undone something is who would redo it. */
function authorOf(direction: Direction, { set, latest }: HistoryEntry): ChangeSet["user"] {
  // A redo belongs to the user of the latest entry if there is one. An undo belongs to whoever
  // made the change set.
  return (direction === "redo" && latest?.user) || set.user
}

/**
 * Lets an entry pass if it exists, is the one the client expects and is the user's own or
 * confirmed. The expectation is tested before the owner, so that nobody confirms a step other than
 * the one they were shown.
 */
function checkNext(
  { isOwn, lostRedo }: OwnHistory,
  direction: Direction,
  entry: HistoryEntry | undefined,
  query: Fields,
): asserts entry is HistoryEntry {
  // A client names the step to undo by its change set and the step to redo by its audit id, though
  // the comparison below accepts either for both. Without an expected id that comparison is left
  // out.
  const expected =
    direction === "undo" ? query.text("expectedChangeId", "") : query.text("expectedAuditId", "")
  const lost = entry || direction === "undo" ? undefined : lostRedo()
  // The reason for a lost redo comes first. After that, a client that expected a step learns that
  // the history has changed, and one that expected none learns that there is nothing to do.
  if (!entry)
    throw new Refusal("conflict", lost ?? (expected ? historyChanged : `There is nothing to ${direction}.`))
  const { set, auditId } = entry
  if (expected !== "" && expected !== set.id && expected !== auditId)
    throw new Refusal("conflict", historyChanged)
  const author = authorOf(direction, entry)
  if (isOwn(author) || query.flag("confirmTarget", false)) return
  throw new Refusal(
    "conflict",
    `The next change was ${direction === "undo" ? "made" : "undone"} by ${author.name}.`,
    {
      foreignTarget: { username: author.name, label: set.label, changes: set.parts.length },
      othersOnTop: [nameEntry(entry)],
    },
  )
}

function nameEntry({ set: { id, label, user } }: HistoryEntry) {
  return { changeId: id, changeSetId: id, label, username: user.name }
}

/**
 * Outside a draft a pull request is refused here. Inside a draft that rule does not hold, but a
 * change that has gone from the draft must not be undone or redone there.
 */
function refuseOtherwiseUndone(open: OpenOntology, direction: Direction, entry: HistoryEntry): void {
  if (!open.isDraft) refusePullRequest(direction, entry)
  if (open instanceof Draft && open.base.steps.isGone(entry.set.id))
    throw new Refusal("conflict", "This change was published or discarded. The draft cannot undo it.", {
      success: false,
    })
}

/** What was reviewed as a whole goes and comes as a whole. */
function refusePullRequest(direction: Direction, { set }: HistoryEntry): void {
  const prId = set.publishes?.request
  if (prId === undefined) return
  // Sent along with the id and title of the pull request, so that the client can offer the
  // matching action for the whole of it.
  const mode = direction === "undo" ? "revert" : "reapply"
  throw new Refusal("conflict", `“${set.label}” is a pull request. Revert the pull request instead.`, {
    success: false,
    revertPr: { prId, title: set.label, mode },
  })
}

function now(): string {
  return new Date().toISOString()
}

/**
 * Describes an entry for the queue. Parts that were undone on their own no longer count: of two
 * parts with one undone, changeCount is 1. The label stored with the change set goes before the
 * present name of the entity.
 */
async function stepOf(open: OpenOntology, entry: HistoryEntry): Promise<UndoStep> {
  const { set, auditId, undone } = entry
  const content = await open.contentOf(entry)
  // If the content could not be read, the step is listed all the same, just without saying what it
  // would restore.
  const removed = isRead(content) ? content.flatMap(changes => changes.removed) : []
  // Only the first removed axiom is written out. With three of them the text ends in “and 2 more”.
  const restoring = removed[0] && axiomText(open, removed[0])
  return {
    changeId: set.id,
    changeSetId: set.id,
    auditId,
    label: set.label,
    changeCount: set.parts.length - undone.size,
    timestamp: clockTime(set),
    source: set.source,
    affected: set.entityLabel ?? (set.entityIri === undefined ? "" : open.names.label(set.entityIri)),
    ...(set.entityIri !== undefined && { entityIRI: set.entityIri }),
    restoring: restoring && removed.length > 1 ? `${restoring} and ${removed.length - 1} more` : restoring,
  }
}

/** What the next undo and the next redo would be. */
function stateOf(own: OwnHistory): UndoRedoState {
  // The fields for naming a step are empty strings when there is none, so a client finds them
  // either way. A username appears only for a step of somebody else, and a lost reason only for a
  // redo that has no entry.
  const part = (direction: Direction) => {
    const [entry] = stepsFor(own, direction)
    const author = entry && authorOf(direction, entry)
    const lost = entry || direction === "undo" ? undefined : own.lostRedo()
    return {
      available: entry !== undefined,
      label: entry?.set.label ?? "",
      changeId: entry?.set.id ?? "",
      changeSetId: entry?.set.id ?? "",
      auditId: entry?.auditId ?? "",
      entityIRI: entry?.set.entityIri ?? "",
      ...(author && !own.isOwn(author) && { username: author.name }),
      dependents: [],
      ...(lost !== undefined && { lost }),
    }
  }
  return { undo: part("undo"), redo: part("redo") }
}
