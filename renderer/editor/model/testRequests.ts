import { vi } from "vitest"
import { apiClient } from "../../core/apiClient.ts"

type Answers = Readonly<Record<string, (request: AnsweredRequest) => unknown>>

export interface AnsweredRequest {
  /** The method and the path without its query, such as "GET /api/ontology/status/pizza". */
  readonly name: string
  readonly params: Readonly<Record<string, unknown>>
  readonly body?: unknown
}

/**
 * Stands for the server in tests. Answers are named by the beginning of "METHOD /path"; the longest fitting one
 * counts, and what none fits is answered 404. Gives the list of requests, which grows as they come.
 */
export function answerRequests(answers: Answers): AnsweredRequest[] {
  // Most users have never worked in a draft.
  const known: Answers = { "GET /api/preferences/": () => ({}), ...answers }
  const requests: AnsweredRequest[] = []
  const answer = async (method: string, url: string, params: object = {}, body?: unknown) => {
    const { pathname, searchParams } = new URL(url, "http://server")
    const request = {
      name: `${method} ${decodeURIComponent(pathname)}`,
      params: { ...Object.fromEntries(searchParams), ...params },
      body,
    }
    requests.push(request)
    const [key] = Object.keys(known)
      .filter(name => request.name.startsWith(name))
      .sort((a, b) => b.length - a.length)
    const reply = key && known[key]
    if (!reply) throw Object.assign(new Error(`Nothing answers ${request.name}`), { status: 404 })
    return reply(request)
  }
  const client: Pick<typeof apiClient, "get" | "post" | "delete"> = {
    get: (url, params) => cast(answer("GET", url, params)),
    post: (url, body, options) => cast(answer("POST", url, options?.params, body)),
    delete: (url, params) => cast(answer("DELETE", url, params)),
  }
  vi.spyOn(apiClient, "get").mockImplementation(client.get)
  vi.spyOn(apiClient, "post").mockImplementation(client.post)
  vi.spyOn(apiClient, "delete").mockImplementation(client.delete)
  return requests
}

// The client's answers are typed by its callers.
async function cast<Answer>(answer: Promise<unknown>): Promise<Answer> {
  return (await answer) as Answer
}
