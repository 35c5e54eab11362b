/*
 * Loads the pull requests of one ontology, splits them into an open and a closed list, and lets
 * the user raise, review and update them. The cards get a shared desk through which their actions
 * run; an action handed to its run goes through one submission and ends by loading the list again.
 * The typed note, the form for a new request and the id of the expanded card are held here rather
 * than in the cards, so they outlive a card that is replaced. The list is also loaded anew when a
 * page event tells of a change in this ontology.
 */
import { RotateCw } from "lucide-react"
import { useEffect, useEffectEvent, useRef, useState } from "react"
import { onPageEvent } from "../../../protocol/pageEvents.ts"
import type { DraftPullRequest } from "../../../protocol/routes/pullRequests.ts"
import { apiClient } from "../../core/apiClient.ts"
import { apiErrorText } from "../../core/apiErrorText.ts"
import { useSubmission } from "../../editing/useSubmission.ts"
import { Badge } from "../../ui/Badge.tsx"
import { classNames } from "../../ui/classNames.ts"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { IconButton } from "../../ui/IconButton.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { Tabs } from "../../ui/Tabs.tsx"
import { PullRequestCard, type PullRequestDesk } from "./PullRequestCard.tsx"
import { type NewPullRequest, RaisePullRequest } from "./RaisePullRequest.tsx"

type ListName = "open" | "closed"

