/*
 * Shows the release notes and marks the entry that matches the running version. The dialog for the
 * screen adds the store's record that the notes were seen; the modal itself takes only props and
 * can be drawn without the store. The running version is looked up when the modal opens, and the
 * notes do not wait for it.
 */
import { CalendarDays, Megaphone, VideoOff } from "lucide-react"
import { useEffect, useState } from "react"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import { Badge } from "../../ui/Badge.tsx"
import { Button } from "../../ui/Button.tsx"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { releaseNotesList } from "./releaseNotesList.ts"
import type { ScreenDialog } from "./ScreenDialog.ts"

export const releaseNotes: ScreenDialog = {
  outlivesOntology: true,
  Dialog({ onClose }) {
    const { markReleaseNotesSeen } = useEditorScreenStore().getState()
    return (
      <ReleaseNotesModal
        isOpen
        onClose={() => {
          // Recorded on closing, not on opening. If drawing fails, the host closes the dialog by
          // another way and the notes stay unseen.
          markReleaseNotesSeen()
          onClose()
        }}
      />
    )
  },
}

interface ReleaseNotesModalProps {
  /**
   * While false, nothing is drawn and no version is looked up.
   */
  readonly isOpen: boolean
  readonly onClose: () => void
}

export function ReleaseNotesModal({ isOpen, onClose }: ReleaseNotesModalProps) {
  // Empty as long as the version is unknown, and then no entry gets the badge.
  const [running, setRunning] = useState("")
  // The version module is imported only once the modal is open. A failed import or lookup ends in
  // the empty string, so the notes still appear, just without a badge.
  useEffect(() => {
    if (!isOpen) return
    import("../../core/appVersionModule.ts")
      .then(({ getAppVersion }) => getAppVersion())
      .then(version => setRunning(comparable(version)))
      .catch(() => setRunning(""))
  }, [isOpen])
  // Has to come after the hooks, whose number must not depend on isOpen.
  if (!isOpen) return null
  return (
    <DialogFrame
      title="Release Notes"
      subtitle="What's new in Kelvarin Studio"
      icon={<Megaphone size={18} />}
      crossLabel="Close release notes"
      closesOnBackdrop={false}
      onClose={onClose}
      footer={<Button onClick={onClose}>Close</Button>}
    >
      {releaseNotesList.length === 0 && <p className="text-muted">No release notes available.</p>}
      <ol className="flex flex-col divide-y divide-line">
        {releaseNotesList.map(({ version, webVersion, date, title, highlights, videoUrl, videoPoster }) => {
          // The web may count its versions differently. With version 2.1.0 and webVersion 3.0.0,
          // the desktop app shows v2.1.0 and the browser v3.0.0; without a webVersion both show
          // v2.1.0. The badge compares this shown number, so the running version is matched
          // against the right count.
          const shown = isDesktopApp() ? version : (webVersion ?? version)
          return (
            <li key={version} className="py-4 first:pt-0 last:pb-0">
              <div className="flex flex-wrap items-center gap-2">
                <h3 className="font-semibold">v{shown}</h3>
                {running !== "" && running === comparable(shown) && <Badge tone="success">Current</Badge>}
                <span className="ml-auto flex items-center gap-1.5 text-sm text-faint">
                  <CalendarDays size={13} aria-hidden /> {date}
                </span>
              </div>
              {title && <p className="mt-0.5 font-medium text-muted">{title}</p>}
              <ul className="mt-1.5 list-disc space-y-1 pl-5">
                {highlights.map(highlight => (
                  <li key={highlight}>{highlight}</li>
                ))}
              </ul>
              {videoUrl?.trim() && (
                // biome-ignore lint/a11y/useMediaCaption: what it shows stands in the list above
                <video
                  controls
                  preload="metadata"
                  src={videoUrl}
                  poster={videoPoster}
                  className="mt-3 w-full"
                >
                  <VideoOff size={14} aria-hidden /> Your browser does not support embedded video.
                </video>
              )}
            </li>
          )
        })}
      </ol>
    </DialogFrame>
  )
}

/**
 * Brings both sides of the comparison into one form: “V2.1.0 ” and “2.1.0” both become “2.1.0”.
 * Only a v at the very start is dropped.
 */
function comparable(version: string): string {
  return version.replace(/^v/i, "").trim()
}
