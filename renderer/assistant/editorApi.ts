import type { AssistantRoutes } from "../../protocol/routes/assistant.ts"
import { routePath } from "../../protocol/routes/routeAddress.ts"
import type { RouteAnswer, RouteRequest } from "../../protocol/routes/routes.ts"
import { getGatewayUrl } from "../core/apiAddress.ts"
import { desktopAuthHeaders } from "../core/hostEnvironment.ts"
import { readField } from "../core/readField.ts"

/**
 * The requests of the assistant and of the recovery lock. They do not go through the page's client: they show the
 * desktop's launch key, tell a repeated request by its key, and some are answered bit by bit.
 */

export type EditorApiRoute = keyof AssistantRoutes

interface EditorApiOptions {
  readonly headers?: Readonly<Record<string, string>>
  readonly signal?: AbortSignal | undefined
  /** Reaches the server even when the page goes away. */
  readonly keepalive?: boolean
}

/** No answer came, so that nobody knows whether the server has done anything. */
export class NoAnswerError extends Error {
  override readonly name = "NoAnswerError"
}

/** Read anew for each request: the desktop shell may name its address after the page has loaded. */
export const getEditorApiBase = getGatewayUrl

/** Sends a request and gives the answer whatever its status is; its body can be read as usual. */
export async function askEditorApi<Name extends EditorApiRoute>(
  name: Name,
  request: RouteRequest<Name>,
  { headers, signal, keepalive }: EditorApiOptions = {},
): Promise<Response> {
  const { params, body = {} } = request as {
    readonly params?: Readonly<Record<string, string>>
    readonly body?: unknown
  }
  const isPost = name.startsWith("POST ")
  return fetch(getEditorApiBase() + routePath(name, params), {
    method: isPost ? "POST" : "GET",
    headers: { ...(isPost && { "Content-Type": "application/json" }), ...desktopAuthHeaders(), ...headers },
    ...(isPost && { body: JSON.stringify(body) }),
    ...(signal && { signal }),
    ...(keepalive && { keepalive }),
  }).catch(noAnswer)
}

/** The body of an answer; undefined when it is no JSON. */
export async function answerBody<Name extends EditorApiRoute>(
  response: Response,
): Promise<RouteAnswer<Name> | undefined> {
  const text = await response.text().catch(noAnswer)
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** Whether a request ended because nobody waits for it any more. */
export function isAbort(error: unknown): boolean {
  return readField(error, "name") === "AbortError"
}

function noAnswer(error: unknown): never {
  if (isAbort(error)) throw error
  throw new NoAnswerError("Couldn't reach the server. Check your connection and try again.", { cause: error })
}
