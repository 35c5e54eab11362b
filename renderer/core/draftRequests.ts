import { followsDraft, looksInDraft } from "../../protocol/routes/followsDraft.ts"
import { type RouteAddress, routeAddress } from "../../protocol/routes/routeAddress.ts"
import type { RouteAnswer, RouteName, RouteRequest } from "../../protocol/routes/routes.ts"
import { isPrivateEditMode } from "./editMode.ts"
import { isDesktopApp, resolveUserId } from "./hostEnvironment.ts"

/** Which copy of an ontology the page's requests mean: the shared one, or the user's draft of it. */

/** Whether requests mean the user's draft. The desktop has one working copy and none. */
export function isDraftRequestMode(): boolean {
  return !isDesktopApp() && isPrivateEditMode()
}

/** Whether edits go straight to the shared ontology and leave nothing to save or publish. */
export function isPublicEditing(): boolean {
  return !isDesktopApp() && !isPrivateEditMode()
}

/** What names the user's draft; nothing outside draft request mode. */
export function draftParams(): { draft?: "true"; userId?: string } {
  return isDraftRequestMode() ? { draft: "true", userId: resolveUserId() } : {}
}

/** What a request's query carries beside its own fields. A caller that says `draft` itself means that copy. */
export function copyParams(route: RouteName, query: { readonly draft?: unknown } = {}) {
  return followsDraft(route) && query.draft === undefined ? draftParams() : {}
}

/** Whether a request with this query changes the draft. One that names a change set finds it where the user works. */
export function changesDraft(route: RouteName, query: { readonly draft?: unknown }): boolean {
  const isDraft = query.draft ?? (looksInDraft(route) && isDraftRequestMode())
  return String(isDraft) === "true"
}

/** Where the page's client would send a request, for what goes there by other ways, such as downloads. */
export function requestAddress<Name extends RouteName>(
  name: Name,
  request: Omit<RouteRequest<Name>, "body">,
): RouteAddress<RouteAnswer<Name>> {
  return routeAddress(name, { ...request, query: { ...request.query, ...copyParams(name, request.query) } })
}
