import type { AxiomChanges } from "../owl/axioms.ts"
import { differenceOf } from "../owl/differenceOf.ts"
import { axiomFormats, type OntologyFormat } from "../owl/formats.ts"
import { inPairs } from "../owl/inPairs.ts"
import { Ontology } from "../owl/Ontology.ts"
import { bufferOn } from "../owl/ontologyTasks.ts"
import { areMany, type PackedChanges, packChanges } from "../owl/PackedChanges.ts"
import { parseOntology } from "../owl/parseOntology.ts"
import { inconsistencyOf } from "../reasoning/inconsistencyOf.ts"
import { atOnce } from "../timeSlices.ts"

/** What a new text makes of an ontology. */
export interface Revision {
  readonly changes: AxiomChanges | PackedChanges
  readonly oldSize: number
  readonly newSize: number
  /** Why the new text is inconsistent; missing when the old one was, too. */
  readonly inconsistency?: string
}

/** `stored` is the format of the file that will hold the change. */
function revise(
  before: Uint8Array,
  after: Uint8Array,
  format: OntologyFormat,
  stored: OntologyFormat,
): Revision {
  // Whoever deletes everything means an empty ontology, also where the format asks for a frame around it.
  const isEmpty =
    bufferOn(after).toString("latin1", 0, 1000).trim() === "" && bufferOn(after).toString().trim() === ""
  const next = isEmpty ? new Ontology() : parseOntology(after, format).ontology
  const last = parseOntology(before, format).ontology
  const inconsistency = inconsistencyOf(next)
  const { added, removed } = differenceOf(last, next)
  const changes = { added: axiomFormats.includes(stored) ? added : added.flatMap(inPairs), removed }
  return {
    changes: areMany(changes) ? atOnce(packChanges(changes)) : changes,
    oldSize: last.size,
    newSize: next.size,
    ...(inconsistency !== undefined && inconsistencyOf(last) === undefined && { inconsistency }),
  }
}

/** Work on large texts, to be done in a thread of its own. */
export const threadTasks = { revise }
