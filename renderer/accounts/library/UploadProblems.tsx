/*
 * Lists the files that could not be added, with the actions that fit the reason. A taken name
 * offers replacing or keeping both, another failure offers a retry, and a problem without a file
 * can only be dismissed. No state is held here: the callbacks report to the parent, which passes a
 * new list.
 */
import { Button } from "../../ui/Button.tsx"
import { Notice } from "../../ui/Notice.tsx"
import type { TakenNameChoice, UploadProblem } from "./useFileUploads.ts"

/** The files that did not get into the project. They stay until the user has dealt with them. */
export function UploadProblems({
  problems,
  onRetry,
  onChoose,
  onDismiss,
  onDismissAll,
}: {
  readonly problems: readonly UploadProblem[]
  /**
   * Takes a list so that it fits the handler for uploads, though a retry passes just one file.
   */
  readonly onRetry: (files: readonly File[]) => void
  readonly onChoose: (file: File, choice: TakenNameChoice) => void
  /**
   * The name identifies a problem here and is also its key, so the list must not hold two entries
   * with the same name.
   */
  readonly onDismiss: (fileName: string) => void
  readonly onDismissAll: () => void
}) {
  // Returning nothing also keeps an empty box from adding a gap to the page's column.
  if (problems.length === 0) return null
  return (
    // However many there are, the files below stay in sight.
    <div className="flex max-h-52 shrink-0 flex-col gap-2 overflow-y-auto">
      {problems.length > 2 && (
        <div className="flex items-center justify-between pl-3">
          {problems.length} files were not added
          <Button size="small" look="quiet" className="mr-3" onClick={onDismissAll}>
            Dismiss all
          </Button>
        </div>
      )}
      {problems.map(({ fileName, reason, file, isTaken }) => (
        <Notice
          key={fileName}
          tone="error"
          title={`${fileName} was not added`}
          className="shrink-0"
          actions={
            <>
              {file && isTaken && (
                <>
                  <Button size="small" onClick={() => onChoose(file, "replace")}>
                    Replace
                  </Button>
                  <Button size="small" onClick={() => onChoose(file, "keep both")}>
                    Keep Both
                  </Button>
                </>
              )}
              {file && !isTaken && (
                <Button size="small" onClick={() => onRetry([file])}>
                  Try again
                </Button>
              )}
              <Button size="small" look="quiet" onClick={() => onDismiss(fileName)}>
                Dismiss
              </Button>
            </>
          }
        >
          {reason}
        </Notice>
      ))}
    </div>
  )
}
