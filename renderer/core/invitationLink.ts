import { type PageAddress, readAddress, routeTable } from "./AppRoute.ts"

export interface InvitationLink {
  readonly token: string | null
  readonly email: string | null
}

/**
 * The invitation that the page was opened with: in its own address, before or behind "#", or in that of a page
 * around it.
 */
export function readInvitationFromUrl(
  page: PageAddress = window.location,
  parentQuery = readParentQuery(),
): InvitationLink {
  const { pattern, query } = readAddress(page) ?? {}
  // Their tokens are secrets of another kind.
  if (pattern === routeTable.resetPassword || pattern === routeTable.verifyEmail)
    return { token: null, email: null }
  const isInvitation = pattern === routeTable.invitation || pattern === routeTable.invite
  const sources = [
    new URLSearchParams(page.search),
    isInvitation ? query : null,
    new URLSearchParams(parentQuery),
  ]
  const find = (...names: readonly string[]) =>
    sources.flatMap(source => names.map(name => source?.get(name))).find(Boolean) ?? null
  return { token: find("token", "invite"), email: find("email") }
}

function readParentQuery(): string {
  if (window.parent === window) return ""
  try {
    return window.parent.location.search
  } catch {
    // A page of another origin says nothing about its address.
    return ""
  }
}
