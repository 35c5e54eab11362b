/*
 * Shows a full-page maintenance notice with the given message and a button that reloads the page.
 */
import { Wrench } from "lucide-react"
import { Button } from "../../ui/Button.tsx"
import { FullPage } from "./FullPage.tsx"

export function MaintenancePage({ message }: { readonly message: string }) {
  // Trimming makes a message of only spaces count as empty, so the standard sentence replaces it.
  return (
    <FullPage icon={<Wrench size={28} />} title="Under Maintenance">
      <p className="text-muted">
        {message.trim() || "We're performing scheduled maintenance. Please check back shortly."}
      </p>
      <Button look="primary" onClick={() => window.location.reload()}>
        Try Again
      </Button>
    </FullPage>
  )
}
