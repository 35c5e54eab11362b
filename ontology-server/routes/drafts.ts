import type { AppliedChange } from "../../protocol/changes.ts"
import type { DraftDiff } from "../../protocol/comparison.ts"
import type { PublishPreview } from "../../protocol/routes/drafts.ts"
import { labelOf } from "../comparing/describeDifference.ts"
import type { Draft } from "../drafts/Draft.ts"
import { draftNotes } from "../drafts/draftNotes.ts"
import {
  conflictsIn,
  draftDiff,
  isBehind,
  namedSides,
  publishConflicts,
  pullAnalysis,
  sidesOf,
} from "../drafts/draftRecords.ts"
import { besideShared, discard, ownParts, publish, pull, readBesideShared } from "../drafts/exchange.ts"
import { lastChangers } from "../drafts/lastChangers.ts"
import { applyOps } from "../edits/applyOps.ts"
import { readOp } from "../edits/EditRule.ts"
import type { RequestContext, Router } from "../http/Router.ts"
import { OntologyHeader } from "../indexes/OntologyHeader.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import { draftChoices, keepsDraft, publishingChoices } from "./conflictChoices.ts"
import { draftWithKey, operationsIn, ownDraft } from "./draftsOf.ts"
import { done } from "./edits.ts"
import { withImporters } from "./moveImports.ts"
import { whenOpen } from "./whenOpen.ts"

const nothingChanged: DraftDiff = {
  available: true,
  baselineLost: false,
  publicChangedSinceDraft: false,
  conflictCount: 0,
  changes: [],
  header: [],
  otherAxioms: { added: 0, removed: 0, items: [] },
}

/** Private drafts: what they have changed, and their way to everybody and back. */
export function draftRoutes(router: Router, services: Services): void {
  const { desktopMode, projects, access, drafts } = services
  if (desktopMode) return

  router.on("GET /api/ontology/{shared}/draft/settings", ({ params, user }) => {
    const project = projects.projectOf(params.shared)
    const { members = [], share = [], requiresDrafts = false } = project?.record ?? {}
    return {
      requireDraftForMembers: requiresDrafts,
      isOwner: project !== undefined && access.roleIn(project, user) === "OWNER",
      shared: members.length + share.length > 1,
    }
  })
  router.on(
    "PUT /api/ontology/{shared}/draft/settings",
    async ({ params, body, user }) => {
      const project = access.require(projects.projectOf(params.shared), user, "read")
      if (access.roleIn(project, user) !== "OWNER")
        throw new Refusal("forbidden", "Only the project's owner decides who has to work in drafts.")
      const requiresDrafts = body.flag("requireDraftForMembers")
      await projects.change(project.record.id, () => ({ requiresDrafts }))
    },
    { needs: "read" },
  )

  // A draft without changes is what everybody sees, so there is nothing to wait for.
  router.on("GET /api/ontology/{shared}/draft/copy/status", ({ params }) => ({
    status: isBeingRead(services, params.shared) ? ("NOT_FOUND" as const) : ("READY" as const),
  }))
  router.on(
    "POST /api/ontology/{shared}/draft/copy",
    async ({ params }) => {
      refuseUnread(services, params.shared)
      const open = await whenOpen(services, params.shared)
      return {
        success: true,
        tripleCount: OntologyHeader.of(open).tripleCount,
        mainRevisionAtCopy: open.sourceVersion,
      }
    },
    { needs: "draft" },
  )

  router.on("GET /api/ontology/{shared}/drafts", async context => {
    const draft = await ownDraft(services, context)
    return { drafts: draft ? draftNotes(draft) : [] }
  })
  router.on(
    "POST /api/ontology/{shared}/drafts",
    async ({ params, body, user }) => {
      refuseUnread(services, params.shared)
      const name = (await drafts.nameOf(params.shared, user.id, true)) ?? params.shared
      return done(await applyOps(await whenOpen(services, name), body.records("ops").map(readOp), user))
    },
    { needs: "draft", carriesText: true },
  )
  router.on("GET /api/ontology/{shared}/drafts/stats", async context => {
    const draft = await ownDraft(services, context)
    const count = draft ? operationsIn(draft).length : 0
    return { unappliedDrafts: count, totalDrafts: count }
  })
  router.on("GET /api/ontology/{shared}/drafts/full-diff", async context => {
    const draft = await draftWithKey(services, context)
    return draft ? readBesideShared(draft, draftDiff) : nothingChanged
  })
  router.on("GET /api/ontology/{shared}/drafts/publish-preview", async context => {
    const draft = await draftWithKey(services, context)
    return draft ? previewOf(draft) : { conflictType: "NONE", mainChangedSinceDraft: false, conflicts: [] }
  })

  router.on("POST /api/ontology/save/{shared}", context => publishOwn(context), { needs: "draft" })
  router.on("POST /api/ontology/{shared}/drafts/apply", context => publishOwn(context), { needs: "draft" })

  async function publishOwn(context: RequestContext<"/{shared}">) {
    const { params, query, body, user } = context
    const draft = await ownDraft(services, context)
    const parts = draft ? ownParts(draft) : []
    if (!draft || parts.length === 0) return { success: true as const, appliedDrafts: 0 }
    access.require(projects.projectOf(params.shared), user, "publish")
    const { shared } = draft
    const label = parts.length === 1 ? parts[0]!.label : `${parts[0]!.label} and ${parts.length - 1} more`
    const choices = query.flag("force", false)
      ? keepsDraft
      : publishingChoices(query.flag("merge", false) ? body : undefined)
    const [{ result }, taken] = await noting(draft, async () => {
      const published = await withImporters(services, shared, user, () =>
        publish(draft, choices, { author: user, label, isByAuthor: true }),
      )
      await draft.catchUp()
      return published
    })
    if (result && "conflicts" in result) {
      const changers = await changersOf(
        draft,
        result.conflicts.map(({ item }) => item),
      )
      const text = "Others have changed the same. Choose what to keep of each, then publish again."
      throw new Refusal("conflict", text, {
        conflictType: "IRI_OVERLAP",
        mainChangedSinceDraft: true,
        conflicts: await readBesideShared(draft, compared =>
          publishConflicts(compared, item => changers.get(item)),
        ),
      })
    }
    const appliedDrafts = parts.flatMap(({ operations }) => operations).length
    return { success: true as const, appliedDrafts, change: inAll([result, ...taken]) }
  }

  router.on(
    "DELETE /api/ontology/{shared}/drafts",
    async context => {
      const draft = await ownDraft(services, context)
      const change = draft && (await discard(draft, context.user))
      return { success: true, message: "Your draft was discarded.", change }
    },
    { needs: "read" },
  )
  // Nothing is kept of what was published.
  router.on("DELETE /api/ontology/{shared}/drafts/applied", () => undefined, { needs: "read" })

  router.on("GET /api/ontology/{shared}/draft/pull-status", async context => {
    const draft = await ownDraft(services, context)
    return { pending: draft !== undefined && isBehind(besideShared(draft)) }
  })
  router.on(
    "POST /api/ontology/{shared}/pull-from-public/analyze",
    async context => {
      const draft = await ownDraft(services, context)
      if (draft) return readBesideShared(draft, pullAnalysis)
      return { safeChanges: [], conflicts: [], draftOnlyCount: 0, baselineLost: false, directCompare: false }
    },
    { reads: true },
  )
  router.on(
    "POST /api/ontology/{shared}/pull-from-public/apply",
    async context => {
      const draft = await ownDraft(services, context)
      const pulled = draft && (await pull(draft, draftChoices(context.body), context.user))
      if (pulled && "conflicts" in pulled)
        throw new Refusal("conflict", "Others have changed more meanwhile. Compare again, then choose.")
      return { success: true as const, change: pulled }
    },
    { needs: "draft" },
  )
}

