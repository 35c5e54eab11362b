/*
 * Supplies the views for a library with no files to list: loading failed, the search found
 * nothing, the project is empty, or the files are still on their way. Each is a plain function of
 * its props; which one appears is up to the component that uses them.
 */
import { FileSearch, FileUp, TriangleAlert } from "lucide-react"
import type { ReactNode } from "react"
import { listExtensions, uploadExtensions } from "../../../protocol/ontologyFiles.ts"
import { Button } from "../../ui/Button.tsx"
import { classNames } from "../../ui/classNames.ts"
import { EmptyState } from "../../ui/EmptyState.tsx"
import type { ViewMode } from "../SearchAndView.tsx"

/** What stands in the place of the files while there are none to show. */

export function FilesNotLoaded({
  reason,
  onRetry,
}: {
  /**
   * With null the title and the Retry button stand alone.
   */
  readonly reason: string | null
  readonly onRetry: () => void
}) {
  return (
    <EmptyState
      icon={<TriangleAlert size={32} />}
      title="Failed to load files"
      className="flex-1"
      actions={
        <Button look="primary" onClick={onRetry}>
          Retry
        </Button>
      }
    >
      {reason}
    </EmptyState>
  )
}

export function NoFilesFound() {
  return (
    <EmptyState icon={<FileSearch size={32} />} title="No files found" className="flex-1">
      Try a different search query
    </EmptyState>
  )
}

/**
 * The children become the actions of the empty state, so the caller decides which buttons are
 * offered.
 */
export function NoFiles({ children }: { readonly children: ReactNode }) {
  return (
    <EmptyState
      icon={<FileUp size={36} />}
      title="No files yet"
      className="mb-4 flex-1 rounded-lg border border-dashed border-line-strong"
      actions={children}
    >
      <p>Upload your first ontology file to get started</p>
      <p className="text-sm text-faint">Supported formats: {listExtensions(uploadExtensions)} (up to 1GB)</p>
    </EmptyState>
  )
}

/**
 * Grey boxes in roughly the shape of the coming view. The whole block fades in after 150 ms, so a
 * quick answer does not make it flash. Six boxes fill complete rows in both two and three columns.
 * Screen readers get the text only, as the boxes are hidden from them.
 */
export function LoadingFiles({ view }: { readonly view: ViewMode }) {
  const isGrid = view === "grid"
  return (
    <div
      role="status"
      className="flex flex-col gap-3 transition-opacity delay-150 duration-200 starting:opacity-0"
    >
      <p className="text-muted">Loading project files…</p>
      <div
        aria-hidden
        className={classNames(
          "grid grid-cols-1 gap-3",
          isGrid && "min-[640px]:grid-cols-2 min-[940px]:grid-cols-3",
        )}
      >
        {Array.from({ length: isGrid ? 6 : 4 }, (_, index) => (
          <div
            key={index}
            className={classNames(
              "animate-pulse rounded-lg border border-line bg-surface",
              isGrid ? "h-31" : "h-11",
            )}
          />
        ))}
      </div>
    </div>
  )
}
