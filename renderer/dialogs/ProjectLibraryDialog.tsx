/*
 * Lists the user's projects and shows for each how its import stands. Two sources are combined in
 * a row: the project's own stored status and, if there is one, the import record found under the
 * project's id. From these a row derives a few flags that choose its tint, badge, progress bar and
 * right-hand column, and that decide whether it can be clicked. Choosing a project only calls back
 * to the caller, which also has to close the dialog.
 */
import { CircleAlert, CircleCheck, Clock } from "lucide-react"
import type { ReactNode } from "react"
import type { ImportStatusRecord } from "../../protocol/records.ts"
import { readField } from "../core/readField.ts"
import { importStageText, isImportCompletedEvent, isImportRunningEvent } from "../files/importMessages.ts"
import { Badge } from "../ui/Badge.tsx"
import { Button } from "../ui/Button.tsx"
import { classNames } from "../ui/classNames.ts"
import { DialogFrame } from "../ui/DialogFrame.tsx"
import { EmptyState } from "../ui/EmptyState.tsx"
import { ProgressBar } from "../ui/ProgressBar.tsx"
import { Spinner } from "../ui/Spinner.tsx"

interface EditorProjectEntry {
  readonly id: string
  readonly name: string
  readonly filename?: string
  readonly status?: string
  readonly progress?: number
  readonly updatedAt?: string
  /**
   * Of unknown shape, so Statistics checks the type of what it reads before showing it.
   */
  readonly metadata?: unknown
}

interface ProjectLibraryDialogProps {
  readonly projects: readonly EditorProjectEntry[]
  /**
   * Keyed by project id; a project without an entry is judged by its own status alone.
   */
  readonly importStatus?: Readonly<Record<string, ImportStatusRecord>>
  readonly onSelectProject: (id: string) => void
  readonly onClose: () => void
}

/** The user's ontologies, to turn to another one while imports run. */
export function ProjectLibraryDialog(props: ProjectLibraryDialogProps) {
  const { projects, importStatus = {}, onSelectProject, onClose } = props
  // Only picks the subtitle. The record is tested first because many projects may have none.
  const isRunning = projects.some(({ id }) => importStatus[id] && isImportRunningEvent(importStatus[id]))
  return (
    <DialogFrame
      title="Project Library"
      subtitle={
        isRunning
          ? "Import in progress — you can open other files while waiting"
          : "Choose an ontology project to open"
      }
      flush
      className="h-[520px]"
      closesOnBackdrop={false}
      closesOnEscape={false}
      onClose={onClose}
    >
      {projects.length === 0 ? (
        <EmptyState className="flex-1" title="No projects found">
          Upload an ontology file to get started
        </EmptyState>
      ) : (
        <ul className="min-h-0 flex-1 overflow-y-auto border-t border-line">
          {projects.map(project => (
            <ProjectRow
              key={project.id}
              project={project}
              record={importStatus[project.id]}
              onSelect={() => onSelectProject(project.id)}
            />
          ))}
        </ul>
      )}
    </DialogFrame>
  )
}

interface ProjectRowProps {
  readonly project: EditorProjectEntry
  readonly record: ImportStatusRecord | undefined
  readonly onSelect: () => void
}

/**
 * Shows one project. A completed record brings the success badge and an Open button, whereas a
 * completed project without a record gets a neutral badge and its counts. The row itself can be
 * clicked in both cases.
 */
