import type { IncomingMessage, ServerResponse } from "node:http"
import type { Done } from "../../protocol/routes/answers.ts"
import type { FieldName, ParameterName, RouteAnswer, RouteName } from "../../protocol/routes/routes.ts"
import type { JsonText } from "../JsonText.ts"
import type { User } from "../projects/User.ts"
import { Refusal, type RefusalKind } from "../Refusal.ts"
import type { Fields } from "./Fields.ts"
import type { NoMore } from "./NoMore.ts"

/** What a handler knows of its request. */
export interface RequestContext<
  Path extends string = string,
  Query extends string = string,
  Body extends string = string,
> {
  /** The parts of the path that the route names in braces, decoded. */
  readonly params: Readonly<Record<ParameterName<Path>, string>>
  readonly query: Fields<Query>
  /** The JSON body; empty without one, and for forms with files (`http/receiveForm.ts` reads those). */
  readonly body: Fields<Body>
  readonly user: User
  /** The asker works in a private draft. Before the first edit that is the shared ontology, as it stands. */
  readonly inDraft: boolean
  readonly request: IncomingMessage
  /** For answers that are no JSON record; nothing is added to an answer that a handler has begun. */
  readonly response: ServerResponse
}

/** Answers with a JSON record. Nothing means "done": `{"success": true}`. Refusals are thrown as `Refusal`. */
type Handler<Path extends string = string> = (
  context: RequestContext<Path>,
) => object | undefined | Promise<object | undefined>

/** The fields that `protocol/routes/` names are all that can be read. */
type RouteContext<Name extends RouteName> = RequestContext<
  Name,
  FieldName<Name, "query">,
  FieldName<Name, "body">
>

/** "Done" is said without a word, and a file is written into the response. */
type Reply<Answer> =
  | Answer
  | JsonText<Answer>
  | Promise<Answer | JsonText<Answer>>
  | (Done extends Answer
      ? undefined | Promise<void> | Promise<Answer | undefined>
      : Answer extends Blob
        ? Promise<undefined>
        : never)

/** What somebody must be allowed to do with the ontology in the path. */
export type NeededRight = "read" | "draft" | "review" | "edit"

interface RouteOptions {
  /** Answered without identity, also in web mode. */
  readonly open?: boolean
  /** Takes requests of any page, wherever that comes from. */
  readonly anyOrigin?: boolean
  /** Changes nothing, although it is no GET: whoever may read the ontology in the path may ask. */
  readonly reads?: boolean
  /** For a request that changes something else than the ontology that everybody sees. */
  readonly needs?: NeededRight
  /** Carries a whole ontology's text or a long list; all others are short. */
  readonly carriesText?: boolean
  /** How an ontology that does not exist is refused; "missing" when left out. */
  readonly unknown?: RefusalKind
}

export interface Route extends RouteOptions {
  readonly name: RouteName
  readonly names: readonly string[]
  readonly handler: Handler
}

interface Branch {
  readonly words: Map<string, Branch>
  parameter?: Branch
  readonly routes: Map<string, Route>
}

/**
 * Finds the handler of a request. Fixed words of a path win over parameters.
 *
 * `{pid}` and `{shared}` in a path are ontologies that exist: before the handler runs, the asker's right to read them is
 * checked, or to edit them unless the request is a GET or says `reads`. `{shared}` is the one that everybody sees. For
 * `{pid}` the handler gets the name of the copy in which the asker works. Other names are for the handler to check.
 */
export class Router {
  readonly #root: Branch = newBranch()
  /** Every request that is answered, such as "GET /api/projects/my". */
  readonly requests: string[] = []

  /** Answers a request of the table that the page's calls are typed by (`protocol/routes/`). */
  on<Name extends RouteName, Sent extends Reply<RouteAnswer<Name>>>(
    name: Name,
    handler: ((context: RouteContext<Name>) => Reply<RouteAnswer<Name>>) &
      ((context: RouteContext<Name>) => Sent & NoMore<Awaited<Sent>, RouteAnswer<Name>>),
    options?: RouteOptions,
  ): void {
    // The routing proxy takes this word off; without a proxy the server does (`answer.ts`).
    const [method = "", path = ""] = name.replace(" /plugin-service/", " /").split(" ")
    this.#add(method, path, { ...options, name, handler: handler as Handler })
  }

  #add(method: string, path: string, route: Omit<Route, "names">) {
    this.requests.push(`${method} ${path}`)
    const names: string[] = []
    let branch = this.#root
    for (const segment of path.split("/").slice(1)) {
      if (segment.startsWith("{")) {
        names.push(segment.slice(1, -1))
        branch.parameter ??= newBranch()
        branch = branch.parameter
      } else {
        const next = branch.words.get(segment) ?? newBranch()
        branch.words.set(segment, next)
        branch = next
      }
    }
    if (branch.routes.has(method)) throw new Error(`Two handlers for ${method} ${path}`)
    branch.routes.set(method, { ...route, names })
  }

  /** Whether paths that begin with this one know the word as a fixed segment. */
  isWord(path: string, word: string): boolean {
    const branch = path
      .split("/")
      .slice(1)
      .reduce<Branch | undefined>((branch, segment) => branch?.words.get(segment), this.#root)
    return branch?.words.has(word) ?? false
  }

  /** The route of a request and its parameters; `path` still carries its percent signs. */
  find(method: string, path: string): { route: Route; params: Record<string, string> } | undefined {
    const segments = path.split("/").slice(1).map(decode)
    if (segments.length > 1 && segments.at(-1) === "") segments.pop()
    const values: string[] = []
    const route = match(this.#root, segments, 0, method === "HEAD" ? "GET" : method, values)
    if (!route) return undefined
    return {
      route,
      params: Object.fromEntries(route.names.map((name, index) => [name, values[index] ?? ""])),
    }
  }
}

function newBranch(): Branch {
  return { words: new Map(), routes: new Map() }
}

function match(
  branch: Branch,
  segments: readonly string[],
  at: number,
  method: string,
  values: string[],
): Route | undefined {
  const segment = segments[at]
  if (segment === undefined) return branch.routes.get(method)
  const word = branch.words.get(segment)
  const found = word && match(word, segments, at + 1, method, values)
  if (found || !branch.parameter || segment === "") return found
  values.push(segment)
  const route = match(branch.parameter, segments, at + 1, method, values)
  if (!route) values.pop()
  return route
}

function decode(segment: string): string {
  try {
    return decodeURIComponent(segment)
  } catch {
    throw new Refusal("invalid", "The address of this request is malformed.")
  }
}
