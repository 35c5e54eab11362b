import { countOf } from "../core/countOf.ts"
import { Notice } from "../ui/Notice.tsx"

/** Tells whoever misses something in a list that it is not deleted. */
export function UnreadableNotice({
  count,
  noun,
  className,
}: {
  readonly count: number
  readonly noun: string
  readonly className?: string
}) {
  if (count === 0) return null
  return (
    <Notice
      tone="warning"
      title={`${countOf(count, noun)} cannot be shown`}
      {...(className && { className })}
    >
      {count === 1 ? "Its record" : "Their records"} cannot be read; ask whoever runs the server.
    </Notice>
  )
}
