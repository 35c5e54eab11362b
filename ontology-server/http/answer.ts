import type { IncomingMessage, ServerResponse } from "node:http"
import { sessionEnded } from "../accounts/Sessions.ts"
import { whyUnreadable } from "../disk/readRecord.ts"
import { JsonText } from "../JsonText.ts"
import type { User } from "../projects/User.ts"
import { Refusal, type RefusalKind } from "../Refusal.ts"
import type { Admission } from "./Admission.ts"
import { Fields, speakOfDraft } from "./Fields.ts"
import type { NeededRight, Router } from "./Router.ts"
import { giveUpLater, readBody } from "./readBody.ts"

const statuses: Readonly<Record<RefusalKind, number>> = {
  invalid: 400,
  signedOut: 401,
  forbidden: 403,
  missing: 404,
  conflict: 409,
  gone: 410,
  tooLarge: 413,
  unacceptable: 422,
  locked: 423,
  tooMany: 429,
  failed: 500,
  unsupported: 501,
  unreachable: 502,
  notReady: 503,
}

export interface Gate {
  readonly admission: Admission
  readonly hasOntology: (ontologyId: string) => boolean
  /** Refuses whoever has no such right to the ontology that a path names as `{pid}`. */
  readonly checkOntology: (ontologyId: string, user: User, right: NeededRight) => void
  /** Refuses people to whom all but the open routes are closed for now. */
  readonly enter: (user: User, isOpenRoute: boolean) => void
  /** Whether what a path names is there, though nobody can read the record of it. */
  readonly isUnreadable: (path: string) => boolean
  /** Refuses when another server has taken over what is written here. */
  readonly checkFolder: () => Promise<void>
  /** The copy of an ontology in which the asker works, unless they may not do there what they ask. */
  readonly findCopy: (
    asked: { readonly ontologyId: string; readonly isDraft: boolean },
    user: User,
    purpose: "read" | "edit",
  ) => Promise<{ readonly name: string; readonly inDraft: boolean }>
}

const nobody: User = { id: "", name: "", email: "", isAdministrator: false }

/** Checks who asks, runs the route and sends what it gives, or its refusal. */
export async function answer(
  router: Router,
  gate: Gate,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const { method = "GET", url = "/" } = request
  const { admission, enter, hasOntology, checkOntology } = gate
  try {
    const [, path = "", query] = /^([^?]*)\??(.*)$/s.exec(url) ?? []
    const asked = method === "OPTIONS" ? (request.headers["access-control-request-method"] ?? "GET") : method
    const found = findRoute(router, asked, path)
    if (found?.route.anyOrigin) admission.admitAnyPage(request, response)
    else admission.checkSender(request, response)
    if (method === "OPTIONS") return admission.answerPreflight(response)
    const asker = admission.identify(request)
    const user = asker ?? nobody
    // What strangers may send is short, but for the files of a report, which come over slow lines, too.
    if (!asker) giveUpLater(request, { after: 30_000, unlessBytes: 300_000 })
    if (!asker && !found?.route.open) throw new Refusal("signedOut", sessionEnded)
    if (!found) throw new Refusal("missing", "The server does not know this request.")
    const { route, params } = found
    if (asker) enter(user, route.open === true)
    const ontologyId = params.pid ?? params.shared
    const purpose = route.reads || isRead(method) ? "read" : "edit"
    // Whose copy an edit is for may only stand in its body. Until that is read, whoever may edit a draft may go on.
    const right = purpose === "read" ? "read" : (route.needs ?? (params.pid === undefined ? "edit" : "draft"))
    if (ontologyId !== undefined) {
      if (!hasOntology(ontologyId)) throw new Refusal(route.unknown ?? "missing", whyNoOntology(ontologyId))
      checkOntology(ontologyId, user, right)
    }
    const fields = {
      query: new Fields(Object.fromEntries(new URLSearchParams(query))),
      body: new Fields(isRead(method) ? {} : await readBody(request, response, route, asker)),
    }
    // A long body takes its time, and rights may be others by then.
    let inDraft = false
    if (params.pid !== undefined) {
      const asked = { ontologyId: params.pid, isDraft: speakOfDraft(fields.query, fields.body) }
      const copy = await gate.findCopy(asked, user, purpose)
      params.pid = copy.name
      inDraft = copy.inDraft
    } else if (ontologyId !== undefined) checkOntology(ontologyId, user, right)
    const isWrite = !route.reads && !isRead(method)
    if (isWrite) await gate.checkFolder()
    const result = await route.handler({ params, ...fields, user, inDraft, request, response })
    // Only what still counts then is answered as done.
    if (isWrite) await gate.checkFolder()
    if (!response.headersSent) send(response, isRunning(result) ? 202 : 200, result ?? { success: true })
  } catch (error) {
    const isMissing = error instanceof Refusal && error.kind === "missing"
    const isDamaged = isMissing && gate.isUnreadable(url)
    refuse(request, response, isDamaged ? new Refusal("failed", whyUnreadable) : error)
  }
}

/** The routing proxy takes the first word off, without a proxy the server does. */
function findRoute(router: Router, method: string, path: string) {
  return router.find(method, path.replace(/^\/plugin-service(?=\/)/, ""))
}

/** Scripts may ask for what never was: a page only knows names that this server has given. */
function whyNoOntology(id: string): string {
  return id.includes("--")
    ? "This ontology does not exist any more."
    : `There is no ontology “${id}”. Their names are {projectId}--{fileId}.`
}

/** The same request is being worked on already. */
function isRunning(result: object | undefined): boolean {
  return result !== undefined && "inProgress" in result && result.inProgress === true
}

function isRead(method: string): boolean {
  return method === "GET" || method === "HEAD"
}

function refuse(request: IncomingMessage, response: ServerResponse, error: unknown): void {
  // What is left of its body would stand in the way of the next request on this connection.
  request.resume()
  if (response.headersSent || response.destroyed) {
    // Too late for a status: a cut connection is the only way to say that the answer is not whole.
    response.destroy()
    return
  }
  const { kind, message, extra } = refusalOf(request, error)
  if (typeof extra.retryAfter === "number") response.setHeader("Retry-After", extra.retryAfter)
  send(response, statuses[kind], { error: message, message, ...extra })
}

const full = "The disk is full. Nothing was changed."
const closed = "The folder with the ontologies cannot be written. Nothing was changed."
const diskTexts: Readonly<Record<string, string>> = {
  ENOSPC: full,
  EDQUOT: full,
  EROFS: closed,
  EACCES: closed,
  EPERM: closed,
}

function refusalOf({ method, url }: IncomingMessage, error: unknown): Refusal {
  if (error instanceof Refusal) return error
  console.error(`${method} ${url?.split("?")[0]} failed:`, error)
  const code = error instanceof Error && "code" in error ? String(error.code) : ""
  return new Refusal("failed", diskTexts[code] ?? "The server could not finish this. Please try again.")
}

function send(response: ServerResponse, status: number, record: object): void {
  const text = record instanceof JsonText ? record : new JsonText([Buffer.from(JSON.stringify(record))])
  response.writeHead(status, {
    "Content-Type": "application/json; charset=utf-8",
    "Content-Length": text.length,
    "Cache-Control": "no-store",
  })
  const pieces = response.req.method === "HEAD" ? [] : text.pieces
  for (const piece of pieces.slice(0, -1)) response.write(piece)
  response.end(pieces.at(-1))
}
