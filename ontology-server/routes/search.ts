/*
 * Answers a search over the entities of one ontology. The query string becomes a set of options
 * and a text query, either plain words or a regular expression, and both kinds go through the same
 * `search` function with the same options. If a reasoner is named, the tree for the hits comes
 * from conclusions that it has reached already; the request starts no reasoning.
 */
import type { ReasonerType } from "../../protocol/routes/reasoning.ts"
import type { SearchQuery, SearchType } from "../../protocol/routes/search.ts"
import { asWholeWords, type Pattern, type QueryOptions } from "../entities/findRanges.ts"
import { hierarchiesOf } from "../entities/reasoningRecords.ts"
import { type ShownTree, searchEntities, searchTypes } from "../entities/searchEntities.ts"
import { PlainQuery, type TextQuery } from "../entities/TextQuery.ts"
import { withExpressionQuery } from "../entities/withExpressionQuery.ts"
import type { Router } from "../http/Router.ts"
import type { Iri } from "../owl/axioms.ts"
import { owl } from "../owl/vocabulary.ts"
import { Refusal } from "../Refusal.ts"
import { ReasonedOntology } from "../reasoning/ReasonedOntology.ts"
import type { Services } from "../Services.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { reasonerIn } from "./askReasoner.ts"
import { scopeIn } from "./classes.ts"
import { orWarming, whenOpen } from "./whenOpen.ts"

/** What "show all" stands for. */
const mostHits = 5_000

export function searchRoutes(router: Router, services: Services): void {
  router.on("GET /api/ontology/search/{pid}", ({ params, query, response, user }) =>
    orWarming(
      whenOpen(services, params.pid).then(async open => {
        // These are off unless asked for. `searchIris` is read apart from them, because it is on
        // by default.
        const flag = (name: Extract<keyof SearchQuery, string>) => query.flag(name, false)
        const text = query.text("q").trim()
        // Nothing but white space ends here, with no groups at all and before the other options
        // are read.
        if (text === "")
          return {
            success: true as const,
            truncated: false,
            warming: false as const,
            groups: {},
            classAncestors: [],
          }
        // `showAll` wins over a `limit` in the same request.
        const limit = flag("showAll") ? mostHits : query.number("limit", 50)
        const options = {
          types: query.text("types", Object.keys(searchTypes).join()).split(",").filter(isSearchType),
          limit,
          // Whoever wants a single hit need not wait for a look at everything else.
          exactly: limit === 1 ? text : undefined,
          id: /\s/.test(text) || flag("regex") ? undefined : text,
          nameProperty: query.has("nameProperty") ? query.text("nameProperty") : undefined,
          scope: scopeIn(query),
          inAnnotations: flag("annotations"),
          inIris: query.flag("searchIris", true),
          inNamespaces: /[:/#]/.test(text) && !flag("regex"),
          hideDeprecated: flag("hideDeprecated"),
          hideBuiltins: flag("hideBuiltins"),
          withWays: flag("ways"),
          tree: query.has("reasonerType") ? inferredTree(open, reasonerIn(query)) : undefined,
        }
        const search = (query: TextQuery) => searchEntities(open, query, options)
        // Aborted when the connection closes. Only the expression search listens to it; a plain
        // one runs to its end.
        const gone = new AbortController()
        response.once("close", () => gone.abort())
        const words = {
          caseSensitive: flag("caseSensitive"),
          wholeWords: flag("wholeWords"),
          ignoreWhitespace: flag("ignoreWhitespace"),
        }
        const result = flag("regex")
          ? await withExpressionQuery(user.id, expressionIn(text, words), gone.signal, search)
          : await search(new PlainQuery(text, words))
        return { success: true as const, warming: false as const, ...result }
      }),
    ),
  )
}

/** Nothing stands in it as long as the reasoner has found nothing about the ontology as it stands. */
function inferredTree(open: OpenOntology, reasonerType: ReasonerType): ShownTree {
  // If the reasoner has kept nothing, or found the ontology inconsistent, `classes` is falsy, and
  // the functions below answer with empty lists and a bare node.
  const conclusions = ReasonedOntology.of(open)?.kept(reasonerType)?.conclusions
  const classes = conclusions?.isConsistent && hierarchiesOf(open, conclusions).classes
  const parentsOf = (iri: Iri) => (classes ? classes.parents(iri) : [])
  return {
    isTopLevel: iri => parentsOf(iri).includes(owl("Thing")),
    superclasses: iri => parentsOf(iri).filter(parent => parent !== owl("Thing")),
    children: iri => (classes ? classes.children(iri).map(({ iri }) => iri) : []),
    node: iri => (classes ? classes.node(iri) : { id: iri, label: iri, hasChildren: false }),
  }
}

function expressionIn(source: string, { caseSensitive, wholeWords }: QueryOptions): Pattern {
  const pattern = { source, flags: caseSensitive ? "gu" : "giu" }
  try {
    // Compiled only to see whether it is valid. This comes before the whole-word form is built, so
    // the refusal is about the text as typed: “(” fails here.
    new RegExp(pattern.source, pattern.flags)
  } catch {
    throw new Refusal("invalid", "This is no valid regular expression.")
  }
  return wholeWords ? asWholeWords(pattern) : pattern
}

/**
 * `hasOwn` keeps inherited names such as “toString” from passing as types.
 */
function isSearchType(name: string): name is SearchType {
  return Object.hasOwn(searchTypes, name)
}
