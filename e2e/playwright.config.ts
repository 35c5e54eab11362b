import { defineConfig } from "@playwright/test"

export default defineConfig({
  testDir: ".",
  globalSetup: "./servePage.ts",
  fullyParallel: true,
  workers: 4,
  // Only what hangs meets these limits: a machine that others use too may take ten times as long.
  timeout: 900_000,
  expect: { timeout: 120_000 },
  // Shared machines stall at times; what fails twice is broken. The list names what needed a second try.
  retries: process.env.CI ? 1 : 0,
  forbidOnly: Boolean(process.env.CI),
  reporter: [["list"]],
  outputDir: "../test-results",
})
