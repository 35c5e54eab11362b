import type { Axiom, AxiomChanges } from "../owl/axioms.ts"
import { Ontology } from "../owl/Ontology.ts"

/** What remains of a row of changes when those that cancel each other are left out. */
export class AxiomDifference {
  readonly #added = Ontology.of()
  readonly #removed = Ontology.of()
  #size = 0

  get size(): number {
    return this.#size
  }

  get added(): Iterable<Axiom> {
    return this.#added.axioms()
  }

  get removed(): Iterable<Axiom> {
    return this.#removed.axioms()
  }

  /** `changes` must have been real ones: nothing added that was there, nothing removed that was not. */
  follow({ added, removed }: AxiomChanges): void {
    for (const axiom of removed) this.#follow(axiom, this.#added, this.#removed)
    for (const axiom of added) this.#follow(axiom, this.#removed, this.#added)
  }

  #follow(axiom: Axiom, opposite: Ontology, same: Ontology): void {
    if (opposite.remove(axiom)) this.#size--
    else if (same.add(axiom)) this.#size++
  }
}
