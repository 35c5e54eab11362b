/*
 * Tells the user to wait and keeps asking whether the server is back, by timer and by button
 * through the same onTryAgain. It never closes itself: whoever draws it takes it away.
 */
import { Wrench } from "lucide-react"
import { useEffect, useTransition } from "react"
import { Button } from "../ui/Button.tsx"
import { FullPage } from "../ui/FullPage.tsx"

/**
 * In milliseconds.
 */
const askInterval = 5000

/** Covers the screen until the server works again. */
export function MaintenancePage({
  message,
  onTryAgain,
}: {
  readonly message: string
  readonly onTryAgain: () => Promise<void>
}) {
  // Busy lasts until the promise of a pressed button settles; the timer's attempts do not show.
  const [isTrying, startTrying] = useTransition()
  useEffect(() => {
    // A new onTryAgain restarts the interval, so the caller should pass a stable function.
    const timer = setInterval(onTryAgain, askInterval)
    return () => clearInterval(timer)
  }, [onTryAgain])
  return (
    <FullPage icon={<Wrench size={28} />} title="Under Maintenance">
      <p className="text-muted">
        {message.trim() || "We're performing scheduled maintenance. Please check back shortly."}
      </p>
      <Button look="primary" busy={isTrying} onClick={() => startTrying(onTryAgain)}>
        Try Again
      </Button>
    </FullPage>
  )
}
