/*
 * Works out which axioms and comment lines one text of an ontology has and another lacks. Short
 * pairs are compared on the spot; longer ones go to a thread that loads this same module and finds
 * `compare` by its name in `threadTasks`. Both ways run the same steps: parse both texts, take the
 * difference of their axioms, add names that have gone without ever being declared, and then
 * compare comments if asked to.
 */
import type { AxiomChanges, CommentLine } from "../owl/axioms.ts"
import { differenceOf } from "../owl/differenceOf.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { bufferOn } from "../owl/ontologyTasks.ts"
import { parseStated } from "../owl/parseOntology.ts"
import { tasksOf } from "../owl/runInThread.ts"
import { undeclaredNames } from "../owl/undeclaredNames.ts"
import { EditedText } from "../texts/EditedText.ts"
import { commentsIn } from "../texts/readWithComments.ts"
import { keyOf } from "../texts/TextComments.ts"

const inThread = tasksOf<typeof threadTasks>(new URL("./readWhole.ts", import.meta.url))
const longestAtOnce = 100_000

export const threadTasks = { compare }

/** What differs between two texts. What they name without declaring it is not there. */
export async function readWhole(
  before: Uint8Array,
  after: Uint8Array,
  format: OntologyFormat,
  hasComments = false,
): Promise<AxiomChanges> {
  // The sizes count together, in bytes: 60,000 and 40,000 are still compared here, one byte more
  // goes to the thread.
  if (before.length + after.length <= longestAtOnce) return compare(before, after, format, hasComments)
  // Whatever is not shared goes over for good.
  const copies = [await EditedText.of(before).copy(), await EditedText.of(after).copy()] as const
  return inThread("compare", ...copies, format, hasComments)
}

function compare(
  before: Uint8Array,
  after: Uint8Array,
  format: OntologyFormat,
  hasComments: boolean,
): AxiomChanges {
  const [last, next] = [before, after].map(text => parseStated(bufferOn(text), format).ontology) as [
    Ontology,
    Ontology,
  ]
  const { added, removed } = differenceOf(last, next)
  // What a text names without a declaration has one while it is named.
  const named = new Set(undeclaredNames(next).map(({ kind, entity }) => `${kind} ${entity}`))
  // A name that the old text used undeclared counts as removed only if the new text neither
  // declares it nor still uses it as the same kind. Kind and name are joined to a string because a
  // set would tell equal objects apart.
  const forgotten = undeclaredNames(last).filter(
    axiom => !next.has(axiom) && !named.has(`${axiom.kind} ${axiom.entity}`),
  )
  const comments = hasComments
    ? commentsBetween(bufferOn(before), bufferOn(after), format, next)
    : { added: [], removed: [] }
  return {
    added: [...added, ...comments.added],
    removed: [...removed, ...forgotten, ...comments.removed],
  }
}

/** The lines of comment that one of two texts lacks. */
export function commentsBetween(
  before: Buffer,
  after: Buffer,
  format: OntologyFormat,
  now: Ontology,
): AxiomChanges {
  const [was, is] = [before, after].map(text => commentsIn(text, format, now)) as [
    CommentLine[],
    CommentLine[],
  ]
  // `copy` belongs to the sign, so that repeated lines with the same key are not taken for one.
  const signOf = (line: CommentLine) => `${line.copy} ${keyOf(line)}`
  const without = (lines: readonly CommentLine[], others: readonly CommentLine[]) => {
    // One lookup for each line keeps the time near the sum of both lengths, not their product.
    const known = new Set(others.map(signOf))
    return lines.filter(line => !known.has(signOf(line)))
  }
  return { added: without(is, was), removed: without(was, is) }
}
