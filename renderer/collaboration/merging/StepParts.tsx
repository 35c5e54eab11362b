import type { ReactNode } from "react"
import type { MergeConflict } from "../../../protocol/routes/merging.ts"
import { Badge } from "../../ui/Badge.tsx"

export function StepHeading({ title, text }: { readonly title: string; readonly text: string }) {
  return (
    <div>
      <h3 className="text-lg font-semibold">{title}</h3>
      <p className="text-muted">{text}</p>
    </div>
  )
}

export function StepButtons({ children }: { readonly children: ReactNode }) {
  return (
    <div className="sticky -bottom-2 z-10 -mx-4 -mb-2 flex justify-end gap-2 bg-raised px-4 py-3">
      {children}
    </div>
  )
}

export function SeverityBadge({ severity }: Pick<MergeConflict, "severity">) {
  const tones: Readonly<Record<string, "error" | "warning">> = {
    HIGH: "error",
    CRITICAL: "error",
    MEDIUM: "warning",
  }
  return <Badge tone={tones[severity] ?? "info"}>{severity}</Badge>
}
