import { isLogicalAxiom } from "../../ontology-server/owl/axioms.ts"
import { Ontology } from "../../ontology-server/owl/Ontology.ts"
import { parseOntology } from "../../ontology-server/owl/parseOntology.ts"
import { Konclude } from "../../ontology-server/reasoning/konclude/Konclude.ts"
import { Reasoner } from "../../ontology-server/reasoning/Reasoner.ts"
import { Knowledge } from "../../ontology-server/reasoning/rules/Knowledge.ts"
import { disjunctiveAxioms, randomAxioms } from "../../ontology-server/reasoning/testRandomAxioms.ts"
import { CaseExpressions } from "../../ontology-server/reasoning/worlds/CaseExpressions.ts"
import { axiomsIn } from "../../ontology-server/testAxioms.ts"
import type { Measurement } from "../bench.ts"
import { menuOntology, villageOntology } from "../largeOntology.ts"

/** What our engine answers completely by itself where "either … or" is said, and how long that takes. */
export async function measure(): Promise<Measurement[]> {
  return [
    await measureOntology("a menu with 300 classes", menuOntology(300), "0.5 s"),
    await measureOntology("a menu with 3,000 classes", menuOntology(3000), "some seconds"),
    await measureOntology("a menu with 300 classes and 100 guests", menuOntology(300, 100), "some seconds"),
    await measureOntology("a village with 400 people", villageOntology(), "0.5 s"),
    measureRandom(),
  ]
}

async function measureOntology(name: string, text: Iterable<string>, aim: string): Promise<Measurement> {
  const { ontology } = parseOntology([...text].join(""))
  new Reasoner([ontology.snapshot()]).considerCases()
  const start = performance.now()
  const reasoner = new Reasoner([ontology.snapshot()])
  reasoner.considerCases()
  const value = performance.now() - start
  const { outside } = reasoner.conclusions
  const konclude = Konclude.find()
  const before = performance.now()
  await konclude?.propose([...ontology.axioms()].filter(isLogicalAxiom))
  return {
    name: `${name}${outside.length === 0 ? "" : ", which was not complete"}`,
    value,
    unit: "ms",
    aim,
    ...(konclude && { baseline: { name: "Konclude", value: performance.now() - before } }),
  }
}

/**
 * How many of the random ontologies of the tests need no other program, among those for which rules are not enough. Some are none in
 * OWL 2 DL, which does not let anybody count the links that chains add up to: they don't count either.
 */
function measureRandom(): Measurement {
  let [needed, complete] = [0, 0]
  for (let seed = 0; seed < 1000; seed++) {
    const texts = [...randomAxioms(seed, 8), ...disjunctiveAxioms(seed, seed % 4)]
    const axioms = axiomsIn(texts.join("\n"))
    if (Knowledge.of(axioms, CaseExpressions).outside.length > 0) continue
    const reasoner = new Reasoner([Ontology.of(axioms).snapshot()])
    if (!reasoner.conclusions.isConsistent || reasoner.conclusions.outside.length === 0) continue
    needed++
    reasoner.considerCases()
    if (reasoner.conclusions.outside.length === 0) complete++
  }
  return { name: `of ${needed} random ontologies complete`, value: (100 * complete) / needed, unit: "%" }
}
