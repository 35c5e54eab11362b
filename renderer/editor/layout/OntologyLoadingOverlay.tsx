/*
 * Draws a card over the window while an ontology loads, either with progress and queue place or
 * with the failure and the buttons that lead on from it. Two hooks drive it: one keeps the card
 * mounted through its fade-out, and its `mounted` flag in turn runs the seconds counter, so the
 * counter follows the card and not `isOpen`. The percent is rounded once at the top and handed
 * down. Status, queue place and handlers all come in as props; the state kept here is about the
 * fade and the elapsed time.
 */
import { CircleAlert, CircleCheck, Clock, LoaderCircle } from "lucide-react"
import { useEffect, useState } from "react"
import { createPortal } from "react-dom"
import { countOf } from "../../core/countOf.ts"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import { formatEta, humanizeImportMessage } from "../../files/importMessages.ts"
import { Badge } from "../../ui/Badge.tsx"
import { Button } from "../../ui/Button.tsx"
import { classNames } from "../../ui/classNames.ts"
import { ProgressBar } from "../../ui/ProgressBar.tsx"
import { loadingStageText } from "./loadingStageText.ts"

interface OntologyLoadingOverlayProps {
  /**
   * Turning this off starts the fade; the card leaves the page `OVERLAY_FADE_MS` later.
   */
  readonly isOpen: boolean
  readonly message?: string
  readonly projectName?: string | undefined
  readonly loadingStatusMessage?: string | undefined
  /**
   * Null or missing means the share is unknown: a thin bar without a percent then runs along the
   * top edge of the card. 0 is a known share and draws the labelled bar at 0%.
   */
  readonly progress?: number | null
  /** 0 while the file itself is processed. */
  readonly queuePosition?: number | null
  readonly totalInQueue?: number | null
  readonly estimatedWaitTimeMs?: number | null
  readonly inImportQueue?: boolean
  readonly readyToBrowse?: boolean
  readonly failed?: boolean
  readonly failureMessage?: string | undefined
  /**
   * A handler that is left out takes its button away, here and for the three below.
   */
  readonly onBrowseNow?: () => void
  readonly onRetry?: () => void
  readonly onOpenAnotherFile?: () => void
  readonly onBackToProjects?: (() => void) | undefined
}

/**
 * Has to agree with the `duration-220` classes of the backdrop and the card. A smaller number
 * would take the card out of the page before its transition ends.
 */
const OVERLAY_FADE_MS = 220

/** Covers the window while an ontology is opened, and says how far it is or why it failed. */
export function OntologyLoadingOverlay(props: OntologyLoadingOverlayProps) {
  const { isOpen, message, projectName, progress, failed = false } = props
  const { mounted, visible } = useFade(isOpen)
  // Runs on `mounted`, not on `isOpen`: an overlay that opens again during its fade-out keeps
  // counting instead of starting at 0. Both hooks stand before the early return, since React needs
  // the same hooks on each render.
  const elapsedSeconds = useElapsedSeconds(mounted)
  if (!mounted) return null
  // Tested by type and not by truth, so that 0 stays a percent. 42.6 becomes 43, while null and
  // undefined become null.
  const percent = typeof progress === "number" ? Math.round(progress) : null
  const Icon = failed ? CircleAlert : LoaderCircle

  // Drawn into the body, so that no clipping or transformed ancestor confines the fixed backdrop.
  return createPortal(
    <div
      // While it fades out, keys and clicks are meant for the editor again.
      inert={!isOpen}
      className={classNames(
        "fixed inset-0 z-[900] flex items-center justify-center bg-backdrop p-4 transition-opacity duration-220",
        // A file that opens at once dims nothing.
        visible ? "opacity-100 delay-150" : "pointer-events-none opacity-0",
      )}
    >
      <div
        role="dialog"
        aria-modal
        aria-busy={!failed}
        aria-label={failed ? "Load failed" : (message ?? "Loading ontology")}
        className={classNames(
          "relative flex w-[440px] flex-col gap-4 overflow-hidden rounded-lg border border-line-strong bg-raised p-6 shadow-raised transition-transform duration-220",
          !visible && "scale-[0.98]",
        )}
      >
        {!failed && percent === null && (
          <div aria-hidden className="absolute inset-x-0 top-0">
            <ProgressBar label="" percent={null} className="h-0.5 rounded-none bg-transparent" />
          </div>
        )}
        <header className="flex items-center gap-3">
          <span
            className={classNames(
              "flex size-10 shrink-0 items-center justify-center rounded-full",
              failed ? "bg-error/12 text-error" : "bg-accent-tint text-accent",
            )}
          >
            <Icon size={20} aria-hidden className={failed ? undefined : "animate-spin"} />
          </span>
          <div className="min-w-0">
            <h2 className="text-lg font-semibold">
              {failed ? "Could not open ontology" : (message ?? "Loading Ontology")}
            </h2>
            {projectName && <div className="truncate text-muted">{projectName}</div>}
          </div>
        </header>
        {failed ? <Failure {...props} /> : <Progress {...props} percent={percent} seconds={elapsedSeconds} />}
      </div>
    </div>,
    document.body,
  )
}

