import type { PersonalRoutes } from "./personal.ts"
import type { ProjectRoutes } from "./projects.ts"

/**
 * What the page may ask of the ontology server, one file for each area. The key is the request, with its
 * parameters in braces; the entry says what it carries (`query`, `body`) and what comes back (`answer`).
 */
export interface Routes extends PersonalRoutes, ProjectRoutes {}

export type RouteName = keyof Routes

/** The names in braces of a path. */
export type ParameterName<Path extends string> = Path extends `${string}{${infer Name}}${infer Rest}`
  ? Name | ParameterName<Rest>
  : never

export type RouteAnswer<Name extends RouteName> = Routes[Name]["answer"]

/** The fields that a request may carry in its query or body. */
export type FieldName<Name extends RouteName, Part extends "query" | "body"> = NamesIn<
  PartOf<Routes[Name], Part>
>

/** What a request carries; `params` are the names in braces of its path. */
export type RouteRequest<Name extends RouteName> = Needed<"params", Record<ParameterName<Name>, string>> &
  Needed<"query", PartOf<Routes[Name], "query">> &
  Needed<"body", PartOf<Routes[Name], "body">>

type Empty = Record<never, never>

type PartOf<Route, Part extends string> = Route extends { readonly [Key in Part]: infer Content }
  ? Content
  : Empty

type NamesIn<Fields> = Fields extends unknown ? keyof Fields & string : never

/** May be left out when every field may. */
type Needed<Part extends string, Fields> = Empty extends Fields
  ? { readonly [Key in Part]?: Fields }
  : { readonly [Key in Part]: Fields }
