/*
 * Draws the top of the sign-in card: logo, version and the switch between servers.
 */
import type { DeploymentType } from "../../core/apiAddress.ts"
import { VersionBadge } from "../../core/VersionBadge.tsx"
import { AppLogo } from "../../ui/AppLogo.tsx"
import { DeploymentSwitch } from "./DeploymentSwitch.tsx"

/**
 * `LoginForm` takes these same props and hands them through, so the choice itself is kept further
 * up.
 */
export interface ServerChoice {
  readonly deploymentType: DeploymentType
  readonly onSwitchDeploymentType: (deploymentType: DeploymentType) => void
}

/** What the user signs in to. */
export function ProductBanner({ deploymentType, onSwitchDeploymentType }: ServerChoice) {
  return (
    <div className="flex flex-col items-center gap-2.5 border-b border-line bg-sunken px-6 py-5">
      <AppLogo size={56} />
      <VersionBadge variant="light" />
      <DeploymentSwitch deploymentType={deploymentType} onSwitch={onSwitchDeploymentType} />
    </div>
  )
}
