import type { SearchQuery } from "../../protocol/routes/search.ts"
import { apiClient } from "../core/apiClient.ts"
import { delay } from "../core/delay.ts"
import { fieldIn } from "../core/serverAnswers.ts"
import type { EntityKind } from "../entities/entityItem.ts"
import { findNode, type TreeNode } from "./entityTree.ts"

/** The server's search over all entities of an ontology, loaded or not. */

export const searchEntityTypes = [
  "CLASS",
  "OBJECT_PROPERTY",
  "DATA_PROPERTY",
  "ANNOTATION_PROPERTY",
  "DATATYPE",
  "INDIVIDUAL",
] as const

export type SearchEntityType = (typeof searchEntityTypes)[number]

export const tabToSearchType: Readonly<Record<EntityKind, SearchEntityType>> = {
  Classes: "CLASS",
  ObjectProperties: "OBJECT_PROPERTY",
  DataProperties: "DATA_PROPERTY",
  AnnotationProperties: "ANNOTATION_PROPERTY",
  Datatypes: "DATATYPE",
  Individuals: "INDIVIDUAL",
}

export const searchTypeToTab: Readonly<Record<SearchEntityType, EntityKind>> = {
  CLASS: "Classes",
  OBJECT_PROPERTY: "ObjectProperties",
  DATA_PROPERTY: "DataProperties",
  ANNOTATION_PROPERTY: "AnnotationProperties",
  DATATYPE: "Datatypes",
  INDIVIDUAL: "Individuals",
}

export interface OntologySearchOptions {
  readonly query: string
  readonly types: readonly SearchEntityType[]
  readonly annotations?: boolean
  readonly regex?: boolean
  readonly hideDeprecated?: boolean
  readonly hideBuiltins?: boolean
  readonly limit?: number
  readonly scope?: "active" | "closure"
  readonly caseSensitive?: boolean
  readonly wholeWords?: boolean
  readonly ignoreWhitespace?: boolean
  readonly searchIris?: boolean
  readonly showAll?: boolean
  readonly userId?: string
  readonly draft?: boolean
}

export interface SearchHit {
  readonly id: string
  readonly label: string
  readonly matches?: readonly SearchMatch[]
}

export interface TypedSearchHit extends SearchHit {
  readonly type: SearchEntityType
}

export interface SearchMatch {
  /** "label", "iri" or an annotation. */
  readonly kind: string
  readonly property?: string
  readonly propertyLabel?: string
  readonly value: string
  /** Pairs of offsets into the value: from the first letter to behind the last. */
  readonly ranges?: readonly (readonly [number, number])[]
}

/** A class above a hit, with its depth in the tree. */
export interface ClassAncestor {
  readonly id?: string
  readonly depth: number
}

export interface OntologySearchResult {
  readonly success: boolean
  /** The server cut the hits of some type. */
  readonly truncated: boolean
  /** The server still prepares the ontology: ask again. */
  readonly warming: boolean
  readonly groups: Readonly<Partial<Record<SearchEntityType, readonly SearchHit[]>>>
  readonly classAncestors: readonly ClassAncestor[]
}

/** What is searched for and where, as the user last chose it. */
export interface EntitySearchSettings
  extends Omit<OntologySearchOptions, "limit" | "scope" | "userId" | "draft"> {
  readonly includesImports?: boolean
}

export interface EntitySearchState {
  readonly status: "idle" | "loading" | "warming" | "error"
  readonly error: string
  /** What was found last; it stays while the next search runs. */
  readonly result: OntologySearchResult | null
}

export function buildSearchParams(
  options: OntologySearchOptions,
): SearchQuery & { readonly userId?: string } {
  const { query, types, limit = 50, scope = "active", searchIris, userId } = options
  const onlyWhenSet = (
    ["caseSensitive", "wholeWords", "ignoreWhitespace", "showAll", "draft"] as const
  ).filter(name => options[name])
  return {
    q: query,
    types: types.join(","),
    annotations: options.annotations ?? false,
    regex: options.regex ?? false,
    hideDeprecated: options.hideDeprecated ?? false,
    hideBuiltins: options.hideBuiltins ?? false,
    limit,
    scope,
    ...Object.fromEntries(onlyWhenSet.map(name => [name, true])),
    ...(searchIris === false && { searchIris }),
    ...(userId && { userId }),
  }
}

export async function searchOntology(
  projectId: string,
  options: OntologySearchOptions,
  signal?: AbortSignal,
): Promise<OntologySearchResult> {
  const answer: Partial<OntologySearchResult> = await apiClient.request("GET /api/ontology/search/{pid}", {
    params: { pid: projectId },
    query: buildSearchParams(options),
    ...(signal && { signal }),
  })
  const { groups = {}, classAncestors = [] } = answer
  return {
    success: fieldIn(answer, "success") !== false,
    truncated: fieldIn(answer, "truncated") === true,
    warming: fieldIn(answer, "warming") === true,
    groups,
    classAncestors,
  }
}

/** Asks once the typing rests, and again while the server prepares the ontology. Null when it is never ready. */
export async function searchWhenReady(
  projectId: string,
  options: OntologySearchOptions,
  signal: AbortSignal,
  onStatus?: (status: "loading" | "warming") => void,
): Promise<OntologySearchResult | null> {
  for (let attempt = 0, wait = 300; attempt < 6; attempt++, wait = 1500) {
    await delay(wait, signal)
    if (signal.aborted) return null
    onStatus?.("loading")
    const result = await searchOntology(projectId, options, signal)
    if (!result.warming) return result
    onStatus?.("warming")
  }
  return null
}

/** All hits in one list: type by type in the given order, each in the server's. */
export function flattenSearchGroups(
  { groups }: Pick<OntologySearchResult, "groups">,
  types: readonly SearchEntityType[] = searchEntityTypes,
): readonly TypedSearchHit[] {
  return types.flatMap(type => (groups[type] ?? []).map(hit => ({ ...hit, type })))
}

export function searchGroupIds(result: OntologySearchResult, type: SearchEntityType): ReadonlySet<string> {
  return new Set(result.groups[type]?.map(({ id }) => id))
}

/** The ancestors whose subclasses are not loaded yet, by depth, shallowest first. */
export function ancestorLevels<Node extends TreeNode<Node>>(
  ancestors: readonly ClassAncestor[],
  classTree: readonly Node[],
): readonly (readonly string[])[] {
  const levels = new Map<number, Set<string>>()
  const taken = new Set<string>()
  for (const { id, depth } of ancestors) {
    if (!id || taken.has(id) || findNode(classTree, id)?.children?.length) continue
    taken.add(id)
    const level = levels.get(depth) ?? new Set()
    levels.set(depth, level.add(id))
  }
  return [...levels].sort(([a], [b]) => a - b).map(([, ids]) => [...ids])
}

/** More would only wait for each other, while sending them holds the page up. */
const REQUESTS_AT_ONCE = 8

/** A level is loaded only after the one above it: its nodes are not there before. */
export async function loadLevelsInOrder(
  levels: readonly (readonly string[])[],
  load: (id: string) => Promise<void>,
  isOver: () => boolean,
): Promise<void> {
  for (const level of levels) {
    const waiting = level.values()
    const loadNext = async () => {
      for (const id of waiting) {
        if (isOver()) return
        await load(id)
      }
    }
    await Promise.all(Array.from({ length: REQUESTS_AT_ONCE }, loadNext))
  }
}
