import {
  type DraftDiff,
  draftDiffKindOrder,
  type EntityChange,
  type HeaderChange,
  type PublishConflict,
  type PullAnalysis,
  type PullConflict,
} from "../../protocol/comparison.ts"
import { compareAsRead } from "../../protocol/sortKeyOf.ts"
import { compare, type Difference, isChangedBy, meeting } from "../comparing/compare.ts"
import {
  type Description,
  describeDifference,
  type NamedSides,
  textOf,
} from "../comparing/describeDifference.ts"
import { type HeaderField, headerFieldOf, headerFields, type Item, otherAxioms } from "../comparing/itemOf.ts"
import { type CircleOf, movedInCircle } from "../comparing/movedInCircle.ts"
import { type Side, type SidesUnderOneName, underOneName } from "../comparing/oneName.ts"
import { SideNames } from "../comparing/SideNames.ts"
import { OntologyHeader } from "../indexes/OntologyHeader.ts"
import { kindOf } from "../owl/AxiomTable.ts"
import { Ontology } from "../owl/Ontology.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import type { Steps } from "../timeSlices.ts"

/** A draft beside the ontology that everybody shares. */
export interface ComparedDraft {
  readonly draft: NamedOntology
  readonly shared: NamedOntology
  /** The numbers of the axioms that the draft has changed since it last knew the shared ontology, and of those changed there. */
  readonly mine: ReadonlySet<number>
  readonly theirs: ReadonlySet<number>
  /** Missing when nobody has renamed anything. */
  readonly sides?: SidesUnderOneName
}

export function sidesOf({ draft, shared, mine, theirs, sides }: ComparedDraft): SidesUnderOneName {
  return sides ?? underOneName(draft.ontology, shared.ontology, { mine, theirs }, [])
}

/** Both for people, with what each calls the entities that somebody has renamed. */
export function namedSides(compared: ComparedDraft): NamedSides {
  return { mine: compared.draft, theirs: compared.shared, names: new SideNames(sidesOf(compared).namings) }
}

/** The changes of one side that can meet some of the other, whose new names count as well. */
function* metBy(
  { isNaming }: SidesUnderOneName,
  circleOf: CircleOf,
  one: Side,
  other: Side,
): Steps<ReadonlySet<number>> {
  const met = yield* meeting(one.ontology.table, one.changed, other.changed)
  const isMet = (axiom: number) => isNaming(axiom) || circleOf(axiom) !== undefined
  return new Set([...met, ...[...one.changed].filter(isMet)])
}

/** All in which the draft has changed something, and what others have done that can meet it. */
export function* metDifferences(compared: ComparedDraft): Steps<readonly Difference[]> {
  const sides = sidesOf(compared)
  const { mine, theirs, namings } = sides
  const circleOf = yield* movedInCircle(mine, theirs)
  const met = yield* metBy(sides, circleOf, theirs, mine)
  return yield* compare(mine, { ...theirs, changed: met }, namings, circleOf)
}

/** What people have to decide about. */
export function* conflictsIn(compared: ComparedDraft): Steps<readonly Difference[]> {
  const sides = sidesOf(compared)
  const { mine, theirs, namings } = sides
  const circleOf = yield* movedInCircle(mine, theirs)
  const differences = yield* compare(
    { ...mine, changed: yield* metBy(sides, circleOf, mine, theirs) },
    { ...theirs, changed: yield* metBy(sides, circleOf, theirs, mine) },
    namings,
    circleOf,
  )
  return differences.filter(({ isConflict }) => isConflict)
}

/** The shared ontology says something new that the draft does not. */
export function isBehind({ draft, shared, theirs }: ComparedDraft): boolean {
  for (const node of theirs) if (draft.ontology.isStated(node) !== shared.ontology.isStated(node)) return true
  return false
}

/** Nobody reads more one by one, and no page shows them. */
const mostDifferences = 5_000
/** Only of so many all is told that is said about them. */
const mostDescribed = 1_000

/** What the draft has changed. */
export function* draftDiff(compared: ComparedDraft): Steps<DraftDiff> {
  const sides = namedSides(compared)
  const differences = (yield* metDifferences(compared)).filter(difference => isChangedBy(difference, "mine"))
  const own: (Difference & { readonly description: Description })[] = []
  for (const difference of conflictsFirst(differences).slice(0, mostDifferences)) {
    yield
    own.push({
      ...difference,
      description: describeDifference(sides, difference, own.length < mostDescribed),
    })
  }
  const others = own.find(({ item }) => item === otherAxioms)?.mine
  const { added = [], removed = [] } = others ?? {}
  return {
    available: true,
    baselineLost: false,
    publicChangedSinceDraft: isBehind(compared),
    conflictCount: differences.filter(({ isConflict }) => isConflict).length,
    changes: own
      .flatMap(({ removedBy, description }) => entityChange(description, removedBy) ?? [])
      .sort(
        (one, other) =>
          draftDiffKindOrder.indexOf(one.kind) - draftDiffKindOrder.indexOf(other.kind) ||
          compareAsRead(one.entityLabel ?? "", other.entityLabel ?? ""),
      )
      .concat(differences.length > own.length ? furtherChange(differences.length - own.length) : []),
    header: own.flatMap(({ description }) => headerChange(description, compared) ?? []),
    otherAxioms: {
      added: added.length,
      removed: removed.length,
      items: [
        ...added.map(axiom => ({ axiom: textOf(sides, "mine", axiom), change: "added" as const })),
        ...removed.map(axiom => ({ axiom: textOf(sides, "theirs", axiom), change: "removed" as const })),
      ],
    },
  }
}

