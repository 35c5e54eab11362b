import type { Axiom, AxiomChanges } from "../owl/axioms.ts"
import { Ontology, type PackedOntology, unshared } from "../owl/Ontology.ts"
import { Refusal } from "../Refusal.ts"
import { makeChanges } from "./makeChanges.ts"
import { headerTypes } from "./OntologyHeader.ts"

/** An ontology after a large change, to take the place of the one in memory. */
export interface ChangedCopy {
  readonly ontology: PackedOntology
  /** What was changed, as the log keeps it. */
  readonly content: Uint8Array
  /** The part of it that is about the ontology itself. */
  readonly header: AxiomChanges
}

/** For changes that take long: a thread makes them here, while everybody goes on with the ontology as it was. */
export class OntologyCopy {
  readonly ontology: Ontology

  constructor(packed: PackedOntology) {
    this.ontology = new Ontology(unshared(packed))
  }

  apply = (changes: AxiomChanges): AxiomChanges => makeChanges(this.ontology, changes)

  changedBy(made: readonly AxiomChanges[]): ChangedCopy {
    return {
      ontology: this.ontology.pack(true),
      content: jsonOf(made),
      header: { added: aboutOntology(made, "added"), removed: aboutOntology(made, "removed") },
    }
  }
}

function jsonOf(made: readonly AxiomChanges[]): Uint8Array {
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

function aboutOntology(made: readonly AxiomChanges[], side: keyof AxiomChanges): readonly Axiom[] {
  const types: ReadonlySet<string> = new Set(headerTypes)
  return made.flatMap(changes => changes[side].filter(({ type }) => types.has(type)))
}
