/*
 * Runs a pull in two requests: the analysis starts on opening and compares draft and public, then
 * the user's choices are sent to be applied. One state holds the phase together with its findings
 * or message, and the choices are keyed by entity IRI. A failed apply request leaves findings and
 * choices on screen with the failure above them, whereas a refusal inside the answer replaces
 * them. Retry starts a new analysis in both cases and does not repeat the apply.
 */
import { CircleCheck } from "lucide-react"
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from "react"
import type { ConflictChoices } from "../../../protocol/comparison.ts"
import { apiClient } from "../../core/apiClient.ts"
import { apiErrorText } from "../../core/apiErrorText.ts"
import { delay } from "../../core/delay.ts"
import { fieldIn, textIn } from "../../core/serverAnswers.ts"
import { useSubmission } from "../../editing/useSubmission.ts"
import { Button } from "../../ui/Button.tsx"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { PulledDifferences } from "./PulledDifferences.tsx"
import { baselineLostText, type PullFindings, pullAnalysisPhase } from "./pullAnalysis.ts"

type PullResult =
  { readonly phase: "done" } | { readonly phase: "baseline_lost" | "error"; readonly message: string }

/**
 * "merging" is not stored; it is put in while drawing, so the findings survive a failed request.
 */
type PullState = { readonly phase: "analyzing" | "merging" } | PullResult | PullFindings

/** Long enough to be read. */
const doneTime = 600

/** Brings what others have changed in public into the user's draft. Drawn anew for each opening. */
export function PullFromPublicModal({
  projectId,
  userId,
  onConfirm,
  onClose,
}: {
  readonly projectId: string
  readonly userId: string
  /** The draft has taken the changes over; also when the dialog was closed meanwhile. */
  readonly onConfirm: () => void
  readonly onClose: () => void
}) {
  const [state, setState] = useState<PullState>({ phase: "analyzing" })
  const [choices, setChoices] = useState<ConflictChoices>({})
  // A ref, because the number has to be current inside requests under way and needs no redraw.
  const newestAnalysis = useRef(0)
  const { isRunning, failure, submit, forgetFailure } = useSubmission(
    onClose,
    "Pull failed",
    "Failed to merge public changes into your draft.",
  )

  async function analyzePullFromPublic(): Promise<void> {
    const analysis = ++newestAnalysis.current
    forgetFailure()
    setState({ phase: "analyzing" })
    // Choices belong to the conflicts of one analysis, and the next may find others.
    setChoices({})
    // The second handler turns a failed request into a phase of its own, so failures pass the same
    // check below as findings do.
    const found = await apiClient
      .request("POST /api/ontology/{shared}/pull-from-public/analyze", {
        params: { shared: projectId },
        query: { userId },
        body: {},
      })
      .then(pullAnalysisPhase, (error): PullState => {
        const message = apiErrorText(error, "Could not analyse differences with the public version.")
        return { phase: "error", message }
      })
    // Drops an answer that was overtaken: if analysis 2 starts while 1 is under way, the late
    // answer of 1 no longer equals the newest number and cannot overwrite the state.
    if (analysis === newestAnalysis.current) setState(found)
  }

  async function applyPullFromPublic(): Promise<void> {
    const answer = await apiClient.request("POST /api/ontology/{shared}/pull-from-public/apply", {
      params: { shared: projectId },
      query: { userId, draft: true },
      body: { resolutions: choices },
      edit: [{ type: "draftPull" }],
    })
    const next = pullResult(answer)
    // The state is set before the throw, so a refusal shows its own phase and message. The throw
    // then keeps onConfirm from being called for a pull that was not applied.
    setState(next)
    if (next.phase !== "done") throw new Error(next.message)
    await delay(doneTime)
    onConfirm()
  }

  // Calls the latest function without making it a dependency, so a redraw does not start another
  // analysis; a new projectId or userId does.
  const analyze = useEffectEvent(analyzePullFromPublic)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another ontology or user has another draft
  useEffect(() => void analyze(), [projectId, userId])

  // Replaces "ready" and nothing else. The submission is still running during the delay after
  // success, and "done" has to stay visible then.
  const shown: PullState = isRunning && state.phase === "ready" ? { phase: "merging" } : state
  const isReady = shown.phase === "ready"
  // With no conflicts, every is true for the empty list, so the pull can be applied at once.
  // Otherwise each conflict needs a choice under its entity IRI.
  const areAllChosen = isReady && shown.conflicts.every(({ entityIri }) => choices[entityIri])
  return (
    <DialogFrame
      title="Pull from Public"
      width="large"
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>Cancel</Button>
          {isReady && (
            <Button look="primary" disabled={!areAllChosen} onClick={() => submit(applyPullFromPublic)}>
              {shown.conflicts.length > 0 ? "Apply my choices" : "Pull changes into my draft"}
            </Button>
          )}
        </>
      }
    >
      {isReady && failure && <PullFailure reason={failure} onRetry={() => void analyzePullFromPublic()} />}
      {isReady ? (
        <PulledDifferences
          findings={shown}
          choices={choices}
          onChoose={(item, choice) => setChoices({ ...choices, [item]: choice })}
        />
      ) : (
        <Progress state={shown} onRetry={() => void analyzePullFromPublic()} />
      )}
    </DialogFrame>
  )
}

/** A server may refuse without an error status. */
function pullResult(answer: unknown): PullResult {
  const message = textIn(answer, "message")
  // Tested before success, so a lost baseline counts even in an answer that does not report
  // failure.
  if (fieldIn(answer, "baselineLost") === true)
    return { phase: "baseline_lost", message: message ?? baselineLostText }
  // Nothing but an explicit false is a refusal; an answer without the field counts as done.
  if (fieldIn(answer, "success") !== false) return { phase: "done" }
  const refused = "The pull was not applied. Check the differences again and choose what to keep."
  // The server's message goes first, then its error text, then the fixed sentence.
  return { phase: "error", message: message ?? textIn(answer, "error") ?? refused }
}

function Progress({
  state,
  onRetry,
}: {
  /**
   * The findings are drawn elsewhere, and leaving "ready" out of the type lets the switch cover
   * every phase it can get.
   */
  readonly state: Exclude<PullState, { phase: "ready" }>
  readonly onRetry: () => void
}) {
  switch (state.phase) {
    case "analyzing":
      return <Line icon={<Spinner size={14} />}>Comparing your draft with the public version…</Line>
    case "merging":
      return <Line icon={<Spinner size={14} />}>Merging public changes into your draft…</Line>
    case "done":
      return <Line icon={<CircleCheck size={15} className="text-success" />}>Pull complete!</Line>
    case "no_changes":
      return (
        <Line icon={<CircleCheck size={15} className="text-success" />}>
          Your draft is already up to date with public. Nothing to pull.
        </Line>
      )
    // Offers no Retry, unlike "error".
    case "baseline_lost":
      return (
        <Notice tone="warning" title="Can't tell what changed in Public">
          {state.message}
        </Notice>
      )
    case "error":
      return <PullFailure reason={state.message} onRetry={onRetry} />
  }
}

function PullFailure({ reason, onRetry }: { readonly reason: string; readonly onRetry: () => void }) {
  return (
    <Notice
      tone="error"
      title="Pull failed"
      actions={
        <Button size="small" onClick={onRetry}>
          Retry
        </Button>
      }
    >
      {reason}
    </Notice>
  )
}

function Line({ icon, children }: { readonly icon: ReactNode; readonly children: ReactNode }) {
  // The status role lets screen readers announce each step without moving the focus.
  return (
    <p role="status" className="flex items-center gap-2 py-4">
      {icon}
      {children}
    </p>
  )
}
