/*
 * Draws the bar at the top of a project's library: the way back, the project's name, the storage
 * used and the buttons for files, the editor and feedback. It keeps no state; each press is handed
 * to a callback from the props. `StorageMeter` turns the usage figures into a small coloured bar.
 */
import { ArrowLeft, Bug, FilePlus, Lightbulb, Network } from "lucide-react"
import type { FeedbackKind } from "../../core/addresses/feedbackRoutes.ts"
import { Button } from "../../ui/Button.tsx"
import { classNames } from "../../ui/classNames.ts"
import { IconButton } from "../../ui/IconButton.tsx"
import { ScreenHeader } from "../ScreenHeader.tsx"
import { UploadButton } from "./UploadButton.tsx"
import type { StorageUsage } from "./useStorageUsage.ts"

interface LibraryHeaderProps {
  readonly projectName: string
  /**
   * While this is null the meter is left out altogether.
   */
  readonly usage: StorageUsage | null
  /**
   * Governs both New File and the upload button.
   */
  readonly canUpload: boolean
  readonly isUploading: boolean
  readonly onBack: () => void
  readonly onNewFile: () => void
  /**
   * Without this callback there is no Editor button.
   */
  readonly onOpenEditor?: (() => void) | undefined
  /** The text says what to do first when there is no connection. */
  readonly onFeedback: (kind: FeedbackKind, whenOffline: string) => void
  readonly onFiles: (files: readonly File[]) => void
}

/**
 * The hint on New File sits on a span around the button, so it does not depend on a disabled
 * button reacting to the pointer. On narrow windows the texts of New File and Upload File are
 * hidden only visually, which keeps the buttons named for screen readers.
 */
export function LibraryHeader({
  projectName,
  usage,
  canUpload,
  isUploading,
  onBack,
  onNewFile,
  onOpenEditor,
  onFeedback,
  onFiles,
}: LibraryHeaderProps) {
  return (
    <ScreenHeader
      leading={<IconButton label="Back to projects" icon={<ArrowLeft size={18} />} onClick={onBack} />}
      title={projectName}
      subtitle="Project Library"
    >
      {usage && <StorageMeter {...usage} />}
      <span title={canUpload ? "Create a new ontology file" : "Viewers cannot create files"}>
        <Button icon={<FilePlus size={15} />} disabled={!canUpload} onClick={onNewFile}>
          <span className="max-sm:sr-only">New File</span>
        </Button>
      </span>
      {onOpenEditor && (
        <Button icon={<Network size={15} />} onClick={onOpenEditor}>
          Editor
        </Button>
      )}
      <IconButton
        label="Report Issue"
        icon={<Bug size={16} />}
        onClick={() => onFeedback("bug", "Connect to the internet to report an issue.")}
      />
      <IconButton
        label="Feature Request"
        tooltip="Request a Feature"
        icon={<Lightbulb size={16} />}
        onClick={() => onFeedback("feature", "Connect to the internet to submit a feature request.")}
      />
      <UploadButton look="primary" canUpload={canUpload} isUploading={isUploading} onFiles={onFiles}>
        <span className="max-sm:sr-only">{isUploading ? "Uploading..." : "Upload File"}</span>
      </UploadButton>
    </ScreenHeader>
  )
}

/**
 * A `limitGB` of -1 means that there is no limit.
 */
function StorageMeter({ usedMB, limitGB, usagePercent }: StorageUsage) {
  // A figure that is not a number counts as 0, and the bar never grows wider than its track.
  // "72.5" gives a bar of 72.5% in the warning colour, 90 or more the error colour, and 120 is
  // drawn as 100%.
  const percent = Math.min(100, Number(usagePercent) || 0)
  return (
    <div className="mr-2 flex w-40 flex-col gap-1 text-xs text-faint tabular-nums max-[860px]:hidden">
      <div className="flex justify-between gap-2">
        <span>{usedMB} MB used</span>
        <span>{limitGB === -1 ? "Unlimited" : `${limitGB} GB`}</span>
      </div>
      <div className="h-1 overflow-hidden rounded-full bg-line">
        <div
          className={classNames(
            "h-full rounded-full",
            percent >= 90 ? "bg-error" : percent >= 70 ? "bg-warning" : "bg-accent",
          )}
          style={{ width: `${percent}%` }}
        />
      </div>
    </div>
  )
}
