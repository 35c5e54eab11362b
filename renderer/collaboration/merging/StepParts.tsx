/*
 * Holds the heading, the button bar and the severity badge that the wizard's steps share, so that
 * they look alike throughout.
 */
import type { ReactNode } from "react"
import type { MergeConflict } from "../../../protocol/routes/merging.ts"
import { Badge } from "../../ui/Badge.tsx"
import { Notice } from "../../ui/Notice.tsx"

export function StepHeading({ title, text }: { readonly title: string; readonly text: string }) {
  return (
    <div>
      <h3 className="text-lg font-semibold">{title}</h3>
      <p className="text-muted">{text}</p>
    </div>
  )
}

/** Stays in sight however long the step is, with what went wrong when one of its buttons was pressed. */
export function StepButtons({
  error,
  children,
}: {
  /**
   * Null, undefined and an empty text all leave the notice out, so a step that can't fail may omit
   * it.
   */
  readonly error?: string | null
  readonly children: ReactNode
}) {
  return (
    <div className="sticky -bottom-2 z-10 -mx-4 -mb-2 flex flex-col gap-2 bg-raised px-4 py-3">
      {error && <Notice tone="error">{error}</Notice>}
      <div className="flex justify-end gap-2">{children}</div>
    </div>
  )
}

export function SeverityBadge({ severity }: Pick<MergeConflict, "severity">) {
  // Severities not listed here, such as "LOW", get the "info" tone, and the badge still shows
  // their text.
  const tones: Readonly<Record<string, "error" | "warning">> = {
    HIGH: "error",
    CRITICAL: "error",
    MEDIUM: "warning",
  }
  return <Badge tone={tones[severity] ?? "info"}>{severity}</Badge>
}
