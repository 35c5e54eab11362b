import { isRunning, type ServiceProcess } from "./ServiceProcess.ts"

export interface ServiceParts {
  /** Starts the process; gives none when the service is not part of this installation. */
  readonly launch: () => Promise<ServiceProcess | undefined>
  readonly untilReady: (process: ServiceProcess) => Promise<void>
  /** A process that does not end within its time is killed. */
  readonly end: (process: ServiceProcess, graceMs?: number) => Promise<void>
  /** After a failed start: takes another port and says so when somebody else has the one that it was to have. */
  readonly leavePort?: () => Promise<boolean>
}

/** A service that is started when it is needed, and never runs twice at a time. */
export class SupervisedService {
  process: ServiceProcess | undefined
  readonly #parts: ServiceParts
  #starting: Promise<void> | undefined
  #stopping: Promise<void> | undefined

  constructor(parts: ServiceParts) {
    this.#parts = parts
  }

  get isRunning(): boolean {
    return isRunning(this.process)
  }

  get isStarting(): boolean {
    return this.#starting !== undefined
  }

  /** Ends when the service is ready. Everybody who needs it meanwhile waits for the same start. */
  ensure(): Promise<void> {
    this.#starting ??= this.#start().finally(() => {
      this.#starting = undefined
    })
    return this.#starting
  }

  /** Ends when no start is under way any more, whatever became of it. */
  async settled(): Promise<void> {
    await this.#starting?.catch(() => {})
  }

  stop(graceMs?: number): Promise<void> {
    this.#stopping ??= this.#stop(graceMs).finally(() => {
      this.#stopping = undefined
    })
    return this.#stopping
  }

  async #start(): Promise<void> {
    const { launch, untilReady, end, leavePort } = this.#parts
    // Two processes must not share one database and port.
    await this.#stopping
    for (;;) {
      if (!isRunning(this.process)) this.process = await launch()
      const { process } = this
      if (!process || process.ready) return
      try {
        await untilReady(process)
        process.ready = true
        return
      } catch (error) {
        if (!leavePort) throw error
        await end(process)
        if (!(await leavePort())) throw error
      }
    }
  }

  async #stop(graceMs?: number): Promise<void> {
    if (this.process) await this.#parts.end(this.process, graceMs)
    this.process = undefined
  }
}
