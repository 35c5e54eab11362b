/*
 * Runs the same random edits on an ontology with a table of its own and on one that shares its
 * table with a busy neighbour, and expects both to look alike after every round. The neighbour is
 * changed first, so the shared table already holds axioms and names that the ontology itself does
 * not state. The indexes are built at the first look and from then on only follow the changes, so
 * a mistake in one round stays visible in later ones.
 */
import { expect, test } from "vitest"
import { makeChanges } from "../changes/makeChanges.ts"
import type { Axiom } from "../owl/axioms.ts"
import { entityKinds, Ontology } from "../owl/Ontology.ts"
import { ontologyText } from "../owl/ontologyText.ts"
import { parseOntology } from "../owl/parseOntology.ts"
import { randomAxioms } from "../reasoning/testRandomAxioms.ts"
import { EntityIndex } from "./EntityIndex.ts"
import { EntityNames } from "./EntityNames.ts"
import { OntologyHeader } from "./OntologyHeader.ts"

const prefixes = `Prefix(:=<http://x#>)
Prefix(rdfs:=<http://www.w3.org/2000/01/rdf-schema#>)`

function axiomsIn(lines: readonly string[]): Axiom[] {
  const { ontology } = parseOntology(`${prefixes}\nOntology(\n${lines.join("\n")}\n)`, "functional")
  // The prefixes are part of each parsed text and would otherwise come back as axioms with every
  // call.
  const axioms = [...ontology.axioms()].filter(({ type }) => type !== "Prefix")
  // Of "A and B" and "B and A" the first that the table had stays.
  const inOneOrder = (_: string, part: unknown) =>
    Array.isArray(part)
      ? part.toSorted((one, other) => (JSON.stringify(one) < JSON.stringify(other) ? -1 : 1))
      : part
  // The replacer also gets the outermost array, so the axioms themselves end up sorted by their
  // JSON text.
  return JSON.parse(JSON.stringify(axioms, inOneOrder))
}

/** Some of them stated with a comment, and labels of which several are alike. */
function randomStatements(seed: number): Axiom[] {
  // Seed 0 gives A and D the label "x", B and E "y", and C "z".
  const labels = ["A", "B", "C", "D", "E"].map(
    (name, index) => `AnnotationAssertion(rdfs:label :${name} "${"xyz"[(seed + index) % 3]}")`,
  )
  const axioms = axiomsIn([...randomAxioms(seed, 12), ...labels.slice(seed % 4)])
  const comment = {
    property: "http://www.w3.org/2000/01/rdf-schema#comment",
    value: { value: `${seed % 2}` },
  }
  // Seed 1 puts the comment on the axioms at 2, 5, 8 and so on. Its text changes between "0" and
  // "1" from round to round, so the same axiom can return with another annotation.
  return axioms.map((axiom, index) =>
    (index + seed) % 3 === 0 ? { ...axiom, annotations: [comment] } : axiom,
  )
}

/** All that can be seen of an ontology, with the order in which it is seen. */
function sight(ontology: Ontology) {
  const index = EntityIndex.of(ontology)
  const header = OntologyHeader.of({ ontology })
  const names = new EntityNames(ontology)
  const classes = index.entities("Class")
  const others = index.copyOtherLabels()
  const iris = (names: readonly number[]) => names.map(name => index.iriOf(name))
  return {
    axioms: [...ontology.axioms()],
    text: ontologyText(ontology, "functional"),
    lists: entityKinds.map(kind => iris(index.entities(kind))),
    tree: [iris(index.topLevel), ...classes.map(name => iris(index.superclasses(name)))],
    rows: classes.map(name => [index.hasSubclasses(name), index.hasEquivalents(index.iriOf(name))]),
    labels: classes.map(name => index.labelOf(name)),
    otherLabels: others.names.map((name, place) => [index.iriOf(name), others.keys[place]]),
    general: header.generalAxioms,
    counts: [header.counts, header.tripleCount, ontology.size],
    naming: ontology.naming("http://x#A"),
    found: ["x", "A", "Other", "other"].map(text => names.beginningWith(text, ["Class"], 9)),
  }
}

test("ontologies that share a table find no trace of each other", () => {
  const start = randomStatements(0)
  const alone = Ontology.of(start)
  const shared = Ontology.of(start)
  const neighbour = shared.copy()
  const classes = [..."EDCBA"]
  neighbour.apply({
    added: axiomsIn(classes.flatMap(one => classes.map(other => `SubClassOf(:${one} :${other})`))),
    removed: [],
  })
  expect(sight(shared)).toEqual(sight(alone))
  for (let round = 1; round < 60; round++) {
    const added = randomStatements(round)
    const stated = [...alone.axioms()]
    // About every fifth axiom goes, others each round: round 1 takes those at 2, 7 and 12, round 2
    // those at 4, 9 and 14.
    const removed = stated.filter((_, index) => (index * 7 + round) % 5 === 0)
    // The neighbour has everything before, in another order, and says more about it.
    const more = axiomsIn([
      "SubClassOf(:A :Other)",
      "SubClassOf(:Other :B)",
      `AnnotationAssertion(rdfs:label :C "x${round}")`,
    ])
    neighbour.apply({ added: [...more, ...added.toReversed()], removed: stated.slice(0, 9) })
    for (const ontology of [alone, shared]) {
      // Both indexes need what `makeChanges` returns, after the ontology has changed: the header
      // does not look at the axioms again by itself.
      const made = makeChanges(ontology, { added, removed })
      EntityIndex.of(ontology).follow(made)
      OntologyHeader.of({ ontology }).follow(made)
    }
    expect(sight(shared)).toEqual(sight(alone))
    // The copy is a new key for the header, which is therefore read from scratch. This compares
    // followed counts with freshly made ones.
    expect(sight(shared.copy())).toEqual(sight(alone))
  }
})
