import { defineConfig } from "@playwright/test"

export default defineConfig({
  testDir: ".",
  globalSetup: "./servePage.ts",
  fullyParallel: true,
  workers: 4,
  timeout: 180_000,
  expect: { timeout: 20_000 },
  // Shared machines stall at times; what fails twice is broken. The list names what needed a second try.
  retries: process.env.CI ? 1 : 0,
  forbidOnly: Boolean(process.env.CI),
  reporter: [["list"]],
  outputDir: "../test-results",
})
