/*
 * Takes groups of changes that a language model suggests, checks them, and applies those that a
 * user accepts. Proposing stores each group under a fresh id and starts a consistency check, whose
 * result is later settled into the stored group. The check route reports that result and the apply
 * route insists on it. The group's id is also the key under which the ontology's history is
 * searched, which is how a group already applied or undone is recognised.
 */
import { randomUUID } from "node:crypto"
import type { AppliedChange } from "../../protocol/changes.ts"
import type {
  ApplyResult,
  ProposalGroup,
  ProposedEdit,
  ProposeResult,
  RequestedGroup,
} from "../../protocol/routes/assistant.ts"
import { commitGroup, isStale, linesOf } from "../assistant/applyGroup.ts"
import { ConsistencyChecks } from "../assistant/ConsistencyChecks.ts"
import { labelsIn } from "../assistant/labelsIn.ts"
import { ontologyOf, type Proposal, type ProposedGroup } from "../assistant/Proposals.ts"
import { propose } from "../assistant/propose.ts"
import { keptFor } from "../assistant/Questions.ts"
import { Repeats } from "../assistant/Repeats.ts"
import { assistantRefusal } from "../assistant/refusals.ts"
import type { Fields } from "../http/Fields.ts"
import type { Router } from "../http/Router.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { answered, contextOf, copyOf, keyOf, refuseDamaged } from "./askedByAssistant.ts"
import { withImporters } from "./moveImports.ts"
import { takeNamedStep } from "./undo.ts"

const session = "/api/v1/code-assistant/sessions/{sessionId}"
const checkName = "consistency_preserved"
/** Each is read and checked by itself, and no model has so many ideas. */
const mostGroups = 100
/** Nothing speaks against the group so far. */
const pending = { name: checkName, passed: true, status: "pending" } as const