/**
 * An empty result of `humanizeImportMessage` falls back to a general sentence, so the alert is not
 * blank. The retry button takes the focus when it appears, which lets the keyboard go on from
 * there.
 */
function Failure(props: OntologyLoadingOverlayProps) {
  return (
    <>
      <div role="alert" className="rounded bg-error/12 px-3 py-2 wrap-break-word">
        {humanizeImportMessage(props.failureMessage) || "Could not open this ontology."}
      </div>
      <p className="text-sm text-muted">
        {isDesktopApp()
          ? "Desktop uses OWLAPI for fast editing. If loading stalls, retry or pick another file."
          : "If this keeps happening, try importing the file again."}
      </p>
      <div className="flex flex-col gap-2">
        {props.onRetry && (
          <Button look="primary" size="large" autoFocus onClick={props.onRetry}>
            Try again
          </Button>
        )}
        {props.onOpenAnotherFile && (
          <Button size="large" onClick={props.onOpenAnotherFile}>
            Open another file
          </Button>
        )}
        {props.onBackToProjects && (
          <Button size="large" look="quiet" onClick={props.onBackToProjects}>
            Back to Projects
          </Button>
        )}
      </div>
    </>
  )
}

interface ProgressProps extends OntologyLoadingOverlayProps {
  readonly percent: number | null
  readonly seconds: number
}

/**
 * Takes `percent` and `seconds` out of the props; the rest goes on to `QueuePlace`. The hint about
 * usual durations gives way as soon as the queue or the browse box has something more exact to
 * say.
 */
function Progress({ percent, seconds, ...props }: ProgressProps) {
  const { queuePosition, inImportQueue, readyToBrowse, onBrowseNow } = props
  // A missing position counts as not queued. Position 0 alone is not enough for "processed now"
  // either: `inImportQueue` must be set too. With position 2 the file waits, with 0 and the flag
  // it is being imported, with null neither box is drawn.
  const isQueued = (queuePosition ?? 0) > 0
  const isProcessedNow = Boolean(inImportQueue) && queuePosition === 0
  // When the bar shows a percent, a trailing one in brackets is cut from this text: "Reading
  // (45%)" would become "Reading". A percent without brackets, as in "Uploading: 5%", stays.
  const stage = loadingStageText(props.loadingStatusMessage)
  return (
    <>
      {percent !== null && (
        <div>
          <div className="mb-1.5 flex justify-between text-muted">
            Progress <span className="tabular-nums">{percent}%</span>
          </div>
          <ProgressBar label="Progress" percent={percent} />
        </div>
      )}
      <div aria-live="polite" className="rounded bg-hover px-3 py-2">
        {/* The bar above tells how far it is. */}
        {percent === null ? stage : stage.replace(/ \(\d+%\)$/, "")}
      </div>
      <footer className="flex items-center gap-1.5 text-sm text-faint">
        <Clock size={12} aria-hidden />
        <span className="tabular-nums">Running: {formatElapsed(seconds)}</span>
        {!isQueued && !isProcessedNow && !readyToBrowse && (
          <span className="ml-auto">Usually seconds · Above 500 MB: 1–3 min</span>
        )}
      </footer>
      {readyToBrowse && (
        <div className="flex flex-col gap-2 rounded bg-success/12 px-3 py-2">
          <div className="flex items-center gap-1.5 font-medium text-success">
            <CircleCheck size={14} aria-hidden /> Ready to browse
          </div>
          <p>
            Class tree and annotations are available. Full axioms load when you click <b>Load description</b>{" "}
            on a class.
          </p>
          {onBrowseNow && (
            <Button className="self-start" onClick={onBrowseNow}>
              Open editor
            </Button>
          )}
        </div>
      )}
      {(isQueued || isProcessedNow) && <QueuePlace {...props} isProcessedNow={isProcessedNow} />}
    </>
  )
}

