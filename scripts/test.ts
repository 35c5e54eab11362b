/*
 * Runs the steps one after another through npx and stops at the first that fails.
 */
import { spawnSync } from "node:child_process"

/** What must hold before a change lands, the quickest answer first. */
const steps = [
  ["Type check", "tsc", "--noEmit"],
  ["Lint", "biome", "check", "--error-on-warnings", "."],
  ["Unit tests", "tsx", "scripts/unitTests.ts"],
  ["Journeys", "playwright", "test", "--config", "e2e/playwright.config.ts"],
] as const

for (const [name, program, ...args] of steps) {
  console.log(`\n── ${name}`)
  const { status } = spawnSync("npx", ["--no-install", program, ...args], { stdio: "inherit" })
  if (status !== 0) {
    console.error(`${name} failed.`)
    // A step ended by a signal has status null, which leaves here as 1.
    process.exit(status ?? 1)
  }
}
