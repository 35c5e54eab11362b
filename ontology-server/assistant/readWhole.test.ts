/*
 * Compares two Turtle texts that share their one triple but no comment line, so that
 * `commentsBetween` looks up each line in the other text in vain, and bounds how its cost grows
 * with their number.
 */
import { expect, test } from "vitest"
import { Ontology } from "../owl/Ontology.ts"
import { growth } from "../testGrowth.ts"
import { commentsBetween } from "./readWhole.ts"

test("other comments in place of very many keep nobody waiting", () => {
  const textOf = (size: number, word: string) =>
    Buffer.from(
      `${Array.from({ length: size }, (_, line) => `# ${word} ${line}\n`).join("")}<urn:a> a <urn:b> .`,
    )
  const compare = (size: number) => {
    const { added, removed } = commentsBetween(
      textOf(size, "old"),
      textOf(size, "new"),
      "turtle",
      Ontology.of(),
    )
    expect([added.length, removed.length]).toEqual([size, size])
  }
  expect(growth(compare, 10_000)).toBeLessThan(10)
})
