/*
 * Sends an editor's usual requests to a server with a large ontology and gives the median time of
 * each. The measurements run one after the other on the same ontology, and the edits among them
 * rely on those before.
 */
import type { Measurement } from "../bench.ts"
import { classIri, someClass, withLargeServer } from "../serveLargeOntology.ts"

/** What an editor asks for again and again: medians, from request to answer. */
export function measure(): Promise<Measurement[]> {
  return withLargeServer(async ({ pid, ask, median }) => {
    const read = (path: string, query: Record<string, string>) =>
      ask(`/api/ontology/${path.replace("{pid}", pid)}?${new URLSearchParams(query)}`)
    // They take turns, so that the median does not rest on one word: round 7 asks for 7 % 6 = 1,
    // "renal cortex".
    const words = ["membrane", "renal cortex", "zz", "a", "nerve of skin", "gland"]

    const edit = (...ops: object[]) => ask(`/api/ontology/mutations/${pid}`, { ops })
    // The order matters. Moving takes the classes that the step before has created, with the same
    // round numbers: 900,003 is made below someClass(3) and goes to someClass(4). Undo then has
    // these edits to take back.
    return [
      await median("children of a class", "under 10 ms", round =>
        read("classes/children/{pid}", { parentIri: someClass(round) }),
      ),
      await median("class details", "under 10 ms", round =>
        read("classes/details/{pid}", { classIri: someClass(round) }),
      ),
      await median("typed edit, flushed", "under 10 ms", round =>
        edit({
          type: "createClass",
          iri: classIri(900_000 + round),
          label: `New class ${round}`,
          parent: someClass(round),
        }),
      ),
      await median("moving a class, flushed", "under 10 ms", round =>
        edit(
          { type: "deleteSubClassOf", iri: classIri(900_000 + round), target: someClass(round) },
          { type: "addSubClassOf", iri: classIri(900_000 + round), target: someClass(round + 1) },
        ),
      ),
      await median("undo", "under 10 ms", () => ask(`/api/ontology/${pid}/undo`, {})),
      await median("search in all labels", "under 50 ms", round =>
        read("search/{pid}", { q: words[round % words.length]!, types: "CLASS", searchIris: "false" }),
      ),
      await median("search in annotations too", "", round =>
        read("search/{pid}", { q: words[round % words.length]!, annotations: "true" }),
      ),
    ]
  })
}
