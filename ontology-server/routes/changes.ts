/*
 * Lists what was changed, takes back whole changes or single axioms, and stores comments. The
 * three lists share `latest`, while the routes about one change look it up through `findChange`. A
 * whole rollback undoes the entry in the history, but a single axiom is taken back by a new commit
 * that carries the ids of the change and the part it reverses. A later rollback of the whole
 * change finds these commits and undoes them with it. Rollbacks and comments answer a refusal as
 * `success: false` through `orReason`.
 */
import type {
  ChangeActionResult,
  SubChangeRollbackResult,
  TrackedChange,
} from "../../protocol/routes/collaboration.ts"
import { changesIn } from "../changes/LoggedContent.ts"
import { opposite } from "../changes/makeChanges.ts"
import { LaterChanges, obstacleTo } from "../changes/obstacleTo.ts"
import { clockTime } from "../changes/stepTime.ts"
import { onlyPlace } from "../comparing/settle.ts"
import { axiomText } from "../entities/axiomText.ts"
import {
  axiomRollback,
  contentOf,
  rollbacksOf,
  subChangesOf,
  trackedChange,
  whoTookBack,
} from "../entities/trackedChange.ts"
import type { RequestContext, Router } from "../http/Router.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import type { ChangeHistory, HistoryEntry } from "../store/ChangeHistory.ts"
import { withImporters } from "./moveImports.ts"
import { takeNamedStep, undoTogether } from "./undo.ts"
import { whenOpen } from "./whenOpen.ts"

const longestComment = 5_000
const mostChanges = 500

