/*
 * Sends entity searches to the server and brings the answers into a form with no gaps. Options
 * pass through buildSearchParams into searchOntology, which fills in whatever the answer lacks;
 * searchWhenReady repeats that call while the answer says that the server is warming. The helpers
 * at the end turn the grouped hits into a flat list, a map of labels or a set of ids. Nothing is
 * kept between calls, so cancelling rests on the caller's signal.
 */
import type { ReasonerType } from "../../protocol/routes/reasoning.ts"
import type { SearchHit, SearchQuery, SearchResult, SearchType } from "../../protocol/routes/search.ts"
import { apiClient } from "../core/apiClient.ts"
import { delay } from "../core/delay.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import { fieldIn } from "../core/serverAnswers.ts"
import type { EntityKind } from "./entityItem.ts"

/** The server's search over all entities of an ontology, loaded or not. */

export const searchEntityTypes = [
  "CLASS",
  "OBJECT_PROPERTY",
  "DATA_PROPERTY",
  "ANNOTATION_PROPERTY",
  "DATATYPE",
  "INDIVIDUAL",
] as const satisfies readonly SearchType[]

export type SearchEntityType = SearchType

/**
 * Record demands an entry for each kind, so a new kind fails to compile until it is added. The
 * table below is the inverse and has to change along with this one.
 */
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

/**
 * The omitted fields come back in another shape: "q" is called query here, and types is a list
 * that is joined only for the request.
 */
export interface OntologySearchOptions
  extends Omit<SearchQuery, "q" | "types" | "reasonerType" | "nameProperty"> {
  readonly query: string
  readonly types: readonly SearchEntityType[]
  readonly userId?: string
  readonly reasonerType?: ReasonerType | undefined
  readonly nameProperty?: string | undefined
}

export interface TypedSearchHit extends SearchHit {
  readonly type: SearchEntityType
}

export interface OntologySearchResult extends Omit<Required<SearchResult>, "warming"> {
  readonly success: boolean
  /** The server still prepares the ontology: ask again. */
  readonly warming: boolean
}

/** What is searched for and where, as the user last chose it. */
export interface EntitySearchSettings
  extends Omit<OntologySearchOptions, "limit" | "scope" | "userId" | "ways" | "reasonerType"> {
  /**
   * OntologySearchOptions has no such field and buildSearchParams does not read it, so whoever
   * runs the search has to translate it.
   */
  readonly includesImports?: boolean
}

export interface EntitySearchState {
  readonly status: "idle" | "loading" | "warming" | "error"
  readonly error: string
  /** What was found last; it stays while the next search runs. */
  readonly result: OntologySearchResult | null
  /** What the result is the answer to. */
  readonly answered?: EntitySearchSettings
}

/**
 * With query "wine" and types CLASS and INDIVIDUAL, this gives q "wine", types "CLASS,INDIVIDUAL",
 * four flags that are false, limit 50 and scope "active".
 */
export function buildSearchParams(
  options: OntologySearchOptions,
): SearchQuery & { readonly userId?: string } {
  const { query, types, limit = 50, scope = "active", searchIris } = options
  // These are sent only when truthy: false, undefined and an empty string leave the parameter out.
  // searchIris works the other way round and is sent only when it is false.
  const onlyWhenSet = [
    "caseSensitive",
    "wholeWords",
    "ignoreWhitespace",
    "showAll",
    "ways",
    "userId",
    "nameProperty",
    "reasonerType",
  ] as const
  return {
    q: query,
    types: types.join(","),
    annotations: options.annotations ?? false,
    regex: options.regex ?? false,
    hideDeprecated: options.hideDeprecated ?? false,
    hideBuiltins: options.hideBuiltins ?? false,
    limit,
    scope,
    ...Object.fromEntries(onlyWhenSet.flatMap(name => (options[name] ? [[name, options[name]]] : []))),
    ...(searchIris === false && { searchIris }),
  }
}

export async function searchOntology(
  copy: OntologyCopy,
  options: OntologySearchOptions,
  signal?: AbortSignal,
): Promise<OntologySearchResult> {
  const answer: Partial<OntologySearchResult> = await apiClient.request("GET /api/ontology/search/{pid}", {
    copy,
    query: buildSearchParams(options),
    ...(signal && { signal }),
  })
  // The defaults stand in for undefined only, not for null.
  const { groups = {}, classAncestors = [], classWays = [] } = answer
  // A missing "success" counts as success, while "truncated" and "warming" have to be exactly
  // true. An answer with success false is returned, not thrown.
  return {
    success: fieldIn(answer, "success") !== false,
    truncated: fieldIn(answer, "truncated") === true,
    warming: fieldIn(answer, "warming") === true,
    groups,
    classAncestors,
    classWays,
  }
}

/** Asks again while the server prepares the ontology. Null when it is never ready. */
export async function searchWhenReady(
  copy: OntologyCopy,
  options: OntologySearchOptions,
  signal: AbortSignal,
  onStatus?: (status: "loading" | "warming") => void,
): Promise<OntologySearchResult | null> {
  // At most six requests with five pauses between them. A request that fails is not repeated; its
  // error goes to the caller.
  for (let attempt = 0; attempt < 6; attempt++) {
    if (attempt > 0) await delay(1500, signal)
    // Null therefore also means cancelled, and a signal that is aborted from the start sends no
    // request.
    if (signal.aborted) return null
    onStatus?.("loading")
    const result = await searchOntology(copy, options, signal)
    if (!result.warming) return result
    // While the server warms, the status alternates between "loading" and "warming"; after the
    // last attempt it stays at "warming" and null follows.
    onStatus?.("warming")
  }
  return null
}

/** All hits in one list: type by type in the given order, each in the server's. */
export function flattenSearchGroups(
  { groups }: Pick<OntologySearchResult, "groups">,
  types: readonly SearchEntityType[] = searchEntityTypes,
): readonly TypedSearchHit[] {
  // Each hit is copied with its type, since the group's key is lost in the flat list. A type
  // without a group adds nothing.
  return types.flatMap(type => (groups[type] ?? []).map(hit => ({ ...hit, type })))
}

/** The labels by which a search for names has found entities. */
export function foundLabels(hits: readonly SearchHit[]): ReadonlyMap<string, string> {
  return new Map(
    hits.flatMap(({ id, matches = [] }) => {
      // The first match that is not on the IRI gives the label; hits found by their IRI alone are
      // left out of the map.
      const label = matches.find(({ kind }) => kind !== "iri")?.value
      return label === undefined ? [] : [[id, label] as const]
    }),
  )
}

export function searchGroupIds(result: OntologySearchResult, type: SearchEntityType): ReadonlySet<string> {
  // A missing group gives undefined, from which Set makes an empty set.
  return new Set(result.groups[type]?.map(({ id }) => id))
}
