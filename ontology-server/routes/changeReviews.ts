/*
 * Lists changes with their review status, takes the decisions to approve or reject one, and lists
 * the single operations of the history. A status is either a noted review or, without one, follows
 * from who made the change. Both decisions go through the same check of the change and the asker.
 * Rejecting undoes the change before the decision is noted, so a refused undo leaves the status as
 * it was, while approving only writes the note.
 */
import type { EditWord, ReviewStatus, SyncedChange } from "../../protocol/routes/collaboration.ts"
import { isRead, type LaterContent } from "../changes/LoggedContent.ts"
import { clockTime } from "../changes/stepTime.ts"
import { trackedChange } from "../entities/trackedChange.ts"
import type { RequestContext, Router } from "../http/Router.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import type { HistoryEntry } from "../store/ChangeHistory.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { withImporters } from "./moveImports.ts"
import { takeNamedStep } from "./undo.ts"
import { whenOpen } from "./whenOpen.ts"

/** Older changes are no longer under review. */
const mostReviewed = 200

/** Changes that others look at after they were made, and the list of all that was done. */
export function changeReviewRoutes(router: Router, services: Services): void {
  const { projects, access, changeNotes } = services

  const isOwnerOf = (pid: string, userId: string) => projects.projectOf(pid)?.record.ownerId === userId

  router.on("GET /api/ontology/{shared}/changes/synced", async ({ params, query }) => {
    const open = await whenOpen(services, params.shared)
    const reviews = await changeNotes.reviews(open.file)
    const wanted = query.text("status", "")
    const changes: SyncedChange[] = []
    const later: LaterContent[] = []
    // Counts the entries looked at, not those listed, so a filter that matches little still ends
    // after 200.
    let reviewed = 0
    for (const entry of open.history.latestFirst()) {
      if (++reviewed > mostReviewed) break
      const { set, undone } = entry
      // Parts can be undone singly; a change with two of three parts undone still counts as
      // standing.
      const isUndone = undone.size === set.parts.length
      const otherwise = isOwnerOf(params.shared, set.user.id) ? "APPROVED" : "PENDING"
      const status: ReviewStatus = reviews.get(set.id)?.status ?? otherwise
      // Read even for entries the filter drops, because older changes are checked against them
      // further down.
      const content = await open.contentOf(entry)
      // Rejecting undoes a change, so without the exception for REJECTED a rejected change would
      // vanish from its own list.
      if ((wanted === "" || wanted === status) && (!isUndone || status === "REJECTED"))
        changes.push({
          ...(await describe(open, entry)),
          status,
          hasConflict: status === "PENDING" && !(await canBeUndone(open, entry, later)),
        })
      // Added only after the entry itself was judged, so `later` holds just the newer changes
      // while an entry is checked for conflicts.
      if (!isUndone) later.push({ content, undone, isTakenBack: false })
    }
    return { changes }
  })

  /** The change under review, if the asker may decide about it. */
  const checkReviewer = async ({
    params,
    user,
  }: Pick<RequestContext<"/{shared}/{changeId}">, "params" | "user">) => {
    const open = await whenOpen(services, params.shared)
    const entry = open.history.get(params.changeId)
    if (!entry) throw new Refusal("missing", "This change is not in the history.")
    // The right to review is not enough for one's own change; only the project's owner may decide
    // there.
    if (entry.set.user.id === user.id && !isOwnerOf(params.shared, user.id))
      throw new Refusal("forbidden", "Somebody else has to decide about your own changes.")
    return { open, id: params.changeId, user }
  }

  router.on(
    "POST /api/ontology/{shared}/changes/{changeId}/approve",
    async context => {
      const { open, id, user } = await checkReviewer(context)
      await changeNotes.add(open.file, { type: "review", id, user, status: "APPROVED" })
    },
    { needs: "review" },
  )

  router.on(
    "POST /api/ontology/{shared}/changes/{changeId}/reject",
    async context => {
      const { open, id, user } = await checkReviewer(context)
      const { result } = await withImporters(services, open, user, () =>
        takeNamedStep(open, "undo", id, { user }),
      )
      const { alreadyReverted, skipped, change } = result
      // A change that was undone earlier yields no new change but can still be noted as rejected.
      // Only when neither holds is the decision refused, with the reason for the first skipped
      // part.
      if (!change && !alreadyReverted)
        throw new Refusal("conflict", skipped[0]?.reason ?? "This change can no longer be taken back.")
      await changeNotes.add(open.file, { type: "review", id, user, status: "REJECTED" })
      return { success: true as const, change }
    },
    { needs: "review" },
  )

  router.on("GET /api/collaboration/history/{id}", async ({ params, query, user }) => {
    access.require(projects.projectOf(params.id), user, "read")
    const open = await whenOpen(services, params.id)
    const limit = Math.min(query.number("limit", 50), mostReviewed)
    const done = []
    for (const entry of open.history.latestFirst()) {
      // Checked between changes only, so a change with three operations can push a limit of 2 to
      // three rows; the slice at the end cuts them.
      if (done.length >= limit) break
      const { set } = entry
      const { oldValue } = await trackedChange(open, entry)
      // Operations stand in the order they were done and are reversed to match the newest-first
      // list. `flatMap` builds a new array, so the logged parts keep their order.
      for (const { operationType, operationData } of set.parts
        .flatMap(({ operations }) => operations)
        .reverse()) {
        // An operation's own old value comes first; the one found for the whole change fills in
        // only where it is undefined.
        const { iri, label, value, target, property, oldValue: before = oldValue } = operationData
        const isLabel = operationType === "updateClassLabel"
        done.push({
          type: wordFor(operationType),
          nodeId: String(iri ?? set.entityIri ?? ""),
          ...((isLabel || property !== undefined) && { property: isLabel ? "label" : String(property) }),
          previousValue: before,
          value: value ?? (isLabel ? label : target),
          userId: set.user.id,
          username: set.user.name,
          serverTimestamp: clockTime(set),
        })
      }
    }
    return done.slice(0, limit)
  })
}