function isBeingRead({ imports }: Services, id: string): boolean {
  const state = imports.get(id)?.state
  return state === "waiting" || state === "running"
}

/** Nobody begins a draft of an ontology that is still on its way in. */
export function refuseUnread(services: Services, id: string): void {
  if (isBeingRead(services, id))
    throw new Refusal("conflict", "An import of this ontology is still running. Please wait for its end.", {
      draftCopyNotReady: true,
    })
}

/** Asked after every edit, so it says no more than that there are conflicts, and where. */
async function previewOf(draft: Draft): Promise<PublishPreview> {
  const compared = besideShared(draft)
  const isChanged = isBehind(compared)
  const items = (await readBesideShared(draft, conflictsIn)).map(({ item }) => item)
  if (items.length === 0)
    return {
      conflictType: isChanged ? "MAIN_CHANGED" : "NONE",
      mainChangedSinceDraft: isChanged,
      conflicts: [],
    }
  const changers = await changersOf(draft, items)
  const sides = namedSides(compared)
  const conflicts = items.map(item => ({
    entityIRI: item,
    entityLabel: labelOf(sides, item),
    changedBy: changers.get(item),
  }))
  return { conflictType: "IRI_OVERLAP", mainChangedSinceDraft: true, conflicts }
}

/** Who has last changed these in the shared ontology, since the draft knows it. */
async function changersOf(draft: Draft, items: readonly string[]): Promise<ReadonlyMap<string, string>> {
  const { namings } = sidesOf(besideShared(draft))
  return lastChangers(draft.shared, items, draft.base.version, namings)
}

/** With what a draft tells of while something is done. */
async function noting<Result>(
  draft: Draft,
  work: () => Promise<Result>,
): Promise<[Result, readonly AppliedChange[]]> {
  const changes: AppliedChange[] = []
  const stop = draft.onApplied(change => changes.push(change))
  return [await work().finally(stop), changes]
}

/** One record for changes of a draft and of the shared ontology: the page may show either. */
export function inAll(changes: readonly (AppliedChange | undefined)[]): AppliedChange | undefined {
  const [first, ...others] = changes.filter(change => change !== undefined)
  if (!first || others.length === 0) return first
  const all = [first, ...others]
  const namesIn = (part: "iris" | "parents") =>
    all.every(change => change[part]) && { [part]: [...new Set(all.flatMap(change => change[part] ?? []))] }
  const { iris: _iris, parents: _parents, ...change } = first
  return {
    ...change,
    lists: [...new Set(all.flatMap(({ lists }) => lists))],
    ...namesIn("iris"),
    ...namesIn("parents"),
  }
}
