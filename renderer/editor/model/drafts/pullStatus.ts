/*
 * Tells whether the public ontology holds something that the user's draft lacks. The effect clears
 * the mark, asks once, and then asks again every minute, after local mutations and after public
 * edits. Bursts of public edits are gathered into one question by a random pause. Outside a draft
 * nothing is asked.
 */
import { onPageEvent } from "../../../../protocol/pageEvents.ts"
import type { RemoteEditMessage } from "../../../../protocol/records.ts"
import { apiClient } from "../../../core/apiClient.ts"
import { currentUserId } from "../readParameters.ts"
import type { ScreenGroup } from "../screenGroup.ts"

interface PullStatusGroup {
  readonly ofOntology: {
    /** In public there is something new that the user's draft does not have. */
    readonly isPullPending: boolean
  }
  readonly operations: { refreshPullStatus(): Promise<void> }
}

const draftPullStatusPollMs = 60_000
/** Else all who work in drafts would ask about one edit at the same moment. */
const longestPause = 2000

export const pullStatusGroup: ScreenGroup<PullStatusGroup> = {
  ofOntology: { isPullPending: false },
  operations: (_set, get) => ({
    async refreshPullStatus() {
      const request = get().startRequest({ name: "pullStatus" })
      const { projectId: pid, signal } = request
      if (!pid || !get().copy.isDraft) return
      // The mark stays as it is until the server can tell.
      const answer = await apiClient
        .request("GET /api/ontology/{shared}/draft/pull-status", {
          params: { shared: pid },
          query: { userId: currentUserId(get()) },
          signal,
        })
        .catch(() => null)
      // Only a literal true sets the mark; any other answer clears it.
      if (answer) request.set({ isPullPending: answer.pending === true })
    },
  }),
  effects: [
    {
      reads: model => [model.currentProjectId, model.copy.isDraft],
      run(model, store) {
        // A mark from the former project or copy must not outlive the change, not even until the
        // first answer.
        store.setState({ isPullPending: false })
        if (!model.currentProjectId || !model.copy.isDraft) return
        const refresh = () => void model.refreshPullStatus()
        refresh()
        let isWaiting = false
        let mayBePublished = false
        async function onPublicEdit({ draft, type }: RemoteEditMessage): Promise<void> {
          const { isPullPending, updateDraftCount, refreshOpenPrCount, startRequest } = store.getState()
          if (draft) return
          // Noted before the early return, so a change set that arrives during a pause still
          // counts when the pause ends.
          mayBePublished ||= type === "CHANGE_SET_APPLIED"
          // Five edits within one pause lead to one question. With the mark already set, a plain
          // edit could tell nothing new.
          if (isWaiting || (isPullPending && !mayBePublished)) return
          isWaiting = true
          const isCurrent = await startRequest().pause(Math.random() * longestPause)
          // Comes before the check below; otherwise a pause that was cut short would block later
          // edits for good.
          isWaiting = false
          if (!isCurrent) return
          refresh()
          if (!mayBePublished) return
          // Published changes may alter the draft and pull request counts, so both are asked for
          // once per gathered batch.
          mayBePublished = false
          void updateDraftCount()
          void refreshOpenPrCount()
        }
        const timer = setInterval(refresh, draftPullStatusPollMs)
        const endings = [
          onPageEvent("ontology:mutated", refresh),
          onPageEvent("remoteEditReceived", onPublicEdit),
          // A reviewer publishes in the author's name.
          onPageEvent("ownEditReceived", onPublicEdit),
        ]
        return () => {
          clearInterval(timer)
          for (const end of endings) end()
        }
      },
    },
  ],
}