async function describe(open: OpenOntology, entry: HistoryEntry): Promise<SyncedChange> {
  const { set } = entry
  const {
    operationType = "",
    entityIRI,
    entityLabel,
    entityType,
    newValue,
  } = await trackedChange(open, entry)
  return {
    id: set.id,
    userId: set.user.id,
    username: set.user.name,
    operationType: wordFor(operationType),
    entityIRI,
    entityLabel,
    entityType,
    description: set.label,
    timestamp: clockTime(set),
    newValue,
  }
}

/**
 * Tries the undo as a dry run against the newer changes; one skipped part is enough for a
 * conflict. Content that is not read counts as undoable, so no conflict is shown for it.
 */
async function canBeUndone(
  open: OpenOntology,
  entry: HistoryEntry,
  later: readonly LaterContent[],
): Promise<boolean> {
  const content = await open.contentOf(entry)
  const { user } = entry.set
  // Nobody waits for very large changes here.
  if (![content, ...later.map(each => each.content)].every(isRead)) return true
  return (await open.step("undo", entry, content, { user, later, dryRun: true })).skipped.length === 0
}

/**
 * Matches the removal of whole entities only: deleteClass is a DELETE, while deleteSubClassOf
 * falls through to REMOVE.
 */
const entityEdit = /^delete(?:Class|Individual|Datatype|(?:Object|Data|Annotation)Property)$/

/**
 * The order of the tests matters. addAnnotation has to be caught as ANNOTATION before the test for
 * "add", while the lookahead lets createAnnotationProperty pass on to CREATE.
 */
function wordFor(operationType: string): EditWord {
  if (/annotation(?!Property)/i.test(operationType)) return "ANNOTATION"
  if (operationType.startsWith("create")) return "CREATE"
  if (entityEdit.test(operationType)) return "DELETE"
  if (operationType.startsWith("add")) return "ADD"
  return /^(?:delete|remove)/.test(operationType) ? "REMOVE" : "UPDATE"
}
