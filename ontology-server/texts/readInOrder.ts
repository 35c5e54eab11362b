import { Ontology } from "../owl/Ontology.ts"

/** Keeps the order in which a reader states axioms. */
class ToldOntology extends Ontology {
  told: number[] | undefined

  override state(node: number): boolean {
    this.told?.push(node)
    return super.state(node)
  }
}

const headTypes: ReadonlySet<string> = new Set(["Prefix", "OntologyIri", "VersionIri"])

/** The numbers of all axioms in a text as its reader comes to them, also those that it says twice. */
export function readInOrder(ontology: Ontology, read: (told: Ontology) => void): number[] {
  const told = new ToldOntology(undefined, 64, ontology.table)
  told.told = []
  read(told)
  return told.told.filter(axiom => !headTypes.has(ontology.read(axiom).type))
}
