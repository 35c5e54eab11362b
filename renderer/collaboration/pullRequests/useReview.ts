import { useEffect, useEffectEvent, useRef, useState } from "react"
import type { DraftDiff } from "../../../protocol/comparison.ts"
import type { DraftOperation, PublishPreview } from "../../../protocol/routes/drafts.ts"
import type { DraftPullRequest } from "../../../protocol/routes/pullRequests.ts"
import { apiClient } from "../../core/apiClient.ts"
import { normalizeDraftDiff } from "../drafts/draftDiff.ts"

/** What a reviewer sees of a pull request. */
export interface PullRequestDetails {
  readonly diff?: DraftDiff
  readonly notes?: readonly DraftOperation[]
  readonly preview?: PublishPreview
  readonly isLoading: boolean
  readonly hasFailed: boolean
}

/** Reads the details of a request as soon as they are wanted, and after a failure whenever they are wanted again. */
export function useReview(projectId: string, request: DraftPullRequest, isWanted: boolean) {
  const [details, setDetails] = useState<PullRequestDetails>({ isLoading: false, hasFailed: false })
  const isRead = useRef(false)

  async function loadPullRequestDetails(): Promise<void> {
    if (isRead.current) return
    isRead.current = true
    // A comparison that failed is tried again as well.
    setDetails(({ diff, ...before }) => ({
      ...before,
      ...(diff?.available && { diff }),
      isLoading: true,
      hasFailed: false,
    }))
    const params = { shared: projectId }
    // The copy that was raised, not the author's draft as it is by now.
    const query = { userId: request.snapshotKey || request.authorId }
    const diff = apiClient
      .request("GET /api/ontology/{shared}/drafts/full-diff", { params, query })
      .catch(() => null)
    // What a refused approval has told is newer.
    void diff.then(reply => setDetails(before => ({ diff: normalizeDraftDiff(reply), ...before })))
    try {
      const [{ drafts: notes = [] }, preview] = await Promise.all([
        apiClient.request("GET /api/ontology/{shared}/draft-prs/{prId}/changes", {
          params: { ...params, prId: request.id },
        }),
        apiClient.request("GET /api/ontology/{shared}/drafts/publish-preview", { params, query }),
      ])
      setDetails(before => ({ ...before, notes, preview, isLoading: false }))
    } catch (error) {
      console.warn("[PullRequests] Could not read the changes of a pull request:", error)
      isRead.current = false
      setDetails(before => ({ ...before, isLoading: false, hasFailed: true }))
    }
  }

  const load = useEffectEvent(loadPullRequestDetails)
  useEffect(() => {
    if (isWanted) void load()
  }, [isWanted])

  return {
    details,
    loadPullRequestDetails,
    showConflicts: (conflicts: unknown) =>
      setDetails(before => ({ ...before, diff: normalizeDraftDiff(conflicts) })),
  }
}
