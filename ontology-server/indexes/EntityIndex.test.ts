/*
 * Prepares the index of 60,000 labelled classes and measures how much processor time passes
 * between two turns of the event loop, then checks the order of the finished list.
 */
import { setImmediate as nextTurn } from "node:timers/promises"
import { expect, test } from "vitest"
import { Ontology } from "../owl/Ontology.ts"
import { rdfs } from "../owl/vocabulary.ts"
import { EntityIndex } from "./EntityIndex.ts"

test("the index of a large ontology is made while others have their turn", async () => {
  const ontology = new Ontology(undefined, 200_000)
  for (let number = 0; number < 60_000; number++) {
    const subject = `http://x.org/p#C${number}`
    // 7919 shares no factor with 60,000, so each label from 0 to 59,999 occurs once, out of order.
    const value = { value: `Label ${(number * 7919) % 60_000}` }
    ontology.add({ type: "Declaration", kind: "Class", entity: subject })
    ontology.add({ type: "AnnotationAssertion", property: rdfs("label"), subject, value })
  }
  // What others do on a busy machine does not count.
  const timeAtWork = () => process.cpuUsage().user
  const start = timeAtWork()
  const preparing = EntityIndex.prepare(ontology).then(() => timeAtWork() - start)
  let longest = 0
  // `nextTurn` yields undefined, so the loop runs on until `preparing` wins with its total.
  for (let last = start, total: number | undefined; total === undefined; ) {
    total = await Promise.race([preparing, nextTurn(undefined)])
    longest = Math.max(longest, timeAtWork() - last)
    last = timeAtWork()
  }
  expect(longest).toBeLessThan((await preparing) / 2)
  const index = EntityIndex.of(ontology)
  // "Label 2" must come before "Label 10".
  const first = index.entities("Class").slice(0, 3)
  expect(first.map(name => index.labelOf(name))).toEqual(["Label 0", "Label 1", "Label 2"])
})
