import react from "@vitejs/plugin-react"
import { defineConfig } from "vitest/config"
import type { Reporter } from "vitest/node"

/** As for the journeys: shared machines stall, and what fails twice is broken. */
const retry = process.env.CI ? 1 : 0
const secondTries: Reporter = {
  onTestCaseResult(test) {
    if (test.diagnostic()?.retryCount) console.log(`Second try: ${test.fullName}`)
  },
}

/** Whoever waits for something gives it the time that a busy machine takes; only what hangs meets these limits. */
const limits = {
  expect: { poll: { timeout: 120_000 } },
  // Random checks can be asked to do many times as much.
  testTimeout: 300_000 * Number(process.env.TIMES ?? 1),
  hookTimeout: 300_000,
}

const files = (folders: string) => `${folders}/**/*.test.{ts,tsx}`

export default defineConfig({
  test: {
    reporters: ["default", secondTries],
    projects: [
      {
        plugins: [react()],
        test: {
          name: "page",
          retry,
          ...limits,
          environment: "jsdom",
          include: [files("renderer")],
          setupFiles: ["renderer/testSetup.ts"],
          // A request that a test forgot to answer stays on this machine.
          env: { VITE_CLOUD_GATEWAY_URL: "http://127.0.0.1:9" },
        },
      },
      {
        test: {
          name: "node",
          retry,
          ...limits,
          environment: "node",
          include: [files("{protocol,desktop,ontology-server,chromium-shell,scripts,plugins}")],
        },
      },
    ],
  },
})
