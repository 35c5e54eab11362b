import type { DeploymentType } from "./apiAddress.ts"

const appViews = [
  "deployment",
  "login",
  "signup",
  "workspace",
  "invitation",
  "projectDashboard",
  "projectLibrary",
  "dashboard",
] as const

export type AppView = (typeof appViews)[number]

/** A place in the application. Applying a route, an absent field changes nothing and a null clears. */
export interface AppRoute {
  readonly view: AppView
  readonly projectId?: string | null | undefined
  readonly projectName?: string | undefined
  readonly fileId?: string | null | undefined
  readonly fileName?: string | undefined
  readonly isLoginView?: boolean | undefined
  readonly inviteToken?: string | null | undefined
  readonly showAuthForInvitation?: boolean | undefined
  readonly deploymentType?: DeploymentType | null | undefined
  /** Only on routes read from an address; never stored and never part of an address that the page writes. */
  readonly resetToken?: string | undefined
}

export type PageAddress = Pick<URL, "protocol" | "origin" | "href" | "hash" | "pathname" | "search">

/** The "file" with which the editor opens without one. */
export const EDITOR_WITHOUT_FILE = "__editor__"

/** Every address of the page. The application writes those up to the editor's; links lead to the others. */
export const routeTable = {
  deployment: "/deployment",
  login: "/login",
  signup: "/signup",
  workspace: "/workspace",
  invitation: "/invitation",
  projectDashboard: "/projects",
  projectLibrary: "/projects/:projectName",
  editor: "/editor",
  projectEditor: "/projects/:projectName/editor",
  fileEditor: "/projects/:projectName/files/:fileName",
  invite: "/invite",
  resetPassword: "/reset-password",
  verifyEmail: "/verify-email",
  reportBug: "/report-bug",
  requestFeature: "/request-feature",
  download: "/download",
} as const

const patterns = Object.values(routeTable)

/** What an address says. */
interface ReadAddress {
  /** Its row of the table. */
  readonly pattern: (typeof patterns)[number]
  readonly names: { readonly projectName?: string; readonly fileName?: string }
  readonly query: URLSearchParams
}

/** Whether routes live behind "#", because the page's own path names a document or belongs to its host. */
export function usesHashRouting({ protocol }: PageAddress = window.location): boolean {
  return !/^https?:$/.test(protocol)
}

export function routeToUrl(route: AppRoute, page: PageAddress = window.location): string {
  const { protocol, origin, href } = page
  if (!usesHashRouting(page)) return origin + routePath(route)
  const isDocument = !protocol.startsWith("vscode-webview")
  return `${isDocument ? href.replace(/[?#].*$/s, "") : origin}#${routePath(route)}`
}

function routePath({ view, projectName, fileName, inviteToken }: AppRoute): string {
  switch (view) {
    case "deployment":
    case "login":
    case "signup":
    case "workspace":
    case "projectDashboard":
      return routeTable[view]
    case "invitation":
      return routeTable.invitation + (inviteToken ? `?token=${encodeURIComponent(inviteToken)}` : "")
    case "projectLibrary":
      return projectName ? namedPath(routeTable.projectLibrary, projectName) : routeTable.projectDashboard
    case "dashboard":
      if (!projectName) return routeTable.editor
      return fileName
        ? namedPath(routeTable.fileEditor, projectName, fileName)
        : namedPath(routeTable.projectEditor, projectName)
    default:
      return "/"
  }
}

function namedPath(pattern: string, projectName: string, fileName = ""): string {
  const names: Readonly<Record<string, string>> = { projectName, fileName }
  return pattern.replace(/:(\w+)/g, (_, name: string) => encodeURIComponent(names[name] ?? ""))
}

/** The first piece of the page's path and its query, wherever the address has them. */
export function currentRouteParts(page: PageAddress = window.location) {
  const { hash, pathname, search } = page
  const isBehindHash = /^#\/./.test(hash) || usesHashRouting(page)
  const [path = "", ...query] = (isBehindHash ? hash.slice(1) : pathname + search).split("?")
  const pieces = path.split("/").filter(Boolean)
  return { pieces, segment: pieces[0] ?? "", query: query.join("?") }
}

/** Null when the address is none of the table. What follows a known beginning and fits nothing is passed over. */
export function readAddress(page: PageAddress = window.location): ReadAddress | null {
  const { pieces, segment, query } = currentRouteParts(page)
  for (const path of [`/${pieces.join("/")}`, `/${segment}`]) {
    for (const pattern of patterns) {
      const found = new RegExp(`^${pattern.replace(/:(\w+)/g, "(?<$1>[^/]+)")}$`).exec(path)
      if (!found) continue
      const names = Object.entries(found.groups ?? {}).map(([name, text]) => [name, decodeName(text)])
      return { pattern, names: Object.fromEntries(names), query: new URLSearchParams(query) }
    }
  }
  return null
}

/** The route that the page's address names; null when it names none of the application's. */
export function parseRouteFromUrl(page: PageAddress = window.location): AppRoute | null {
  const address = readAddress(page)
  if (!address) return null
  const { pattern, names, query } = address
  switch (pattern) {
    case routeTable.deployment:
      return { view: "deployment" }
    case routeTable.login:
      return { view: "login", isLoginView: true }
    case routeTable.signup:
      return { view: "signup", isLoginView: false }
    case routeTable.workspace:
      return { view: "workspace" }
    case routeTable.invitation:
    case routeTable.invite:
      return { view: "invitation", inviteToken: query.get("token") ?? query.get("invite") ?? undefined }
    case routeTable.resetPassword:
      return { view: "login", isLoginView: true, resetToken: query.get("token") ?? undefined }
    case routeTable.projectDashboard:
      return { view: "projectDashboard" }
    case routeTable.projectLibrary:
      return { view: "projectLibrary", ...names }
    case routeTable.editor:
    case routeTable.projectEditor:
    case routeTable.fileEditor:
      return { view: "dashboard", ...names }
    default:
      return null
  }
}

/** Browser history and storage also hold what is no route. */
export function isAppRoute(value: unknown): value is AppRoute {
  return (
    typeof value === "object" &&
    value !== null &&
    "view" in value &&
    appViews.some(view => view === value.view)
  )
}

const comparedFields = [
  "view",
  "projectId",
  "projectName",
  "fileId",
  "fileName",
  "isLoginView",
  "inviteToken",
  "showAuthForInvitation",
  "deploymentType",
] as const

export function routesDiffer(one: AppRoute, other: AppRoute): boolean {
  return comparedFields.some(field => one[field] !== other[field])
}

/** A name as written where it is not valid percent-encoding. */
function decodeName(name: string): string {
  try {
    return decodeURIComponent(name)
  } catch {
    return name
  }
}
