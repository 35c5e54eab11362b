/*
 * Lists the newest versions of a plugin in a dialog and lets the user install one of them, be it
 * the latest or an earlier one. The versions are read when the dialog mounts or the plugin id
 * changes. Installing goes through the callback from the props: when it resolves the dialog
 * closes, and when it rejects the dialog stays open and shows the reason. Reading and installing
 * share one failure text, which each new attempt clears first.
 */
import { useEffect, useState } from "react"
import type { PluginVersionInfo } from "../../../protocol/routes/plugins.ts"
import { apiErrorText } from "../../core/apiErrorText.ts"
import { Badge } from "../../ui/Badge.tsx"
import { Button } from "../../ui/Button.tsx"
import { classNames } from "../../ui/classNames.ts"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { readPluginVersions } from "../pluginService.ts"

interface PluginVersionHistoryProps {
  readonly pluginId: string
  readonly pluginName: string
  readonly installedVersion?: string | undefined
  readonly onClose: () => void
  /**
   * Has to reject when the install fails, since resolving counts as success and closes the dialog.
   */
  readonly onInstallVersion: (id: string, version: string) => Promise<void>
  /**
   * Limits the entries shown, not the count in the line above them: twelve versions with the
   * default give "Showing 5 of 12 versions."
   */
  readonly maxVersions?: number
}

export function PluginVersionHistory(props: PluginVersionHistoryProps) {
  const { pluginId, pluginName, installedVersion, onClose, onInstallVersion, maxVersions = 5 } = props
  const [versions, setVersions] = useState<readonly PluginVersionInfo[]>()
  // Holds the version and not just a flag, so that its own button can show the progress while
  // those of the other versions are disabled.
  const [installing, setInstalling] = useState<string>()
  const [failure, setFailure] = useState("")
  useEffect(() => {
    // A changed plugin id starts from nothing, so neither the error nor the versions of the former
    // plugin stay on view while the new ones load.
    setFailure("")
    setVersions(undefined)
    // Belongs to this run of the effect alone. The cleanup sets it on unmounting or on a new id,
    // and an answer that comes later is then dropped instead of replacing the versions of another
    // plugin.
    let isGone = false
    readPluginVersions(pluginId)
      .catch(error => {
        console.error("[PluginVersionHistory]", error)
        if (!isGone) setFailure(apiErrorText(error, "Unknown error"))
        // Turns a failure into an empty list, so that the next step still ends the loading. The
        // failure text keeps "No version history available" from showing beside it.
        return []
      })
      .then(list => isGone || setVersions(list))
    return () => {
      isGone = true
    }
  }, [pluginId])

  const install = async (version: string) => {
    setInstalling(version)
    setFailure("")
    try {
      await onInstallVersion(pluginId, version)
      onClose()
    } catch (error) {
      console.error("[PluginVersionHistory]", error)
      setFailure(apiErrorText(error, "Install failed"))
    } finally {
      // Also runs after a failure, which makes the other buttons usable again for a further try.
      setInstalling(undefined)
    }
  }

  // Keeps the order in which the versions were read. The first entry gets the "Latest" badge and
  // the "Install Latest" button, so the list has to come newest first.
  const shown = versions?.slice(0, maxVersions) ?? []
  return (
    <DialogFrame
      title={`Version History — ${pluginName}`}
      onClose={onClose}
      footer={<Button onClick={onClose}>Close</Button>}
    >
      {failure && <Notice tone="error">{failure}</Notice>}
      {!versions && (
        <p role="status" className="flex items-center gap-2 text-muted">
          <Spinner size={14} /> Loading versions...
        </p>
      )}
      {versions?.length === 0 && !failure && <p className="text-muted">No version history available</p>}
      {versions && shown.length > 0 && (
        <p className="text-muted">
          Showing {shown.length} of {versions.length} versions.
          {installedVersion && ` Currently installed: v${installedVersion}`}
        </p>
      )}
      <ol className="flex flex-col gap-2">
        {shown.map(({ version, publishedAt, downloads, changelog }, index) => {
          // Compares the exact text: "1.0" and "1.0.0" count as different versions here. The
          // installed one gets a badge in place of a button.
          const isInstalled = version === installedVersion
          return (
            <li
              key={version}
              className={classNames(
                "flex items-start gap-3 rounded border p-2.5",
                isInstalled ? "border-accent" : "border-line",
              )}
            >
              <div className="min-w-0 flex-1">
                <div className="flex items-center gap-1.5">
                  <h3 className="font-semibold">v{version}</h3>
                  {index === 0 && <Badge tone="success">Latest</Badge>}
                  {isInstalled && <Badge tone="accent">Installed</Badge>}
                </div>
                <div className="flex flex-wrap gap-x-4 text-sm text-muted">
                  {publishedAt && <span>Published: {new Date(publishedAt).toLocaleString()}</span>}
                  {typeof downloads === "number" && <span>Downloads: {downloads.toLocaleString()}</span>}
                </div>
                {changelog && <p className="mt-1 whitespace-pre-line">{changelog}</p>}
              </div>
              {!isInstalled && (
                <Button
                  size="small"
                  busy={installing === version}
                  disabled={installing !== undefined && installing !== version}
                  onClick={() => void install(version)}
                >
                  {installing === version
                    ? "Installing..."
                    : index === 0
                      ? "Install Latest"
                      : "Rollback to This"}
                </Button>
              )}
            </li>
          )
        })}
      </ol>
    </DialogFrame>
  )
}
