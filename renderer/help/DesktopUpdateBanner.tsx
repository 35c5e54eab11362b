/*
 * Follows the update status that the desktop application reports over window.desktopBridge and
 * shows it as a bar at the top, with buttons that fit the state. The effect asks once for the
 * present status and then listens for further ones; both go through follow, which also brings a
 * dismissed bar back. Outside the desktop application there is no status, so nothing is rendered.
 * Installing goes through the bridge first and falls back to opening the installer's address.
 */
import { Download, RefreshCw, X } from "lucide-react"
import { useEffect, useState } from "react"
import type { UpdateStatus } from "../../protocol/records.ts"
import { routeAddress } from "../../protocol/routes/routeAddress.ts"
import { getCloudGatewayUrl } from "../core/apiAddress.ts"
import { isDesktopApp } from "../core/hostEnvironment.ts"
import { readText } from "../core/readField.ts"
import { Button } from "../ui/Button.tsx"
import { classNames } from "../ui/classNames.ts"
import { IconButton } from "../ui/IconButton.tsx"

/**
 * A status that is not listed here leaves the bar hidden.
 */
const shownStates = ["available", "downloading", "downloaded"] as const

/** Says that there is a new version of the desktop application, and brings it. */
export function DesktopUpdateBanner() {
  const [update, setUpdate] = useState<UpdateStatus | null>(null)
  const [isDismissed, setIsDismissed] = useState(false)
  const [isInstalling, setIsInstalling] = useState(false)

  useEffect(() => {
    const bridge = isDesktopApp() ? window.desktopBridge : undefined
    if (!bridge?.onUpdateStatus) return
    const follow = (next: UpdateStatus) => {
      setUpdate(next)
      // Progress of a running download does not reopen a dismissed bar; only a new version or a
      // finished download does, because then the user has something to decide.
      if (next.status === "available" || next.status === "downloaded") setIsDismissed(false)
    }
    // Where the bridge has no updateGetStatus, the optional call skips the whole chain, and the
    // bar waits for the first reported status.
    bridge
      .updateGetStatus?.()
      .then(now => now && follow(now))
      .catch(() => {
        // The next state comes by itself.
      })
    // React calls the returned value as the effect's cleanup, so it must end the subscription.
    return bridge.onUpdateStatus(follow)
  }, [])

  // The search also narrows the status to a key of messages, which indexing needs.
  const state = shownStates.find(each => each === update?.status)
  if (!update || !state || isDismissed) return null
  const version = update.availableVersion ?? ""
  const messages = {
    available: `A new version of Kelvarin Studio is available (${version}).`,
    downloading: `Downloading Kelvarin Studio ${version}… ${update.percent ?? 0}%`,
    downloaded: `Kelvarin Studio ${version} is ready. Restart to update.`,
  }
  const openInstaller = () => {
    const address = routeAddress("GET /api/downloads/{platform}", { params: { platform: "windows-x64" } })
    // The sum binds tighter than ??, so gateway and path together are the fallback for an update
    // that names no address of its own.
    const manual = readText(update, "manualDownloadUrl") ?? getCloudGatewayUrl() + address
    window.open(manual, "_blank", "noopener,noreferrer")
  }
  const install = async () => {
    setIsInstalling(true)
    // A missing bridge method and a rejected call both give undefined, which counts as a failure
    // and opens the installer.
    const answer = await window.desktopBridge?.updateInstall?.().catch(() => undefined)
    // Who goes back to an unsaved source wants no installer now.
    if (!answer?.ok && !answer?.cancelled) openInstaller()
    setIsInstalling(false)
  }

  return (
    <div
      role="status"
      data-top-bar
      className="fixed inset-x-0 top-0 z-[60] flex h-(--top-bar) items-center gap-3 border-b border-line bg-raised px-4"
    >
      <Download size={15} aria-hidden className="shrink-0 text-accent" />
      <span className="min-w-0 flex-1 truncate">{messages[state]}</span>
      {state === "available" && (
        <Button
          look="primary"
          size="small"
          onClick={() => void window.desktopBridge?.updateDownload?.().catch(() => {})}
        >
          Download update
        </Button>
      )}
      {state === "downloaded" && (
        <>
          <Button
            look="primary"
            size="small"
            disabled={isInstalling}
            icon={<RefreshCw size={13} className={classNames(isInstalling && "animate-spin")} />}
            onClick={() => void install()}
          >
            Restart to update
          </Button>
          <Button size="small" onClick={openInstaller}>
            Download installer
          </Button>
        </>
      )}
      <IconButton
        size="small"
        label="Dismiss update notification"
        icon={<X size={14} />}
        onClick={() => setIsDismissed(true)}
      />
    </div>
  )
}
