import type { DeploymentType } from "../../core/apiAddress.ts"
import { AppLogo } from "../../ui/AppLogo.tsx"
import { DeploymentSwitch } from "../DeploymentSwitch.tsx"
import { VersionBadge } from "../VersionBadge.tsx"

export interface ServerChoice {
  readonly deploymentType: DeploymentType
  readonly onSwitchDeploymentType: (deploymentType: DeploymentType) => void
}

/** What the user signs in to; dark in both colour modes. */
export function ProductBanner({ deploymentType, onSwitchDeploymentType }: ServerChoice) {
  return (
    <div className="dark flex flex-col items-center gap-2.5 bg-canvas px-6 py-5 text-ink">
      <AppLogo size={56} />
      <VersionBadge variant="dark" />
      <DeploymentSwitch deploymentType={deploymentType} onSwitch={onSwitchDeploymentType} />
    </div>
  )
}
