import { readFileSync } from "node:fs"

/** Imported by a program that must not outlive the one that started it, however that ended. */
const startedBy = ancestors()
setInterval(() => {
  if (ancestors() !== startedBy) process.kill(process.pid, "SIGTERM")
}, 500).unref()

/** The parent and, where the system tells, its parent: npm starts programs through a shell, which outlives it. */
function ancestors(): string {
  try {
    const [, grandparent] = /\) \w (\d+)/.exec(readFileSync(`/proc/${process.ppid}/stat`, "latin1")) ?? []
    return `${process.ppid} ${grandparent}`
  } catch {
    return String(process.ppid)
  }
}
