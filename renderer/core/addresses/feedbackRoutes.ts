/*
 * Keeps the feedback page and the download page in the address, as a path or behind "#". Opening
 * writes kind and context into the address and then fires a page event; feedbackRouteFromLocation
 * reads the same names and query keys back, so both directions share the two tables below.
 */
import {
  type FeedbackContext,
  type FeedbackKind,
  type FeedbackRoute,
  firePageEvent,
} from "../../../protocol/pageEvents.ts"
import { usesHashRouting } from "./AppRoute.ts"

export type { FeedbackContext, FeedbackKind, FeedbackRoute }

const feedbackRouteNames: Readonly<Record<FeedbackKind, string>> = {
  bug: "report-bug",
  feature: "request-feature",
}

/**
 * Pairs each context field with its query key. A field without a pair here would be lost from the
 * address.
 */
const feedbackQueryKeys = [
  ["projectName", "project"],
  ["projectId", "projectId"],
  ["ontologyFilePath", "file"],
] as const

/** Whether the address names its route behind "#", which it may also do where it need not. */
export function usesHashRoutes(): boolean {
  return window.location.hash.startsWith("#/") || usesHashRouting()
}

export function currentRouteParts(): { readonly segment: string; readonly query: string } {
  const { hash, pathname, search } = window.location
  // A bare "#/" leaves an empty string, which is falsy, so the path decides: "/report-bug#/" is
  // still the bug page.
  const route = (hash.startsWith("#/") && hash.slice(2)) || pathname + search
  const [path = "", ...query] = route.split("?")
  // Joining again keeps question marks that belong to the query itself.
  return { segment: path.split("/").find(Boolean) ?? "", query: query.join("?") }
}

export function feedbackRoutePath(kind: FeedbackKind, context: FeedbackContext = {}): string {
  const query = new URLSearchParams()
  for (const [field, key] of feedbackQueryKeys) {
    const value = context[field]
    // Empty values are left out, and reading skips them too.
    if (value) query.set(key, value)
  }
  return feedbackRouteNames[kind] + (query.size > 0 ? `?${query}` : "")
}

/** Opens the page for reporting a bug or asking for a feature, with what the user was working on. */
export function openFeedbackPage(kind: FeedbackKind, context: FeedbackContext = {}): void {
  const path = feedbackRoutePath(kind, context)
  if (usesHashRoutes()) window.location.hash = `#/${path}`
  else window.history.pushState({ feedback: true }, "", `/${path}`)
  // Neither way of writing the address tells listeners the kind and context, and pushState fires
  // no event at all. The type comes last so that nothing in the context can replace it.
  firePageEvent("navigate-feedback", { ...context, type: kind })
}

/** Switches the open page to the other kind; Back still leaves it in one step. */
export function replaceFeedbackRoute(kind: FeedbackKind, context: FeedbackContext = {}): void {
  const path = feedbackRoutePath(kind, context)
  // In the hash form the entry keeps whatever state it had.
  if (usesHashRoutes()) window.history.replaceState(window.history.state, "", `#/${path}`)
  else window.history.replaceState({ feedback: true }, "", `/${path}`)
}

export function feedbackRouteFromLocation(): FeedbackRoute | null {
  const { segment, query } = currentRouteParts()
  const type = (["bug", "feature"] as const).find(kind => feedbackRouteNames[kind] === segment)
  if (!type) return null
  const values = new URLSearchParams(query)
  const context = feedbackQueryKeys.flatMap(([field, key]) => {
    const value = values.get(key)
    return value ? [[field, value]] : []
  })
  return { ...Object.fromEntries(context), type }
}

export function closeFeedbackPage(): void {
  // The mark in the history state tells that the application wrote this entry; a typed address has
  // none and leads to the start.
  if (window.history.state?.feedback === true && window.history.length > 1) window.history.back()
  else clearRoute()
}

export function isDownloadRoute(): boolean {
  return ["download", "desktop"].includes(currentRouteParts().segment)
}

export function clearRoute(): void {
  if (usesHashRoutes()) window.location.hash = ""
  else window.history.replaceState({}, "", "/")
}
