import type { ReactNode } from "react"
import { Button } from "../ui/Button.tsx"
import { Notice } from "../ui/Notice.tsx"
import type { Reading } from "./useReading.ts"

/** Says why something is missing or may be out of date, with the way to get it; nothing when all is well. */
export function ReadingFailureNotice({
  reading: { failure, load },
  title,
  timeLimitText,
  retryTestId,
}: {
  readonly reading: Reading<unknown>
  readonly title?: string
  readonly timeLimitText?: ReactNode
  readonly retryTestId?: string
}) {
  if (!failure) return null
  return (
    <Notice
      tone="warning"
      className="mx-4 my-2"
      title={title}
      actions={
        <Button size="small" data-testid={retryTestId} onClick={load}>
          Retry
        </Button>
      }
    >
      {(failure.isTimeLimit && timeLimitText) || failure.reason}
    </Notice>
  )
}
