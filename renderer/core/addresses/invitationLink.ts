interface InvitationLink {
  readonly token: string | null
  readonly email: string | null
}

type PageAddress = Pick<Location, "pathname" | "search" | "hash">

/**
 * The invitation that the page was opened with: in its own address, before or behind "#", or in that of a page
 * around it.
 */
export function readInvitationFromUrl(
  page: PageAddress = window.location,
  parentQuery = readParentQuery(),
): InvitationLink {
  // Their tokens are secrets of another kind.
  if (/^\/(reset-password|verify-email)/.test(page.pathname)) return { token: null, email: null }
  const [path = "", query = ""] = page.hash.slice(1).split("?", 2)
  const sources = [page.search, /^\/(invitation|invite)/.test(path) ? query : "", parentQuery].map(
    text => new URLSearchParams(text),
  )
  const find = (...names: readonly string[]) =>
    sources.flatMap(source => names.map(name => source.get(name))).find(Boolean) ?? null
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
