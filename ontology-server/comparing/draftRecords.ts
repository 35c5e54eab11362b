/*
 * Turns the differences between a draft and the shared ontology into the plain records that
 * clients receive: what the draft changed, what a pull would bring, and what must be decided
 * before publishing. The exported record builders start from compareDraft, pick the differences
 * they need and let describeDifference put them into words. Throughout, "mine" is the draft and
 * "theirs" the shared ontology, so swapping the two would turn each record round. Nothing is
 * stored here and neither ontology is changed.
 */
import type {
  DraftDiff,
  EntityChange,
  HeaderChange,
  PublishConflict,
  PullAnalysis,
  PulledItem,
} from "../../protocol/comparison.ts"
import { compare as inOrder } from "../owl/entityBlocks.ts"
import { Ontology } from "../owl/Ontology.ts"
import { OntologyHeader } from "../store/OntologyHeader.ts"
import type { NamedOntology } from "../store/OpenOntology.ts"
import { compare, type Difference, isAny } from "./compare.ts"
import { type Description, describeDifference, textOf } from "./describeDifference.ts"
import { type HeaderField, headerFields, type Item, otherAxioms } from "./itemOf.ts"

/** A draft beside the ontology that everybody shares. */
export interface ComparedDraft {
  readonly draft: NamedOntology
  readonly shared: NamedOntology
  /** The numbers of the axioms that the draft has changed since it last knew the shared ontology, and of those changed there. */
  readonly mine: ReadonlySet<number>
  /**
   * Also holds numbers of axioms that the shared ontology no longer states; formerTexts needs
   * these to find what was removed.
   */
  readonly theirs: ReadonlySet<number>
}

export function compareDraft({ draft, shared, mine, theirs }: ComparedDraft): readonly Difference[] {
  return compare({ ontology: draft.ontology, changed: mine }, { ontology: shared.ontology, changed: theirs })
}

/**
 * The position is the sort rank in draftDiff. A kind missing here would get -1 from indexOf and
 * come before all others.
 */
const kindOrder: readonly Description["kind"][] = [
  "class",
  "objectProperty",
  "dataProperty",
  "annotationProperty",
  "individual",
  "datatype",
  "other",
]

/** What the draft has changed. */
export function draftDiff(compared: ComparedDraft): DraftDiff {
  const sides = { mine: compared.draft, theirs: compared.shared }
  // Kept whole, because publicChangedSinceDraft must also see differences in which the draft has
  // no part.
  const differences = compareDraft(compared)
  const own = differences
    .filter(({ mine }) => isAny(mine))
    .map(difference => ({ ...difference, description: describeDifference(sides, difference) }))
  const others = own.find(({ item }) => item === otherAxioms)?.mine
  // Both lists are empty when the draft changed no axiom outside entities and header, so the
  // counts become 0.
  const { added = [], removed = [] } = others ?? {}
  return {
    available: true,
    baselineLost: false,
    publicChangedSinceDraft: differences.some(({ theirs }) => isAny(theirs)),
    conflictCount: differences.filter(({ isConflict }) => isConflict).length,
    changes: own
      .flatMap(({ removedBy, description }) => entityChange(description, removedBy) ?? [])
      .sort(
        (one, other) =>
          kindOrder.indexOf(one.kind) - kindOrder.indexOf(other.kind) ||
          inOrder(one.entityLabel ?? "", other.entityLabel ?? ""),
      ),
    header: own.flatMap(({ description }) => headerChange(description, compared) ?? []),
    otherAxioms: {
      added: added.length,
      removed: removed.length,
      items: [
        ...added.map(axiom => ({ axiom: textOf(sides, axiom), change: "added" as const })),
        ...removed.map(axiom => ({ axiom: textOf(sides, axiom), change: "removed" as const })),
      ],
    },
  }
}

function entityChange(
  { item, label, kind, mine, theirs, isConflict }: Description,
  removedBy: Difference["removedBy"],
): EntityChange | undefined {
  // The caller's flatMap drops undefined; header fields and remaining axioms have their own places
  // in the diff.
  if (kind === "header" || kind === "other_axioms") return undefined
  // The order of the tests matters: an empty "mine" means removed, whatever the other side has.
  // With two texts in "mine" and none in "theirs" the change is "added", but "changed" if
  // removedBy is set, since the entity is then missing because somebody removed it.
  return {
    entityIri: item,
    entityLabel: label,
    kind,
    change: mine.length === 0 ? "removed" : theirs.length === 0 && !removedBy ? "added" : "changed",
    yourAxioms: mine,
    publicAxioms: theirs,
    conflict: isConflict,
  }
}

