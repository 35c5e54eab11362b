import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { onTestFinished } from "vitest"
import { type ServerOptions, startServer } from "./main.ts"
import { giveNeighbours } from "./testNeighbours.ts"
import { keepLogsShort } from "./testShortLogs.ts"

// `NEIGHBOURS=1 npx vitest run ontology-server` finds out whether ontologies that share a table keep apart.
if (process.env.NEIGHBOURS) giveNeighbours()
// `SHORT_LOGS=1` before it finds out whether steps that are packed tell what they told before.
if (process.env.SHORT_LOGS) keepLogsShort()

export type FileContent = string | Uint8Array<ArrayBuffer>
export type TestServer = Awaited<ReturnType<typeof testServer>>

/** A real server with a folder of its own, both gone after the test. */
export async function testServer(options: Partial<ServerOptions> = {}) {
  const dataFolder = options.dataFolder ?? (await temporaryFolder())
  const server = await startServer({ ...options, dataFolder })
  let closed: Promise<void> | undefined
  const close = () => {
    closed ??= server.close()
    return closed
  }
  onTestFinished(close)

  /** Sends `body` as JSON, or as it is when it is a form. */
  async function send(method: string, path: string, body?: unknown, headers: Record<string, string> = {}) {
    const isForm = body instanceof FormData
    const answer = await fetch(`http://127.0.0.1:${server.port}${path}`, {
      method,
      headers: { ...(body !== undefined && !isForm && { "Content-Type": "application/json" }), ...headers },
      ...(body !== undefined && { body: isForm ? body : JSON.stringify(body) }),
    })
    const text = await answer.text()
    const isJson = answer.headers.get("Content-Type")?.startsWith("application/json")
    return { status: answer.status, headers: answer.headers, body: isJson ? JSON.parse(text) : text }
  }

  /** Sends a request and, as the page does, comes back for what a reasoner is still at work on. */
  async function ask(...request: Parameters<typeof send>) {
    for (let next = request; ; await wait(50)) {
      const answer = await send(...next)
      const { async: isJob, jobId, jobType, status, message } = answer.body ?? {}
      const isAtWork = jobType
        ? status === "QUEUED" || status === "PROCESSING"
        : answer.status === 503 && message?.startsWith("The reasoner is still at work")
      if (isJob) next = ["GET", `/api/dl-query/jobs/${jobId}`, undefined, request[3]]
      else if (!isAtWork) return answer
    }
  }

  /** A new project with these files in it; gives the project's id and the files' ids in order. */
  async function project(name: string, files: Readonly<Record<string, FileContent>> = {}) {
    const created = await ask("POST", "/api/projects", { name, description: "", shareWith: null })
    const id: string = created.body.project.projectId
    const fileIds: string[] = []
    for (const [fileName, content] of Object.entries(files)) {
      const stored = await ask("POST", `/api/projects/${id}/files`, uploadForm(fileName, content))
      fileIds.push(stored.body.fileId)
    }
    return { id, fileIds }
  }

  return { port: server.port, requests: server.requests, dataFolder, close, send, ask, project }
}

export async function temporaryFolder(): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), "ontology-server-"))
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 }))
  return folder
}

export function uploadForm(fileName: string, content: FileContent): FormData {
  const form = new FormData()
  form.append("file", new Blob([content]), fileName)
  form.append("fileName", fileName)
  form.append("fileType", "owl")
  return form
}

/** A server that holds one ontology; `{pid}` in a path stands for its id. */
export async function serverWith(content: FileContent, name = "ontology.ofn") {
  const server = await testServer()
  const { id, fileIds } = await server.project("Tests", { [name]: content })
  const pid = `${id}--${fileIds[0]}`
  const ask = (method: string, path: string, body?: unknown) =>
    server.ask(method, path.replace("{pid}", pid), body)
  /** The answer to a read: a list's items, or the record. */
  const read = async (path: string, query: Readonly<Record<string, string>> = {}) => {
    const { status, body } = await ask("GET", `${path}?${new URLSearchParams(query)}`)
    return status === 200 ? (body.data ?? body) : { status, ...body }
  }
  return { ...server, pid, ask, read }
}
