/*
 * Turns edits of a class's superclasses, equivalents and disjoint classes into axioms to add and
 * remove, and leaves applying them to the caller. The rules read the other side from the edit,
 * then hand it to `relate` to state it, or look up the row and hand that to `retractRow`; an
 * update does both and joins them with `replace`. A superclass is one axiom per pair, but
 * equivalence and disjointness may share an axiom among many classes, so ending one pair there
 * means rewriting the axiom for the rest.
 */
import { isSameExpression } from "../entities/axiomId.ts"
import {
  ancestorRows,
  type ClassAxiomType,
  type ClassRow,
  classAxiom,
  classRows,
} from "../entities/classRows.ts"
import type { AxiomChanges, AxiomOf, ClassExpression, Iri } from "../owl/axioms.ts"
import { Refusal } from "../Refusal.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import type { EditOp, EditRule } from "./EditRule.ts"
import { findClassRow } from "./findClassRow.ts"
import { readClass, readIriList, refuseOtherKind } from "./naming.ts"
import { readRestriction } from "./readRestriction.ts"
import { joined, nothing, refuseImported, refuseStale, replace, retract, state } from "./stating.ts"

/** Subclasses, equivalent and disjoint classes, with names and expressions on the other side. */
export const classRelationRules = {
  addSubClassOf: add("Add superclass to", "SubClassOf"),
  deleteSubClassOf: remove("Delete superclass of", "SubClassOf"),
  updateSubClassOf: update("Change superclass of", "SubClassOf"),
  addEquivalentClass: add("Add equivalent class to", "EquivalentTo"),
  deleteEquivalentClass: remove("Delete equivalent class of", "EquivalentTo"),
  updateEquivalentClass: update("Change equivalent class of", "EquivalentTo"),
  addDisjointWith: add("Add disjoint class to", "DisjointWith"),
  deleteDisjointWith: remove("Delete disjoint class of", "DisjointWith"),
  updateDisjointWith: update("Change disjoint class of", "DisjointWith"),
  deleteFromAllDisjointClasses: remove("Delete disjoint class of", "DisjointWith"),
  addIntersection: addExpression("Add condition to", (open, op) =>
    operation(open, "ObjectIntersectionOf", op.value),
  ),
  addUnion: addExpression("Add condition to", (open, op) => operation(open, "ObjectUnionOf", op.value)),
  addObjectRestriction: addExpression("Add restriction to", (open, op) =>
    readRestriction(open, op, "ObjectProperty"),
  ),
  addDataRestriction: addExpression("Add restriction to", (open, op) =>
    readRestriction(open, op, "DataProperty"),
  ),
  deleteObjectRestriction: deleteRestriction("ObjectProperty"),
  deleteDataRestriction: deleteRestriction("DataProperty"),
  addAxiom: {
    title: "Add condition to",
    // Here `value` carries the name of the relation, such as `DisjointWith`, while the update and
    // delete rules use it to find the row.
    changes: (open, { iri, target, value }) =>
      relate(open, typeNamed(value), iri, readOther(open, iri, target)),
  },
} as const satisfies Record<string, EditRule>

/**
 * Whatever is not one of the two names, the empty string included, counts as `SubClassOf`. So
 * `EquivalentClass`, as it stands in the edit types, has to be mapped to `EquivalentTo` before it
 * comes here.
 */
export function typeNamed(name: string): ClassAxiomType {
  return name === "EquivalentTo" || name === "DisjointWith" ? name : "SubClassOf"
}

function add(title: string, type: ClassAxiomType): EditRule {
  return { title, changes: (open, { iri, target }) => relate(open, type, iri, readOther(open, iri, target)) }
}

/**
 * The relation comes from `op.axiomType` and not from the rule, so one rule can state the same
 * expression as a superclass or as an equivalent.
 */
function addExpression(title: string, read: (open: NamedOntology, op: EditOp) => ClassExpression): EditRule {
  return { title, changes: (open, op) => relate(open, typeNamed(op.axiomType), op.iri, read(open, op)) }
}

function remove(title: string, type: ClassAxiomType): EditRule {
  return {
    title,
    // A row that is not found gives no change, where `update` refuses: the deletion has nothing
    // left to do, but an update would lose its old value.
    changes: (open, { iri, target, value }) => {
      const row = findClassRow(open, type, iri, target, value.trim())
      return row ? retractRow(open, iri, row) : nothing
    },
  }
}

function update(title: string, type: ClassAxiomType): EditRule {
  return {
    title,
    // `value` holds the old other side and `target` the new one.
    changes: (open, { iri, target, value }) => {
      const row = findClassRow(open, type, iri, value.trim())
      if (!row) refuseStale()
      const other = readOther(open, iri, target)
      // `update` does not pass through `relate`, so it has to make this check itself.
      refuseItself(iri, other)
      // Comes before `retractRow`, so that confirming an imported row without changing it is no
      // conflict.
      if (isSameExpression(row.other, other)) return nothing
      // With A, B and C disjoint in one axiom, changing B to D for A removes that axiom, adds B–C
      // and A–C, and then A–D with the annotations of the old one.
      return replace(retractRow(open, iri, row), classAxiom(type, iri, other))
    },
  }
}