function headerChange(
  { field, mine, theirs, isConflict }: Description,
  compared: ComparedDraft,
): HeaderChange | undefined {
  if (!field) return undefined
  /** An ontology has one IRI of each kind, and lists of the rest. */
  const valueIn = (texts: readonly string[]) =>
    field === "ontologyIri" || field === "versionIri" ? texts[0] : texts
  // For an IRI field, no text gives undefined; for a list field it gives an empty list.
  return {
    field,
    baselineValue: valueIn(formerTexts(compared, field)),
    yourValue: valueIn(mine),
    publicValue: valueIn(theirs),
    conflict: isConflict,
  }
}

/** What stood in a field of the header when the draft last knew the shared ontology. */
function formerTexts({ draft, shared, theirs }: ComparedDraft, field: HeaderField): readonly string[] {
  const type = headerFields[field]
  const changed = Ontology.of([...theirs].map(node => shared.ontology.read(node)))
  // Works backwards from the present: drops what was added since and puts back what was removed.
  // If the imports are now A and C, and "theirs" holds B and C, then C goes, B returns, and the
  // result is A and B.
  return [
    ...OntologyHeader.of(shared)
      .statements(type)
      .filter(statement => !changed.has(statement)),
    ...[...changed.axioms(type)].filter(statement => !shared.ontology.has(statement)),
  ].map(statement => textOf({ mine: draft, theirs: shared }, statement))
}

/** What a pull brings into the draft, and what its author has to choose. */
export function pullAnalysis(compared: ComparedDraft): PullAnalysis {
  const { draft, shared } = compared
  const differences = compareDraft(compared)
  const pulled = (wanted: readonly Difference[]) =>
    wanted.map((difference): PulledItem => {
      const description = describeDifference({ mine: draft, theirs: shared }, difference)
      const { item, label, kind, field, mine, theirs, isConflict } = description
      const isEntity = kind !== "header" && kind !== "other_axioms"
      // An empty side is left out instead of sent as an empty string. An entity without texts in
      // the draft is "public_only", but "different" when it is in conflict.
      return {
        entityIri: item,
        entityLabel: label,
        kind: !isEntity ? kind : mine.length === 0 && !isConflict ? "public_only" : "different",
        ...(field && { field }),
        ...(mine.length > 0 && { yourAxioms: mine.join("\n") }),
        ...(theirs.length > 0 && { publicAxioms: theirs.join("\n") }),
      }
    })
  // Without the test of removedBy, an entity deleted from the shared ontology would count as one
  // that only the draft has.
  const isOnlyInDraft = ({ item, removedBy }: Difference) =>
    !removedBy && draft.ontology.kindsOf(item).length > 0 && shared.ontology.kindsOf(item).length === 0
  // A difference lands in one of the two lists at most; what only the draft changed, without
  // conflict, is in neither.
  return {
    safeChanges: pulled(differences.filter(({ theirs, isConflict }) => isAny(theirs) && !isConflict)),
    conflicts: pulled(differences.filter(({ isConflict }) => isConflict)),
    draftOnlyCount: differences.filter(isOnlyInDraft).length,
    baselineLost: false,
    directCompare: false,
  }
}

/** What has to be chosen before publishing. `changedBy` knows who changed an item last in the shared ontology. */
export function publishConflicts(
  compared: ComparedDraft,
  changedBy: (item: Item) => string | undefined,
): readonly PublishConflict[] {
  const sides = { mine: compared.draft, theirs: compared.shared }
  return compareDraft(compared)
    .filter(({ isConflict }) => isConflict)
    .map(difference => {
      const { item, label, mine, theirs } = describeDifference(sides, difference)
      // Conflicts in the header or the remaining axioms are listed too, so entityIRI can be an
      // item such as "header:imports". Here a side without axioms gives an empty string.
      return {
        entityIRI: item,
        entityLabel: label,
        changedBy: changedBy(item),
        yourAxioms: mine.join("\n"),
        mainAxioms: theirs.join("\n"),
      }
    })
}
