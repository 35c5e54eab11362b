import { useEffect, useRef, useState } from "react"
import { apiErrorText } from "../core/apiErrorText.ts"
import { notificationService } from "../core/notificationService.ts"
import { noteSaving } from "../editing/typedAhead.ts"

interface Submission {
  readonly isRunning: boolean
  /** Why the last try failed; null once there is another one. */
  readonly failure: string | null
  /** Ignored while a try is under way. */
  submit(action: () => unknown): void
  forgetFailure(): void
}

/**
 * Runs what a dialog was opened for. When the action returns a promise, the dialog waits: it is done only on
 * success, and keeps what was typed together with the reason after a failure.
 */
export function useSubmission(onDone: () => void): Submission {
  const [isRunning, setRunning] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)
  // A dialog that was closed meanwhile must not close the next one.
  const isShown = useRef(true)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])

  return {
    isRunning,
    failure,
    forgetFailure: () => setFailure(null),
    submit(action) {
      if (isRunning) return
      setFailure(null)
      const result = action()
      if (!(result instanceof Promise)) return onDone()
      setRunning(true)
      noteSaving(result)
      result.then(
        () => isShown.current && onDone(),
        error => {
          const reason = apiErrorText(error, "This did not work. Please try again.")
          // Whoever closed the dialog meanwhile takes the edit for done.
          if (!isShown.current) return notificationService.error("Edit Failed", reason)
          setFailure(reason)
          setRunning(false)
        },
      )
    },
  }
}
