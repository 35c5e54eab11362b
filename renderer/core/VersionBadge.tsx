/*
 * Renders a small pill with edition and version, such as "Web v1.2.0". It starts with the web
 * version that can be read at once and changes when the promised app version arrives.
 */
import { useEffect, useState } from "react"
import { classNames } from "../ui/classNames.ts"
import { getAppVersion, getWebAppVersion } from "./appVersionModule.ts"
import { isDesktopApp } from "./hostEnvironment.ts"

export const versionBadgeVariants = {
  light: "border-line bg-hover text-muted",
  dark: "border-white/20 bg-white/10 text-white/70",
  muted: "border-transparent text-muted",
  header: "border-line bg-sunken text-muted",
}

interface VersionBadgeProps {
  readonly editionLabel?: string
  readonly variant?: keyof typeof versionBadgeVariants
  readonly className?: string
}

/** Which edition runs, and its version. */
export function VersionBadge({
  editionLabel = isDesktopApp() ? "Desktop" : "Web",
  variant = "muted",
  className,
}: VersionBadgeProps) {
  // Passed uncalled, so React runs it for the first render only and a version can show before the
  // effect has finished.
  const [version, setVersion] = useState(getWebAppVersion)
  useEffect(() => {
    void getAppVersion().then(setVersion)
  }, [])
  // An empty version leaves no badge at all, rather than a bare "Web v".
  if (!version) return null
  const text = `${editionLabel} v${version}`
  return (
    <span
      title={text}
      className={classNames(
        "inline-flex h-5 shrink-0 items-center rounded-full border px-2 text-xs whitespace-nowrap tabular-nums",
        versionBadgeVariants[variant],
        className,
      )}
    >
      {text}
    </span>
  )
}
