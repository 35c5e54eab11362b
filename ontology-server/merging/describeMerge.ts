/*
 * Puts a merge into words and figures, before and after it is made. `analyzeMerge` compares two
 * ontologies without changing either, and describes each entity they define differently, along
 * with the hierarchy above it. Once `mergeChanges` has run, `copiesOf` and `summaryOf` tell from
 * its result what came in. Names of entities are looked up in whichever ontology knows them, so
 * the summary needs the target as it was before the merge. Long lists are cut to the limits below.
 */
import type { Beneath, MergeAnalysis, MergeConflict, MergeCopy } from "../../protocol/routes/merging.ts"
import { itemOf, otherAxioms } from "../comparing/itemOf.ts"
import { axiomText } from "../entities/axiomText.ts"
import { entityWord } from "../entities/writeWithNames.ts"
import { AxiomTable } from "../owl/AxiomTable.ts"
import type { AxiomChanges, EntityKind, Iri } from "../owl/axioms.ts"
import { withoutComments } from "../owl/comments.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { isStandardIri } from "../owl/vocabulary.ts"
import { NamedOntology } from "../store/NamedOntology.ts"
import type { Steps } from "../timeSlices.ts"
import { conflictsIn, entityTypeOf, type Merge } from "./mergeChanges.ts"
import { findOverlap, type SharedEntity } from "./sharedEntities.ts"

/** Nobody reads more; a class may stand in very many axioms. */
const mostLines = 100
/**
 * Conflicts beyond these are still listed, but with “…” for both definitions.
 */
const mostTexts = 2_000
/**
 * Applies to each action of each kind, while the counts stay whole: 120 added classes give 100
 * names and an `addedCount` of 120.
 */
const mostNames = 100
const mostCopies = 500

/**
 * The version is left out because nothing here knows which one the target is at.
 */
export type Analysis = Omit<MergeAnalysis, "targetVersion">

/** What two ontologies have, and where they disagree. */
export function* analyzeMerge(source: Ontology, other: NamedOntology): Steps<Analysis> {
  // `other` may come from the thread's own copy, so only its content counts here.
  const target = other.ontology
  const overlap = yield* findOverlap(source, target)
  const conflicts = conflictsIn(overlap)
  const sides = { source: new NamedOntology(source), target: other }
  const textOf = (open: NamedOntology, axioms: readonly number[]) => {
    // Cut before the axioms are read and written out: of 250, only 100 are turned into text,
    // followed by “… and more”.
    const lines = axioms.slice(0, mostLines).map(axiom => axiomText(open, open.ontology.read(axiom)))
    return [...lines, ...(axioms.length > mostLines ? ["… and more"] : [])].join("\n")
  }
  // `place` is the index that `map` passes. A difference that leaves the logic the same is only of
  // medium severity.
  const describe = ({ iri, kind, isSameLogic, ...axioms }: SharedEntity, place: number): MergeConflict => ({
    entityIRI: iri,
    entityType: entityTypeOf(kind),
    conflictType: "DIFFERENT_DEFINITION",
    severity: isSameLogic ? "MEDIUM" : "HIGH",
    sourceDefinition: place < mostTexts ? textOf(sides.source, axioms.source) : "…",
    targetDefinition: place < mostTexts ? textOf(sides.target, axioms.target) : "…",
  })
  // A set, since one IRI may be in conflict as several kinds of entity.
  const iris = new Set(conflicts.map(({ iri }) => iri))
  const count = ({ entities }: NamedOntology, kind: EntityKind) => entities.entities(kind).length
  const countProperties = (side: NamedOntology) => {
    const annotating = side.entities.entities("AnnotationProperty").map(name => side.entities.iriOf(name))
    // Annotation properties with standard IRIs belong to neither ontology, so they would only
    // swell the figure.
    const own = annotating.filter(iri => !isStandardIri(iri))
    return count(side, "ObjectProperty") + count(side, "DataProperty") + own.length
  }
  return {
    sourceClassCount: count(sides.source, "Class"),
    sourcePropertyCount: countProperties(sides.source),
    sourceIndividualCount: count(sides.source, "NamedIndividual"),
    targetClassCount: count(sides.target, "Class"),
    targetPropertyCount: countProperties(sides.target),
    targetIndividualCount: count(sides.target, "NamedIndividual"),
    conflicts: overlap.isSame ? [repeatedUpload(source, target)] : conflicts.map(describe),
    classHierarchy: beneath([source, target], iris, function* (ontology, iri) {
      // A superclass that is an expression and not a name has no place in the tree, so it is
      // skipped.
      for (const { superClass } of ontology.find("SubClassOf", "subClass", iri))
        if (typeof superClass === "string") yield superClass
    }),
    propertyHierarchy: beneath([source, target], iris, function* (ontology, iri) {
      for (const type of ["SubObjectPropertyOf", "SubDataPropertyOf", "SubAnnotationPropertyOf"] as const)
        for (const { superProperty } of ontology.find(type, "subProperty", iri))
          if (typeof superProperty === "string") yield superProperty
    }),
  }
}

