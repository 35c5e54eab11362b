import type { KeyboardEvent } from "react"

/** For a file input that looks like a button: browsers open it with the space bar only. */
export function chooseOnEnter(event: KeyboardEvent<HTMLInputElement>): void {
  if (event.key !== "Enter") return
  event.preventDefault()
  event.currentTarget.click()
}
