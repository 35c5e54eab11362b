/*
 * Shows which edition and version of the app is running, and on the web also the version of the
 * latest desktop installer. Both versions are fetched once after the first render, independently
 * of each other, and each appears when its answer arrives.
 */
import { useEffect, useState } from "react"
import { fetchLatestDesktopInstallerVersion, getAppVersion } from "../../core/appVersionModule.ts"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import { SettingsSection } from "./SettingsSection.tsx"

export function AboutTab() {
  const [version, setVersion] = useState<string>()
  const [installer, setInstaller] = useState<string>()
  useEffect(() => {
    void getAppVersion().then(setVersion)
    // The desktop app doesn't ask for the installer's version, so its table stays at two rows.
    if (!isDesktopApp()) void fetchLatestDesktopInstallerVersion().then(setInstaller)
  }, [])
  // A pending app version shows as an ellipsis, while the installer's row is absent until it has a
  // value. A version 1.4.0 is shown as v1.4.0.
  const rows = [
    ["Edition", isDesktopApp() ? "Desktop" : "Web"],
    ["App version", version ? `v${version}` : "…"],
    ...(installer ? [["Latest desktop installer", `v${installer}`]] : []),
  ]
  return (
    <SettingsSection
      title="About Kelvarin Studio"
      text="Version information for the app you are running now."
    >
      <dl className="rounded border border-line">
        {rows.map(([name, value]) => (
          <div
            key={name}
            className="flex justify-between gap-3 border-t border-line px-3 py-2 first:border-t-0"
          >
            <dt className="text-muted">{name}</dt>
            <dd className="tabular-nums">{value}</dd>
          </div>
        ))}
      </dl>
      {!isDesktopApp() && (
        <p className="text-sm text-faint">
          Desktop download analytics use a privacy-friendly hashed IP (never stored in plain text). See the
          download page for details.
        </p>
      )}
    </SettingsSection>
  )
}
