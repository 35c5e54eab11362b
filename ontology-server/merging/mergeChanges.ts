import type { ConflictAction, ConflictResolutions, MergeStrategy } from "../../protocol/routes/merging.ts"
import {
  type Axiom,
  type AxiomChanges,
  type CommentLine,
  type EntityKind,
  type Iri,
  isOwlAxiom,
  wholeFile,
} from "../owl/axioms.ts"
import { inComment, inHead } from "../owl/comments.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { replaceIris } from "../owl/replaceIri.ts"
import { oboInOwl } from "../owl/vocabulary.ts"
import { atOnce } from "../timeSlices.ts"
import { findOverlap, type Overlap, type SharedEntity } from "./sharedEntities.ts"

export interface MergeChoices {
  readonly strategy: MergeStrategy
  readonly renameSuffix: string
  readonly resolutions: ConflictResolutions
}

/** What a merge makes of an ontology. */
export interface Merge {
  readonly changes: AxiomChanges
  /** The source's entities that came in under new names. */
  readonly copies: ReadonlyMap<Iri, { readonly iri: Iri; readonly kind: EntityKind }>
  readonly settled: number
}

const oboIds: ReadonlySet<Iri> = new Set([oboInOwl("id"), oboInOwl("shorthand")])

export const defaultSuffix = "_imported"

const usualActions: Readonly<Record<Exclude<MergeStrategy, "MANUAL_RESOLUTION">, ConflictAction>> = {
  SIMPLE_UNION: "MERGE",
  REPLACE_DUPLICATES: "KEEP_SOURCE",
  KEEP_BOTH: "RENAME_SOURCE",
}

/** In conflict are entities that both describe, and differently. */
export function conflictsIn({ entities }: Overlap): readonly SharedEntity[] {
  return entities.filter(({ isSame }) => !isSame)
}

export const entityTypeOf = (kind: EntityKind) => (kind === "NamedIndividual" ? "Individual" : kind)

/**
 * Brings all of `source` into `target`, but for what the choices say of entities that both describe. The target keeps its IRI, its version
 * and its annotations.
 */
export function mergeChanges(source: Ontology, target: Ontology, choices: MergeChoices): Merge {
  const overlap = atOnce(findOverlap(source, target))
  const { known, entities } = overlap
  const chosen = new Map<SharedEntity, ConflictAction>()
  const suffixes = new Map<Iri, string>()
  for (const entity of entities) {
    const { iri, kind, isSame } = entity
    const { strategy, renameSuffix, resolutions } = choices
    const own = strategy === "MANUAL_RESOLUTION" ? resolutions[`${iri}::${entityTypeOf(kind)}`] : undefined
    const usual = strategy === "MANUAL_RESOLUTION" ? "SKIP" : usualActions[strategy]
    const action = own?.action ?? usual
    // Copies of what is the same on both sides are only asked for by "keep both".
    if (isSame && strategy !== "KEEP_BOTH") continue
    if (action === "RENAME_SOURCE" && (kind === "AnnotationProperty" || kind === "Datatype")) continue
    chosen.set(entity, action)
    if (action === "RENAME_SOURCE") suffixes.set(iri, own?.renameSuffix || renameSuffix || defaultSuffix)
  }

  const names = new Map<Iri, Iri>()
  const copies = new Map<Iri, { readonly iri: Iri; readonly kind: EntityKind }>()
  const given = new Set<Iri>()
  const isTaken = (iri: Iri) =>
    target.naming(iri).length > 0 || source.naming(iri).length > 0 || given.has(iri)
  for (const [{ iri, kind }, action] of chosen) {
    if (action !== "RENAME_SOURCE" || names.has(iri)) continue
    const wanted = iri + suffixes.get(iri)
    let free = wanted
    for (let number = 2; isTaken(free); number++) free = `${wanted}${number}`
    given.add(free)
    names.set(iri, free)
    copies.set(iri, { iri: free, kind })
  }
  for (const [blank, free] of newBlankNames(source, target, known)) names.set(blank, free)

  const left = new Set<number>()
  /** Those that stay as the target has them. */
  const kept = new Set<Iri>()
  const replaced = new Set<number>()
  for (const [entity, action] of chosen) {
    if (action === "KEEP_TARGET" || action === "SKIP") {
      kept.add(entity.iri)
      for (const axiom of entity.source) left.add(axiom)
    }
    // Where the source's entity comes in under a new name, nothing takes this one's place.
    if (action === "KEEP_SOURCE" && !names.has(entity.iri))
      for (const axiom of entity.target) replaced.add(axiom)
  }
  const renamed = new Set([...names.keys()].flatMap(name => source.nodesNaming(source.table.findName(name))))

  const prefixes = new Set([...target.axioms("Prefix")].map(({ prefix }) => prefix))
  const ownIris = new Set([...target.axioms("OntologyIri")].map(({ iri }) => iri))
  const comesAlong = (axiom: Axiom) => {
    if (axiom.type === "Prefix") return !prefixes.has(axiom.prefix)
    if (axiom.type === "Import") return !ownIris.has(axiom.iri)
    if (axiom.type === "Comment") return !kept.has(axiom.subject)
    // Only one entity can have it.
    if (axiom.type === "AnnotationAssertion" && oboIds.has(axiom.property) && names.has(axiom.subject))
      return false
    return isOwlAxiom(axiom) || axiom.type === "Triple"
  }
  /** Without their annotations: the source may have them with others, or none. */
  const going = new Set([...replaced].map(axiom => target.table.bare(axiom)))
  const stays = (axiom: number) =>
    target.isStated(axiom) || (target.states(axiom) && !going.has(target.table.bare(axiom)))
  const head = [...target.axioms("Comment")].findLast(isInHead)
  const added: Axiom[] = []
  for (const axiom of source.nodes()) {
    if (left.has(axiom)) continue
    const present = known[axiom]!
    if (present >= 0 && !renamed.has(axiom) && stays(present)) {
      replaced.delete(present)
      continue
    }
    const read = source.read(axiom)
    if (!comesAlong(read)) continue
    if (renamed.has(axiom)) added.push(replaceIris(read, names))
    else added.push(head && isInHead(read) ? below(head, read) : read)
  }
  return {
    changes: { added, removed: [...replaced].map(axiom => target.read(axiom)) },
    copies,
    settled: [...chosen].filter(([{ isSame }, action]) => !isSame && action !== "SKIP").length,
  }
}

function isInHead(axiom: Axiom): axiom is CommentLine {
  return axiom.type === "Comment" && axiom.subject === wholeFile && !!axiom.near?.split("\n").includes(inHead)
}

/** The merged text begins as the target's own. */
function below({ copy, text }: CommentLine, line: CommentLine): CommentLine {
  const { near = "" } = line
  return near.startsWith(inComment) || near.startsWith("after ")
    ? line
    : { ...line, near: `after ${copy} ${text}\n${near}` }
}

/** Nodes without a name are called alike in different files, and are not the same for that. */
function newBlankNames(source: Ontology, target: Ontology, known: Int32Array): ReadonlyMap<Iri, Iri> {
  const names = new Map<Iri, Iri>()
  for (const name of source.table.names()) {
    const blank = source.table.nameAt(name)
    if (!blank.startsWith("_:") || target.naming(blank).length === 0) continue
    const isSame = source.nodesNaming(name).every(axiom => known[axiom]! >= 0 && target.states(known[axiom]!))
    if (isSame) continue
    let free = `${blank}m`
    while (target.naming(free).length > 0 || source.naming(free).length > 0) free += "m"
    names.set(blank, free)
  }
  return names
}