/**
 * Drawn when the file is queued or being processed. A total or a wait of 0 counts as unknown and
 * is left out, while a wait that `formatEta` turns into an empty text reads "< 1 min".
 */
function QueuePlace(props: OntologyLoadingOverlayProps & { readonly isProcessedNow: boolean }) {
  const { queuePosition, totalInQueue, estimatedWaitTimeMs, isProcessedNow } = props
  if (isProcessedNow) {
    return (
      <div className="rounded bg-accent-tint px-3 py-2">Processing now — your file is being imported</div>
    )
  }
  // Positions count from 1 while waiting: #3 has two files ahead, and #1 has none, which drops the
  // line.
  const ahead = (queuePosition ?? 1) - 1
  return (
    <div className="rounded bg-accent-tint px-3 py-2">
      <div className="flex items-center justify-between font-medium">
        Queue #{queuePosition}
        {Boolean(totalInQueue) && <Badge>{totalInQueue} in queue</Badge>}
      </div>
      {ahead > 0 && <div className="text-muted">{countOf(ahead, "file")} ahead</div>}
      {Boolean(estimatedWaitTimeMs) && (
        <div className="text-muted">Est. wait: {formatEta(estimatedWaitTimeMs) || "< 1 min"}</div>
      )}
    </div>
  )
}

/**
 * 59 gives "59s" and 125 gives "2m 5s". Minutes run on past an hour: 3700 gives "61m 40s".
 */
function formatElapsed(seconds: number): string {
  return seconds < 60 ? `${seconds}s` : `${Math.floor(seconds / 60)}m ${seconds % 60}s`
}

/** Keeps the card in the page while it fades out. */
function useFade(isOpen: boolean) {
  // Starts as `isOpen`, so that an overlay open from the start is in the first render. `visible`
  // starts false even then, which gives the fade-in a state to start from.
  const [mounted, setMounted] = useState(isOpen)
  const [visible, setVisible] = useState(false)
  useEffect(() => {
    if (isOpen) {
      setMounted(true)
      // Waits for the next animation frame, so that the card is in the page with its hidden
      // classes first. Setting both flags together would leave the transition nothing to run from.
      const frame = requestAnimationFrame(() => setVisible(true))
      // Without this, a frame still pending from an overlay closed at once would make it visible
      // again during its fade-out.
      return () => cancelAnimationFrame(frame)
    }
    setVisible(false)
    const timer = setTimeout(() => setMounted(false), OVERLAY_FADE_MS)
    // Opening again within the fade cancels the unmount, so `mounted` never turns false and
    // whatever depends on it carries on.
    return () => clearTimeout(timer)
  }, [isOpen])
  return { mounted, visible }
}

function useElapsedSeconds(isRunning: boolean): number {
  const [seconds, setSeconds] = useState(0)
  useEffect(() => {
    if (!isRunning) return
    // Set back at the start of a run and not at its end, so a card mounted again later begins at 0
    // and not at the last count.
    setSeconds(0)
    const timer = setInterval(() => setSeconds(before => before + 1), 1000)
    return () => clearInterval(timer)
  }, [isRunning])
  return seconds
}
