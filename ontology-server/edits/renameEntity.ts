/*
 * Renames an entity by swapping its IRI in the axioms that name it, and on request changes its
 * label too. `renameEntity` notes the origin and chooses between `commitLarge` and committing the
 * edits of `renaming` directly. `renaming` is a generator: nothing is checked or computed until
 * its first edit is asked for, and the label edit, which names the new IRI, is computed only when
 * the consumer comes back for it.
 */
import type { AppliedChange } from "../../protocol/changes.ts"
import type { ChangeNote, Edit } from "../changes/ChangeSet.ts"
import type { AxiomChanges, Iri } from "../owl/axioms.ts"
import { withNewNodeNames } from "../owl/nodeNames.ts"
import { replaceIri } from "../owl/replaceIri.ts"
import { isStandardIri } from "../owl/vocabulary.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { relabel } from "./annotating.ts"
import { commitLarge, takesLong } from "./commitLarge.ts"
import { headerTypes } from "./deleting.ts"
import { isFullIri, refuseUnfitIri } from "./naming.ts"

/**
 * Puts a new IRI in place of an entity's old one, wherever the ontology names it, and gives it a new label with the same
 * step. Never merges two entities.
 */
export async function renameEntity(
  open: OpenOntology,
  oldIri: Iri,
  iri: Iri,
  user: User,
  {
    newLabel,
    ...note
  }: Pick<ChangeNote, "id" | "source"> &
    Partial<Pick<ChangeNote, "label">> & { readonly newLabel?: string } = {},
): Promise<AppliedChange | undefined> {
  // Must be read before the commit, as afterwards the old IRI no longer leads to the entity.
  const entityLabel = open.names.label(oldIri)
  // `note` is spread first, so it cannot override the fields set here.
  const origin = { ...note, user, entityIri: iri, entityLabel, previousIri: oldIri }
  return takesLong(open, oldIri)
    ? commitLarge(open, { oldIri, iri, newLabel }, origin)
    : open.commitAll(renaming(open, { oldIri, iri, newLabel }), origin)
}

export interface Renaming {
  readonly oldIri: Iri
  readonly iri: Iri
  readonly newLabel?: string | undefined
}

export function* renaming(open: NamedOntology, { oldIri, iri, newLabel }: Renaming): Generator<Edit> {
  yield {
    changes: replacing(open, oldIri, iri),
    label: `Rename ${open.names.label(oldIri)}`,
    operations: [
      {
        operationType: "structuralGraphEdit",
        operationData: { label: "Renamed", value: `${oldIri} → ${iri}` },
      },
    ],
  }
  // Only undefined leaves the label alone; an empty string goes on to `relabel`.
  if (newLabel === undefined) return
  yield {
    changes: relabel(open, iri, newLabel),
    label: `Change label of ${newLabel}`,
    operations: [{ operationType: "updateClassLabel", operationData: { iri, label: newLabel } }],
    isContinuation: true,
  }
}

/** Refuses a rename that would merge two entities, or leave something behind. */
export function checkRename(open: NamedOntology, oldIri: Iri, iri: Iri): void {
  refuseUnfitIri(iri, oldIri)
  // Such a name would become an IRI that nobody means.
  if (!isFullIri(iri) && iri.split(":")[0] !== oldIri.split(":")[0])
    throw new Refusal("invalid", `“${iri}” is a name with a prefix. Write the whole IRI.`)
  if (isStandardIri(oldIri) || isStandardIri(iri))
    throw new Refusal("invalid", "Entities of the standard vocabulary cannot be renamed.")
  // An import is not changed by the rename, so its statements would stay with the old IRI and
  // split the entity in two.
  const importing = open.imports.find(({ ontology }) => ontology.kindsOf(oldIri).length > 0)
  if (importing)
    throw new Refusal(
      "conflict",
      `The imported ontology ${importing.iri} names ${open.names.label(oldIri)} too and would keep the old IRI.`,
    )
  // An IRI that only has annotations counts as taken too, or those would pass to the renamed
  // entity.
  const isTaken =
    open.names.kindsOf(iri).length > 0 || open.ontology.find("AnnotationAssertion", "subject", iri).length > 0
  // An unchanged IRI is naturally in use. It is let through so that an edit can change the label
  // only.
  if (isTaken && iri !== oldIri) throw new Refusal("conflict", "An entity with this IRI already exists.")
}

function replacing(open: NamedOntology, oldIri: Iri, iri: Iri): AxiomChanges {
  checkRename(open, oldIri, iri)
  // Axioms of the header types are left as they are, even where they name the old IRI.
  const removed = open.ontology.naming(oldIri).filter(({ type }) => !headerTypes.includes(type))
  if (removed.length === 0) throw new Refusal("missing", "This entity does not exist any more.")
  // Comes after the check for existence, so that giving only a new label to an entity that is gone
  // is refused as well.
  if (oldIri === iri) return { added: [], removed: [] }
  const kinds = open.ontology.kindsOf(oldIri)
  // Comments move along with the axioms, but are added only now: an entity of which nothing but
  // comments is left counts as missing above.
  const said = [...removed, ...open.ontology.commentsOf(oldIri)]
  // Each statement is removed in its old form and added with the new IRI. The old IRI's
  // declarations are listed for removal by kind, so that none of them stays behind.
  return withNewNodeNames(open.ontology, {
    added: said.map(axiom => replaceIri(axiom, oldIri, iri)),
    removed: [...said, ...kinds.map(kind => ({ type: "Declaration" as const, kind, entity: oldIri }))],
  })
}
