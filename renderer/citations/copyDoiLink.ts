/*
 * Handles a right-click inside an `a.doi-link`: the browser's own menu is held back, the link's
 * `href` goes to the clipboard, and the tooltip changes for two seconds before a text chosen by
 * `format` takes its place.
 */
import type { MouseEvent } from "react"

const noteTimeMs = 2000

/** A right-click on a DOI link copies its address and says so. */
export function copyDoiLink(event: MouseEvent, format: string): void {
  const link = event.target instanceof Element ? event.target.closest<HTMLAnchorElement>("a.doi-link") : null
  if (!link) return
  event.preventDefault()
  const address = link.getAttribute("href") ?? ""
  copyText(address)
  link.title = "Link copied!"
  setTimeout(() => {
    link.title = format === "turtle" ? "Click to open DOI" : `Click to open DOI: ${address}`
  }, noteTimeMs)
}

export function copyText(text: string): void {
  navigator.clipboard.writeText(text).catch(error => console.error("Failed to copy:", error))
}
