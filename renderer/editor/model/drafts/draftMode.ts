/*
 * Moves the user between the public ontology and a private draft, and handles what ends a draft:
 * discarding it, or the approval of its pull request. The operations keep no fields of their own;
 * they work through other groups, with `ensureDraftCopy` for the waiting, `chooseCopy` for the
 * switch and `openDialog` for questions. Since answers may come after the user has opened another
 * ontology, the id is captured at the start and compared before the screen is changed. The effects
 * listen to page events and stop listening when they end.
 */
import { firePageEvent, onPageEvent, type PullRequestReference } from "../../../../protocol/pageEvents.ts"
import type { DraftPullRequest } from "../../../../protocol/routes/pullRequests.ts"
import { apiClient } from "../../../core/apiClient.ts"
import { apiErrorText } from "../../../core/apiErrorText.ts"
import { notificationService } from "../../../core/notificationService.ts"
import { draftTrackingService } from "../../../editing/drafts/draftTrackingService.ts"
import { currentUserId } from "../readParameters.ts"
import type { ScreenGroup } from "../screenGroup.ts"

/**
 * Has operations alone. The fields that they write, such as `draftCopyPhase` and `draftCount`, are
 * start values of other groups, which also reset them with the ontology.
 */
interface DraftModeGroup {
  readonly operations: {
    /** From then on the user edits a private copy. */
    switchToDraftMode(): Promise<void>
    /**
     * Goes by the copy that is shown now. The way out of a draft is immediate, the way into one
     * waits for the private copy.
     */
    onToggleSyncMode(): Promise<void>
    /** Gives up waiting for the private copy; after a failure the user goes on in public. */
    dismissDraftCopyDialog(): void
    /** The owner decides whether members must edit in drafts. */
    onToggleRequireDraftForMembers(): Promise<void>
    /** Throws the draft away after a question, also about an open pull request with changes of it. */
    confirmDiscardDraft(): Promise<void>
    /** The user has taken the shared changes over into the draft. The answer has told what differs since. */
    handlePullComplete(projectId: string): void
    /**
     * Tells the page that the ontology has changed, but just when the approved request belongs to
     * the one on the screen.
     */
    handlePullRequestApproved(projectId: string): void
  }
}