/** What was changed in the ontology that everybody sees, in the desktop in the working copy; and taking single changes back. */
export function changeRoutes(router: Router, services: Services): void {
  const { changeNotes } = services

  // Describes up to `count` changes, and never more than `mostChanges`. `entriesOf` chooses which
  // entries are walked; they are taken one at a time, so a generator does no more work once enough
  // are found.
  const latest = async (
    pid: string,
    count: number,
    entriesOf = (history: ChangeHistory): Iterable<HistoryEntry> => history.latestFirst(),
  ) => {
    const open = await whenOpen(services, pid)
    // Holds one id per comment, so a change with two comments appears twice and counting its id
    // gives the number.
    const commented = (await changeNotes.comments(open.file)).map(({ id }) => id)
    const changes: TrackedChange[] = []
    for (const entry of entriesOf(open.history)) {
      if (changes.length >= Math.min(count, mostChanges)) break
      const commentCount = commented.filter(id => id === entry.set.id).length
      changes.push({ ...(await trackedChange(open, entry)), ...(commentCount > 0 && { commentCount }) })
    }
    return { success: true, changes }
  }

  router.on("GET /api/ontology/{shared}/changes/recent", ({ params, query }) =>
    latest(params.shared, query.number("count", 20)),
  )
  router.on("GET /api/ontology/{shared}/changes/history", ({ params, query }) =>
    latest(params.shared, query.number("limit", 50)),
  )
  router.on("GET /api/ontology/{shared}/changes/entity", ({ params, query }) =>
    latest(params.shared, mostChanges, function* (history) {
      // `about` finds the entries that concern any of these IRIs; the filter keeps those where an
      // operation names one as its own `iri`, so a change that has it only as a parent, for
      // example, is left out.
      const iris = history.irisOf(query.text("entityIRI"))
      for (const entry of history.about(...iris)) {
        const operations = entry.set.parts.flatMap(part => part.operations)
        if (operations.some(({ operationData }) => iris.includes(String(operationData.iri)))) yield entry
      }
    }),
  )
  router.on("GET /api/ontology/{shared}/changes/stats", async ({ params }) => {
    const { history } = await whenOpen(services, params.shared)
    return { success: true, statistics: { total: history.size } }
  })
  router.on("GET /api/ontology/{shared}/changes/{changeId}/details", async ({ params }) => {
    const { open, entry } = await findChange(params)
    const comments = await changeNotes.comments(open.file, params.changeId)
    return {
      success: true,
      change: {
        ...(await trackedChange(open, entry)),
        comments: comments.map(({ text, user, time }) => ({
          text,
          userId: user.id,
          username: user.name,
          timestamp: time,
        })),
      },
    }
  })

  const findChange = async ({ shared, changeId }: { readonly shared: string; readonly changeId: string }) => {
    const open = await whenOpen(services, shared)
    const entry = open.history.get(changeId)
    if (!entry) throw new Refusal("missing", "This change is not in the history.")
    return { open, entry }
  }

  router.on("POST /api/ontology/{shared}/changes/rollback", ({ params, body, user }) =>
    orReason(async () => {
      const { open, entry } = await findChange({ ...params, changeId: body.text("changeId") })
      // Refused only if all parts are undone; a change that is partly undone can still have the
      // rest taken back.
      if (entry.undone.size === entry.set.parts.length)
        throw new Refusal("conflict", "This change was taken back already.")
      // What was taken back alone comes and goes again with the rest.
      const alone = new Set([...rollbacksOf(open, entry).values()].reverse())
      const rollbacks = [...alone].map(({ id }) => open.history.get(id)!)
      const { result } = await withImporters(services, open, user, () =>
        rollbacks.length > 0
          ? undoTogether(open, [...rollbacks, entry], { user })
          : takeNamedStep(open, "undo", entry.set.id, { user }),
      )
      const { skipped, change } = result
      // Without a resulting change nothing was undone, and the first skipped part supplies the
      // reason.
      if (!change) throw new Refusal("conflict", skipped[0]?.reason ?? "There is nothing to take back.")
      return { success: true, message: `Rolled back: ${change.label}`, change }
    }),
  )

  router.on(
    "POST /api/ontology/{shared}/changes/{changeId}/subchanges/{subChangeId}/rollback",
    ({ params, user }) => orReason(() => rollBackAxiom(params, user)),
  )

  // Reverses one axiom by committing its opposite, after checking that it still stands, that it
  // can go alone and that nothing newer depends on it.
  async function rollBackAxiom(
    params: { readonly shared: string; readonly changeId: string; readonly subChangeId: string },
    user: RequestContext["user"],
  ): Promise<SubChangeRollbackResult> {
    const { open, entry } = await findChange(params)
    // Remembered before the two waits below. If another edit lands during them, `content` and
    // `later` may be outdated, and the whole work starts again from the lookup.
    const { sourceVersion } = open
    const { changeId, subChangeId } = params
    const content = await contentOf(open, entry)
    const later = await open.changesSince("undo", entry)
    if (open.sourceVersion !== sourceVersion) return rollBackAxiom(params, user)
    // From here to the commit nobody else has a turn.
    const subChanges = subChangesOf(content)
    // From the version check to the commit there is no `await`. One added in between would let
    // another edit slip in after the obstacles were checked.
    const subChange = subChanges.find(({ id }) => id === subChangeId)
    if (!subChange) throw new Refusal("missing", "This part of the change is not in the history.")
    const { axiom, addition } = subChange
    const entityIRI = entry.set.entityIri
    // A part that is already taken back counts as success, with the name and time of that
    // rollback, and nothing is committed.
    const by = whoTookBack(open, entry)(subChange)
    if (by)
      return {
        success: true,
        alreadyReverted: true,
        entityIRI,
        revertedBy: by.user.name,
        revertedAt: clockTime(by),
      }
    // An axiom that the change added gets removed, and one that it removed gets added again.
    const changes = opposite(addition ? { added: [axiom], removed: [] } : { added: [], removed: [axiom] })
    const others = subChanges.filter(other => other !== subChange).map(({ axiom }) => axiom)
    // Some axioms have a place that only one can fill, such as the ontology's name. If the same
    // change holds both the old and the new one, reversing one of them would leave two or none.
    const place = onlyPlace(axiom)
    if (place !== undefined && others.some(other => onlyPlace(other) === place))
      throw new Refusal("conflict", "An ontology has only one of these. Roll back the whole change.")
    // The other parts of the same change are treated as if added later. That is why a class
    // declaration is refused while the label or the SubClassOf axiom from the same change still
    // uses the class.
    const since = LaterChanges.of([{ added: others, removed: [] }, ...later.flatMap(changesIn)])
    const reason = obstacleTo(changes, open.ontology, since, iri => open.names.label(iri))
    if (reason) throw new Refusal("conflict", reason)
    const text = axiomText(open, axiom)
    // `changeId` and `subChangeId` tie this commit to the part it reverses; without them the part
    // could not be recognised as taken back.
    const change = await open.commit(changes, {
      user,
      label: `Roll back “${text}”`,
      entityIri: entityIRI,
      entityLabel: entry.set.entityLabel,
      operations: [
        {
          operationType: axiomRollback,
          operationData: { iri: entityIRI, value: text, changeId, subChangeId },
        },
      ],
    })
    return { success: true, message: "Sub-change rolled back", alreadyReverted: false, entityIRI, change }
  }

  router.on(
    "POST /api/ontology/{shared}/changes/{changeId}/comments",
    ({ params, body, user }) =>
      orReason(async () => {
        const { open, entry } = await findChange(params)
        const text = body.text("text", "").trim()
        if (text === "") throw new Refusal("invalid", "This comment is empty.")
        // Measured after trimming; a text of exactly 5,000 is accepted.
        if (text.length > longestComment)
          throw new Refusal("invalid", `Comments may have ${longestComment.toLocaleString("en")} characters.`)
        await changeNotes.add(open.file, { type: "comment", id: params.changeId, user, text })
        const { set } = entry
        // For a change that publishes somebody's work, the news goes to the author of that work
        // and not to the one who published it. Nobody is told about their own comment.
        const author = set.publishes?.author ?? set.user.id
        const news = { userId: user.id, username: user.name, text, about: set.label }
        if (author !== user.id) services.live?.tellComment(params.shared, author, news)
        return { success: true }
      }),
    { needs: "read" },
  )
}

/** Who asks for these shows the reason only from an answer. */
async function orReason<Answer extends ChangeActionResult>(
  work: () => Promise<Answer>,
): Promise<Answer | { success: false; error: string }> {
  try {
    // The `await` is needed: if the promise were returned as it is, its rejection would bypass
    // this `catch`. Errors other than a Refusal are passed on.
    return await work()
  } catch (error) {
    if (error instanceof Refusal) return { success: false, error: error.message }
    throw error
  }
}
