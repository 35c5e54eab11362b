/*
 * Applies the same random edits to a plain buffer and to an EditedText, then compares length,
 * joined text and blocks.
 */
import { expect, test } from "vitest"
import { randomNumbers } from "../testRandomNumbers.ts"
import { testSeeds } from "../testSeeds.ts"
import { EditedText } from "./EditedText.ts"
import { applyEdits, textEdit } from "./TextEdit.ts"

test.each(testSeeds([7]))(
  "a text with round after round of edits is the same in pieces, in blocks and in one (%s)",
  async seed => {
    const random = randomNumbers(seed)
    const pick = (count: number) => Math.floor(random() * count)
    // A line has 22 bytes, so 3.3 million in all: more than three blocks. Letters of two to four
    // bytes tell counting bytes from counting letters.
    let whole: Buffer = Buffer.from("Käse, ölig – 🧀\n".repeat(150_000))
    let edited = EditedText.of(whole)
    for (let round = 0; round < 20; round++) {
      const lines = whole.toString().split("\n")
      let at = 0
      const edits = lines.slice(0, 2000).flatMap(line => {
        const edit = textEdit(at, line, ["", "Brot", `${line}!`][pick(3)]!)
        // Also moves on past lines without an edit; the 1 is the line break that `split` took
        // away.
        at += Buffer.byteLength(line) + 1
        return pick(40) === 0 ? [edit] : []
      })
      whole = applyEdits(whole, edits)
      edited = edited.with(edits)
    }
    expect(edited.length).toBe(whole.length)
    expect((await edited.joined()).equals(whole)).toBe(true)
    const blocks = [...edited.blocks()]
    expect(Buffer.concat(blocks).equals(whole)).toBe(true)
    expect(blocks).toHaveLength(Math.ceil(whole.length / 1024 ** 2))
  },
)
