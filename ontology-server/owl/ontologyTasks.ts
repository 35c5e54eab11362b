import { inconsistencyOf } from "../reasoning/inconsistencyOf.ts"
import type { AxiomChanges } from "./axioms.ts"
import { differenceOf } from "./differenceOf.ts"
import type { ExportFormat, OntologyFormat } from "./formats.ts"
import { Ontology, type PackedOntology } from "./Ontology.ts"
import { ontologyBytes } from "./ontologyText.ts"
import { parseOntology } from "./parseOntology.ts"

/** What a new text makes of an ontology. */
export interface Revision {
  readonly changes: AxiomChanges
  readonly oldSize: number
  readonly newSize: number
  /** Why the new text is inconsistent; missing when the old one was, too. */
  readonly inconsistency?: string
}

/** Long work on ontologies, to be done in a thread of its own. */
export const ontologyTasks = {
  read(
    source: string | Uint8Array,
    format?: OntologyFormat,
  ): { readonly ontology: PackedOntology; readonly format: OntologyFormat } {
    const read = parseOntology(source, format)
    return { ontology: read.ontology.pack(true), format: read.format }
  },

  write(ontology: PackedOntology, format: ExportFormat): Uint8Array {
    return ontologyBytes(new Ontology(ontology), format)
  },

  revise(before: Uint8Array, after: string, format: OntologyFormat): Revision {
    // Whoever deletes everything means an empty ontology, also where the format asks for a frame around it.
    const next = after.trim() === "" ? new Ontology() : parseOntology(after, format).ontology
    const last = parseOntology(before, format).ontology
    const inconsistency = inconsistencyOf(next)
    return {
      changes: differenceOf(last, next),
      oldSize: last.size,
      newSize: next.size,
      ...(inconsistency !== undefined && inconsistencyOf(last) === undefined && { inconsistency }),
    }
  },
}

export type OntologyTasks = typeof ontologyTasks
