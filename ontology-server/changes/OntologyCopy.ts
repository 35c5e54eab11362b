import type { AxiomChanges } from "../owl/axioms.ts"
import type { ChangesSince } from "../owl/ChangesSince.ts"
import { unshared } from "../owl/IntList.ts"
import { type ChangedElsewhere, Ontology, type PackedOntology } from "../owl/Ontology.ts"
import { Refusal } from "../Refusal.ts"
import { makeChanges } from "./makeChanges.ts"

/** A large change, worked out for the ontology in memory. */
export interface ChangedCopy {
  readonly ontology: ChangedElsewhere
  /** What was changed, as the log keeps it. */
  readonly content: Uint8Array
}

/** For changes that take long: a thread makes them here, while everybody goes on with the ontology as it was. */
export class OntologyCopy {
  readonly ontology: Ontology
  readonly #known: number
  readonly #since: ChangesSince

  constructor(packed: PackedOntology) {
    this.ontology = new Ontology(unshared(packed))
    this.#known = packed.table.nodes.nodeCount
    this.#since = this.ontology.changesFromNow()
  }

  apply = (changes: AxiomChanges): AxiomChanges => makeChanges(this.ontology, changes)

  get changes(): ChangedElsewhere {
    const { table, order } = this.ontology.pack(true)
    return { table, order, known: this.#known, changed: Int32Array.from(this.#since.changed) }
  }

  changedBy(made: readonly AxiomChanges[]): ChangedCopy {
    return { ontology: this.changes, content: jsonOf(made) }
  }
}

export function jsonOf(made: readonly AxiomChanges[]): Uint8Array {
  const text = Buffer.from(writeJson(made))
  const bytes = new Uint8Array(new SharedArrayBuffer(text.length))
  bytes.set(text)
  return bytes
}

function writeJson(made: readonly AxiomChanges[]): string {
  try {
    return JSON.stringify(made)
  } catch {
    throw new Refusal("tooLarge", "This changes too much at once. Make the change in several steps.")
  }
}
