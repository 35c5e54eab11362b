/*
 * Shows a small chip with the numbers of running and waiting imports. It asks the server in a
 * chain of timeouts whose pause depends on the last answer: short while imports are there, long
 * when idle, growing after failures. Answers are sent out as a page event, and the chip takes its
 * figures from that event or from a host's message. With a live connection the chain ends after a
 * second request, or after the first if the queue is idle.
 */
import { Clock } from "lucide-react"
import { useEffect, useState } from "react"
import { firePageEvent, onPageEvent } from "../../../protocol/pageEvents.ts"
import type { ImportQueueFigures } from "../../../protocol/records.ts"
import { apiClient } from "../../core/apiClient.ts"
import { onHostMessage } from "../../core/hostEnvironment.ts"
import {
  isReasoningPushConnected,
  onReasoningPushStateChange,
} from "../../editing/reasoning/reasoningJobTopics.ts"
import { Spinner } from "../../ui/Spinner.tsx"

const busyInterval = 3000
const idleInterval = 30_000
/**
 * The first pause after a failure; further failures in a row double it up to longestBackOff.
 */
const firstBackOff = 10_000
const longestBackOff = 60_000

/** How many imports the server works on for all users together. */
export function ImportQueueStats({ visible = true }: { readonly visible?: boolean }) {
  const [figures, setFigures] = useState<ImportQueueFigures | null>(null)

  useEffect(() => {
    if (!visible) return
    let timer: ReturnType<typeof setTimeout> | undefined
    let isShown = true
    let backOff = 0
    let isAskedTwice = false

    // Arranges the next request after the answer is in, so a slow server is not asked again by the
    // same chain meanwhile.
    const ask = async () => {
      const pause = await fetchFigures().then(
        answer => {
          // One answer ends the backing off, even if it holds no figures.
          backOff = 0
          if (!answer) return idleInterval
          // The chip hears its own event, like everybody else who shows the figures.
          if (isShown) firePageEvent("queueStatsUpdate", answer)
          return answer.activeImports > 0 || answer.queuedImports > 0 ? busyInterval : idleInterval
        },
        () => {
          // From 0 the doubling gives 0, which is falsy, so firstBackOff is taken. The pauses run
          // 10, 20, 40 and 60 seconds, then stay at 60.
          backOff = Math.min(longestBackOff, backOff * 2 || firstBackOff)
          return backOff
        },
      )
      // A change of the connection also calls ask, so two may overlap. Each clears the timer right
      // before setting its own, which leaves one chain.
      clearTimeout(timer)
      // A live connection tells of every change, but the first may have come just before it listened.
      const isToldLive = isReasoningPushConnected() && (isAskedTwice || pause === idleInterval)
      // Set after it was used above. The first answer with imports in it therefore still plans
      // another request, and the second ends the chain.
      isAskedTwice = isReasoningPushConnected()
      // After a failure the chain goes on even with a live connection, since there are no figures
      // yet to build on.
      if (isShown && (backOff > 0 || !isToldLive)) timer = setTimeout(ask, pause)
    }

    const unsubscribeHost = onHostMessage(message => {
      // Gives false for other messages and null for unusable figures; both leave the chip as it
      // is.
      const stats = message.type === "queueStats" && toFigures(message.stats)
      if (stats) setFigures(stats)
    })
    const unsubscribe = onPageEvent("queueStatsUpdate", setFigures)
    const unfollow = onReasoningPushStateChange(() => {
      // Each change of the connection starts the count anew, so a fresh connection gets its two
      // requests and a lost one returns to polling at once.
      isAskedTwice = false
      void ask()
    })
    void ask()
    return () => {
      // A request under way then neither fires its event nor sets a timer after the cleanup.
      isShown = false
      clearTimeout(timer)
      unsubscribeHost()
      unsubscribe()
      unfollow()
    }
  }, [visible])

  if (!visible || !figures) return null
  const { activeImports, queuedImports } = figures
  if (activeImports === 0 && queuedImports === 0) return null
  return (
    <div
      role="status"
      className="flex h-6 shrink-0 animate-appear-late items-center gap-1.5 rounded-full border border-line-strong bg-raised px-2.5 text-xs text-muted tabular-nums max-sm:hidden"
    >
      <Spinner size={12} className={activeImports > 0 ? "text-info" : "animate-none!"} />
      {activeImports} processing
      {queuedImports > 0 && (
        <>
          <span className="mx-0.5 h-3 w-px bg-line-strong" />
          <Clock size={12} aria-hidden />
          {queuedImports} queued
        </>
      )}
    </div>
  )
}

async function fetchFigures(): Promise<ImportQueueFigures | null> {
  return toFigures(await apiClient.request("GET /api/import-queue/stats"))
}

/** Null for an answer that tells nothing of the queue. */
function toFigures(stats: unknown): ImportQueueFigures | null {
  // Object turns null and undefined into an empty object, so taking it apart does not throw.
  const {
    activeImports,
    queuedImports = 0,
    averageProcessingTimeMs = 0,
  } = Object(stats) as Partial<ImportQueueFigures>
  return typeof activeImports === "number" ? { activeImports, queuedImports, averageProcessingTimeMs } : null
}
