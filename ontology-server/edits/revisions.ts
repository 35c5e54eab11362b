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

const quoted = /"[^"\\]*(?:\\.[^"\\]*)*"/gs

/** Text fields know line feeds only. Values that stand in a text with other line ends, and were not edited, keep them. */
function withFormerLineEnds(before: Buffer, after: string): string {
  if (!before.includes("\r")) return after
  // Two values may differ in nothing else: they are told apart by their order.
  const former = new Map<string, string[]>()
  for (const value of before.toString().match(quoted) ?? []) {
    const lines = value.replace(/\r\n?/g, "\n")
    const alike = former.get(lines)
    if (alike) alike.push(value)
    else if (lines.includes("\n")) former.set(lines, [value])
  }
  return after.replace(quoted, value => former.get(value)?.shift() ?? value)
}

/** `stored` is the format of the file that will hold the change. */
function revise(
  before: Uint8Array,
  after: string | Uint8Array,
  format: OntologyFormat,
  stored: OntologyFormat,
): Revision {
  const lines = (typeof after === "string" ? after : bufferOn(after).toString()).replace(/\r\n?/g, "\n")
  const text = withFormerLineEnds(bufferOn(before), lines)
  // Whoever deletes everything means an empty ontology, also where the format asks for a frame around it.
  const next = text.trim() === "" ? new Ontology() : parseOntology(text, format).ontology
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
