import type { AnnotationLiteral } from "../../protocol/entities.ts"
import { annotationRecord } from "../entities/annotationsOf.ts"
import { axiomId } from "../entities/axiomId.ts"
import { chooseAnnotation } from "../entities/chooseAnnotation.ts"
import { classAxiom } from "../entities/classRows.ts"
import { contentOf } from "../entities/trackedChange.ts"
import { OntologyHeader } from "../indexes/OntologyHeader.ts"
import type { Annotation, Axiom, ClassExpression, Iri } from "../owl/axioms.ts"
import { owl } from "../owl/vocabulary.ts"
import { Refusal } from "../Refusal.ts"
import { outdated } from "../store/formerEntities.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import type { EditOp } from "./EditRule.ts"
import { readRestriction } from "./readRestriction.ts"
import { typeNamed } from "./relatingClasses.ts"

/** Of a long text so much tells what it is about. */
const mostShown = 200

/**
 * Says in place of a refusal who has changed the annotation that an edit replaces, and what it says `now`: another try
 * can replace that. Without an IRI it is said about the ontology. Gives the same error when it is about something else, or when nobody knows.
 */
export function whoChanged(open: OpenOntology, op: AnnotationEdit, error: unknown): unknown {
  if (!(error instanceof Refusal && error.extra.outdated) || !/^(update|delete)Annotation$/.test(op.type))
    return error
  const found = successorOf(open, op)
  if (!found) return error
  const { by, literal } = found
  return literal
    ? new Refusal("conflict", `${nowSays(by, literal)} Confirm again to replace that.`, {
        ...outdated,
        now: { literal },
      })
    : new Refusal("conflict", `${by} deleted this meanwhile. Confirm again to add it anew.`, {
        ...outdated,
        now: {},
      })
}

/** What is gone counts as deleted. But whoever deletes an annotation must hear of it when others have made another one of it. */
export function refuseReplaced(open: OpenOntology, deletion: AnnotationEdit): void {
  const { by, literal } = successorOf(open, deletion) ?? {}
  if (by !== undefined && literal) throw new Refusal("conflict", nowSays(by, literal), outdated)
}

type AnnotationEdit = Pick<EditOp, "type" | "iri" | "property" | "value" | "oldValue">

function nowSays(by: string, { value }: AnnotationLiteral): string {
  const shown = value.length > mostShown ? `${value.slice(0, mostShown)}…` : value
  return `${by} changed this meanwhile. It now says “${shown}”.`
}

/** Who has changed an annotation last, and what it says by now: nothing when it was deleted. */
function successorOf(
  open: OpenOntology,
  { type, iri, ...op }: AnnotationEdit,
): { readonly by: string; readonly literal?: AnnotationLiteral } | undefined {
  const property = open.names.expand(op.property)
  let text: unknown = type === "updateAnnotation" ? op.oldValue : op.value
  let by: string | undefined
  for (const { set } of [...open.history.about(iri)].reverse()) {
    const edits = set.parts
      .flatMap(({ operations }) => operations)
      .map(
        ({ operationType, operationData }) =>
          ({ iri: "", ...operationData, type: operationType.replace("Ontology", "") }) as Partial<EditOp>,
      )
      .filter(edit => edit.iri === iri && open.names.expand(edit.property ?? "") === property)
    const change = edits.find(
      edit =>
        (edit.type === "updateAnnotation" ? edit.oldValue : edit.value) === text &&
        edit.type !== "addAnnotation",
    )
    if (!change) continue
    const successor =
      change.type === "updateAnnotation" ? change : edits.find(edit => edit.type === "addAnnotation")
    text = successor?.value
    by = set.user.name
  }
  const stated: readonly Annotation[] =
    iri === ""
      ? OntologyHeader.of(open).statements("OntologyAnnotation")
      : open.ontology.find("AnnotationAssertion", "subject", iri)
  const now = property && typeof text === "string" ? chooseAnnotation(stated, property, text) : undefined
  if (by === undefined || (text !== undefined && !now)) return undefined
  return { by, ...(now && { literal: annotationRecord(now) }) }
}

