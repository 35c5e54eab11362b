import type { AppliedChange } from "../../protocol/changes.ts"
import type { Edit, RecordedOperation } from "../changes/ChangeSet.ts"
import { isNothing } from "../changes/makeChanges.ts"
import { circleIn, standsBelow } from "../changes/obstacleTo.ts"
import { localName } from "../indexes/EntityIndex.ts"
import { type Axiom, type AxiomChanges, type Iri, isOwlAxiom, type OwlAxiom } from "../owl/axioms.ts"
import { isAbsoluteIri } from "../owl/isAbsoluteIri.ts"
import { entityKinds } from "../owl/Ontology.ts"
import { isStandardIri, offeredAnnotationProperties, owl } from "../owl/vocabulary.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import { outdated } from "../store/formerEntities.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { afterRenames } from "./afterRenames.ts"
import { refuseOboIds } from "./annotating.ts"
import { commitLarge, takesLong } from "./commitLarge.ts"
import { deletionRules } from "./deleting.ts"
import { type EditOp, type EditRule, sentFields } from "./EditRule.ts"
import { editRules, isEditType } from "./editRules.ts"
import { isFullIri, newIri } from "./naming.ts"
import { relateAllDisjoint } from "./relatingClasses.ts"
import { refuseStale } from "./stating.ts"
import { refuseReplaced, whoChanged, whoChangedRow, whoReplaced } from "./whoChanged.ts"

/** So many are made before anybody notices. */
const mostOps = 500

/** Makes typed edits, one on top of the other, as one change set: all of them or none. `id` is that of the change set. */
export async function applyOps(
  open: OpenOntology,
  sent: readonly EditOp[],
  user: User,
  id?: string,
): Promise<AppliedChange | undefined> {
  const ops = afterRenames(open, sent)
  refuseOboIds(open, ops)
  const replaced = replacedIn(ops)
  const main = replaced ?? ops[0]
  const subject = main && subjectOf(open, main)
  const origin = {
    user,
    ...(id !== undefined && { id }),
    ...(subject && { entityIri: subject.iri, entityLabel: subject.name }),
    ...(subject && replaced && { label: `${changeTitle(replaced)} ${subject.name}` }),
  }
  const isLarge =
    (ops.length > mostOps && !allDisjoint(ops)) ||
    ops.some(({ type, iri }) => type in deletionRules && takesLong(open, iri))
  let change: AppliedChange | undefined
  try {
    change = await (isLarge ? commitLarge(open, { ops }, origin) : open.commitAll(editsOf(open, ops), origin))
  } catch (error) {
    if (!main) throw error
    if (/Annotation$/.test(main.type)) throw whoChanged(open, main, error)
    const told = replaced ? whoReplaced(open, replaced, error) : error
    throw told === error ? await whoChangedRow(open, main, error) : told
  }
  if (!change && main?.type === "deleteAnnotation" && ops.length === 1) refuseReplaced(open, main)
  return change
}

/** What a statement that is deleted and gets a successor is called in the history. */
function changeTitle({ type }: EditOp): string {
  return isEditType(type) ? editRules[type].title.replace("Delete", "Change") : type
}

/**
 * The page replaces a statement by taking the old one away and adding those that take its place; whom they name for the
 * first time is created before. Gives the edit that takes the old one away.
 */
function replacedIn(ops: readonly EditOp[]): EditOp | undefined {
  const [old, ...others] = ops.filter(({ type }) => !type.startsWith("create"))
  const takesPlace = (op: EditOp) =>
    op.type.startsWith("add") &&
    // Another individual can take the place of one in a class.
    (op.iri === old?.iri || (op.classIri !== "" && op.classIri === old?.classIri))
  return old && /^(delete|remove)/.test(old.type) && others.length > 0 && others.every(takesPlace)
    ? old
    : undefined
}

/** What was said about the old statement is said about the new one. */
function withAnnotationsOf(old: readonly Axiom[], { added, removed }: AxiomChanges): AxiomChanges {
  const annotations = old.flatMap(axiom => ("annotations" in axiom && axiom.annotations) || [])
  const isStatement = (axiom: Axiom): axiom is OwlAxiom => isOwlAxiom(axiom) && axiom.type !== "Declaration"
  if (annotations.length === 0) return { added, removed }
  return { added: added.map(axiom => (isStatement(axiom) ? { ...axiom, annotations } : axiom)), removed }
}

