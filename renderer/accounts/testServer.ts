import { vi } from "vitest"
import type { DesktopBridge } from "../../protocol/desktopBridge.ts"
import { ApiError, apiClient } from "../core/apiClient.ts"
import { testToken } from "../core/testToken.ts"

/** Gives an answer, or throws an `ApiError`. */
type Answer = (request: { readonly url: string; readonly body: unknown }) => unknown

export interface TestServer {
  /** What was asked, such as "GET /api/projects/my", in order. */
  readonly requests: readonly string[]
  /** The body of the last request of that kind. */
  bodyOf(request: string): unknown
  /** Adds or replaces answers. */
  answer(answers: Readonly<Record<string, unknown>>): void
}

/** Answers the page's requests from a table of "METHOD /path"; what is not in it does not exist. */
export function testServer(initial: Readonly<Record<string, unknown>>): TestServer {
  const answers = new Map(Object.entries(initial))
  const requests: string[] = []
  const bodies = new Map<string, unknown>()
  const respond = async (method: string, url: string, body?: unknown) => {
    const name = `${method} ${url.split("?")[0]}`
    requests.push(name)
    bodies.set(name, body)
    if (!answers.has(name)) throw new ApiError("Not found", 404)
    const answer = answers.get(name)
    return isAnswer(answer) ? answer({ url, body }) : answer
  }
  vi.spyOn(apiClient, "get").mockImplementation((url, query = {}) => {
    const fields = Object.entries(query).map(([name, value]) => [name, String(value)])
    return respond("GET", fields.length > 0 ? `${url}?${new URLSearchParams(fields)}` : url)
  })
  vi.spyOn(apiClient, "delete").mockImplementation(url => respond("DELETE", url))
  vi.spyOn(apiClient, "post").mockImplementation((url, body) => respond("POST", url, body))
  vi.spyOn(apiClient, "patch").mockImplementation((url, body) => respond("PATCH", url, body))
  vi.spyOn(apiClient, "put").mockImplementation((url, body) => respond("PUT", url, body))
  return {
    requests,
    bodyOf: request => bodies.get(request),
    answer: more => {
      for (const [name, answer] of Object.entries(more)) answers.set(name, answer)
    },
  }
}

function isAnswer(answer: unknown): answer is Answer {
  return typeof answer === "function"
}

export function refuse(status: number, error: string): Answer {
  return () => {
    throw new ApiError(error, status, { error, message: error })
  }
}

/** The page in the desktop application, with its one local user. */
export function inDesktop(bridge: Partial<DesktopBridge> = {}): void {
  Object.assign(window, { desktopBridge: { getAppVersion: async () => "1.2.9", ...bridge } })
}

/** The page in a browser, with somebody signed in. */
export function inBrowser(claims: Readonly<Record<string, unknown>> = {}): void {
  delete window.desktopBridge
  localStorage.setItem(
    "authToken",
    testToken({
      userId: "ana",
      sub: "ana",
      email: "ana@lab.org",
      workspaceId: "w1",
      workspaceName: "Lab",
      workspaceRole: "MEMBER",
      ...claims,
    }),
  )
}
