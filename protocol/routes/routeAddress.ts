import type { RouteAnswer, RouteName, RouteRequest } from "./routes.ts"

/** The address of a request; its type knows what the server answers. */
export type RouteAddress<Answer = unknown> = string & { readonly answer?: Answer }

/**
 * Where a request of the table goes, for whoever sends it by other ways than the page's client, such as uploads and
 * downloads: `routeAddress("GET /api/ontology/export/{pid}", { params: { pid }, query: { format } })`.
 */
export function routeAddress<Name extends RouteName>(
  name: Name,
  { params, query = {} }: Omit<RouteRequest<Name>, "body">,
): RouteAddress<RouteAnswer<Name>> {
  const given = Object.entries(query).filter(([, value]) => value !== undefined)
  const fields = new URLSearchParams(given.map(([field, value]) => [field, String(value)]))
  return routePath(name, params) + (given.length > 0 ? `?${fields}` : "")
}

/** The path of a request with its parameters filled in. */
export function routePath(name: RouteName, params: Readonly<Record<string, string>> = {}): string {
  const path = name.slice(name.indexOf(" ") + 1)
  return path.replace(/\{(\w+)\}/g, (_, parameter) => encodeURIComponent(params[parameter] ?? ""))
}
