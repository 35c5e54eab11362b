/*
 * Keeps the draft side of the editor's state: the user's private copy, the number of edits still
 * unpublished, and the number of open pull requests. The operations that ask the server do so
 * under a named request and write the answer through it. A private copy is looked up first,
 * started when there is none, and then polled until it is ready, has failed or takes too long. The
 * effect refreshes the pull request number on page events and on window focus, and tells the user
 * about decisions.
 */
import { onPageEvent } from "../../../../protocol/pageEvents.ts"
import type { DraftCopyStatus } from "../../../../protocol/routes/drafts.ts"
import { apiClient } from "../../../core/apiClient.ts"
import { apiErrorText } from "../../../core/apiErrorText.ts"
import { isDesktopApp } from "../../../core/hostEnvironment.ts"
import { notificationService } from "../../../core/notificationService.ts"
import { failureStatus, listIn, numberIn } from "../../../core/serverAnswers.ts"
import { draftTrackingService } from "../../../editing/drafts/draftTrackingService.ts"
import { showPullRequestsButton } from "../access.ts"
import { currentUserId } from "../readParameters.ts"
import type { ScreenRequest } from "../requests.ts"
import type { ScreenGroup } from "../screenGroup.ts"

interface DraftGroup {
  readonly ofOntology: {
    /** How many edits are neither saved nor published. */
    readonly draftCount: number
    readonly openPrCount: number
    /** How far the user's private copy of the ontology is. */
    readonly draftCopyPhase: "idle" | "copying" | "ready" | "failed" | "import-blocked"
    /**
     * Only a refused start brings a text. A copy that fails or times out while it is polled leaves
     * this null.
     */
    readonly draftCopyFailureReason: string | null
    readonly draftCopyTripleCount: number | null
  }
  readonly operations: {
    /** Makes sure that the user's private copy exists, then runs `onReady`. The desktop needs none. */
    ensureDraftCopy(projectId: string, userId: string, onReady?: () => void): Promise<void>
    /** Asks how many edits are neither saved nor published. */
    updateDraftCount(): Promise<void>
    refreshOpenPrCount(): Promise<void>
    /** Shows a number that was asked for later than any that is on its way. */
    showOpenPrCount(openPrCount: number): void
  }
}

const decisionWords = { APPROVED: "Approved", REJECTED: "Rejected", REVERTED: "Reverted" } as const
const DRAFT_COPY_TIMEOUT_MS = 120_000
const copyPoll = 2000
const DRAFT_COPY_NOT_FOUND_LIMIT = 3

