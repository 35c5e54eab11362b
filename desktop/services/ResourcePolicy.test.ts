/*
 * Pins the numbers and texts of the resource policy at their limits: memory shares, disk levels,
 * exit messages, restart and idle times. Clocks and disk readings are passed in as functions, so
 * no case waits or depends on the machine it runs on.
 */
import { expect, test } from "vitest"
import {
  classifyExit,
  computeBudget,
  diskMessage,
  diskStatus,
  GB,
  IdleTracker,
  idleMsFromEnv,
  MB,
  postgresSharedBuffers,
  RestartBudget,
} from "./ResourcePolicy.ts"

// At 16 GB, half is 8192 MB; less 256 for the database and 512 for the rules, 7424 remain. 60 % of
// that is 4454.4, cut to 4416 in steps of 64. At 2 and 4 GB the floors win, so the sum of 2752
// exceeds half the machine.
test.each([
  [2, 1280, 768, 512, 192, 2752],
  [4, 1280, 768, 512, 192, 2752],
  [8, 1984, 1344, 512, 192, 4032],
  [10, 2624, 1728, 512, 192, 5056],
  [12, 3200, 2112, 512, 256, 6080],
  [16, 4416, 2944, 512, 256, 8128],
  [32, 9344, 6208, 512, 256, 16320],
  [64, 12288, 8192, 512, 256, 21248],
  [512, 12288, 8192, 512, 256, 21248],
])("a machine with %i GB shares its memory out", (total, backendMb, fusekiMb, swrlMb, postgresMb, sumMb) => {
  const budget = computeBudget(total * GB)
  expect(budget).toEqual({ totalMb: total * 1024, backendMb, fusekiMb, swrlMb, postgresMb, sumMb })
  expect(postgresSharedBuffers(budget)).toBe(`${postgresMb}MB`)
})

// Sizes differ by one block of 4096 bytes. Exactly 256 MB is already low and exactly 2 GB already
// ok; one block less still rounds to 256 or 2048 in the text.
test.each([
  [256 * MB - 4096, "critical", /only 256 MB of free disk space left/],
  [256 * MB, "low", /running low on disk space \(256 MB free\)/],
  [2 * GB - 4096, "low", /2048 MB free/],
  [2 * GB, "ok", /^$/],
  [null, "unknown", /^$/],
])("%s free bytes are %s", (free, level, message) => {
  const statfsSync = () => {
    if (free === null) throw new Error("no such volume")
    return { bavail: free / 4096, bsize: 4096 }
  }
  const status = diskStatus("/", { statfsSync })
  expect(status).toEqual({ level, freeBytes: free })
  expect(diskMessage(status)).toMatch(message)
})

// Code 3 or the exact spelling OutOfMemoryError in the last lines counts as lack of memory; the
// lower-case row does not.
test.each([
  [
    "Desktop",
    1,
    [],
    "restart",
    "The Kelvarin backend stopped unexpectedly. Kelvarin Studio is restarting it now.",
  ],
  [
    "SWRL",
    null,
    [],
    "lazy",
    "The rule reasoner stopped unexpectedly. It will start again the next time it is needed.",
  ],
  ["PostgreSQL", 2, [], "none", /^The database stopped unexpectedly\. It stopped more than twice/],
  ["Fuseki", 3, [], "lazy", /^The graph and SPARQL service stopped because it ran out of memory\./],
  [
    "Desktop",
    1,
    ["[err] java.lang.OutOfMemoryError: heap"],
    "restart",
    /ran out of memory.*restarting it now\.$/,
  ],
  ["Other", 9, ["outofmemoryerror"], "lazy", /^Other stopped unexpectedly\./],
] as const)("%s ending with %s after %j is told", (name, code, lines, recovery, message) => {
  const told = classifyExit(name, code, lines, false, recovery)
  expect(told).toMatchObject({ name, code, outOfMemory: told?.message.includes("ran out of memory") })
  expect(told?.message).toMatch(message)
  expect(classifyExit(name, code, lines, true, recovery)).toBeNull()
  expect(classifyExit(name, 0, lines, false, recovery)).toBeNull()
})

// At minute 10 the grant of minute 0 has just expired, at 10.5 those of 1 and 10 still count, and
// at 11 the one of 1 is gone. Refusals are not recorded.
test("two restarts within ten minutes, not three", () => {
  let minute = 0
  const budget = new RestartBudget(2, 600_000, () => minute * 60_000)
  const grants = [0, 1, 9, 10, 10.5, 11].map(time => {
    minute = time
    return budget.tryTake()
  })
  expect(grants).toEqual([true, true, false, true, false, true])
})

test("a service is idle once nobody has used it for the whole time, and never during a request", () => {
  let now = 0
  const tracker = new IdleTracker(1000, () => now)
  // An end without a begin leaves the count at zero, so the later begin still blocks.
  tracker.end()
  tracker.track("SWRL")
  tracker.track("Fuseki")
  tracker.touch("Desktop")
  now = 600
  tracker.touch("SWRL")
  now = 999
  expect(tracker.due()).toEqual([])
  now = 1000
  expect(tracker.due()).toEqual(["Fuseki"])
  now = 100_000
  tracker.begin()
  expect(tracker.due()).toEqual([])
  tracker.end()
  expect(tracker.due()).toEqual(["SWRL", "Fuseki"])
  tracker.untrack("SWRL")
  expect(tracker.due()).toEqual(["Fuseki"])
  const patient = new IdleTracker(0, () => now)
  patient.track("SWRL")
  expect(patient.due()).toEqual([])
})

// Zero is a valid setting and is kept; what is no finite number from zero upwards falls back to
// 30.
test.each([
  [undefined, 30],
  ["", 30],
  ["soon", 30],
  ["-1", 30],
  ["Infinity", 30],
  ["0", 0],
  ["0.5", 0.5],
])("idle minutes %j mean %s", (text, minutes) => {
  expect(idleMsFromEnv({ KELVARIN_IDLE_STOP_MINUTES: text })).toBe(minutes * 60_000)
})
