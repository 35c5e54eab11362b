import { bearer } from "../protocol/bearer.ts"

/** Gives the body of the answer. Without a body of its own, and without a method, a request reads. */
// biome-ignore lint/suspicious/noExplicitAny: answers of all kinds, looked at by whoever has asked
export type Ask = <Answer = any>(path: string, body?: unknown, method?: string) => Promise<Answer>

/** Requests to a running server, with a session where it wants one. */
export function askServer(address: string, token?: string): Ask {
  return async (path, body, method) => (await sendTo(address, path, { body, method, token })).json()
}

/** A form goes as it is, anything else as JSON. */
export async function sendTo(
  address: string,
  path: string,
  {
    body,
    method = body === undefined ? "GET" : "POST",
    token,
  }: { readonly body?: unknown; readonly method?: string | undefined; readonly token?: string | undefined },
): Promise<Response> {
  const isForm = body instanceof FormData
  const answer = await fetch(address + path, {
    method,
    headers: { ...bearer(token), ...(!isForm && { "Content-Type": "application/json" }) },
    ...(body !== undefined && { body: isForm ? body : JSON.stringify(body) }),
  })
  if (!answer.ok) throw new Error(`${method} ${path}: ${answer.status} ${await answer.text()}`)
  return answer
}

/** Puts a file into a project, and gives its id. */
export async function putFile(
  ask: Ask,
  projectId: string,
  fileName: string,
  content: BlobPart,
): Promise<string> {
  return (await ask(`/api/projects/${projectId}/files`, formWith(fileName, content))).fileId
}

export function formWith(fileName: string, content: BlobPart): FormData {
  const form = new FormData()
  form.append("file", new Blob([content]), fileName)
  form.append("fileName", fileName)
  return form
}
