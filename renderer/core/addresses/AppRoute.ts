/*
 * Translates between the application's routes and the page's address. Writing goes from routeToUrl
 * through routePath, which picks a pattern and fills in encoded names; reading goes from
 * parseRouteFromUrl, which splits the address into segments and leaves those below "/projects" to
 * projectRoute. Both directions ask usesHashRouting whether the route belongs in the path or
 * behind "#".
 */
import type { DeploymentType } from "../apiAddress.ts"
import { hasCodeEditorHost } from "../hostEnvironment.ts"

/**
 * The type AppView and the check in isAppRoute both derive from this list, so a new view is added
 * here first.
 */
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

/**
 * The fields that a Location and a URL have in common, so either can be passed.
 */
type PageAddress = Pick<URL, "protocol" | "origin" | "href" | "hash" | "pathname" | "search">

/** The "file" with which the editor opens without one. */
export const editorWithoutFile = "__editor__"

/**
 * Only writing uses these patterns. The parser spells out its segments itself, so a changed path
 * has to be changed there too.
 */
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
} as const

/** Whether routes live behind "#", because the page's own path names a document or belongs to its host. */
export function usesHashRouting({ protocol }: PageAddress = window.location): boolean {
  return !/^https?:$/.test(protocol) || hasCodeEditorHost()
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
  // Encoding keeps a name within one segment: "a/b" becomes "a%2Fb", which the parser splits off
  // whole and decodes afterwards.
  return pattern.replace(/:(\w+)/g, (_, name: string) => encodeURIComponent(names[name] ?? ""))
}

/** The route that the page's address names; null when it names none. */
export function parseRouteFromUrl(page: PageAddress = window.location): AppRoute | null {
  const { hash, pathname, search } = page
  const behindHash = hash.slice(1)
  // A hash that starts with "/" wins even on an ordinary web page, so
  // "/anything#/invite?invite=abc" is an invitation.
  const isHashRoute = behindHash.startsWith("/") || usesHashRouting(page)
  const [path = "", query = ""] = isHashRoute ? splitAtFirst(behindHash, "?") : [pathname, search.slice(1)]
  const parameters = new URLSearchParams(query)
  // Dropping empty segments makes leading, doubled and trailing slashes irrelevant.
  const [first, ...rest] = path.split("/").filter(Boolean)

  switch (first) {
    case "deployment":
    case "workspace":
      return { view: first }
    case "login":
      return { view: "login", isLoginView: true }
    case "signup":
      return { view: "signup", isLoginView: false }
    case "editor":
      return { view: "dashboard" }
    case "invitation":
    case "invite":
      // The second name is tried only where "token" is absent; a present but empty "token=" gives
      // an empty string.
      return {
        view: "invitation",
        inviteToken: parameters.get("token") ?? parameters.get("invite") ?? undefined,
      }
    case "reset-password":
      return { view: "login", isLoginView: true, resetToken: parameters.get("token") ?? undefined }
    case "projects":
      return projectRoute(rest)
    default:
      return null
  }
}

function projectRoute([project, section, file, ...more]: readonly string[]): AppRoute {
  // Names are decoded only here, after the split, so an encoded slash cannot add a segment.
  if (project && !section) return { view: "projectLibrary", projectName: decodeName(project) }
  if (project && section === "editor" && !file) {
    return { view: "dashboard", projectName: decodeName(project) }
  }
  if (project && section === "files" && file && more.length === 0) {
    return { view: "dashboard", projectName: decodeName(project), fileName: decodeName(file) }
  }
  // Whatever is incomplete or too long leads to the project list, for example "/projects/P/files"
  // or "/projects/P/files/F/x".
  return { view: "projectDashboard" }
}

/** Browser history and storage also hold what is no route. */
export function isAppRoute(value: unknown): value is AppRoute {
  // Only the view is checked; the other fields are taken as they come.
  return (
    typeof value === "object" &&
    value !== null &&
    "view" in value &&
    appViews.some(view => view === value.view)
  )
}

/**
 * Holds the fields of AppRoute except resetToken. A field missing here can change without
 * routesDiffer noticing.
 */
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
  // The comparison is strict, so a null and an absent field count as different.
  return comparedFields.some(field => one[field] !== other[field])
}

/** A name as written where it is not valid percent-encoding. */
function decodeName(name: string): string {
  // A lone "%" makes decoding throw, so "100%" comes back unchanged.
  try {
    return decodeURIComponent(name)
  } catch {
    return name
  }
}

function splitAtFirst(text: string, separator: string): [string, string] {
  // Later separators stay in the second part: "/invite?a=b?c" gives "/invite" and "a=b?c".
  const at = text.indexOf(separator)
  return at < 0 ? [text, ""] : [text.slice(0, at), text.slice(at + 1)]
}
