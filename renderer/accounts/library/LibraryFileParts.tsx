import { CircleAlert, CircleCheck, FileText } from "lucide-react"
import type { ImportState } from "../../files/fileImports.ts"
import type { ProjectFile } from "../../files/projectFiles.ts"
import { Button } from "../../ui/Button.tsx"
import { classNames } from "../../ui/classNames.ts"
import { InlineRenameInput } from "../../ui/InlineRenameInput.tsx"
import { LongName } from "../../ui/LongName.tsx"
import { ProgressBar } from "../../ui/ProgressBar.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { type FileLook, isBusy, isImporting } from "./fileLook.ts"

/** What the user can do with a file. */
export interface LibraryFileActions {
  readonly onOpen: (file: ProjectFile) => void
  /** Opens a file whose import has just been completed. */
  readonly onShow: (file: ProjectFile) => void
  readonly onImportAgain: (file: ProjectFile) => void
  readonly onStartRename: (file: ProjectFile) => void
  readonly onRename: (file: ProjectFile, newName: string) => void
  readonly onCancelRename: () => void
  readonly onDelete: (file: ProjectFile) => void
}

export interface LibraryFileProps extends LibraryFileActions {
  readonly file: ProjectFile
  readonly look: FileLook
  readonly importState: ImportState | undefined
  readonly isRenaming: boolean
  /** Whether the user may rename and delete the file. */
  readonly canManage: boolean
}

const inks: Record<FileLook, string> = {
  queued: "bg-notable/12 text-notable",
  importing: "bg-info/12 text-info",
  opening: "bg-accent-tint text-accent",
  blocked: "bg-hover text-faint",
  completed: "bg-success/12 text-success",
  failed: "bg-error/12 text-error",
  selected: "bg-accent-tint text-accent",
  plain: "bg-hover text-muted",
}

export const frames: Record<FileLook, string> = {
  queued: "border-notable/50",
  importing: "border-info/50",
  opening: "border-accent cursor-wait",
  blocked: "border-line opacity-50 cursor-wait",
  completed: "border-success/50 hover:border-success",
  failed: "border-error/50 hover:border-error",
  selected: "border-accent",
  plain: "border-line hover:border-line-strong",
}

export function FileIcon({ look }: { readonly look: FileLook }) {
  const Icon = look === "completed" ? CircleCheck : look === "failed" ? CircleAlert : FileText
  return (
    <span className={classNames("flex size-7 shrink-0 items-center justify-center rounded", inks[look])}>
      {isImporting(look) || look === "opening" ? <Spinner size={16} /> : <Icon size={16} aria-hidden />}
    </span>
  )
}

/** The name, which opens the file wherever its card or row is pressed, or the field for a new one. */
export function FileName({ file, look, isRenaming, onOpen, onRename, onCancelRename }: LibraryFileProps) {
  if (isRenaming) {
    return (
      <InlineRenameInput
        isFileName
        label={`New name of ${file.name}`}
        initialValue={file.name}
        onConfirm={name => onRename(file, name)}
        onCancel={onCancelRename}
        className="relative z-10 w-full max-w-96"
      />
    )
  }
  return (
    <button
      type="button"
      data-open
      aria-disabled={isBusy(look)}
      aria-label={file.name}
      title={file.name}
      onClick={() => {
        if (!isBusy(look)) onOpen(file)
      }}
      className="flex max-w-full min-w-0 text-left font-medium outline-none after:absolute after:inset-0 after:rounded-lg"
    >
      <LongName text={file.name} />
    </button>
  )
}

/** How far an import is; without a known figure only that it goes on. */
export function ImportProgress({
  file,
  importState,
  className,
}: Pick<LibraryFileProps, "file" | "importState"> & { readonly className?: string }) {
  const percent = importState?.progress
  return (
    <ProgressBar
      label={`Import of ${file.name}`}
      percent={percent ? Math.min(100, percent) : null}
      className={className ?? ""}
    />
  )
}

/** The way on from an import that has ended. */
export function ImportOutcomeButton({ file, look, onShow, onImportAgain }: LibraryFileProps) {
  if (look === "completed") {
    return (
      <Button size="small" look="primary" className="relative z-10" onClick={() => onShow(file)}>
        Open
      </Button>
    )
  }
  return (
    look === "failed" && (
      <Button size="small" className="relative z-10" onClick={() => onImportAgain(file)}>
        Try again
      </Button>
    )
  )
}

/** Why an import failed: the short text, and the server's reason when there is one. */
export function failureLine({ message, reason }: ImportState): string {
  return reason ? `${message}: ${reason}` : message
}
