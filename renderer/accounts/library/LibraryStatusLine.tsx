/*
 * Shows one line about the work on the files, chosen by priority: a running upload first, then the
 * server's import queue, else a hint on how long imports take. The choice is made anew on each
 * render from the two props; the only thing remembered is what `useDelayedSpinner` keeps about
 * showing the upload.
 */
import type { ImportQueueFigures } from "../../../protocol/records.ts"
import { ProgressBar } from "../../ui/ProgressBar.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { useDelayedSpinner } from "../../ui/useDelayedSpinner.ts"
import type { RunningUpload } from "./useFileUploads.ts"

const importSizeHint =
  "Under 50 MB: fast import. 50–150 MB: a few minutes. Over 150 MB: allow time — browsing and annotations are instant; full class description loads on demand."

/**
 * Null in either field means that there is nothing to report from that source.
 */
interface LibraryStatusLineProps {
  readonly upload: RunningUpload | null
  readonly queue: Pick<ImportQueueFigures, "activeImports" | "queuedImports"> | null
}

/** What is going on with the files. Its place is always taken, so that nothing below it moves. */
export function LibraryStatusLine({ upload, queue }: LibraryStatusLineProps) {
  // The hook only says when to show the upload; `upload` is tested as well, because its fields are
  // needed to draw the progress.
  const isUploadShown = useDelayedSpinner(upload !== null)
  return (
    <div className="flex h-11 flex-col justify-center text-sm">
      {upload && isUploadShown ? (
        <UploadProgress {...upload} />
      ) : queue && queue.activeImports + queue.queuedImports > 0 ? (
        <QueueFigures {...queue} />
      ) : (
        <p className="line-clamp-2 whitespace-normal text-xs text-faint">{importSizeHint}</p>
      )}
    </div>
  )
}

/**
 * Below 50 percent the text speaks of reading, from 50 on of uploading: 49 gives "Reading
 * file...", 50 "Uploading to server...". Without a figure no percentage is written and the text is
 * the one for uploading.
 */
function UploadProgress({ fileName, percent, estimate, waiting }: RunningUpload) {
  return (
    <div className="flex max-w-xl flex-col gap-0.5">
      <div className="flex gap-2">
        <span className="min-w-0 truncate">
          Processing: <strong className="font-medium">{fileName}</strong>
        </span>
        {waiting > 0 && <span className="shrink-0 text-faint">and {waiting} more</span>}
        <span className="ml-auto shrink-0 tabular-nums">{percent !== null && `${percent}%`}</span>
      </div>
      <ProgressBar label={`Upload of ${fileName}`} percent={percent} />
      <span className="truncate text-xs text-faint">
        {percent !== null && percent < 50 ? "Reading file..." : "Uploading to server..."}
        {estimate && ` ${estimate}`}
      </span>
    </div>
  )
}

/**
 * Also drawn when imports are waiting but none is running: 0 active and 2 queued gives "0
 * processing | 2 waiting in queue", with the spinner standing still.
 */
function QueueFigures({ activeImports, queuedImports }: NonNullable<LibraryStatusLineProps["queue"]>) {
  return (
    <p className="flex items-center gap-2 text-muted" role="status">
      <span className="text-info">
        <Spinner size={14} className={activeImports > 0 ? "" : "animate-none!"} />
      </span>
      <span>{activeImports} processing</span>
      {queuedImports > 0 && (
        <>
          <span className="text-faint">|</span>
          <span>{queuedImports} waiting in queue</span>
        </>
      )}
      <span className="truncate text-faint">Files show their queue position on the card below</span>
    </p>
  )
}
