import type { AppliedChange } from "../../protocol/changes.ts"
import { type Axiom, type AxiomChanges, type Iri, isLogicalAxiom } from "../owl/axioms.ts"
import { isAbsoluteIri } from "../owl/isAbsoluteIri.ts"
import { isStandardIri, offeredAnnotationProperties } from "../owl/vocabulary.ts"
import { Refusal } from "../Refusal.ts"
import type { Edit } from "../store/ChangeSet.ts"
import { localName } from "../store/EntityIndex.ts"
import type { NamedOntology, OpenOntology } from "../store/OpenOntology.ts"
import type { User } from "../store/User.ts"
import { commitLarge, isUsedOften } from "./commitLarge.ts"
import { deletionRules } from "./deleting.ts"
import { type EditOp, type EditRule, sentFields } from "./EditRule.ts"
import { editRules, isEditType } from "./editRules.ts"
import { isFullIri, newIri } from "./naming.ts"
import { relateAllDisjoint } from "./relatingClasses.ts"

/** So many are made before anybody notices. */
const mostOps = 500

/** Makes typed edits, one on top of the other, as one change set: all of them or none. */
export async function applyOps(
  open: OpenOntology,
  ops: readonly EditOp[],
  user: User,
): Promise<AppliedChange | undefined> {
  const first = ops[0] && subjectOf(open, ops[0])
  const origin = {
    user,
    ...(first && { entityIri: first.iri, entityLabel: first.name }),
    ...(first &&
      isReplacement(ops) && { label: `${titleOf(ops[0])?.replace("Delete", "Change")} ${first.name}` }),
  }
  const isLarge =
    (ops.length > mostOps && !allDisjoint(ops)) ||
    ops.some(({ type, iri }) => type in deletionRules && isUsedOften(open, iri))
  return isLarge ? commitLarge(open, { ops }, origin) : open.commitAll(editsOf(open, ops), origin)
}

function titleOf(op: EditOp | undefined): string | undefined {
  return op && isEditType(op.type) ? editRules[op.type].title : undefined
}

/** The page replaces a statement by taking the old one away and adding the new one. */
function isReplacement(ops: readonly EditOp[]): boolean {
  const [old, replacement] = ops
  return (
    ops.length === 2 &&
    old?.iri === replacement?.iri &&
    /^(delete|remove)/.test(old?.type ?? "") &&
    /^add/.test(replacement?.type ?? "")
  )
}

/** What was said about the old statement is said about the new one. */
function withAnnotationsOf(old: readonly Axiom[], { added, removed }: AxiomChanges): AxiomChanges {
  const annotations = old.flatMap(axiom => ("annotations" in axiom && axiom.annotations) || [])
  if (annotations.length === 0) return { added, removed }
  return { added: added.map(axiom => (isLogicalAxiom(axiom) ? { ...axiom, annotations } : axiom)), removed }
}

/** The classes of which the page sends every pair as disjoint, which is one statement about all of them. */
function allDisjoint(ops: readonly EditOp[]): readonly Iri[] | undefined {
  const isPair = ({ type, iri, target }: EditOp) =>
    type === "addDisjointWith" && isFullIri(iri) && isFullIri(target) && iri !== target
  if (ops.length < 3 || !ops.every(isPair)) return undefined
  const classes = [...new Set(ops.flatMap(({ iri, target }) => [iri, target]))]
  const pairs = new Set(ops.map(({ iri, target }) => [iri, target].toSorted().join(" ")))
  return pairs.size === (classes.length * (classes.length - 1)) / 2 ? classes : undefined
}

export function* editsOf(open: NamedOntology, ops: readonly EditOp[]): Generator<Edit> {
  const disjoint = allDisjoint(ops)
  if (disjoint) {
    for (const iri of disjoint) checkSubject(open, { type: "addDisjointWith", iri })
    const value = disjoint.map(iri => open.names.label(iri)).join(", ")
    yield {
      label: `Make ${disjoint.length} classes disjoint`,
      changes: relateAllDisjoint(open, disjoint),
      operations: [
        { operationType: "addDisjointWith", operationData: { iri: disjoint[0], target: value, value } },
      ],
    }
    return
  }
  let replaced: readonly Axiom[] = []
  for (const op of ops) {
    const rule: EditRule | undefined = isEditType(op.type) ? editRules[op.type] : undefined
    if (!rule) throw new Refusal("invalid", `There is no edit “${op.type}”.`)
    checkSubject(open, op)
    const subject = subjectOf(open, op)
    const value = rule.value?.(open, op)
    const changes = withAnnotationsOf(replaced, rule.changes(open, op))
    if (isReplacement(ops)) replaced = changes.removed
    yield {
      label: `${rule.title} ${subject.name}`,
      changes,
      operations: [
        {
          operationType: op.type,
          operationData: {
            ...sentFields(op),
            ...(op.type.startsWith("create") && { iri: subject.iri }),
            ...(value !== undefined && { value }),
          },
        },
      ],
    }
  }
}

/** Whom an edit is about, as the history names it. */
function subjectOf(open: NamedOntology, op: EditOp): { iri: Iri; name: string } {
  if (op.iri === "") throw new Refusal("invalid", "An edit has to say whom it is about.")
  if (op.type.startsWith("create")) {
    const iri = newIri(open, op.iri)
    return { iri, name: op.label !== "" && !isFullIri(op.label) ? op.label : localName(iri) }
  }
  const iri = op.iri.startsWith("_:") && op.ancestorIri !== "" ? op.ancestorIri : op.iri
  return { iri, name: open.names.label(iri) }
}

/** What an edit adds to or changes has to be there still; what is deleted may be gone already. */
function checkSubject({ names, ontology }: NamedOntology, { type, iri }: Pick<EditOp, "type" | "iri">): void {
  if (type.startsWith("create") || names.kindsOf(iri).length > 0) return
  if (!iri.startsWith("_:") && !isAbsoluteIri(iri)) throw new Refusal("invalid", `“${iri}” is no IRI.`)
  const isOffered = isStandardIri(iri) || offeredAnnotationProperties.includes(iri)
  if (/^(add|update)/.test(type) && !isOffered && ontology.naming(iri).length === 0)
    throw new Refusal("conflict", `${localName(iri)} does not exist any more.`)
}
