import { createVitest } from "vitest/node"

/** All unit tests, or those of the folders that are named. */
const vitest = await createVitest("test", { watch: false })
const { testModules, unhandledErrors } = await vitest.start(process.argv.slice(2))

// On a crowded machine Vitest gives up on a worker after 90 s, and on the run with it. What was left out runs once more.
const left = (await vitest.globTestSpecifications(process.argv.slice(2))).filter(file => !file.testModule)
if (left.length > 0 && unhandledErrors.every(isLateWorker) && testModules.every(module => module.ok())) {
  console.log(`${left.length} test files found no worker in time. They run once more.`)
  process.exitCode = 0
  await vitest.runTestSpecifications(left)
}
await vitest.close()

function isLateWorker(error: unknown) {
  return error instanceof Error && /^\[vitest-pool\]: (Timeout starting|Failed to start) /.test(error.message)
}