/**
 * Stands in for the list of conflicts when both sides are the same. An ontology without an IRI
 * gives an empty one here.
 */
function repeatedUpload(source: Ontology, target: Ontology): MergeConflict {
  const [own] = target.axioms("OntologyIri")
  return {
    entityIRI: own?.iri ?? "",
    entityType: "Ontology",
    conflictType: "IDENTICAL_FILE_UPLOAD",
    severity: "LOW",
    sourceDefinition: `${source.size} axioms`,
    targetDefinition: `${target.size} axioms`,
  }
}

/** Only what leads to one of these entities. */
function beneath(
  ontologies: readonly Ontology[],
  entities: ReadonlySet<Iri>,
  parentsIn: (ontology: Ontology, iri: Iri) => Iterable<Iri>,
): Beneath {
  // From each parent to its children, found by walking upwards. With C in conflict, C under B and
  // B under A, it ends as B: [C] and A: [B].
  const lists = new Map<Iri, Set<Iri>>()
  // A set takes each name once, so the walk ends even where classes lie beneath each other in a
  // circle.
  const waiting = new Set(entities)
  // It grows while it is gone through.
  for (const iri of waiting)
    for (const ontology of ontologies)
      for (const parent of parentsIn(ontology, iri)) {
        lists.set(parent, (lists.get(parent) ?? new Set()).add(iri))
        waiting.add(parent)
      }
  return Object.fromEntries([...lists].map(([parent, children]) => [parent, [...children]]))
}

/** The copies, for whoever has just merged. */
export function copiesOf({ copies }: Merge, { names }: NamedOntology): readonly MergeCopy[] {
  // `names` must be those of the source, as the former IRI is what has the label.
  return [...copies].slice(0, mostCopies).map(([former, { iri, kind }]) => ({
    kind: entityTypeOf(kind),
    newIri: iri,
    label: names.label(former),
  }))
}

const actions = ["added", "changed", "removed", "copies"] as const

/** What a merge did to which kind of entities, as change notes tell it. `before` is the target as it was. */
export function summaryOf(
  fileName: string,
  { changes, copies }: Merge,
  before: NamedOntology,
  source: NamedOntology,
): { readonly description: string; readonly kinds: readonly object[] } {
  // Comments in the file say nothing about entities, so they are dropped before items are sought.
  const touched = touchedBy(withoutComments(changes))
  // Turned round, from new IRI to former one, because the changes mention only the new.
  const formerNames = new Map([...copies].map(([former, { iri }]) => [iri, former]))
  const kinds = new Map<string, Record<(typeof actions)[number], Iri[]>>()
  for (const item of touched) {
    if (item.startsWith("header:")) continue
    // What the target had before is named as it was there, anything else as the source names it.
    const knower = entityWord(before, item) ? before : source
    const former = formerNames.get(item)
    // Neither ontology knows a copy's new IRI, so its kind is found by the former one. Whatever
    // has no kind goes under “other”.
    const kind = (item !== otherAxioms && entityWord(knower, former ?? item)) || "other"
    const lists = kinds.get(kind) ?? { added: [], changed: [], removed: [], copies: [] }
    kinds.set(kind, lists)
    // A copy counts as such even though its IRI is new; otherwise an entity that the target had is
    // changed, and one it lacked is added.
    lists[former ? "copies" : entityWord(before, item) ? "changed" : "added"].push(
      former ? source.names.label(former) : item === otherAxioms ? "Other axioms" : knower.names.label(item),
    )
  }
  return {
    description: fileName,
    kinds: [...kinds].map(([kind, lists]) => ({
      kind,
      ...Object.fromEntries(
        actions.flatMap(action => [
          [action, lists[action].slice(0, mostNames)],
          [`${action}Count`, lists[action].length],
        ]),
      ),
    })),
  }
}

/**
 * Items are found through a table, and a fresh one keeps these axioms out of the ontologies' own.
 * However many axioms touch an entity, it comes up once.
 */
function touchedBy({ added, removed }: AxiomChanges): ReadonlySet<string> {
  const table = new AxiomTable()
  return new Set([...added, ...removed].map(axiom => itemOf(table, table.intern(axiom))))
}
