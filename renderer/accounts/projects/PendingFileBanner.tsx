/*
 * Shows a strip in one of two states, or nothing. A file that is already waiting comes first and
 * is shown with its name and size; without one, the strip offers to pick a local file, provided
 * the parent passed a way to do so. The choice itself is left to the parent, which hands the
 * picked file back through the props.
 */
import { FileInput, Paperclip } from "lucide-react"
import { type ReactNode, useState } from "react"
import { listExtensions, uploadExtensions } from "../../../protocol/ontologyFiles.ts"
import type { PickedFile } from "../../core/pickOntologyFile.ts"
import { formatFileSize } from "../../files/projectFiles.ts"
import { Button } from "../../ui/Button.tsx"
import { classNames } from "../../ui/classNames.ts"

interface PendingFileBannerProps {
  readonly pendingFile?: PickedFile | null
  readonly onOpenLocalFile?: (() => Promise<void>) | undefined
  /** Puts the waiting file back. */
  readonly onCancel?: (() => void) | undefined
}

/** The local file that waits for a project, or the way to choose one. */
export function PendingFileBanner({ pendingFile, onOpenLocalFile, onCancel }: PendingFileBannerProps) {
  // Covers the time from the click until the parent's promise settles.
  const [isOpening, setOpening] = useState(false)
  if (pendingFile) {
    return (
      <Strip
        look="border-accent/30 bg-accent-tint"
        icon={<Paperclip size={18} className="text-accent" />}
        title={`File Ready to Upload: ${pendingFile.fileName}`}
        text={`Select a project below to upload this file (${formatFileSize(pendingFile.fileSize)})`}
      >
        {onCancel && <Button onClick={onCancel}>Cancel</Button>}
      </Strip>
    )
  }
  // With neither a waiting file nor a way to pick one, the banner takes up no room.
  if (!onOpenLocalFile) return null
  return (
    <Strip
      look="border-line bg-sunken"
      icon={<FileInput size={18} className="text-faint" />}
      title="Open a local ontology file"
      text={`Pick a file from your computer: ${listExtensions(uploadExtensions)}`}
    >
      <Button
        busy={isOpening}
        onClick={() => {
          setOpening(true)
          // Using finally ends the busy state after a failed or cancelled pick as well, so the
          // button can be used again.
          void onOpenLocalFile().finally(() => setOpening(false))
        }}
      >
        Browse…
      </Button>
    </Strip>
  )
}

/**
 * Lays out both states. As both render it in the same place, React keeps the section element when
 * one follows the other, and its polite live region can announce the new text.
 */
function Strip({
  look,
  icon,
  title,
  text,
  children,
}: {
  /**
   * Classes for the border and background colours; the layout classes are fixed below.
   */
  readonly look: string
  readonly icon: ReactNode
  readonly title: string
  readonly text: string
  readonly children?: ReactNode
}) {
  return (
    <section
      aria-live="polite"
      className={classNames("flex h-14 shrink-0 items-center gap-3 border-b px-5", look)}
    >
      <span className="flex w-6 shrink-0 justify-center">{icon}</span>
      <div className="mr-3 min-w-0">
        <div className="truncate font-medium" title={title}>
          {title}
        </div>
        <div className="truncate text-sm text-muted">{text}</div>
      </div>
      {children}
    </section>
  )
}
