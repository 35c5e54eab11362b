/*
 * Checks that findMissing marks an inquiry as cut when more statements are open than it asks
 * about, even though the answers it gets say that nothing follows.
 */
import { expect, test } from "vitest"
import { Ontology } from "../../owl/Ontology.ts"
import { axiomsIn } from "../../testAxioms.ts"
import { unpackConclusions } from "../packConclusions.ts"
import { Reasoner } from "../Reasoner.ts"
import { findMissing } from "./findMissing.ts"
import { Inquiry } from "./Inquiry.ts"
import { Konclude } from "./Konclude.ts"

test("where there is too much to ask about, the rest is not taken for settled", async () => {
  // As noneFollows is true for equalities too, only the number of statements is left to set isCut.
  class SettledInquiry extends Inquiry {
    override noneFollows = async () => true
    override whichFollow = async () => new Set<never>()
    override proposed = async () => new Ontology()
  }
  const names = Array.from({ length: 330 }, (_, number) => `SubClassOf(:C${number} :C)`)
  const axioms = axiomsIn([...names, "SubClassOf(:C ObjectUnionOf(:C1 :C2 ObjectOneOf(:a)))"].join("\n"))
  const conclusions = unpackConclusions(new Reasoner([Ontology.of(axioms).snapshot()]).conclusions)
  const inquiry = new SettledInquiry(axioms, new Konclude(""), {})
  await findMissing(conclusions, axioms, inquiry, async () => conclusions)
  // Nothing was confirmed, so the search ends in its first round.
  expect(inquiry.isCut).toBe(true)
})
