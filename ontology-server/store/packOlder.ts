import { longestAtOnce } from "../changes/LoggedContent.ts"
import { tasksOf } from "../owl/runInThread.ts"
import { packLog, type threadTasks } from "./packLog.ts"

const inThread = tasksOf<typeof threadTasks>(new URL("./packLog.ts", import.meta.url))

/** Packs older lines of a log (see `packLog`); a thread does so when they are long. */
export function packOlder(path: string, before: number, upTo: number): Promise<string> {
  return upTo > longestAtOnce ? inThread("packLog", path, before, upTo) : packLog(path, before, upTo)
}
