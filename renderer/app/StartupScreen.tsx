/*
 * A plain waiting page without state, whose status role lets screen readers announce the text.
 */
import { FullPage } from "../ui/FullPage.tsx"
import { Spinner } from "../ui/Spinner.tsx"

export function StartupScreen() {
  return (
    <FullPage icon={<Spinner size={28} />} title="Initializing Kelvarin Studio">
      <p role="status" className="text-muted">
        Connecting to your workspace...
      </p>
    </FullPage>
  )
}