/** What language models propose, and what becomes of it when somebody says yes. */
export function proposalRoutes(router: Router, services: Services): void {
  const { questions, proposals, texts, reasoning, ontologyImports, underWay } = services
  // Kept apart, so that a repeated request is matched with earlier ones of its own route.
  const proposed = new Repeats<ProposeResult>(keptFor)
  const applied = new Repeats<ApplyResult>(keptFor)
  const checks = new ConsistencyChecks(reasoning)

  // Needs the proposal to be stored already, because the result is written into it by session,
  // user and group. May give nothing, and the callers then answer with `pending`.
  const checkConsistency = async (
    open: OpenOntology,
    sessionId: string,
    group: ProposedGroup,
    user: User,
  ) => {
    // The imports are awaited before the check begins, as axioms from them can be what a change
    // contradicts.
    await ontologyImports.of(open)
    return checks.check(open, group, user.id, check => {
      // The promise is both registered in `underWay` and returned, so the writing is tracked there
      // and the checker can wait for it.
      const settled = proposals.settle(sessionId, user.id, group.id, check)
      underWay.add(settled)
      return settled
    })
  }

  router.on(
    `POST ${session}/propose`,
    ({ params, body, user, request }) =>
      answered(() =>
        proposed.once(keyOf(user, request), async () => {
          const question = questions.find(params.sessionId, user.id)
          if (question.mode !== "local-edit")
            throw assistantRefusal(
              "PROPOSALS_NOT_ALLOWED",
              "Changes are proposed in “Local edit” only. Switch to it and ask again.",
            )
          const { open } = await copyOf(services, question, user, "propose")
          refuseDamaged(open)
          const requested = body.records("groups").map(groupIn)
          // 100 groups pass and 101 are refused as a whole, before any of them is worked on.
          if (requested.length > mostGroups)
            throw new Refusal("invalid", `Only ${mostGroups} groups can be proposed at a time.`)
          const candidates = await propose(contextOf(services, question, open), requested)
          // The server gives the ids, so a client's own id serves only to match the answers with
          // what it sent.
          const groups = candidates.map(candidate => ({ ...candidate, id: randomUUID() }))
          const { isDraft } = question
          // Has to be finished before the checks start, or a quick result would find no group to
          // settle into. A candidate without a change is stored too, and applying it is refused
          // later.
          await proposals.add(question.id, {
            userId: user.id,
            isDraft,
            groups: groups.map(({ id, format, change }) => ({ id, format, ...(change && { change }) })),
          })
          // Relies on `propose` giving one candidate for each requested group in the same order,
          // since the client's id is fetched by index.
          const answer = groups.map(async ({ diff, checks, ...group }, index): Promise<ProposalGroup> => {
            // Without a change there is nothing to reason about, and the candidate's own checks
            // speak for themselves. `pending` counts as passed, so a group can be shown as valid
            // here while applying it is still refused.
            const consistency = group.change
              ? [(await checkConsistency(open, question.id, group, user)) ?? pending]
              : []
            const all = [...checks, ...consistency]
            return {
              serverGroupId: group.id,
              clientGroupId: requested[index]!.clientGroupId,
              diff,
              labels: labelsIn(
                open,
                diff,
                group.change && "rename" in group.change ? group.change.rename.from : undefined,
              ),
              validation: { passed: all.every(({ passed }) => passed), checks: all },
            }
          })
          return { groups: await Promise.all(answer) }
        }),
      ),
    { carriesText: true },
  )

  /** A group that somebody has seen, and the proposal that it belongs to. */
  async function find(sessionId: string, groupId: string, user: User) {
    // Looked up by session and user together, so a group id from somebody else's proposal is not
    // found. The ontology's id is derived from the session's.
    const proposal = await proposals.find(sessionId, user.id)
    const group = proposal?.groups.find(({ id }) => id === groupId)
    if (proposal && group) return { proposal, group, ontologyId: ontologyOf(sessionId) }
    throw assistantRefusal(
      "PROPOSAL_NOT_FOUND",
      "This proposal is no longer available. Ask again to get a fresh one.",
    )
  }

  router.on(`GET ${session}/groups/{serverGroupId}/consistency-check`, ({ params, user }) =>
    answered(async () => {
      const { sessionId, serverGroupId } = params
      const { proposal, group, ontologyId } = await find(sessionId, serverGroupId, user)
      const { open } = await copyOf(services, { ontologyId, isDraft: proposal.isDraft }, user)
      // After a restart it begins anew.
      const check = group.consistency ?? (await checkConsistency(open, sessionId, group, user)) ?? pending
      // `ok` says that the question was answered; the verdict is in the fields of the check.
      return { ok: true, ...check }
    }),
  )

  router.on(`POST ${session}/groups/{serverGroupId}/apply`, ({ params, body, user, request }) =>
    answered(() =>
      applied.once(keyOf(user, request), async () => {
        const { proposal, group, ontologyId } = await find(params.sessionId, params.serverGroupId, user)
        // Applying asks for the right to edit; “propose” was enough to make the proposal.
        const { open } = await copyOf(services, { ontologyId, isDraft: proposal.isDraft }, user, "edit")
        refuseDamaged(open)
        const { result: change } = await withImporters(services, open, user, () =>
          apply(open, proposal, group, user, body.text("summary", "")),
        )
        // The format shown now goes before the one at the time of the proposal, because the line
        // numbers below must fit the text on the screen.
        const format = texts.shownFormat(open) ?? group.format
        const shown = [group.id, ...body.texts("shownWith", [])]
        // Collects the changes of this group and of those the client shows along with it, in the
        // proposal's order. Groups without a change drop out.
        const changes = proposal.groups.flatMap(({ id, change }) =>
          change && shown.includes(id) ? change : [],
        )
        // `change` is missing when the group was in force already. The remaining groups are those
        // with no entry in the history, so one that was applied and undone is not among them;
        // whether they are stale is judged after this change.
        return {
          ...(change && { change }),
          appliedRanges: await linesOf(open, texts, format, changes),
          remappedPendingGroups: proposal.groups
            .filter(({ id }) => id !== group.id && !open.history.get(id))
            .map(other => ({ serverGroupId: other.id, stale: isStale(open, other) })),
        }
      }),
    ),
  )

  /** Makes sure that a group is applied: one that was undone is redone, one in force stays as it is. */
  async function apply(
    open: OpenOntology,
    { groups }: Proposal,
    group: ProposedGroup,
    user: User,
    summary: string,
  ): Promise<AppliedChange | undefined> {
    const entry = open.history.get(group.id)
    // In force already, so applying it a second time changes nothing.
    if (entry && entry.undone.size === 0) return undefined
    // Holds for redoing as well. A missing result means that the check is not finished, a failed
    // one that the change contradicts the ontology, and a group without a change has its own
    // message.
    if (!group.consistency?.passed) {
      const text = group.consistency
        ? "This change would make the ontology inconsistent."
        : "This change is still being checked."
      throw assistantRefusal(
        "VALIDATION_FAILED",
        group.change ? text : "This change did not pass its checks.",
      )
    }
    const others = groups.filter(({ id }) => id !== group.id)
    if (!entry) return commitGroup(open, group, others, user, summary)
    // A group that was undone is redone under its old entry instead of being committed twice. If
    // the step was skipped, the first reason is passed on as a conflict.
    const { change, skipped } = await takeNamedStep(open, "redo", group.id, { user })
    if (change || skipped.length === 0) return change
    throw assistantRefusal("CONFLICT", skipped[0]!.reason)
  }
}

/**
 * A group without an operation is a list of edits. For inferred axioms and fuzzy memberships the
 * lists start empty, whatever the client sent in them; only a rename takes identifiers from the
 * request.
 */
function groupIn(group: Fields): RequestedGroup {
  const clientGroupId = group.text("clientGroupId", "")
  if (!group.has("operation")) return { clientGroupId, edits: group.records("edits", []).map(editIn) }
  const operation = group.record("operation")
  const type = operation.text("type")
  const targetPath = operation.text("targetPath", "")
  if (type === "add_inferred_axioms") return { clientGroupId, operation: { type, targetPath, axioms: [] } }
  if (type !== "rename_identifier")
    return { clientGroupId, operation: { type: "add_fuzzy_membership", targetPath, memberships: [] } }
  const targetIdentifier = operation.text("targetIdentifier")
  const replacementIdentifier = operation.text("replacementIdentifier")
  return { clientGroupId, operation: { type, targetPath, targetIdentifier, replacementIdentifier } }
}

/**
 * Missing texts count as empty, while the range has no default.
 */
function editIn(edit: Fields): ProposedEdit {
  const range = edit.record("range")
  return {
    targetPath: edit.text("targetPath", ""),
    range: { startLine: range.number("startLine"), lineCount: range.number("lineCount") },
    originalText: edit.text("originalText", ""),
    newText: edit.text("newText", ""),
  }
}
