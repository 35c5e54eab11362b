/** What the ontology server and the routing proxy in front of it tell a page of another origin that may use them. */
export function crossOriginHeaders(origin: string): Readonly<Record<string, string>> {
  return {
    "Access-Control-Allow-Origin": origin,
    "Access-Control-Allow-Credentials": "true",
    "Access-Control-Expose-Headers": "Content-Disposition, Retry-After",
  }
}

/** The answer to a page's question whether it may send a request. */
export const preflightHeaders: Readonly<Record<string, string>> = {
  "Access-Control-Allow-Methods": "GET, HEAD, POST, PUT, PATCH, DELETE, OPTIONS",
  "Access-Control-Allow-Headers":
    "Content-Type, Authorization, X-Kelvarin-User-Id, X-Kelvarin-Desktop-Key, Idempotency-Key, Cache-Control, Pragma",
  "Access-Control-Max-Age": "600",
}
