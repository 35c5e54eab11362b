import { Wrench } from "lucide-react"
import { useTransition } from "react"
import { Button } from "../ui/Button.tsx"
import { FullPage } from "../ui/FullPage.tsx"

export function MaintenancePage({
  message,
  onTryAgain,
}: {
  readonly message: string
  readonly onTryAgain: () => Promise<void>
}) {
  const [isTrying, startTrying] = useTransition()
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
