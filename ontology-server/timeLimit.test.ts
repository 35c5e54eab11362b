/*
 * Checks that a 50 ms limit still aborts a combined signal after a forced garbage collection.
 */
import { once } from "node:events"
import { setFlagsFromString } from "node:v8"
import { runInNewContext } from "node:vm"
import { expect, test } from "vitest"
import { timeLimit } from "./timeLimit.ts"

test("a time limit among other signals holds, even if memory is cleared up meanwhile", async () => {
  const either = AbortSignal.any([new AbortController().signal, timeLimit(50)])
  // Must come before the new context, which gets its `gc` from this flag.
  setFlagsFromString("--expose-gc")
  runInNewContext("gc")()
  await once(either, "abort")
  expect(either.reason).toMatchObject({ name: "TimeoutError" })
})
