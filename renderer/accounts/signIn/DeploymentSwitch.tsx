/*
 * Shows the current server type as a badge beside a button that passes the other type to the
 * parent.
 */
import type { DeploymentType } from "../../core/apiAddress.ts"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import { Badge } from "../../ui/Badge.tsx"
import { TextButton } from "../../ui/TextButton.tsx"

/**
 * Typed as a full record, so a new deployment type does not compile until it has a name here.
 */
const names: Record<DeploymentType, string> = { cloud: "Cloud", "self-hosted": "Self-Hosted" }

/** Names the server that the page works with and offers the other one. */
export function DeploymentSwitch({
  deploymentType,
  onSwitch,
}: {
  readonly deploymentType: DeploymentType
  readonly onSwitch: (deploymentType: DeploymentType) => void
}) {
  // The desktop app gets neither the badge nor the button.
  if (isDesktopApp()) return null
  // From "cloud" the button offers "self-hosted", and from "self-hosted" it offers "cloud".
  const other = deploymentType === "cloud" ? "self-hosted" : "cloud"
  return (
    <div className="flex items-center justify-center gap-2 text-sm">
      <Badge>{names[deploymentType]}</Badge>
      <TextButton onClick={() => onSwitch(other)}>Switch to {names[other]}</TextButton>
    </div>
  )
}