function conflictsFirst(differences: readonly Difference[]): readonly Difference[] {
  return [
    ...differences.filter(({ isConflict }) => isConflict),
    ...differences.filter(({ isConflict }) => !isConflict),
  ]
}

/** Stands for all that nobody would read one by one. */
function furtherChange(count: number): EntityChange {
  const entityLabel = `… and ${count.toLocaleString("en")} more`
  return {
    entityIri: "",
    entityLabel,
    kind: "other",
    change: "changed",
    yourAxioms: [],
    publicAxioms: [],
    conflict: false,
  }
}

function entityChange(
  { item, label, kind, mine, theirs, isConflict }: Description,
  removedBy: Difference["removedBy"],
): EntityChange | undefined {
  if (kind === "header" || kind === "other_axioms") return undefined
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
  const { table } = shared.ontology
  const isMeant = (node: number) => table.nodes.kind(table.bare(node)) === kindOf(type)
  const changed = Ontology.of([...theirs].filter(isMeant).map(node => shared.ontology.read(node)))
  return [
    ...OntologyHeader.of(shared)
      .statements(type)
      .filter(statement => !changed.has(statement)),
    ...[...changed.axioms(type)].filter(statement => !shared.ontology.has(statement)),
  ].map(statement => textOf({ mine: draft, theirs: shared }, "theirs", statement))
}

/** What a pull brings into the draft, and what its author has to choose. */
export function* pullAnalysis(compared: ComparedDraft): Steps<PullAnalysis> {
  const { mine, theirs, namings } = sidesOf(compared)
  const sides = namedSides(compared)
  const differences = yield* compare(mine, theirs, namings, yield* movedInCircle(mine, theirs))
  const pulled = (difference: Difference): PullConflict => {
    const { item, label, kind, field, mine, theirs, isConflict } = describeDifference(sides, difference)
    const isEntity = kind !== "header" && kind !== "other_axioms"
    return {
      entityIri: item,
      entityLabel: label,
      kind: !isEntity ? kind : mine.length === 0 && !isConflict ? "public_only" : "different",
      ...(field && { field }),
      ...(mine.length > 0 && { yourAxioms: mine.join("\n") }),
      ...(theirs.length > 0 && { publicAxioms: theirs.join("\n") }),
    }
  }
  const isIn = ({ ontology }: Side, { item, naming }: Difference) =>
    ontology.kindsOf(naming?.name ?? item).length > 0
  const counted = (difference: Difference): PullConflict => ({
    entityIri: difference.item,
    kind: isIn(mine, difference) ? "different" : "public_only",
  })
  const isOnlyInDraft = (difference: Difference) =>
    !difference.removedBy && isIn(mine, difference) && !isIn(theirs, difference)
  const isHeaderOrOther = ({ item }: Difference) => item === otherAxioms || headerFieldOf(item) !== undefined
  const safeChanges: PullConflict[] = []
  const conflicts: PullConflict[] = []
  for (const difference of differences) {
    yield
    if (difference.isConflict) conflicts.push(pulled(difference))
    else if (isChangedBy(difference, "theirs")) {
      const isDescribed = safeChanges.length < mostDescribed || isHeaderOrOther(difference)
      safeChanges.push(isDescribed ? pulled(difference) : counted(difference))
    }
  }
  return {
    safeChanges,
    conflicts,
    draftOnlyCount: differences.filter(isOnlyInDraft).length,
    baselineLost: false,
    directCompare: false,
  }
}

/** What has to be chosen before publishing. `changedBy` knows who changed an item last in the shared ontology. */
export function* publishConflicts(
  compared: ComparedDraft,
  changedBy: (item: Item) => string | undefined,
): Steps<readonly PublishConflict[]> {
  const sides = namedSides(compared)
  const conflicts = yield* conflictsIn(compared)
  return conflicts.map(difference => {
    const { item, label, mine, theirs } = describeDifference(sides, difference)
    return {
      entityIRI: item,
      entityLabel: label,
      changedBy: changedBy(item),
      yourAxioms: mine.join("\n"),
      mainAxioms: theirs.join("\n"),
    }
  })
}
