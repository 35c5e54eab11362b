import { Button } from "../ui/Button.tsx"
import { Notice } from "../ui/Notice.tsx"
import type { UploadProblem } from "./useFileUploads.ts"

/** The files that did not get into the project. They stay until the user has dealt with them. */
export function UploadProblems({
  problems,
  onRetry,
  onDismiss,
}: {
  readonly problems: readonly UploadProblem[]
  readonly onRetry: (files: readonly File[]) => void
  readonly onDismiss: (fileName: string) => void
}) {
  return problems.map(({ fileName, reason, file }) => (
    <Notice
      key={fileName}
      tone="error"
      title={`${fileName} was not added`}
      className="shrink-0"
      actions={
        <>
          {file && (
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
  ))
}
