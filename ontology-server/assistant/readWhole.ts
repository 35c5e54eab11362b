import type { AxiomChanges } from "../owl/axioms.ts"
import { differenceOf } from "../owl/differenceOf.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { bufferOn } from "../owl/ontologyTasks.ts"
import { parseStated } from "../owl/parseOntology.ts"
import { tasksOf } from "../owl/runInThread.ts"
import { undeclaredNames } from "../owl/undeclaredNames.ts"

const inThread = tasksOf<typeof threadTasks>(new URL("./readWhole.ts", import.meta.url))
const longestAtOnce = 100_000

export const threadTasks = { compare }

/** What differs between two texts. What they name without declaring it is not there. */
export async function readWhole(
  before: Uint8Array,
  after: Uint8Array,
  format: OntologyFormat,
): Promise<AxiomChanges> {
  if (before.length + after.length <= longestAtOnce) return compare(before, after, format)
  // Whatever is not shared goes over for good.
  return inThread("compare", Uint8Array.from(before), Uint8Array.from(after), format)
}

function compare(before: Uint8Array, after: Uint8Array, format: OntologyFormat): AxiomChanges {
  const [last, next] = [before, after].map(text => parseStated(bufferOn(text), format).ontology) as [
    Ontology,
    Ontology,
  ]
  const { added, removed } = differenceOf(last, next)
  // What a text names without a declaration has one while it is named.
  const named = new Set(undeclaredNames(next).map(({ kind, entity }) => `${kind} ${entity}`))
  const forgotten = undeclaredNames(last).filter(
    axiom => !next.has(axiom) && !named.has(`${axiom.kind} ${axiom.entity}`),
  )
  return { added, removed: [...removed, ...forgotten] }
}
