/*
 * Runs a server process for tests that end it and then look at what a new one makes of the same
 * data folder. Requests and endings both go through one stored promise of a process, which is made
 * on demand and forgotten when the process is ended.
 */
import { once } from "node:events"
import { tokenFor } from "./testPeople.ts"
import { desktop, startProcess } from "./testProcess.ts"

/** A server that starts again when somebody asks after it was ended. */
export class KillableServer {
  readonly dataFolder: string
  readonly isTeam: boolean
  #started: ReturnType<typeof startProcess> | undefined

  constructor(dataFolder: string, isTeam: boolean) {
    this.dataFolder = dataFolder
    this.isTeam = isTeam
  }

  async end(signal: "SIGKILL" | "SIGTERM"): Promise<void> {
    const { child } = await this.#running()
    // Forgotten before the signal is sent, so that a request made meanwhile starts a new process.
    this.#started = undefined
    // Listens before the kill, or the exit could be missed.
    const ended = once(child, "exit")
    child.kill(signal)
    await ended
  }

  async ask(user: string, method: string, path: string, body?: unknown, more: Record<string, string> = {}) {
    const { address } = await this.#running()
    const isForm = body instanceof FormData
    const headers = {
      ...(body !== undefined && !isForm && { "Content-Type": "application/json" }),
      ...(this.isTeam && { Authorization: `Bearer ${tokenFor(user)}` }),
      ...more,
    }
    const sent = body !== undefined && { body: isForm ? body : JSON.stringify(body) }
    const answer = await fetch(address + path, { method, headers, ...sent })
    const text = await answer.text()
    const isJson = answer.headers.get("Content-Type")?.startsWith("application/json")
    return { status: answer.status, text, body: isJson ? JSON.parse(text) : undefined }
  }

  #running() {
    // Keeps the promise, not its result, so that requests at the same time share one process.
    this.#started ??= startProcess(this.dataFolder, ...(this.isTeam ? [] : [desktop]))
    return this.#started
  }
}