/** What stands nowhere else is shown below owl:Thing, though nothing says so: there is nothing to take away. */
function isOnlyShown(
  { ontology, entities }: NamedOntology,
  { type, iri, target, classIri }: EditOp,
): boolean {
  if (type === "removeClassAssertion")
    return classIri === owl("Thing") && !ontology.hasAny("ClassAssertion", "individual", iri)
  if (type !== "deleteSubClassOf" || target !== owl("Thing")) return false
  const above = ontology.find("SubClassOf", "subClass", iri)
  return (
    entities.isTopLevel(ontology.table.findName(iri)) ||
    above.every(({ superClass }) => typeof superClass !== "string")
  )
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
  const replaced = replacedIn(ops)
  let old: readonly Axiom[] = []
  /** What takes nothing away is no edit, but the history has to know that something was moved. */
  let unsaid: readonly RecordedOperation[] = []
  for (const op of ops) {
    const rule: EditRule | undefined = isEditType(op.type) ? editRules[op.type] : undefined
    if (!rule) throw new Refusal("invalid", `There is no edit “${op.type}”.`)
    checkSubject(open, op)
    const subject = subjectOf(open, op)
    const value = rule.value?.(open, op)
    const changes = withAnnotationsOf(old, rule.changes(open, op))
    if (op === replaced) old = changes.removed
    const circle = replaced && circleIn(changes, open.ontology)
    if (circle)
      throw new Refusal(
        "conflict",
        standsBelow(circle, iri => open.names.label(iri)),
      )
    const operations = [
      ...unsaid,
      {
        operationType: op.type,
        operationData: {
          ...sentFields(op),
          ...(op.type.startsWith("create") && { iri: subject.iri }),
          ...(value !== undefined && { value }),
        },
      },
    ]
    unsaid = []
    if (op === replaced && old.length === 0) {
      // Somebody else has put the same there.
      const isReplaced = (other: EditOp) =>
        isEditType(other.type) && isNothing(editRules[other.type].changes(open, other))
      if (!isOnlyShown(open, op) && ops.slice(ops.indexOf(op) + 1).every(isReplaced)) return
      if (!isOnlyShown(open, op)) refuseStale()
      unsaid = operations
    }
    const title = op === replaced ? changeTitle(op) : rule.title
    yield {
      label: `${title} ${subject.name}`,
      changes,
      // Undone alone, either half would leave something that nobody has made.
      isContinuation: replaced !== undefined && ops.indexOf(op) > ops.indexOf(replaced),
      operations,
    }
  }
}

/** Whom an edit is about, as the history names it. */
function subjectOf(open: NamedOntology, op: EditOp): { iri: Iri; name: string } {
  if (op.type.startsWith("create")) {
    const kind = entityKinds.find(each => each.endsWith(op.type.slice("create".length)))
    const iri = newIri(open, op.iri, kind)
    return { iri, name: op.label !== "" && !isFullIri(op.label) ? op.label : localName(iri) }
  }
  const iri = op.iri.startsWith("_:") && op.ancestorIri !== "" ? op.ancestorIri : op.iri
  return { iri, name: open.names.label(iri) }
}

/** What an edit adds to or changes has to be there still; what is deleted may be gone already. */
function checkSubject({ names, ontology }: NamedOntology, { type, iri }: Pick<EditOp, "type" | "iri">): void {
  if (iri === "") throw new Refusal("invalid", "“iri” is missing.")
  if (type.startsWith("create") || names.kindsOf(iri).length > 0) return
  if (!iri.startsWith("_:") && !isAbsoluteIri(iri)) throw new Refusal("invalid", `“${iri}” is no IRI.`)
  const isOffered = isStandardIri(iri) || offeredAnnotationProperties.includes(iri)
  if (/^(add|update)/.test(type) && !isOffered && ontology.naming(iri).length === 0)
    throw new Refusal("conflict", `${localName(iri)} does not exist any more.`, outdated)
}
