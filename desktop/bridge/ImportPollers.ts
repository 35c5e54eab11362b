/*
 * Polls the server for each followed project until its import is done, has failed or has given no
 * usable answer for too long, and announces the result to the page. A start checks once at once
 * and sets up a repeating timer only if the import is still open. The set of followed projects is
 * the shared state: it makes repeated starts harmless, which the global watcher relies on when it
 * offers the same running imports every five seconds. A project leaves the set only through #end.
 */
import type { QueueFigures } from "../../protocol/routes/opening.ts"
import { routeAddress } from "../../protocol/routes/routeAddress.ts"
import { askServer } from "./askServer.ts"
import { checkImportStatus, type ImportOutcome } from "./checkImportStatus.ts"
import { getAuthToken, type HostSurroundings } from "./HostSurroundings.ts"

const pollIntervalMs = 1500
/** Ten minutes; reported progress keeps a poller running for longer. */
const maxUndecidedTicks = 400
const watchIntervalMs = 5000

const timeOutText = "Import timed out after 10 minutes. The file may be too large or the editor is busy."

/** Follows the server's imports and tells the page how they go. */
export class ImportPollers {
  /** The imports that are followed now. */
  readonly #importPollers = new Set<string>()
  readonly #surroundings: HostSurroundings

  constructor(surroundings: HostSurroundings) {
    this.#surroundings = surroundings
  }

  /** Follows a project's import until it has ended; does nothing while it is followed already. */
  async startImportPoller(projectId: string): Promise<void> {
    // No await may come between this test and the entry below, or two starts in a row could both
    // pass.
    if (this.#importPollers.has(projectId)) return
    this.#importPollers.add(projectId)
    // Progress found by this first check is not announced; the page hears of it from the timer's
    // next check.
    const outcome = await this.#check(projectId)
    if (outcome.kind === "done" || outcome.kind === "failed") this.#end(projectId, outcome)
    else this.#schedulePoller(projectId)
  }

  /** Also follows the imports that others have started. */
  startGlobalImportWatcher(isHidden: () => boolean): void {
    // The timer is never cleared, so this should be called once. The first look comes after five
    // seconds, and ticks while hidden or signed out ask the server nothing.
    setInterval(async () => {
      if (isHidden()) return
      if (!(await getAuthToken(this.#surroundings))) return
      for (const projectId of await this.#activeImports()) void this.startImportPoller(projectId)
    }, watchIntervalMs)
  }

  #schedulePoller(projectId: string): void {
    // Counts every tick, also those skipped during a slow check, so the limit measures time and
    // not answers. It is tested only on an undecided outcome, and progress does not set it back:
    // at tick 500 progress still goes on, while an undecided answer ends the import.
    let ticks = 0
    let checking = false
    const timer = setInterval(async () => {
      ticks++
      // A slow answer must not be overtaken by a later one.
      if (checking) return
      checking = true
      const outcome = await this.#check(projectId)
      // Always reached, since #check turns errors into an outcome. Otherwise one failed request
      // would block every later tick.
      checking = false
      if (outcome.kind === "progress") {
        const { progress, message } = outcome
        this.#surroundings.announceImport({
          type: "IMPORT_PROGRESS",
          status: "PROCESSING",
          projectId,
          progress,
          metadata: { message },
        })
      } else if (outcome.kind !== "undecided") {
        clearInterval(timer)
        this.#end(projectId, outcome)
      } else if (ticks > maxUndecidedTicks) {
        clearInterval(timer)
        this.#end(projectId, { kind: "failed", reason: timeOutText })
      }
    }, pollIntervalMs)
  }

  async #check(projectId: string): Promise<ImportOutcome> {
    // A failed request says nothing about the import, so it counts as undecided and the next tick
    // tries again.
    return checkImportStatus(projectId, this.#surroundings).catch(() => ({ kind: "undecided" }))
  }

  #end(projectId: string, outcome: Extract<ImportOutcome, { kind: "done" | "failed" }>): void {
    // The project is released before the announcement, so whoever hears of the end can start
    // following it again at once.
    this.#importPollers.delete(projectId)
    this.#surroundings.announceImport(
      outcome.kind === "done"
        ? { type: "IMPORT_COMPLETED", status: "COMPLETED", projectId, progress: 100 }
        : {
            type: "IMPORT_FAILED",
            status: "FAILED",
            projectId,
            ...(outcome.reason && { statusMessage: outcome.reason }),
          },
    )
  }

  async #activeImports(): Promise<readonly string[]> {
    try {
      const answer = await askServer(this.#surroundings, routeAddress("GET /api/import-queue/stats", {}))
      if (!answer.ok) return []
      const stats: Partial<QueueFigures> = await answer.json()
      const queued = (stats.queue ?? []).map(({ projectId }) => projectId)
      // Entries without a project are dropped. One that is both active and queued may appear
      // twice, which startImportPoller ignores.
      return [...(stats.activeProjectIds ?? []), ...queued].filter(Boolean)
    } catch {
      return []
    }
  }
}
