import type { ChangeOrigin } from "../changes/ChangeSet.ts"
import { localName } from "../indexes/EntityIndex.ts"
import type { Iri } from "../owl/axioms.ts"
import { Refusal } from "../Refusal.ts"
import type { OpenOntology } from "./OpenOntology.ts"

/** Tells the page that it shows what is no more, so that it reads that again. */
export const outdated = { outdated: true }

/** The IRI that an entity has by now; undefined when it was not renamed, or is gone altogether. */
export function laterIri({ history, names }: OpenOntology, iri: Iri): Iri | undefined {
  const later = history.laterName(iri)
  return later !== undefined && later !== iri && names.kindsOf(later).length > 0 ? later : undefined
}

/**
 * An entity that was deleted or renamed does not come back by being named: whoever names it has not heard of that yet.
 * `strangers` are those that an edit names and nothing here did before.
 */
export function refuseFormer(
  open: OpenOntology,
  strangers: readonly Iri[],
  { entityIri, previousIri }: ChangeOrigin,
): void {
  const histories = [open.history, open.shared.history]
  const former = strangers.find(
    iri =>
      // A renamed entity may get its old IRI back.
      !(iri === entityIri && previousIri !== undefined) &&
      histories.some(history => history.tellsOfEnd(iri) || history.irisOf(iri).length > 1) &&
      !open.imports.some(({ ontology }) => ontology.kindsOf(iri).length > 0),
  )
  if (former === undefined) return
  const isRenamed = laterIri(open, former) !== undefined
  const text = isRenamed ? "was given another IRI meanwhile." : "does not exist any more."
  throw new Refusal("conflict", `${localName(former)} ${text}`, outdated)
}
