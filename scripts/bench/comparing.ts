/*
 * Edits two copies of one large ontology in different ways and measures how long it takes to
 * compare them. Each side records its changes while its labels are replaced, and these records
 * with both ontologies are what all three measurements read. The edits are made once, before any
 * clock starts; the measured work is then repeated on the same state.
 */
import { readFile } from "node:fs/promises"
import { compare } from "../../ontology-server/comparing/compare.ts"
import type { Side } from "../../ontology-server/comparing/oneName.ts"
import { settle } from "../../ontology-server/comparing/settle.ts"
import { draftDiff, pullAnalysis } from "../../ontology-server/drafts/draftRecords.ts"
import type { Axiom } from "../../ontology-server/owl/axioms.ts"
import { parseOntology } from "../../ontology-server/owl/parseOntology.ts"
import { rdfs } from "../../ontology-server/owl/vocabulary.ts"
import { NamedOntology } from "../../ontology-server/store/NamedOntology.ts"
import { atOnce } from "../../ontology-server/timeSlices.ts"
import type { Measurement } from "../bench.ts"
import { largeOntologyFile } from "../largeOntology.ts"

const edits = 100
/**
 * Odd, so that there is a true middle: index 21 >> 1 = 10 of the sorted times.
 */
const rounds = 21

/** A draft of 84,000 classes beside the shared ontology, after a hundred edits on each side. */
export async function measure(): Promise<Measurement[]> {
  const { ontology } = parseOntology(await readFile(await largeOntologyFile()), "turtle")
  const copy = ontology.copy()
  const iri = (number: number) => `http://example.org/bio/B_${String(number).padStart(7, "0")}`
  /** Classes from all over the tree, the busy ones near its top included. Every second one is edited by both. */
  const place = (edit: number, side: number) => Math.floor(84_000 * ((edit + (edit % 2) * side) / edits) ** 4)
  // The text names the side, so a class that both sides edit gets two different labels. Edit 50 is
  // such a case: 84,000 × 0.5⁴ = class 5250 on both.
  const relabelled = (edit: number, side: number): Axiom => ({
    type: "AnnotationAssertion",
    property: rdfs("label"),
    subject: iri(place(edit, side)),
    value: { value: `Label ${edit} of side ${side}` },
  })
  const added = [0, 1].map(side => Array.from({ length: edits }, (_, edit) => relabelled(edit, side)))
  const [mine, theirs] = [ontology, copy].map((each, side): Side => {
    // Has to begin before apply(), or the edits below would be missing from the record.
    const since = each.changesFromNow()
    // The labels that are there now make way for the new ones, so each edit replaces a label
    // instead of adding a second.
    const removed = added[side]!.flatMap(axiom =>
      axiom.type === "AnnotationAssertion"
        ? each
            .find("AnnotationAssertion", "subject", axiom.subject)
            .filter(({ property }) => property === rdfs("label"))
        : [],
    )
    each.apply({ added: added[side]!, removed })
    return { ontology: each, changed: since.changed }
  })
  const compared = {
    draft: new NamedOntology(ontology),
    shared: new NamedOntology(copy),
    mine: mine!.changed,
    theirs: theirs!.changed,
  }

  // The work is not awaited, so it has to be done when it returns.
  const median = (name: string, work: () => unknown): Measurement => {
    const times = Array.from({ length: rounds }, () => {
      const start = performance.now()
      work()
      return performance.now() - start
    }).sort((one, other) => one - other)
    return { name, value: times[rounds >> 1]!, unit: "ms", aim: "under 50 ms" }
  }
  return [
    median("comparing and settling 100 edits on each side", () => {
      const differences = atOnce(compare(mine!, theirs!))
      // Every difference is decided as "both". If settling still leaves something open, the run
      // fails instead of reporting the time of unfinished work.
      if (!atOnce(settle(differences, new Map(differences.map(({ item }) => [item, "both"])))))
        throw new Error("Open")
    }),
    median("what a draft has changed, as texts", () => atOnce(draftDiff(compared))),
    median("what a pull brings, as texts", () => atOnce(pullAnalysis(compared))),
  ]
}