export const draftGroup: ScreenGroup<DraftGroup> = {
  ofOntology: {
    draftCount: 0,
    openPrCount: 0,
    draftCopyPhase: "idle",
    draftCopyFailureReason: null,
    draftCopyTripleCount: null,
  },
  operations: (set, get) => ({
    async ensureDraftCopy(projectId, userId, onReady) {
      if (!projectId || !userId) return
      if (isDesktopApp()) {
        onReady?.()
        return
      }
      const request = get().startRequest({ name: "draftCopy" })
      const status = await request
        .answer(draftTrackingService.getDraftCopyStatus(projectId, userId))
        .catch(error => {
          console.warn("[Dashboard] Could not ask for the private copy:", error)
          // An ontology that is being opened goes on with what it has.
          if (onReady)
            notificationService.error("Draft Mode", apiErrorText(error, "Your draft cannot be reached now."))
          return null
        })
      // Null means that the status could not be had. The phase stays as it was and `onReady` does
      // not run.
      if (status === null) return
      // A copy that exists already goes straight to `onReady`, without passing through the phases.
      if (status === "READY") {
        onReady?.()
        return
      }
      try {
        request.set({ draftCopyFailureReason: null, draftCopyPhase: "copying" })
        // A copy that is already under way is waited for, not started again, so this call learns
        // no triple count for it.
        if (status !== "COPYING") {
          const copy = await request.answer(draftTrackingService.initiateDraftCopy(projectId, userId))
          request.set({ draftCopyTripleCount: copy?.tripleCount ?? null })
        }
      } catch (error) {
        // A 409 counts as blocked, and so does an error whose message contains "import" in lower
        // case. Whatever else goes wrong at the start is a plain failure.
        const isBlocked =
          failureStatus(error) === 409 || (error instanceof Error && error.message.includes("import"))
        request.set({
          draftCopyPhase: isBlocked ? "import-blocked" : "failed",
          draftCopyFailureReason: apiErrorText(error, "") || null,
        })
        return
      }
      const isReady = await waitForCopy(request, () =>
        draftTrackingService.getDraftCopyStatus(projectId, userId),
      )
      // The wait also gives false when its pause was cut short. This check comes first, so that a
      // replaced request does not mark the copy as failed.
      if (!request.isCurrent()) return
      if (!isReady) {
        set({ draftCopyPhase: "failed" })
        return
      }
      onReady?.()
      set({ draftCopyPhase: "ready" })
      // "ready" shows for two seconds. If the pause is cut short, the phase is left to whatever
      // took over.
      if (await request.pause(copyPoll)) set({ draftCopyPhase: "idle" })
    },

    async updateDraftCount() {
      const request = get().startRequest({ name: "draftCount" })
      if (!request.projectId) return
      try {
        const stats = await request.answer(
          draftTrackingService.getDraftStats(request.projectId, currentUserId(get())),
        )
        const draftCount = stats?.unappliedDrafts ?? 0
        // The server's count decides the flag too: 3 drafts set it, 0 or a missing count clears
        // it. When the question fails, both keep their last values.
        request.set({ draftCount, hasUnsavedChanges: draftCount > 0 })
      } catch (error) {
        console.warn("[Dashboard] Could not count the unsaved edits:", error)
      }
    },

    async refreshOpenPrCount() {
      const request = get().startRequest({ name: "openPullRequests" })
      if (!request.projectId) return
      // A missing badge hides nothing: the dialog asks again.
      const answer = await apiClient
        .request("GET /api/ontology/{shared}/draft-prs", {
          params: { shared: request.projectId },
          query: { status: "OPEN" },
          signal: request.signal,
        })
        .catch(() => null)
      // The server's own count goes first, then the length of the list: three entries in `prs`
      // without an `openCount` give 3.
      if (answer)
        request.set({ openPrCount: numberIn(answer, "openCount") ?? listIn(answer, "prs")?.length ?? 0 })
    },

    showOpenPrCount(openPrCount) {
      // An answer still on its way is older than this number and would overwrite it.
      get().cancelRequest("openPullRequests")
      set({ openPrCount })
    },
  }),
  effects: [
    {
      reads: model => [model.currentProjectId, showPullRequestsButton(model)],
      run(model) {
        if (!showPullRequestsButton(model)) return
        const refresh = () => void model.refreshOpenPrCount()
        refresh()
        const unsubscribe = onPageEvent("pullRequestsChanged", ({ projectId, decision }) => {
          if (projectId !== model.currentProjectId) return
          // Comes before the check for a decision, because the number may change without one.
          refresh()
          if (!decision) return
          const { title, status, reviewer, note } = decision
          // With status APPROVED, reviewer R, title T and note "ok" the text reads: R has approved
          // “T”: ok. Without a note it ends in a full stop.
          notificationService.info(
            `Pull Request ${decisionWords[status]}`,
            `${reviewer} has ${decisionWords[status].toLowerCase()} “${title}”${note ? `: ${note}` : "."}`,
          )
        })
        // While there was no live connection, nobody has told that others raised one.
        window.addEventListener("focus", refresh)
        return () => {
          unsubscribe()
          window.removeEventListener("focus", refresh)
        }
      },
    },
  ],
}

/**
 * Asks every two seconds and tells whether the copy became ready. False covers failure, timeout
 * and a pause that was cut short alike, so the caller has to tell these apart.
 */
async function waitForCopy(request: ScreenRequest, ask: () => Promise<DraftCopyStatus>): Promise<boolean> {
  const start = Date.now()
  // Only NOT_FOUND answers in a row count: two of them followed by COPYING start again at 0, while
  // a third in a row ends the wait.
  for (let notFound = 0; notFound < DRAFT_COPY_NOT_FOUND_LIMIT; ) {
    if (!(await request.pause(copyPoll)) || Date.now() - start > DRAFT_COPY_TIMEOUT_MS) return false
    // A question that fails ends the wait at once, just as a FAILED copy does.
    const status = await ask().catch(() => "FAILED")
    if (status === "READY" || status === "FAILED") return status === "READY"
    notFound = status === "NOT_FOUND" ? notFound + 1 : 0
  }
  return false
}
