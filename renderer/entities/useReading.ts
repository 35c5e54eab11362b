import { useCallback, useEffect, useRef, useState } from "react"
import { onPageEvent } from "../../protocol/pageEvents.ts"
import { ApiError } from "../core/apiClient.ts"
import { subscribeOnlineStatus } from "../core/hostEnvironment.ts"
import { describeRequestError } from "./describeRequestError.ts"

const retryPause = 3_000

interface ReadingFailure {
  readonly reason: string
  readonly isTimeLimit: boolean
  /** The server, or what stands before it, says that it will answer soon. */
  readonly isPassing?: boolean
}

export interface Reading<Answer> {
  /** The last answer; it stays while another one is on its way or did not come. */
  readonly answer: Answer | null
  readonly isLoading: boolean
  readonly failure: ReadingFailure | null
  /** Asks anew, in place of a question that is still open. Never throws. */
  load(): Promise<void>
  /** Shows at once what an edit has made of the last answer: a long one takes seconds to come again. */
  change(update: (answer: Answer) => Answer): void
}

export interface ReadingOptions {
  /** In milliseconds. */
  readonly timeLimit: number
  /** What the failure is about, for the text about it. */
  readonly context?: string
}

/**
 * Something that is read from the server for as long as the component stands. Whatever comes later, or after a newer
 * question, finds nobody any more.
 */
export function useReading<Answer>(
  read: (signal: AbortSignal) => Promise<Answer>,
  { timeLimit, context }: ReadingOptions,
): Reading<Answer> {
  const [state, setState] = useState<Omit<Reading<Answer>, "load" | "change">>({
    answer: null,
    isLoading: false,
    failure: null,
  })
  const latestRead = useRef(read)
  latestRead.current = read
  const running = useRef<AbortController | null>(null)
  const isStanding = useRef(false)
  useEffect(() => {
    isStanding.current = true
    return () => {
      isStanding.current = false
      running.current?.abort()
    }
  }, [])

  const load = useCallback(async () => {
    if (!isStanding.current) return
    running.current?.abort()
    const own = new AbortController()
    running.current = own
    setState(before => ({ ...before, isLoading: true, failure: null }))

    const end = (result: Partial<Reading<Answer>>) => {
      clearTimeout(limit)
      if (!own.signal.aborted) setState(before => ({ ...before, ...result, isLoading: false }))
    }
    const limit = setTimeout(() => {
      const reason = "This is taking longer than expected. Wait a moment and try again."
      end({ failure: { reason, isTimeLimit: true } })
      own.abort()
    }, timeLimit)
    try {
      end({ answer: await latestRead.current(own.signal) })
    } catch (error) {
      if (!own.signal.aborted) console.error("Failed to read for the entity editor:", error)
      const isPassing = error instanceof ApiError && [502, 503, 504].includes(error.status ?? 0)
      end({ failure: { reason: describeRequestError(error, context), isTimeLimit: false, isPassing } })
    }
  }, [timeLimit, context])

  const { failure } = state
  useEffect(() => {
    if (!failure) return
    const timer = failure.isPassing ? setTimeout(() => void load(), retryPause) : undefined
    // The live connection survives a network that is gone for seconds.
    const endings = [
      onPageEvent("collaborationReconnected", () => void load()),
      subscribeOnlineStatus(isOnline => {
        if (isOnline) void load()
      }),
    ]
    return () => {
      clearTimeout(timer)
      for (const end of endings) end()
    }
  }, [failure, load])

  const change = useCallback(
    (update: (answer: Answer) => Answer) =>
      setState(before => (before.answer === null ? before : { ...before, answer: update(before.answer) })),
    [],
  )

  return { ...state, load, change }
}
