/*
 * Shows a card with the place of one ontology's import. Records reach the state by three ways: the
 * polled server, messages of a host and page events of the live connection. All pass through take,
 * which keeps those of the wanted project. Polling stops once the live connection has told of this
 * project and goes on again if that connection is lost. The card is drawn from the last record
 * kept.
 */
import { Clock, Info } from "lucide-react"
import { useEffect, useState } from "react"
import { onPageEvent } from "../../../protocol/pageEvents.ts"
import type { ImportQueueStatus } from "../../../protocol/records.ts"
import { apiClient } from "../../core/apiClient.ts"
import { countOf } from "../../core/countOf.ts"
import { onHostMessage } from "../../core/hostEnvironment.ts"
import { isReasoningPushConnected } from "../../editing/reasoning/reasoningJobTopics.ts"
import { formatEta } from "../../files/importMessages.ts"
import { classNames } from "../../ui/classNames.ts"
import { Spinner } from "../../ui/Spinner.tsx"

/** One ontology's place in the import queue, as the server, a host or the live connection tells it. */
export interface QueueStatusRecord extends ImportQueueStatus {
  /** When the page made the record, in milliseconds. */
  readonly timestamp?: number
}

const pollInterval = 3000

interface ImportQueuePositionProps {
  readonly projectId: string | null | undefined
  readonly visible: boolean
}

/** Tells where an import stands while the editor waits for it. */
export function ImportQueuePosition({ projectId, visible }: ImportQueuePositionProps) {
  const [record, setRecord] = useState<QueueStatusRecord | null>(null)

  useEffect(() => {
    if (!projectId || !visible) return
    // Listeners and timer can be removed, but a request under way cannot. This flag keeps its late
    // answer from being stored after the project has changed or the card was hidden.
    let isCurrent = true
    const take = (status: QueueStatusRecord | null) => {
      // A null from the server, for an import that is not in the queue, fails this check too and
      // leaves the last record in place.
      if (isCurrent && status?.projectId === projectId) setRecord(status)
    }
    const ask = () => {
      // Inside a host the question goes out both ways. The host's answer comes back as a message
      // to the listener below, not from this call.
      window.vscode?.postMessage({ type: "getQueueStatus", projectId })
      // Without an answer the last known place stays.
      fetchQueueStatus(projectId).then(take, () => {})
    }
    const unsubscribeHost = onHostMessage(message => {
      if (message.type === "queueStatusUpdate") take(message.status)
    })
    // The live connection tells of every change, but only for the ontology that is open.
    let isTold = false
    const unsubscribe = onPageEvent("queueStatusUpdate", status => {
      // Stays true once set. News about another project proves nothing for this one, so polling
      // goes on until an event names it.
      isTold ||= status.projectId === projectId
      take(status)
    })
    ask()
    const timer = setInterval(() => {
      // Checked at each tick, so the timer keeps running while it has nothing to ask. After a lost
      // connection the next tick asks again, within 3 seconds, with no new subscription.
      if (!isTold || !isReasoningPushConnected()) ask()
    }, pollInterval)
    return () => {
      isCurrent = false
      unsubscribeHost()
      unsubscribe()
      clearInterval(timer)
    }
  }, [projectId, visible])

  // The last record may still be that of the ontology that was open before.
  if (!visible || !record || record.projectId !== projectId || record.status === "COMPLETED") return null
  return <QueueCard {...record} />
}

/**
 * Brings the server's answer into the shape of the records that events and hosts deliver, so that
 * take and the card need not know the source.
 */
async function fetchQueueStatus(projectId: string): Promise<QueueStatusRecord | null> {
  const answer = await apiClient.request("GET /api/import-queue/position/{id}", { params: { id: projectId } })
  if (!answer.inQueue) return null
  // Any status but PROCESSING counts as QUEUED here. Missing numbers become 0, and a total of 0
  // keeps the line with the total out of the card. The time is that of the page's clock.
  return {
    projectId,
    status: answer.status === "PROCESSING" ? "PROCESSING" : "QUEUED",
    queuePosition: answer.position ?? 0,
    totalInQueue: answer.totalInQueue ?? 0,
    estimatedWaitTimeMs: answer.estimatedWaitMs ?? 0,
    message: answer.message ?? "",
    timestamp: Date.now(),
  }
}

/**
 * A status without an entry gets the neutral look that the card falls back to.
 */
const looks: Readonly<Record<string, string>> = {
  PROCESSING: "border-info text-info",
  QUEUED: "border-notable text-notable",
  FAILED: "border-error text-error",
}

function QueueCard({ status, queuePosition = 0, totalInQueue = 0, estimatedWaitTimeMs }: QueueStatusRecord) {
  const isProcessing = status === "PROCESSING"
  // The place counts from 1 and includes the import itself: place 2 has one file ahead.
  const ahead = queuePosition - 1
  return (
    <div
      role="status"
      className={classNames(
        "fixed right-4 bottom-4 z-[9400] flex animate-appear-late w-72 gap-3 rounded border bg-raised px-3 py-2.5 shadow-raised",
        looks[status] ?? "border-line-strong text-muted",
      )}
    >
      <span className="mt-0.5 shrink-0">
        {isProcessing ? (
          <Spinner size={16} />
        ) : status === "QUEUED" ? (
          <Clock size={16} aria-hidden />
        ) : (
          <Info size={16} aria-hidden />
        )}
      </span>
      <div className="min-w-0 text-muted">
        <div className="font-medium text-ink">
          {isProcessing ? "Processing Now" : `Position #${queuePosition} in Queue`}
        </div>
        {isProcessing ? (
          <div>Your file is being imported...</div>
        ) : (
          <>
            <div>{countOf(ahead, "file")} ahead of you</div>
            <div>Estimated wait: {formatEta(estimatedWaitTimeMs) ?? "Less than 1 minute"}</div>
          </>
        )}
        {status === "QUEUED" && totalInQueue > 0 && (
          <div className="text-sm text-faint">Total in queue: {totalInQueue}</div>
        )}
      </div>
    </div>
  )
}
