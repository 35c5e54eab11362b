import type { ComponentProps } from "react"
import { classNames } from "./classNames.ts"

/** A button that reads like a link, for use within a text. */
export function TextButton({ className, type = "button", ...rest }: ComponentProps<"button">) {
  return (
    <button
      {...rest}
      type={type}
      className={classNames("text-accent underline underline-offset-2 disabled:opacity-45", className)}
    />
  )
}
