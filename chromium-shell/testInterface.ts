import { type ChildProcess, fork, spawn } from "node:child_process"
import { fileURLToPath } from "node:url"
import { type Browser, chromium, type Page } from "@playwright/test"
import type { ControlRequest, TestControl } from "./testControl.ts"

type Remote<Operations> = {
  readonly [Name in keyof Operations]: Operations[Name] extends (...args: infer Arguments) => infer Result
    ? (...args: Arguments) => Promise<Awaited<Result>>
    : never
}

export interface LaunchOptions {
  /** The folder of the application's data; one for each copy that runs. */
  readonly userData: string
  readonly arguments?: readonly string[]
  readonly workingFolder?: string
  readonly environment?: Readonly<Record<string, string>>
  /** The address of a module to run in place of the application's entry module. */
  readonly program?: string
  /** The program that starts a packed application, in place of the sources. */
  readonly packed?: string
}

export interface RunningDesktop {
  /** Acts in place of the system and the user: answers dialogs, closes windows, reads notifications. */
  readonly control: Remote<TestControl>
  readonly process: ChildProcess
  /** Everything that the application has written to its terminal. */
  readonly output: () => string
  readonly exited: Promise<number | null>
  /** The page of the window whose address begins so, for Playwright; waits until it exists. */
  page(address: string): Promise<Page>
  /** Ends the application at once, whatever it does. */
  end(): Promise<void>
}

/** Starts the desktop application without a visible window, for a test to drive. */
export function launchDesktop(options: LaunchOptions): RunningDesktop {
  const settings = {
    cwd: options.workingFolder,
    env: {
      ...process.env,
      SHELL_HEADLESS: "1",
      SHELL_WATCHED: "1",
      SHELL_USER_DATA: options.userData,
      // Many copies run side by side, and none speaks to other computers.
      KELVARIN_SYNC_PORT: "0",
      ...(options.program && { SHELL_PROGRAM: options.program }),
      ...options.environment,
    },
  }
  const child = options.packed
    ? spawn(options.packed, options.arguments ?? [], {
        ...settings,
        stdio: ["ignore", "pipe", "pipe", "ipc"],
      })
    : fork(fileURLToPath(new URL("./launch.ts", import.meta.url)), options.arguments, {
        ...settings,
        execArgv: ["--import", import.meta.resolve("tsx")],
        silent: true,
      })
  let output = ""
  for (const stream of [child.stdout, child.stderr]) stream?.on("data", data => (output += data))
  const exited = new Promise<number | null>(resolve => child.once("exit", resolve))
  const control = remoteControl(child)
  let browser: Promise<Browser> | undefined

  return {
    control,
    process: child,
    output: () => output,
    exited,
    async page(address) {
      browser ??= control.devToolsAddress().then(endpoint => chromium.connectOverCDP(endpoint))
      const context = (await browser).contexts()[0]
      if (!context) throw new Error("Chromium has no window yet")
      for (;;) {
        const page = context.pages().find(open => open.url().startsWith(address))
        if (page) return page
        await Promise.race([context.waitForEvent("page"), new Promise(resolve => setTimeout(resolve, 50))])
      }
    },
    async end() {
      await (await browser?.catch(() => undefined))?.close().catch(() => undefined)
      // A process that has stopped answering is killed; Chromium then ends by itself.
      const kill = setTimeout(() => child.kill("SIGKILL"), 20_000)
      if (child.connected) control.end().catch(() => undefined)
      await exited
      clearTimeout(kill)
    },
  }
}

function remoteControl(child: ChildProcess): Remote<TestControl> {
  const waiting = new Map<number, (answer: { value?: unknown; error?: string }) => void>()
  let lastId = 0
  child.on("message", (answer: { id: number; value?: unknown; error?: string }) =>
    waiting.get(answer.id)?.(answer),
  )
  child.once("exit", () => {
    for (const settle of waiting.values()) settle({ error: "The application has ended" })
  })
  const request = (operation: keyof TestControl, args: readonly unknown[]) =>
    new Promise<unknown>((resolve, reject) => {
      const id = ++lastId
      waiting.set(id, ({ value, error }) => {
        waiting.delete(id)
        if (error === undefined) resolve(value)
        else reject(new Error(error))
      })
      child.send({ id, operation, args } satisfies ControlRequest)
    })
  return new Proxy({} as Remote<TestControl>, {
    get: (_, name) =>
      name === "then" ? undefined : (...args: unknown[]) => request(name as keyof TestControl, args),
  })
}
