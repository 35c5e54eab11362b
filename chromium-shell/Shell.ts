import { spawn } from "node:child_process"
import type * as Electron from "electron"
import { PartOfElectron } from "./PartOfElectron.ts"

/** Everything that was handed to the system, for a test to read. */
export const openedOutside: string[] = []

class Shell extends PartOfElectron implements Pick<Electron.Shell, "openExternal" | "openPath"> {
  async openExternal(address: string): Promise<void> {
    const failure = await openOutside(address)
    if (failure) throw new Error(failure)
  }

  openPath(path: string): Promise<string> {
    return openOutside(path)
  }
}

export const shell = new Shell()

/** Opens it with the user's default program; under a test it is only noted. The answer is the error's text. */
function openOutside(target: string): Promise<string> {
  openedOutside.push(target)
  if (process.connected) return Promise.resolve("")
  const openers = { darwin: "open", win32: "explorer" } as const
  const opener = process.platform in openers ? openers[process.platform as keyof typeof openers] : "xdg-open"
  return new Promise(resolve => {
    const program = spawn(opener, [target], { stdio: "ignore", detached: true })
    program.once("spawn", () => resolve(""))
    program.once("error", error => resolve(error.message))
    program.unref()
  })
}
