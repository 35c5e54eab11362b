import { spawnSync } from "node:child_process"
import { copyFileSync, mkdirSync, readdirSync } from "node:fs"
import { join } from "node:path"

interface Command {
  readonly label: string
  readonly cwd: string
  readonly env?: NodeJS.ProcessEnv
}

/** Runs an outside tool on this console and waits for it; a failure ends the build. */
export function run(cmd: readonly [program: string, ...args: string[]], { label, cwd, env }: Command): void {
  const [program, ...args] = cmd
  console.log(`\n→ ${label}\n  ${cmd.join(" ")}`)
  const isWindows = process.platform === "win32"
  // Windows starts npm and its like only through the shell, which splits at blanks.
  const quoted = (argument: string) => (isWindows && /\s/.test(argument) ? `"${argument}"` : argument)
  const { status, error, signal } = spawnSync(program, args.map(quoted), {
    cwd,
    env: { ...process.env, ...env },
    stdio: "inherit",
    shell: isWindows,
  })
  if (error) throw new Error(`${cmd.join(" ")} could not be run: ${error.message}`)
  if (status !== 0) throw new Error(`${cmd.join(" ")} failed (${signal ?? `status ${status}`})`)
}

export function ensureDir(path: string): void {
  mkdirSync(path, { recursive: true })
}

/** Copies a tree over another: what only the other has stays, and so does what a running copy holds open. */
export function copyDir(src: string, dest: string): void {
  ensureDir(dest)
  for (const entry of readdirSync(src, { withFileTypes: true })) {
    const [from, to] = [join(src, entry.name), join(dest, entry.name)]
    if (entry.isDirectory()) copyDir(from, to)
    else copyFileSync(from, to)
  }
}
