/*
 * Checks that patching a text with many new axioms scales, and that the names and comments in long
 * texts are looked up without needless passes. The first test writes an ontology in each format,
 * changes it in memory and patches the text to match. Time is judged by `growth`, which runs a
 * function for a given size.
 */
import { expect, test, vi } from "vitest"
import type { Axiom } from "../owl/axioms.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import { rdfs } from "../owl/vocabulary.ts"
import { writeOntology } from "../owl/writeOntology.ts"
import { growth } from "../testGrowth.ts"
import { turtleSigns } from "./commentSigns.ts"
import { NameScope } from "./NameScope.ts"
import { patchText } from "./patchText.ts"
import { parseWithComments } from "./readWithComments.ts"
import { applyEdits } from "./TextEdit.ts"

const x = (name: string) => `http://x.org/#${name}`
/**
 * Two axioms for each class, so 2,000 classes are 4,000 axioms.
 */
const classes = (prefix: string, count: number): Axiom[] =>
  Array.from({ length: count }, (_, number) => [
    { type: "Declaration", kind: "Class", entity: x(`${prefix}${number}`) } as const,
    { type: "SubClassOf", subClass: x(`${prefix}${number}`), superClass: x("Old0") } as const,
  ]).flat()

test.each<OntologyFormat>(["functional", "owlxml", "manchester", "turtle", "rdfxml", "jsonld", "obo"])(
  "%s: thousands of new classes and labels come into a text in seconds, and leave the rest as it was",
  async format => {
    const most = 2_000
    const textOf = async (count: number) => {
      const { ontology } = parseWithComments(Buffer.from("Ontology(<http://x.org/>)"), "functional")
      ontology.apply({ added: classes("Old", count), removed: [] })
      return Buffer.from(await writeOntology(ontology, format))
    }
    // Written beforehand, to keep the writing out of what is measured. `change` works only for
    // these two counts, 2,000 and 20.
    const texts = new Map([
      [most, await textOf(most)],
      [most / 100, await textOf(most / 100)],
    ])
    const change = (count: number) => {
      const text = texts.get(count)!
      const { ontology } = parseWithComments(text, format)
      // Must begin before the ontology is changed, as the patch is made from what is noted since.
      const since = ontology.changesFromNow()
      const labels = Array.from({ length: count }, (_, number): Axiom => {
        return {
          type: "AnnotationAssertion",
          property: rdfs("label"),
          subject: x(`Old${number}`),
          value: { value: "old" },
        }
      })
      ontology.apply({ added: [...classes("New", count), ...labels], removed: [] })
      const rounds = patchText(text, format, ontology, since.changed)
      // Each round is applied to the text that the round before it left.
      const now = rounds!.reduce(applyEdits, text)
      expect(parseWithComments(now, format).ontology.size).toBe(ontology.size)
      // Edits may replace a few letters, but not take out a statement and write it again.
      expect(rounds!.flat().every(({ removed }) => removed.length < 10)).toBe(true)
    }
    expect(growth(change, most)).toBeLessThan(1)
  },
)

test("for however many names beside it, a long text is looked through once for those of files", () => {
  const look = vi.fn(() => false)
  const scope = new NameScope(look)
  expect(["file:///#A", "file:///#B", x("C")].map(scope.nameOf)).toEqual(["<#A>", "<#B>", `<${x("C")}>`])
  // Two of the names are of files, yet the answer for the first serves the second as well.
  expect(look).toHaveBeenCalledOnce()
})

test("an IRI with many “#” does not keep whoever looks for comments", () => {
  // None of these signs begins a comment, since all stand inside the IRI.
  const look = (size: number) =>
    expect(turtleSigns.mayHave(Buffer.from(`<http://x.org/${"#".repeat(size)}>`))).toBe(false)
  expect(growth(look, 100_000)).toBeLessThan(10)
})
