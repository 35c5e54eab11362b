/*
 * Feeds progress lines to a fresh SplashSteps and checks where they lead. The four states are
 * compared as one string in the order java, database, backend, ready.
 */
import { expect, test } from "vitest"
import { SplashSteps } from "./SplashSteps.ts"

function after(...lines: readonly string[]) {
  const steps = new SplashSteps()
  for (const line of lines) steps.route(line)
  // The spread takes the public fields but neither the private ones nor the methods; the joined
  // string then replaces the states.
  return { ...steps, states: Object.values(steps.states).join(" ") }
}

const untilBackend = [
  "Checking Java runtime…",
  "Java 17.0.9 detected",
  "Starting PostgreSQL…",
  "PostgreSQL ready on port 15432",
  "Starting Desktop service (auth + editor + plugin)…",
]
const ticks = (count: number) => Array.from({ length: count }, () => "[Desktop] Still starting… (3s)")

test("a whole start ends ready", () => {
  const start = [
    ...untilBackend,
    ...ticks(2),
    "[Desktop] Tomcat initialized with port 18083",
    "Desktop service ready on port 18083",
    "Routing proxy ready on port 18085",
  ]
  expect(after(...start)).toMatchObject({ states: "done done done done", percent: 100, phase: "Ready" })
})

test("the backend creeps and never arrives by itself", () => {
  // Two ticks give 30 + 6 × 2 = 42 and the second message.
  expect(after(...untilBackend, ...ticks(2))).toMatchObject({
    percent: 42,
    backendDetail: "Preparing reasoner…",
  })
  // Ten ticks would give 90, but the bar stops at 88 and the text at the last message.
  expect(after(...untilBackend, ...ticks(10))).toMatchObject({
    states: "done done active pending",
    percent: 88,
    backendDetail: "Almost there…",
  })
})

test("in development mode everything but the window is ready at once", () => {
  const steps = after("Dev mode — connecting to http://localhost:8083…")
  expect(steps).toMatchObject({ states: "done done done active", percent: 100 })
})

test("a step never goes back, and may be done without a beginning", () => {
  expect(after("Java 21 detected").states).toBe("done pending pending pending")
  // The database step lies behind the backend by now, so its line changes nothing; the last line
  // matches no rule.
  const { states } = after(...untilBackend, "Starting PostgreSQL…", "Something else about the database")
  expect(states).toBe("done done active pending")
})