/** The same for any other statement that was to be replaced: somebody has put something else in its place, or deleted it. */
export function whoReplaced(open: OpenOntology, { type, iri, ...op }: EditOp, error: unknown): unknown {
  if (!(error instanceof Refusal && error.extra.outdated)) return error
  const adding = type.replace(/^(delete|remove)/, "add")
  let now: Partial<EditOp> | undefined = op
  let by: string | undefined
  for (const { set, undone } of [...open.history.about(iri)].reverse()) {
    const edits = set.parts
      .filter((_, part) => !undone.has(part))
      .flatMap(({ operations }) => operations)
      .map(({ operationType, operationData }): Partial<EditOp> => ({ ...operationData, type: operationType }))
      .filter(edit => edit.iri === iri)
    const next = edits.find(edit => edit.type === adding)
    const isIt = (edit: Partial<EditOp>) => edit.type === type && now !== undefined && saysSame(edit, now)
    // Nothing has said that it was at the top, so nobody had to take that away.
    if (!edits.some(isIt) && !(next && isTop(now))) continue
    now = next
    by = set.user.name
  }
  if (by === undefined) return error
  const refusal = (text: string) => new Refusal("conflict", `${by} ${text}`, outdated)
  if (!now) return refusal("deleted this meanwhile.")
  const other = now.target || now.classIri
  const shown = other ? open.names.label(other) : now.value
  return type === "deleteSubClassOf"
    ? refusal(`moved this below “${shown}” meanwhile.`)
    : refusal(`changed this meanwhile. It now says “${shown}”. Open it again to change that.`)
}

/** So many steps back at most: no dialog stays open for longer. */
const mostSteps = 100

/** The same for a row of the class editor, however it was edited: as a text, or as a restriction in its parts. */
export async function whoChangedRow(open: OpenOntology, op: EditOp, error: unknown): Promise<unknown> {
  const id = error instanceof Refusal && error.extra.outdated ? rowMeant(open, op) : undefined
  if (id === undefined) return error
  let steps = 0
  for (const entry of open.history.about(op.iri)) {
    if (++steps > mostSteps) break
    const content = (await contentOf(open, entry)).filter((_, part) => !entry.undone.has(part))
    const old = content.flatMap(({ removed }) => removed).find(axiom => axiomId(axiom) === id)
    if (!old) continue
    const by = entry.set.user.name
    const latter = content.flatMap(({ added }) => added).find(({ type }) => type === old.type)
    if (!latter) return new Refusal("conflict", `${by} deleted this meanwhile.`, outdated)
    const other = open.ontology.has(latter) && otherSide(latter, op.iri)
    const now = other ? ` It now says “${open.names.expression(other)}”.` : ""
    return new Refusal(
      "conflict",
      `${by} changed this meanwhile.${now} Open it again to change that.`,
      outdated,
    )
  }
  return error
}

/** The id of the row that an edit replaces. */
function rowMeant(open: OpenOntology, op: EditOp): string | undefined {
  const { type, iri, value } = op
  if (type === "deleteObjectRestriction" || type === "deleteDataRestriction") {
    const kind = type === "deleteObjectRestriction" ? "ObjectProperty" : "DataProperty"
    return axiomId(classAxiom(typeNamed(op.axiomType), iri, readRestriction(open, op, kind)))
  }
  if (!/^update(SubClassOf|EquivalentClass|DisjointWith)$/.test(type)) return undefined
  const rowType = type === "updateEquivalentClass" ? "EquivalentTo" : typeNamed(type.slice("update".length))
  return value.startsWith("_:") ? value : axiomId(classAxiom(rowType, iri, value))
}

function otherSide(axiom: Axiom, iri: Iri): ClassExpression | undefined {
  if (axiom.type === "SubClassOf") return axiom.superClass
  return "classes" in axiom ? axiom.classes.find(each => each !== iri) : undefined
}

function saysSame(one: Partial<EditOp>, other: Partial<EditOp>): boolean {
  const fields = ["target", "classIri", "property", "restrictionType", "cardinality", "axiomType"] as const
  return (
    fields.every(field => (one[field] ?? "") === (other[field] ?? "")) &&
    // Beside a target it is only how people read that.
    (one.target || one.classIri ? true : one.value === other.value)
  )
}

function isTop(op: Partial<EditOp> | undefined): boolean {
  return op?.target === owl("Thing") || op?.classIri === owl("Thing")
}