/** Publishes drafts after a review. Drawn anew for each opening. */
export function DraftPullRequestsModal({
  projectId,
  userId,
  username,
  canReview,
  canRaisePR,
  draftCount,
  onPRApproved,
  onCount,
  onClose,
}: Pick<PullRequestDesk, "projectId" | "userId" | "username" | "canReview"> & {
  readonly canRaisePR: boolean
  readonly draftCount: number
  readonly onPRApproved: () => void
  /** Told how many wait for a review, whenever the list is loaded. */
  readonly onCount: (openCount: number) => void
  readonly onClose: () => void
}) {
  const [requests, setRequests] = useState<readonly DraftPullRequest[]>([])
  const [isLoading, setLoading] = useState(true)
  const [hasLoadFailed, setLoadFailed] = useState(false)
  const [list, setList] = useState<ListName>("open")
  // Holding one id keeps at most one card open. It names the request without its revision, so the
  // card stays open when a new revision replaces it.
  const [expanded, setExpanded] = useState<string>()
  /** Which request is being answered. What is typed stays, whatever its author does with it meanwhile. */
  const [review, setReview] = useState<{ readonly id: string; readonly note: string }>()
  /** What is typed into the form for a new request; undefined while that is closed. */
  const [raised, setRaised] = useState<NewPullRequest>()
  // The number of the latest load. If load 1 is slow and load 2 starts meanwhile, the answer to 1
  // finds 2 here and is dropped, whichever comes first.
  const newestLoad = useRef(0)
  const { isRunning: isBusy, submit, ...last } = useSubmission(() => {}, "Pull Requests")
  // Why an action failed matters more.
  const failure = last.failure ?? (hasLoadFailed && "Failed to load pull requests")

  // Never rejects on a failed request: the failure becomes null and then a flag. The submission
  // relies on this, since an error thrown while reloading would replace the reason why the action
  // failed.
  async function loadPullRequests(): Promise<void> {
    const load = ++newestLoad.current
    setLoading(true)
    const answer = await apiClient
      .request("GET /api/ontology/{shared}/draft-prs", { params: { shared: projectId } })
      .catch(() => null)
    // Must stand before any state is set. An outdated answer would otherwise also stop the loading
    // sign while the newer load is still under way.
    if (load !== newestLoad.current) return
    setLoading(false)
    setLoadFailed(!answer)
    // After a failed load the previous list stays on show and onCount is not called, so the count
    // outside keeps its last value too.
    if (!answer) return
    const { prs = [] } = answer
    setRequests(prs)
    onCount(prs.filter(({ status }) => status === "OPEN").length)
  }

  // Turns whatever the action throws into an error with readable text for the submission to show.
  // The reload is awaited before the submission settles, so the next action meets the new list.
  const run: PullRequestDesk["run"] = (action, otherwise = "") =>
    submit(async () => {
      try {
        await action()
      } catch (error) {
        throw new Error(apiErrorText(error, otherwise))
      } finally {
        // Also after a refusal: mostly somebody else was quicker.
        await loadPullRequests()
      }
    })

  // Lets the effect below call the load with the current projectId and onCount, without
  // subscribing again each time the parent passes a new callback.
  const load = useEffectEvent(loadPullRequests)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another ontology or user has other requests
  useEffect(() => {
    void load()
    // The returned function ends the subscription when the ontology or user changes or the dialog
    // goes. Events about other ontologies are ignored.
    return onPageEvent("pullRequestsChanged", about => {
      if (about.projectId === projectId) void load()
    })
  }, [projectId, userId])

  const desk: PullRequestDesk = {
    projectId,
    userId,
    username,
    canReview,
    isBusy,
    reviewNote: review?.note ?? "",
    // Does nothing while no review is open, so a late keystroke cannot start one.
    setReviewNote: note => setReview(now => now && { ...now, note }),
    run,
    reload: () => void loadPullRequests(),
    updatePullRequest: ({ id: prId }) =>
      run(
        () =>
          apiClient.request("POST /api/ontology/{shared}/draft-prs/{prId}/update", {
            params: { shared: projectId, prId },
            body: { userId },
          }),
        "Failed to update pull request",
      ),
    onApproved: onPRApproved,
  }
  // Whatever is not OPEN counts as closed: approved, rejected and reverted requests share the
  // second list.
  const lists: Readonly<Record<ListName, readonly DraftPullRequest[]>> = {
    open: requests.filter(({ status }) => status === "OPEN"),
    closed: requests.filter(({ status }) => status !== "OPEN"),
  }
  const open = lists.open.length
  return (
    <DialogFrame
      title={<>Pull Requests {open > 0 && <Badge tone="accent">{open}</Badge>}</>}
      label="Pull Requests"
      width="large"
      flush
      typedText={[raised?.title, raised?.description, review?.note].join("")}
      // What is typed does not go with a press beside it.
      closesOnBackdrop={!raised && review === undefined}
      onClose={onClose}
    >
      {canRaisePR && (
        <div className="px-4 py-1">
          <RaisePullRequest
            desk={desk}
            ownRequest={lists.open.find(({ authorId }) => authorId === userId)}
            draftCount={draftCount}
            typed={raised}
            onType={setRaised}
            onRaised={desk.reload}
          />
        </div>
      )}
      <div className="flex items-center border-b border-line pr-3 pl-1">
        <Tabs<ListName>
          label="Pull requests"
          className="flex-1 border-b-0"
          tabs={[
            { id: "open", label: `Open (${open})` },
            { id: "closed", label: `Closed (${lists.closed.length})` },
          ]}
          selected={list}
          onSelect={setList}
        />
        <IconButton
          label="Refresh"
          icon={<RotateCw className={classNames(isLoading && "animate-spin")} />}
          onClick={() => {
            // Done here and not in the load itself, because the load also runs right after a
            // failed action, whose reason must stay readable.
            last.forgetFailure()
            void loadPullRequests()
          }}
        />
      </div>
      {failure && (
        <Notice tone="error" className="mx-4 mt-2">
          {failure}
        </Notice>
      )}
      <div className="min-h-40 overflow-y-auto px-4 pt-2 pb-4">
        {lists[list].length === 0 && (
          <p role="status" className="text-muted">
            {isLoading ? "Loading…" : failure ? "" : `No ${list} pull requests`}
          </p>
        )}
        {/* Both stay, so that a review goes on where it was left. */}
        {(["open", "closed"] as const).map(name => (
          <ul key={name} hidden={name !== list} className="flex flex-col gap-2">
            {lists[name].map(request => (
              <PullRequestCard
                key={`${request.id} ${request.revision}`}
                request={request}
                desk={desk}
                isExpanded={expanded === request.id}
                onToggle={() => setExpanded(expanded === request.id ? undefined : request.id)}
                isReviewed={review?.id === request.id}
                onReview={isReviewed =>
                  setReview(now => {
                    // Starting a review empties the note, and one begun on another request is
                    // given up, as there is room for one only.
                    if (isReviewed) return { id: request.id, note: "" }
                    // A card may only close its own review. If card 1 reports closing while card 2
                    // is being reviewed, the note for 2 stays.
                    return now?.id === request.id ? undefined : now
                  })
                }
              />
            ))}
          </ul>
        ))}
      </div>
    </DialogFrame>
  )
}
