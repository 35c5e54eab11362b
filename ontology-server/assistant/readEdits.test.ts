/*
 * Compares two ways to learn what an edit changes: `readEdits`, which reads the touched statements
 * where it can, and `readWhole`, which reads the full text before and after. Random edits are made
 * to four examples in five formats, and both ways must find the same axioms. Edits that change the
 * kind of an entity or concern properties are set aside, because they alter what distant
 * statements mean.
 */
import { readFile } from "node:fs/promises"
import { expect, test } from "vitest"
import type { Axiom, AxiomChanges, EntityKind } from "../owl/axioms.ts"
import { withoutComments } from "../owl/comments.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import { entityKinds, Ontology } from "../owl/Ontology.ts"
import { ontologyText } from "../owl/ontologyText.ts"
import { parseOntology } from "../owl/parseOntology.ts"
import { SourceText } from "../store/SourceTexts.ts"
import { randomNumbers } from "../testRandomNumbers.ts"
import { testSeeds } from "../testSeeds.ts"
import { parseWithComments } from "../texts/readWithComments.ts"
import { applyEdits } from "../texts/TextEdit.ts"
import { KeptText } from "./KeptText.ts"
import { readEdits } from "./readEdits.ts"
import { readWhole } from "./readWhole.ts"

const formats: readonly OntologyFormat[] = ["turtle", "rdfxml", "functional", "manchester", "owlxml"]
test.each(testSeeds([5]).flatMap(seed => formats.map(format => [format, seed] as const)))(
  "edited lines in %s mean what they mean in the whole text (%s)",
  async (format, seed) => {
    // The same seed gives the same edits, so a failure can be repeated.
    const random = randomNumbers(seed)
    const below = (most: number) => Math.floor(random() * most)
    let count = 0
    for (const name of ["band.owl", "garden.ofn", "harbour.ttl", "ice-cream.ttl"]) {
      const source = ontologyText(parseWithComments(await readFile(`examples/${name}`)).ontology, format)
      const { ontology } = parseOntology(source, format)
      const text = await KeptText.of(await SourceText.of(Buffer.from(source), 1), format)
      for (let round = 0; round < 80; round++) {
        const first = below(text.lineCount)
        const removed = text.lines(first, 1 + below(4))
        const other = text.lines(below(text.lineCount), 1)
        const word = /[\w:]{4,}/.exec(other)?.[0] ?? "word"
        // An edit deletes its lines, puts a line from elsewhere behind them, exchanges a name, or
        // exchanges a string. Many of these break the syntax, which is meant to be tried as well.
        const kinds = [
          "",
          removed + other,
          removed.replace(/[\w:]{4,}/, word),
          removed.replace(/"[^"<]*"/, '"other"'),
        ]
        const edits = [{ at: text.startOf(first), removed, added: kinds[below(kinds.length)]! }]
        const expected = await readWhole(text.bytes, applyEdits(text.bytes, edits), format).catch(
          () => undefined,
        )
        // Where the text is functional too, comments are read along with the axioms; they are
        // taken off before the comparison.
        const found = await readEdits(text, edits, ontology, "functional").then(
          withoutComments,
          () => undefined,
        )
        // What cannot be read as a whole must not seem readable from a part, unless the edit is
        // one of those set aside.
        if (!expected) expect(found && isAboutItself(found, ontology)).toBeFalsy()
        else if (isAboutItself(expected, ontology)) {
          // `readEdits` leaves out what the ontology already says, so the same is left out here.
          const added = expected.added.filter(axiom => !ontology.has(axiom))
          expect(otherwise(found?.added, added)).toEqual([])
          expect(otherwise(found?.removed, expected.removed)).toEqual([])
          count++
        }
      }
    }
    // Of 320 edits to a format, at least 51 must have been compared; otherwise agreement would
    // prove little.
    expect(count).toBeGreaterThan(50)
  },
)

/** What becomes a property, ceases to be one or is two things means something else everywhere. Such an edit is refused anyway. */
function isAboutItself({ added, removed }: AxiomChanges, ontology: Ontology): boolean {
  const said = Ontology.of(added)
  const isNewKind = (kind: EntityKind) =>
    [...said.entities(kind)].some(entity => {
      const kinds = ontology.kindsOf(entity)
      // A new entity has no kinds yet and may get any. One that was a class and now also becomes
      // an individual is what counts here.
      return kinds.length > 0 && !kinds.includes(kind)
    })
  const isOfProperty = (axiom: Axiom) =>
    axiom.type === "Declaration" &&
    [axiom.kind, ...ontology.kindsOf(axiom.entity)].some(kind => kind.endsWith("Property"))
  return ![...added, ...removed].some(isOfProperty) && !entityKinds.some(isNewKind)
}

/** What only one of them says; the order in "A and B" does not count. */
function otherwise(some: readonly Axiom[] = [], others: readonly Axiom[]): Axiom[] {
  // Both directions are needed to find what is missing as well as what is too much. A missing
  // first list counts as empty, so a failed reading shows up as soon as something was expected.
  const [one, other] = [Ontology.of(some), Ontology.of(others)]
  return [...some.filter(axiom => !other.has(axiom)), ...others.filter(axiom => !one.has(axiom))]
}