function ProjectRow({ project, record, onSelect }: ProjectRowProps) {
  const isRunning = record !== undefined && isImportRunningEvent(record)
  const isReady = record !== undefined && isImportCompletedEvent(record)
  // Either source is enough to mark a failure, and a failed row cannot be clicked.
  const hasFailed = [record?.status, project.status].some(status => status === "FAILED" || status === "ERROR")
  // The stored status counts only without a record. If it still says "PROCESSING" while the record
  // is already completed, the row is ready, not busy.
  const isProcessing = !record && (project.status === "PROCESSING" || project.status === "UPLOADED")
  // A busy row is disabled and has a progress bar along its lower edge.
  const isBusy = isRunning || isProcessing
  // The record goes before the project, even with 0, since ?? skips only null and undefined. A
  // result of 0 is treated as not known yet: the badge says "Importing…" and the bar gets null in
  // place of a percentage.
  const progress = record?.progress ?? project.progress ?? 0
  // Rounded for display, so 42.6 becomes "43%".
  const percent = `${Math.round(progress)}%`
  return (
    <li
      className={classNames(
        "relative flex items-center gap-3 border-b border-line",
        isBusy && "bg-info/8",
        isReady && "bg-success/8",
        hasFailed && "bg-error/8",
      )}
    >
      <button
        type="button"
        disabled={isBusy || hasFailed}
        onClick={onSelect}
        className="min-w-0 flex-1 px-4 py-2 text-left enabled:hover:bg-hover"
      >
        <span className="flex items-center gap-2">
          <span className="truncate font-medium">{project.name}</span>
          {isRunning && (
            <Badge tone="info">
              <Spinner size={11} /> {progress > 0 ? percent : "Importing…"}
            </Badge>
          )}
          {isProcessing && <State tone="info" icon={<Clock size={11} aria-hidden />} text="Processing" />}
          {isReady && <State tone="success" icon={<CircleCheck size={11} aria-hidden />} text="Ready" />}
          {hasFailed && <State tone="error" icon={<CircleAlert size={11} aria-hidden />} text="Failed" />}
          {!isBusy && !isReady && !hasFailed && project.status === "COMPLETED" && (
            <State tone="neutral" icon={<CircleCheck size={11} aria-hidden />} text="Ready" />
          )}
        </span>
        {project.filename && <span className="block truncate text-sm text-muted">{project.filename}</span>}
        {isRunning && <span className="block text-sm text-muted">{importStageText(record.metadata)}</span>}
        <span className="block text-sm text-faint">Updated: {updatedText(project.updatedAt)}</span>
      </button>
      <div className="shrink-0 pr-4 text-right text-sm text-muted">
        {isReady ? (
          <Button onClick={onSelect}>Open</Button>
        ) : isBusy ? (
          progress > 0 && percent
        ) : (
          <Statistics metadata={project.metadata} />
        )}
      </div>
      {isBusy && (
        <div className="absolute inset-x-0 bottom-0">
          <ProgressBar
            label={`Import of ${project.name}`}
            percent={progress > 0 ? Math.min(100, progress) : null}
            className="h-0.5 rounded-none bg-transparent"
          />
        </div>
      )}
    </li>
  )
}

/**
 * Keeps icon and text together in one badge, so that a state is not told by colour alone.
 */
function State(props: {
  readonly tone: "info" | "success" | "error" | "neutral"
  readonly icon: ReactNode
  readonly text: string
}) {
  return (
    <Badge tone={props.tone}>
      {props.icon} {props.text}
    </Badge>
  )
}

/** Servers send the counts side by side or in a record of their own. */
const statistics = [
  ["classCount", "classes", "classes"],
  ["objectPropertyCount", "objectProperties", "obj props"],
  ["individualCount", "individuals", "individuals"],
  ["tripleCount", "triples", "triples"],
] as const

function Statistics({ metadata }: { readonly metadata: unknown }) {
  // Gives one line for each count that is found, in the order of the table, and nothing at all for
  // metadata without counts.
  return statistics.map(([name, nameInCounts, unit]) => {
    // Looks for the flat name first, then inside counts: { classCount: 120 } and { counts: {
    // classes: 120 } } both give "120 classes". A count of 0 is a number and is shown; a missing
    // one is left out.
    const count = readField(metadata, name) ?? readField(readField(metadata, "counts"), nameInCounts)
    return (
      typeof count === "number" && (
        <div key={name} className={classNames(unit === "triples" && "text-xs text-faint")}>
          {count.toLocaleString()} {unit}
        </div>
      )
    )
  })
}

/**
 * Turns a timestamp into local date and time, and gives "Unknown" for a missing or empty one.
 */
function updatedText(time: string | undefined): string {
  if (!time) return "Unknown"
  const date = new Date(time)
  // An unreadable date does not throw but has NaN as its time; the text is then shown as it came,
  // so "yesterday" stays "yesterday".
  return Number.isNaN(date.getTime()) ? time : date.toLocaleString()
}
