import type { ComponentProps } from "react"
import { classNames } from "./classNames.ts"

/**
 * Names the screen. The button that led here is gone and has left the focus nowhere: the title takes it, so that whoever
 * hears the page is told where they are, and the keyboard goes on from there. A field with `autoFocus` comes after it.
 */
export function ScreenTitle({ className, ...props }: ComponentProps<"h1">) {
  return (
    <h1
      {...props}
      ref={takeLostFocus}
      tabIndex={-1}
      className={classNames("font-semibold outline-none", className)}
    />
  )
}

function takeLostFocus(title: HTMLElement | null): void {
  if (document.activeElement === document.body) title?.focus()
}