function deleteRestriction(kind: "ObjectProperty" | "DataProperty"): EditRule {
  return {
    title: "Delete restriction of",
    // The row is found by the restriction built from its parts, not by an id, so `axiomType` must
    // name the relation in which the row stands.
    changes: (open, op) => {
      const restriction = readRestriction(open, op, kind)
      const row = findClassRow(open, typeNamed(op.axiomType), op.iri, restriction)
      return row ? retractRow(open, op.iri, row) : nothing
    },
  }
}

/** What somebody has typed, or the condition that a row of this class's editor shows under this id. */
function readOther(open: NamedOntology, iri: Iri, sent: string): ClassExpression {
  // The prefix `_:` marks the id of a row; other text is read as a class.
  if (!sent.startsWith("_:")) return readClass(open, sent)
  const rows = [
    ...classRows(open, iri, "SubClassOf"),
    ...classRows(open, iri, "EquivalentTo"),
    ...classRows(open, iri, "DisjointWith"),
  ]
  // The class's own rows come first, and the ancestors are searched only when none of them
  // matches. An id found in neither place belongs to a row that has changed or gone, hence the
  // refusal.
  return (
    rows.find(({ id }) => id === sent)?.other ??
    ancestorRows(open, iri).find(({ id }) => id === sent)?.condition ??
    refuseStale()
  )
}

/** Puts a class in relation to another one, or to an expression. */
export function relate(
  open: NamedOntology,
  type: ClassAxiomType,
  iri: Iri,
  other: ClassExpression,
): AxiomChanges {
  refuseOtherKind(open, iri, ["Class"])
  refuseItself(iri, other)
  const axiom = classAxiom(type, iri, other)
  // An equivalence or disjointness may be stated within a larger axiom, which `relates` is asked
  // about. A superclass has no such axiom and is left to the check in `state`.
  const isStated = axiom.type !== "SubClassOf" && open.ontology.relates(axiom.type, "classes", axiom.classes)
  return isStated ? nothing : state(open, axiom)
}

/** States that no two of several classes share a member. */
export function relateAllDisjoint(open: NamedOntology, classes: readonly Iri[]): AxiomChanges {
  // Takes the list as it comes: unlike `relate`, it leaves the kinds of the classes and their
  // number to the caller.
  const isStated = open.ontology.relates("DisjointClasses", "classes", classes)
  return isStated ? nothing : { added: [{ type: "DisjointClasses", classes }], removed: [] }
}

function refuseItself(iri: Iri, other: ClassExpression): void {
  // Compares by identity, so it concerns named classes only: an expression that mentions the class
  // within itself passes.
  if (iri === other) throw new Refusal("invalid", "A class cannot be put in relation to itself.")
}

/** Ends the relation that a row of the class editor shows. */
export function retractRow(
  open: NamedOntology,
  iri: Iri,
  { type, other, ontologyIri }: ClassRow,
): AxiomChanges {
  // Must come first, since the steps below look for axioms to remove in the open ontology.
  if (ontologyIri !== undefined) refuseImported(ontologyIri)
  if (type === "SubClassOf") return retract(open, classAxiom(type, iri, other))
  // Several axioms can state the same pair. All that hold both sides are taken, or the relation
  // would outlive its row.
  const shared = open.ontology
    .find(type === "EquivalentTo" ? "EquivalentClasses" : "DisjointClasses", "classes", iri)
    .filter(({ classes }) => classes.some(member => isSameExpression(member, other)))
  return joined(
    ...shared.map(axiom =>
      type === "EquivalentTo" ? withoutMember(axiom, other) : withoutPair(axiom, iri, other),
    ),
  )
}

type SharedAxiom = AxiomOf<"EquivalentClasses" | "DisjointClasses">

/** Takes one class out of an axiom between equals; the last one left says nothing alone. */
function withoutMember(axiom: SharedAxiom, member: ClassExpression): AxiomChanges {
  // The spread below keeps type and annotations. Taking B out of A, B, C leaves A, C; taking it
  // out of A, B leaves one class, so nothing is added.
  const classes = axiom.classes.filter(each => !isSameExpression(each, member))
  return { removed: [axiom], added: classes.length > 1 ? [{ ...axiom, classes }] : [] }
}

/** Ends the disjointness of one pair; all other pairs stay stated. */
function withoutPair(axiom: SharedAxiom, one: Iri, other: ClassExpression): AxiomChanges {
  // Each side is taken out once. Parting A and B in A, B, C, D gives B, C, D and A, C, D, so only
  // the pair A–B is lost.
  return {
    removed: [axiom],
    added: [...withoutMember(axiom, one).added, ...withoutMember(axiom, other).added],
  }
}

function operation(
  open: NamedOntology,
  type: "ObjectIntersectionOf" | "ObjectUnionOf",
  list: string,
): ClassExpression {
  const [first, ...others] = readIriList(open, list, ["Class"])
  if (first === undefined) throw new Refusal("invalid", "Choose at least one class.")
  // One class stands for itself: an intersection or union is built from two operands on.
  return others.length === 0 ? first : { type, operands: [first, ...others] }
}
