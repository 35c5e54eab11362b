import { useEffect, useState } from "react"
import { apiErrorText } from "../core/apiErrorText.ts"
import { notificationService } from "../core/notificationService.ts"
import type { LateAnswer } from "../ui/DialogFrame.tsx"
import { useIsShown } from "../ui/useIsShown.ts"
import { noteSaving } from "./typedAhead.ts"

interface Submission {
  readonly isRunning: boolean
  /** Why the last try failed; null once there is another one. */
  readonly failure: string | null
  /** For the dialog's frame, which tells that the answer does not come. */
  readonly lateAnswer: LateAnswer | undefined
  /** Ignored while a try is under way. */
  submit(action: () => unknown): void
  forgetFailure(): void
}

/** In milliseconds. People begin to wonder; whoever wants to wait is not asked again so soon. */
const lateAfter = 8_000
const lateAgainAfter = 60_000

/**
 * Runs what a dialog was opened for. When the action returns a promise, the dialog waits: it is done only on
 * success, and keeps what was typed together with the reason after a failure. `failureTitle` is for whoever has closed it meanwhile,
 * `otherwise` for failures without a reason.
 */
export function useSubmission(
  onDone: () => void,
  failureTitle = "Edit Failed",
  otherwise = "This did not work. Please try again.",
): Submission {
  const [isRunning, setRunning] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)
  const [isLate, setLate] = useState(false)
  const [isPatient, setPatient] = useState(false)
  useEffect(() => {
    if (!isRunning || isLate) return
    const timer = setTimeout(() => setLate(true), isPatient ? lateAgainAfter : lateAfter)
    return () => clearTimeout(timer)
  }, [isRunning, isLate, isPatient])
  const wait = () => {
    setLate(false)
    setPatient(true)
  }
  // A dialog that was closed meanwhile must not close the next one.
  const isShown = useIsShown()

  return {
    isRunning,
    failure,
    lateAnswer: isRunning && isLate ? { wait, close: onDone } : undefined,
    forgetFailure: () => setFailure(null),
    submit(action) {
      if (isRunning) return
      setFailure(null)
      const result = action()
      if (!(result instanceof Promise)) return onDone()
      setRunning(true)
      setLate(false)
      setPatient(false)
      noteSaving(result, () => isShown.current)
      result.then(
        () => {
          if (!isShown.current) return
          setRunning(false)
          onDone()
        },
        error => {
          const reason = apiErrorText(error, otherwise)
          // Whoever closed the dialog meanwhile takes the edit for done.
          if (!isShown.current) return notificationService.error(failureTitle, reason)
          setFailure(reason)
          setRunning(false)
        },
      )
    },
  }
}
