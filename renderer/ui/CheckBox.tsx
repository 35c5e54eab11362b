/*
 * Draws a checkbox or radio button inside a label element together with its text and hint, so that
 * a click on either reaches the input.
 */
import type { ComponentProps, ReactNode } from "react"
import { classNames } from "./classNames.ts"

interface CheckBoxProps extends Omit<ComponentProps<"input">, "type"> {
  readonly label: ReactNode
  readonly hint?: ReactNode
  /** "radio" for one choice of several with the same `name`. */
  readonly type?: "checkbox" | "radio"
}

/**
 * `className` goes to the label around everything, the remaining props to the input. A disabled
 * input dims the whole label through `has-disabled`.
 */
export function CheckBox({ label, hint, type = "checkbox", className, ...rest }: CheckBoxProps) {
  return (
    <label className={classNames("flex items-start gap-2 has-disabled:opacity-50", className)}>
      <input {...rest} type={type} className="mt-[3px] size-3.5 shrink-0 accent-accent" />
      <span className="min-w-0">
        <span className="block">{label}</span>
        {hint && <span className="block text-sm text-muted">{hint}</span>}
      </span>
    </label>
  )
}
