import type { AccountRoutes } from "./accounts.ts"
import type { AdministrationRoutes } from "./administration.ts"
import type { AssistantRoutes } from "./assistant.ts"
import type { CitationRoutes } from "./citations.ts"
import type { ClassRoutes } from "./classes.ts"
import type { CollaborationRoutes } from "./collaboration.ts"
import type { DesktopRoutes } from "./desktop.ts"
import type { DraftRoutes } from "./drafts.ts"
import type { EditRoutes } from "./edits.ts"
import type { EntityRoutes } from "./entities.ts"
import type { ExportRoutes } from "./exports.ts"
import type { FileRoutes } from "./files.ts"
import type { HeaderRoutes } from "./header.ts"
import type { HelpRoutes } from "./help.ts"
import type { MergeRoutes } from "./merging.ts"
import type { OpeningRoutes } from "./opening.ts"
import type { PersonalRoutes } from "./personal.ts"
import type { PluginRoutes } from "./plugins.ts"
import type { ProjectRoutes } from "./projects.ts"
import type { PullRequestRoutes } from "./pullRequests.ts"
import type { ReasoningRoutes } from "./reasoning.ts"
import type { SearchRoutes } from "./search.ts"
import type { SourceRoutes } from "./source.ts"
import type { SparqlRoutes } from "./sparql.ts"
import type { UndoRoutes } from "./undo.ts"
import type { InvitationRoutes, WorkspaceRoutes } from "./workspaces.ts"

/**
 * What the page may ask of the ontology server, one file for each area. The key is the request, with its
 * parameters in braces; the entry says what it carries (`query`, `body`) and what comes back (`answer`).
 *
 * Two of the parameters name an ontology and say which copy of it is meant: `{pid}` the one in which the asker works,
 * be it a private draft, `{shared}` the one that everybody sees, whoever asks.
 */
export interface Routes
  extends AccountRoutes,
    AdministrationRoutes,
    AssistantRoutes,
    CitationRoutes,
    ClassRoutes,
    CollaborationRoutes,
    DesktopRoutes,
    DraftRoutes,
    EditRoutes,
    EntityRoutes,
    ExportRoutes,
    FileRoutes,
    HeaderRoutes,
    HelpRoutes,
    InvitationRoutes,
    MergeRoutes,
    OpeningRoutes,
    PersonalRoutes,
    PluginRoutes,
    ProjectRoutes,
    PullRequestRoutes,
    ReasoningRoutes,
    SearchRoutes,
    SourceRoutes,
    SparqlRoutes,
    UndoRoutes,
    WorkspaceRoutes {}

export type RouteName = keyof Routes

/** Requests about the copy of an ontology in which somebody works. */
export type CopyRoute = Extract<RouteName, `${string}{pid}${string}`>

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
  Needed<"query", PartOf<Routes[Name], "query"> & AnyQuery> &
  Needed<"body", PartOf<Routes[Name], "body">>

/** Any request may name who asks and whether it is about their draft, and carry a time that no cache has seen. */
interface AnyQuery {
  readonly userId?: string | undefined
  readonly username?: string | undefined
  readonly draft?: boolean | "true" | "false" | undefined
  readonly _?: number
  readonly _cb?: number
  readonly _t?: number
}

type Empty = Record<never, never>

type PartOf<Route, Part extends string> = Route extends { readonly [Key in Part]: infer Content }
  ? Content
  : Empty

/** Forms are read as files. */
type NamesIn<Fields> = Fields extends FormData ? never : keyof Fields & string

/** May be left out when every field may. */
type Needed<Part extends string, Fields> = Empty extends Fields
  ? { readonly [Key in Part]?: Fields }
  : { readonly [Key in Part]: Fields }
