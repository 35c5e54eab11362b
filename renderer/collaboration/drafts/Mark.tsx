import type { ChangeWord } from "../../../protocol/comparison.ts"
import { classNames } from "../../ui/classNames.ts"

export interface ChangeMark {
  readonly sign: string
  readonly ink: string
}

export const changeMarks: Readonly<Record<ChangeWord, ChangeMark>> = {
  added: { sign: "+", ink: "text-success" },
  removed: { sign: "−", ink: "text-error" },
  changed: { sign: "~", ink: "text-warning" },
}

/** What has come, gone or changed, at a glance. */
export function Mark({ sign, ink }: ChangeMark) {
  return (
    <span aria-hidden className={classNames("w-2 shrink-0 text-center font-semibold", ink)}>
      {sign}
    </span>
  )
}
