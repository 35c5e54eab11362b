/*
 * Draws the small signs that stand beside changes and conflicts in the draft views.
 */
import { TriangleAlert } from "lucide-react"
import type { ChangeWord } from "../../../protocol/comparison.ts"
import { classNames } from "../../ui/classNames.ts"

export interface ChangeMark {
  readonly sign: string
  readonly ink: string
}

/**
 * Typed by ChangeWord, so a new word does not compile without its mark.
 */
export const changeMarks: Readonly<Record<ChangeWord, ChangeMark>> = {
  added: { sign: "+", ink: "text-success" },
  removed: { sign: "−", ink: "text-error" },
  changed: { sign: "~", ink: "text-warning" },
}

/** What has come, gone or changed, at a glance. */
export function Mark({ sign, ink }: ChangeMark) {
  // Hidden from screen readers, so the meaning has to be given in words nearby where it matters.
  return (
    <span aria-hidden className={classNames("w-2 shrink-0 text-center font-semibold", ink)}>
      {sign}
    </span>
  )
}

/** Others have changed the same. */
export function ConflictSign({ label = "Conflict" }: { readonly label?: string }) {
  // Unlike Mark, the icon has a role and a label, so a conflict is also announced.
  return (
    <span title={label} className="shrink-0 text-warning">
      <TriangleAlert size={13} role="img" aria-label={label} />
    </span>
  )
}