export const draftModeGroup: ScreenGroup<DraftModeGroup> = {
  operations: (set, get) => {
    // Hands the switch to `ensureDraftCopy` as a callback, so the screen stays on the public copy
    // until the private one is there. If the copy fails, the callback is not what ends the
    // waiting; `dismissDraftCopyDialog` is.
    async function goPrivate(): Promise<void> {
      const { currentProjectId: projectId } = get()
      // Comes before the check, so the notice goes away even when no ontology is open.
      set({ accessNotice: null })
      if (!projectId) return
      await get().ensureDraftCopy(projectId, currentUserId(get()), () => {
        // Copying can take a while. Without this, whoever went from p to q meanwhile would have q
        // on the screen and the draft of p as the copy in use.
        if (get().currentProjectId !== projectId) return
        get().chooseCopy({ projectId, isDraft: true })
        notificationService.info(
          "Draft Mode Active",
          "Editing your private draft — changes won't affect others until you publish.",
        )
      })
    }

    return {
      switchToDraftMode: goPrivate,

      async onToggleSyncMode() {
        const { copy } = get()
        if (!copy.isDraft) return goPrivate()
        // `chooseCopy` also stores the choice, so the next opening starts in public too. Nothing
        // is deleted from the draft.
        get().chooseCopy({ ...copy, isDraft: false })
        notificationService.info(
          "Public View",
          "Your draft is preserved — toggle back to Draft Mode to resume editing.",
        )
      },

      dismissDraftCopyDialog() {
        // The phase must be read before it is set to idle below, because the last step depends on
        // the former one.
        const { draftCopyPhase, currentProjectId: projectId } = get()
        get().cancelRequest("draftCopy")
        set({ draftCopyPhase: "idle" })
        // After a failure there is no private copy to work on, so public is chosen and remembered.
        // When the user merely stops waiting, the copy in use is left as it is.
        if (projectId && (draftCopyPhase === "failed" || draftCopyPhase === "import-blocked"))
          get().chooseCopy({ projectId, isDraft: false })
      },

      async onToggleRequireDraftForMembers() {
        const { currentProjectId: projectId, draftSettings } = get()
        // Without an ontology, without settings or for somebody who is not the owner, nothing
        // happens and nothing is reported.
        if (!projectId || !draftSettings?.isProjectOwner) return
        const isRequired = !draftSettings.requireDraftForMembers
        try {
          // The server comes first. When it refuses, the local setting has not been touched and
          // still shows what is in force.
          await draftTrackingService.setRequireDraftForMembers(projectId, currentUserId(get()), isRequired)
        } catch (error) {
          console.error("[Dashboard] Could not change the draft settings:", error)
          notificationService.error("Settings Error", "Could not update draft settings.")
          return
        }
        draftSettings.setRequireDraftForMembers(isRequired)
        if (isRequired) {
          notificationService.success(
            "Draft Mode Required",
            "Members must now use Draft Mode before editing.",
          )
        } else {
          notificationService.success("Public Editing Allowed", "Members can now edit in Public (Live) mode.")
        }
      },

      async confirmDiscardDraft() {
        const request = get().startRequest({ name: "discardDraft" })
        const { projectId } = request
        if (!projectId) return
        // Asked before the dialog opens, so that the dialog can offer to withdraw the request
        // along with the draft.
        const asked = apiClient.request("GET /api/ontology/{shared}/draft-prs", {
          params: { shared: projectId },
          query: { status: "OPEN" },
          signal: request.signal,
        })
        // Whoever cannot be told of a request may discard all the same: it stays open.
        const answer = await request.answer(asked).catch(() => ({ prs: [] }))
        // A failed question has become an object with an empty list and passes. Where there is no
        // answer at all, no dialog opens.
        if (!answer) return
        const userId = currentUserId(get())
        // Of the open requests just the user's own is offered; when there is none, `pullRequest`
        // is undefined and the question is about the draft alone.
        get().openDialog("discardDraft", {
          draftCount: get().draftCount,
          pullRequest: answer.prs.find(({ authorId }) => authorId === userId),
          // Uses the id from the time of the question, so a confirmation cannot hit an ontology
          // that was opened later.
          onDiscard: withdrawn => discard(projectId, withdrawn),
        })
      },

      handlePullComplete(projectId) {
        if (projectId === get().currentProjectId)
          notificationService.success("Pull Complete", "Public changes were merged into your draft.")
      },

      handlePullRequestApproved(projectId) {
        if (projectId !== get().currentProjectId) return
        firePageEvent("ontologyChangesSaved", { projectId })
        notificationService.success(
          "PR Approved",
          "The draft changes have been merged into the public ontology.",
        )
      },
    }

    // Withdraws the pull request first, if one was handed over, and then discards the drafts. If
    // the withdrawal fails, the drafts are not touched. Declared after the return statement, which
    // works because function declarations are hoisted.
    async function discard(projectId: string, withdrawn?: DraftPullRequest): Promise<void> {
      try {
        if (withdrawn)
          await apiClient.request("POST /api/ontology/{shared}/draft-prs/{prId}/reject", {
            params: { shared: projectId, prId: withdrawn.id },
            body: { reviewerId: currentUserId(get()), reviewNote: "Withdrawn by its author" },
          })
        const answer = await draftTrackingService.discardDrafts(projectId, currentUserId(get()))
        // The service can also report a failure in its answer. Thrown here, it reaches the same
        // message as a failed request.
        if (answer.success !== true) throw new Error(answer.message)
      } catch (error) {
        notificationService.error("Discard failed", apiErrorText(error, "Could not discard your draft."))
        return
      }
      notificationService.success("Draft discarded", "Your draft now matches the current Public version.")
      // The fields describe the ontology on the screen. Discarding the draft of p must not set the
      // count of q to zero.
      if (get().currentProjectId === projectId) set({ draftCount: 0, hasUnsavedChanges: false })
    }
  },
  effects: [
    {
      // Runs anew with each ontology, and the function it returns ends the former listener.
      reads: model => [model.currentProjectId],
      run({ currentProjectId: projectId }, store) {
        if (!projectId) return
        // The owner has turned public editing off while somebody edits.
        return onPageEvent("kelvarin:public-edit-disabled", () => {
          // Read when the event arrives and not when the effect starts, since the settings may
          // have been replaced in between.
          const { draftSettings, showDraftRequiredNotice } = store.getState()
          // Set locally at once, so the rule holds before the server has answered; the loading
          // below then fetches the settings themselves.
          draftSettings?.setRequireDraftForMembers(true)
          showDraftRequiredNotice()
          void draftSettings?.loadDraftSettings(projectId, currentUserId(store.getState()))
        })
      },
    },
    {
      reads: model => [model.currentProjectId],
      run: ({ currentProjectId }) =>
        onPageEvent("ontology:mutated", ({ projectId, ops }) => {
          // Reverting or reapplying a pull request changes the public ontology as a save does, so
          // it is passed on as one. Other operations are ignored here: a list with draftPrReverted
          // in it counts, one without either name does not.
          const isPullRequest = ops.some(op => op === "draftPrReverted" || op === "draftPrReapplied")
          if (projectId !== currentProjectId || !isPullRequest) return
          firePageEvent("ontologyChangesSaved", { projectId })
        }),
    },
    {
      // Reads nothing and so is not restarted by a change of ontology. The listener therefore asks
      // the store for the current id at each event.
      reads: () => [],
      run(_model, store) {
        const open =
          (name: "revertPullRequest" | "reapplyPullRequest") => (request: PullRequestReference) => {
            // A reference without an ontology means the current one. With p on the screen, a
            // request 7 without projectId opens the dialog, and a request 7 of q does not.
            const { prId, projectId = store.getState().currentProjectId } = request
            if (prId && projectId === store.getState().currentProjectId)
              store.getState().openDialog(name, request)
          }
        const endings = [
          onPageEvent("ontology:revert-pr", open("revertPullRequest")),
          onPageEvent("ontology:reapply-pr", open("reapplyPullRequest")),
        ]
        // There are two listeners but one function to return, so it has to end both.
        return () => {
          for (const end of endings) end()
        }
      },
    },
  ],
}
