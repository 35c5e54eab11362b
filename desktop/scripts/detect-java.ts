/*
 * Finds a Java runtime by asking programs for their version until one is new enough. candidateBins
 * puts the possible paths in order, and check runs them one after another, so the order decides
 * which of several suitable runtimes is taken. Platform, environment, file access and running can
 * all be handed in; otherwise those of the current process are used.
 */
import { execFile } from "node:child_process"
import { existsSync, readdirSync } from "node:fs"
import { posix, win32 } from "node:path"

interface JavaSearch {
  readonly backendFolder: string
  readonly environment?: NodeJS.ProcessEnv
  readonly platform?: NodeJS.Platform
  readonly files?: {
    readonly existsSync: (path: string) => boolean
    readonly readdirSync: (path: string) => readonly string[]
  }
  /** The standard output of a program, or nothing when it fails. */
  readonly run?: (program: string, args: readonly string[]) => Promise<string | undefined>
}

/** A runtime that the backend can run on. */
interface JavaRuntime {
  readonly program: string
  readonly version: string
}

const oldestMajor = 17

/** The first suitable runtime, or false. Each candidate is asked in turn. */
export async function check(search: JavaSearch): Promise<JavaRuntime | false> {
  const { run = readOutput } = search
  for (const program of candidateBins(search)) {
    // Takes the first number in the output: "openjdk 21.0.2 2024-01-16" gives version 21.0.2 and
    // major 21, while "1.8.0_301" gives major 1 and is refused. Without output both stay
    // undefined.
    const [version, major] = /(\d+)(\.\d+){0,2}/.exec((await run(program, ["--version"])) ?? "") ?? []
    if (version && Number(major) >= oldestMajor) return { program, version }
  }
  return false
}

/** Where a runtime may be, the application's own first. */
export function candidateBins({
  backendFolder,
  environment = process.env,
  platform = process.platform,
  files = { existsSync, readdirSync },
}: JavaSearch): readonly string[] {
  // Follows the platform searched for, not the one this runs on, so Windows paths come out right
  // on Linux too.
  const { join } = platform === "win32" ? win32 : posix
  const name = platform === "win32" ? "java.exe" : "java"
  const list = (folder: string) => {
    // A maker's folder that is missing means no runtimes there, not a failed search.
    try {
      return files.readdirSync(folder)
    } catch {
      return []
    }
  }
  const { JAVA_HOME } = environment
  const known = [join(backendFolder, "jre/bin", name), ...(JAVA_HOME ? [join(JAVA_HOME, "bin", name)] : [])]
  // The bare name comes last and leaves the choice to PATH. Paths from installed() may not exist;
  // asking them then fails and check moves on.
  return [...known.filter(path => files.existsSync(path)), ...installed(), name]

  function installed(): readonly string[] {
    switch (platform) {
      case "win32":
        return ["Java", "Eclipse Adoptium", "Microsoft"]
          .map(maker => `C:\\Program Files\\${maker}`)
          .flatMap(folder => list(folder).map(entry => ({ folder, entry })))
          .filter(({ entry }) => /jdk|jre/i.test(entry))
          .map(({ folder, entry }) => join(folder, entry, "bin", name))
      case "darwin": {
        const folder = "/Library/Java/JavaVirtualMachines"
        return list(folder).map(entry => join(folder, entry, "Contents/Home/bin", name))
      }
      default:
        return ["/usr/bin/java", "/usr/local/bin/java", "/opt/java/bin/java"]
    }
  }
}

function readOutput(program: string, args: readonly string[]): Promise<string | undefined> {
  // Never rejects: a program that is missing, fails or takes more than 20 seconds counts as one
  // without an answer, so check can go on.
  return new Promise(resolve => {
    execFile(program, args, { timeout: 20_000, windowsHide: true }, (error, stdout) =>
      resolve(error ? undefined : stdout),
    )
  })
}
