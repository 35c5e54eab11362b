import type { AxiomChanges } from "../owl/axioms.ts"
import { Ontology } from "../owl/Ontology.ts"

/** What remains of a row of changes when those that cancel each other are left out. */
export class AxiomDifference {
  readonly added = Ontology.of()
  readonly removed = Ontology.of()

  static of(made: Iterable<AxiomChanges>): AxiomDifference {
    const difference = new AxiomDifference()
    for (const changes of made) difference.follow(changes)
    return difference
  }

  /** `changes` must have been real ones: nothing added that was there, nothing removed that was not. */
  follow({ added, removed }: AxiomChanges): void {
    for (const axiom of removed) if (!this.added.remove(axiom)) this.removed.add(axiom)
    for (const axiom of added) if (!this.removed.remove(axiom)) this.added.add(axiom)
  }
}
