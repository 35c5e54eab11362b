/*
 * Drives a server through changes, some of them cut off by a kill, and keeps a model of what the
 * ontology must say. `create` has to run first, since the other requests need its `pid`. `change`
 * sends a request, decides from the answer or from the server's content whether it was done, and
 * moves `state` on accordingly. `differences` then compares that state with what the export of the
 * shared ontology and of each draft says.
 */
import { randomUUID } from "node:crypto"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { expect } from "vitest"
import { between, type Names, without } from "./drafts/testDraftModel.ts"
import type { KillableServer } from "./testKillable.ts"
import { uploadForm } from "./testServer.ts"
import { copyAt, inStep, newState, over, type Place, type State, withStep } from "./testState.ts"
import { beginning, type Dialect, statementsIn, textIn } from "./testStatements.ts"

/** A request that changes something, and what the ontology must say when that is done. */
export interface Change {
  readonly method?: string
  readonly path: string
  readonly body?: unknown
  readonly headers?: Record<string, string>
  readonly becomes: State
  /** Where it can be undone. */
  readonly stepAt?: Place
  /** Sent once more it does nothing and is answered alike. */
  readonly isNamed?: boolean
  /** Why it may be refused. */
  readonly refusal?: RegExp | undefined
}

/** An ontology on a server that may be killed at any time, beside the model of it. */
export class WatchedOntology {
  readonly server: KillableServer
  readonly dialect: Dialect
  readonly log: string[] = []
  readonly first: string
  state: State
  /** The pull request that was approved last, and by which step. */
  merged: { readonly id: string; readonly author: string; readonly step: string } | undefined
  pid = ""
  storedFile = ""

  constructor(server: KillableServer, dialect: Dialect) {
    this.server = server
    this.dialect = dialect
    this.first = textIn(dialect.format, beginning)
    // Read from the converted text, not from the functional one, so what the format itself adds or
    // drops is in the model too.
    this.state = newState(statementsIn(this.first, dialect.format), server.isTeam ? ["olga", "eve"] : [])
  }

  async create(): Promise<void> {
    const { isTeam, dataFolder } = this.server
    const shared = isTeam ? { workspaceId: "lab", shareWith: "all" } : { shareWith: null }
    const project = { name: randomUUID(), description: "", ...shared }
    const { projectId } = (await this.ask("olga", "POST", "/api/projects", project)).body.project
    if (isTeam)
      await this.ask("olga", "PATCH", `/api/projects/${projectId}/members/eve/role`, { role: "EDITOR" })
    const upload = uploadForm(`x.${this.dialect.extension}`, this.first)
    const { fileId } = (await this.ask("olga", "POST", `/api/projects/${projectId}/files`, upload)).body
    this.pid = `${projectId}--${fileId}`
    this.storedFile = join(dataFolder, "projects", projectId, "files", fileId, "content")
  }

  ask(...request: Parameters<KillableServer["ask"]>): ReturnType<KillableServer["ask"]> {
    return this.server.ask(...request)
  }

  /** What a user finds there. */
  async seen(user: string, place: Place, format = this.dialect.format): Promise<Names> {
    // An empty place is the shared ontology. For a draft the path names no author: it is the draft
    // of the user who asks.
    const path = `/api/ontology/export/${this.pid}?format=${format}${place && "&draft=true"}`
    const { status, text } = await this.ask(user, "GET", path)
    // Compared as a pair, so that a failure shows the server's own message beside the status.
    expect([status, status === 200 ? "" : text]).toEqual([200, ""])
    return statementsIn(text, format)
  }

  /** In what the server and a model are not one. */
  async differences(state = this.state) {
    // A draft is looked at by its author, the shared ontology by Olga. An empty result means that
    // model and server agree.
    const places = ["", ...Object.keys(state.drafts)]
    const found = places.map(async place => {
      const [{ stated }, seen] = [copyAt(state, place), await this.seen(place || "olga", place)]
      return { place, tooMuch: [...without(seen, stated)], missing: [...without(stated, seen)] }
    })
    return (await Promise.all(found)).filter(({ tooMuch, missing }) => tooMuch.length + missing.length > 0)
  }

  /** Sends a change, and the model follows what is answered. Gives the answer; undefined when it was lost. */
  async change(user: string, change: Change, random: () => number) {
    // Without a pattern of its own, a refusal that gives a reason fails the test.
    const { method = "POST", path, body, headers, becomes, stepAt, isNamed, refusal = /^$/ } = change
    // All three are drawn for each change, needed or not, so the number of draws here does not
    // depend on the answer. The server is killed in about 3 of 100 changes, within 25
    // milliseconds.
    const [isKilled, moment, isRepeated] = [random() < 0.03, random() * 25, random() < 0.2]
    const before = this.state
    const request = () => this.ask(user, method, path, body, headers)
    let answer: Awaited<ReturnType<typeof request>> | undefined
    if (isKilled) {
      // Caught at once, because the connection may break while nobody awaits it yet.
      const asked = request().catch(() => undefined)
      await wait(moment)
      await this.server.end("SIGKILL")
      answer = await asked
      this.log.push(`  killed${answer ? " after the answer" : ""}`)
      // Only a named change may be sent again blindly; for others a second request could do the
      // thing twice.
      if (!answer && isNamed) answer = await request()
    } else answer = await request()
    if (answer && isNamed && isRepeated) expect((await request()).status, "sent again").toBe(answer.status)
    this.log.push(`  ${answer?.status} ${answer?.body?.message ?? answer?.body?.error ?? ""}`)
    const isRefused = answer?.status !== 200 || answer.body.success === false
    if (answer && isRefused) expect(answer.body.error).toMatch(refusal)
    // Whoever lost the answer looks.
    const isDone = answer ? !isRefused : (await this.differences(inStep(before))).length > 0
    // A lost change that left the server as it was counts as not done, and the model stays.
    if (!isDone) return answer
    const made = stepAt !== undefined && (answer ? answer.body.change : await this.#lastStep(user, stepAt))
    // An undo or a redo makes no new step, and `#lastStep` may find one that is already known.
    const isNew = made && made.direction === "APPLY" && !copyAt(before, stepAt!).steps.has(made.changeSetId)
    this.state = inStep(isNew ? withStep(before, becomes, stepAt!, made.changeSetId) : becomes)
    // Comes after the new state is set, which it reads and may replace.
    await this.#endDrafts()
    return answer
  }

  async #endDrafts(): Promise<void> {
    for (const [author, { base, stated, request }] of Object.entries(this.state.drafts)) {
      // A draft stays in the model while it has no request, its request is over, or it still
      // differs from its base.
      if (!request || request.isOver || between(base, stated).size > 0) continue
      const path = `/api/ontology/${this.pid}/undo/next?draft=true`
      const { undo, redo } = (await this.ask(author, "GET", path)).body
      // With something left to undo or redo, the draft still lives on the server.
      if (!undo.available && !redo.available) this.state = over(this.state, author)
    }
  }

  async #lastStep(user: string, place: Place) {
    const path = `/api/ontology/${this.pid}/undo/next?${place && "draft=true"}`
    const { changeSetId } = (await this.ask(user, "GET", path)).body.undo
    return { changeSetId, direction: "APPLY" }
  }
}
