/*
 * Carries out a large edit on a copy unpacked from the packed ontology, and returns the outcome
 * together with what changed in that copy. A list of operations and a renaming both become edits,
 * which makeEdits runs through one callback that applies changes to the copy.
 */
import type { LargeEdit } from "../changes/largeChanges.ts"
import { makeEdits } from "../changes/makeEdits.ts"
import { OntologyCopy } from "../changes/OntologyCopy.ts"
import { OntologyHeader } from "../indexes/OntologyHeader.ts"
import type { AxiomChanges, Iri } from "../owl/axioms.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import { Ontology, type PackedOntology } from "../owl/Ontology.ts"
import { NamedOntology } from "../store/NamedOntology.ts"
import { editsOf } from "./applyOps.ts"
import type { EditOp } from "./EditRule.ts"
import { type Renaming, renaming } from "./renameEntity.ts"

interface Surroundings {
  readonly packed: PackedOntology
  readonly imports: readonly { readonly iri: Iri; readonly packed: PackedOntology }[]
  /** Of the stored file. */
  readonly format: OntologyFormat
}

export type LargeEditRequest = { readonly ops: readonly EditOp[] } | Renaming

export const threadTasks = { edit }

function edit(surroundings: Surroundings, request: LargeEditRequest): LargeEdit {
  const copy = new OntologyCopy(surroundings.packed)
  const { ontology } = copy
  const imports = surroundings.imports.map(({ iri, packed }) => ({ iri, ontology: new Ontology(packed) }))
  const open = new NamedOntology(ontology, imports)
  const { entities } = open
  const header = OntologyHeader.of(copy)
  // The entities and the header are kept beside the copy, so they have to follow each change;
  // otherwise names and the ontology's IRI would be read as they were before it.
  const apply = (changes: AxiomChanges) => {
    const made = copy.apply(changes)
    entities.follow(made)
    header.follow(made)
    return made
  }
  // The key "ops" alone tells the two requests apart.
  const edits = "ops" in request ? editsOf(open, request.ops) : renaming(open, request)
  const { made, ...edited } = makeEdits(ontology, edits, surroundings.format, apply)
  return { ...edited, ...copy.changedBy(made) }
}
