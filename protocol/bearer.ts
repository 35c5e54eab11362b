/** The header that shows a session's token; none without one. */
export function bearer(token: string | null | undefined): { readonly Authorization?: string } {
  return token ? { Authorization: `Bearer ${token}` } : {}
}
