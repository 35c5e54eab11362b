import { type Axiom, type AxiomChanges, type AxiomType, wholeFile } from "../owl/axioms.ts"
import { inHead } from "../owl/comments.ts"
import { differenceOf } from "../owl/differenceOf.ts"
import { axiomFormats, hasComments, type OntologyFormat } from "../owl/formats.ts"
import { inPairs } from "../owl/inPairs.ts"
import { Ontology } from "../owl/Ontology.ts"
import { bufferOn } from "../owl/ontologyTasks.ts"
import { areLong, areMany, type PackedChanges, packChanges } from "../owl/PackedChanges.ts"
import { commentLine } from "../owl/xmlText.ts"
import { inconsistencyOf } from "../reasoning/inconsistencyOf.ts"
import { parseWithComments } from "../texts/readWithComments.ts"
import { atOnce } from "../timeSlices.ts"

/** What a new text makes of an ontology. */
export interface Revision {
  readonly changes: AxiomChanges | PackedChanges
  /** See `sizeOf`. */
  readonly oldSize: number
  readonly newSize: number
  /** Why the new text is inconsistent; missing when the old one was, too. */
  readonly inconsistency?: string
}

/** What the size of an ontology does not count. */
export const uncounted: readonly AxiomType[] = ["Comment", "Prefix"]

export function sizeOf(ontology: Ontology): number {
  return uncounted.reduce((size, type) => size - ontology.count(type), ontology.size)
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
  const next = isEmpty ? new Ontology() : parseWithComments(after, format).ontology
  const last = parseWithComments(before, format).ontology
  const inconsistency = inconsistencyOf(next)
  const difference = differenceOf(last, next)
  // Of the comments, other formats have those in the head.
  const isKept = (axiom: Axiom) =>
    format === stored ||
    axiom.type !== "Comment" ||
    (hasComments(stored) && axiom.subject === wholeFile && axiom.near?.split("\n").includes(inHead))
  const isXml = stored === "rdfxml" || stored === "owlxml"
  // As the file will say it: else nobody could take it away again.
  const written = (axiom: Axiom): readonly Axiom[] => {
    if (!isXml || axiom.type !== "Comment") return [axiom]
    const text = commentLine(axiom.text)
    return text === "" ? [] : [{ ...axiom, text }]
  }
  const added = difference.added.filter(isKept).flatMap(written)
  // N-Triples have no prefixes: those that write them elsewhere take none away.
  const isTaken = ({ type }: Axiom) => type !== "Prefix" || format !== "ntriples" || format === stored
  const removed = difference.removed.filter(isKept).filter(isTaken)
  const changes = { added: axiomFormats.includes(stored) ? added : added.flatMap(inPairs), removed }
  return {
    changes: areMany(changes) || areLong(changes) ? atOnce(packChanges(changes)) : changes,
    oldSize: sizeOf(last),
    newSize: sizeOf(next),
    ...(inconsistency !== undefined && inconsistencyOf(last) === undefined && { inconsistency }),
  }
}

/** Work on large texts, to be done in a thread of its own. */
export const threadTasks = { revise }
