import type { Axiom, AxiomChanges, Iri } from "../owl/axioms.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import { entityKinds, Ontology } from "../owl/Ontology.ts"
import { isStandardIri, offeredAnnotationProperties } from "../owl/vocabulary.ts"
import { AxiomDifference } from "./AxiomDifference.ts"
import type { ChangePart, Edit } from "./ChangeSet.ts"
import { isNothing, opposite } from "./makeChanges.ts"
import { refuseUnwritable, refuseWrongValues } from "./refuseUnwritable.ts"
import { withDeclarations } from "./withDeclarations.ts"
import { withOboIds } from "./withOboIds.ts"

export interface MadeEdits {
  readonly parts: readonly ChangePart[]
  readonly made: readonly AxiomChanges[]
  /** Entities that were used without being created, and that the ontology did not know. */
  readonly strangers: readonly Iri[]
}

/** So many entities at most are noted as gone; whoever loses more of them reads everything anew. */
const mostGone = 1_000

/**
 * Makes edits one on top of the other: each is asked for when the one before it is made. Gives what came of those that
 * changed anything; none when they cancel each other. `format` is that of the stored file.
 */
export function makeEdits(
  ontology: Ontology,
  edits: Iterable<Edit>,
  format: OntologyFormat,
  apply: (changes: AxiomChanges) => AxiomChanges,
): MadeEdits {
  const parts: ChangePart[] = []
  const made: AxiomChanges[] = []
  const strangers: Iri[] = []
  let canGoOn = false
  let isKept = false
  for (const { changes, label, operations, forgets, isContinuation, ...edit } of edits) {
    isKept ||= edit.isKept === true
    // A whole text is taken as a file is.
    if (!forgets) strangers.push(...strangersIn(ontology, changes.added))
    const declared = withDeclarations(ontology, changes, format, forgets)
    const change = apply(forgets ? declared : withOboIds(ontology, declared, format))
    if (isNothing(change) && !edit.isKept) {
      canGoOn &&= isContinuation === true
      continue
    }
    if (!forgets) refuseWrongValues(change, ontology)
    const gone = unknownIn(ontology, change.removed)
    const part = { label, operations, ...(gone.length > 0 && gone.length <= mostGone && { gone }) }
    if (isContinuation && canGoOn) {
      const before = made.pop()!
      const total = inTotal([before, change])
      // Made at once, so that new values stand where the old ones did.
      for (const each of [change, before]) apply(opposite(each))
      made.push(apply(total))
      parts.push(joined(parts.pop()!, part))
    } else {
      parts.push(part)
      made.push(change)
    }
    canGoOn = true
  }
  const total = inTotal(made)
  refuseUnwritable(total, format)
  return isNothing(total) && !isKept ? { parts: [], made: [], strangers } : { parts, made, strangers }
}

/** Whom axioms use without creating them, and the ontology does not know. */
export function strangersIn(ontology: Ontology, axioms: readonly Axiom[]): Iri[] {
  const created = new Set(axioms.flatMap(axiom => (axiom.type === "Declaration" ? axiom.entity : [])))
  return unknownIn(ontology, axioms).filter(iri => !created.has(iri))
}

/** What axioms use as entities, and the ontology does not. Words that every ontology can use neither come nor go. */
function unknownIn(ontology: Ontology, axioms: readonly Axiom[]): Iri[] {
  const mentioned = Ontology.of(axioms)
  const entities = new Set(entityKinds.flatMap(kind => [...mentioned.entities(kind)]))
  return [...entities].filter(
    iri =>
      ontology.kindsOf(iri).length === 0 && !isStandardIri(iri) && !offeredAnnotationProperties.includes(iri),
  )
}

function joined(first: ChangePart, { operations, gone = [] }: ChangePart): ChangePart {
  const allGone = [...(first.gone ?? []), ...gone]
  return {
    ...first,
    operations: [...first.operations, ...operations],
    ...(allGone.length > 0 && { gone: allGone }),
  }
}

function inTotal(made: readonly AxiomChanges[]): AxiomChanges {
  const [only, ...others] = made
  if (only && others.length === 0) return only
  const total = AxiomDifference.of(made)
  return { added: [...total.added.axioms()], removed: [...total.removed.axioms()] }
}
