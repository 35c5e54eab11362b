import { findRanges, patternFor } from "../entities/findRanges.ts"
import { type SearchType, searchEntities, searchTypes, type TextMatcher } from "../entities/searchEntities.ts"
import { withPatternThread } from "../entities/withPatternThread.ts"
import { HttpError } from "../http/HttpError.ts"
import type { Router } from "../http/Router.ts"
import type { Services } from "../Services.ts"
import { scopeIn } from "./classes.ts"
import { orWarming, whenOpen } from "./whenOpen.ts"

/** What "show all" stands for. */
const mostHits = 5_000

export function searchRoutes(router: Router, services: Services): void {
  router.get("/api/ontology/search/{pid}", ({ params, query }) =>
    orWarming(
      whenOpen(services, params.pid).then(async open => {
        const flag = (name: string) => query.flag(name, false)
        const text = query.text("q").trim()
        if (text === "")
          return { success: true, truncated: false, warming: false, groups: {}, classAncestors: [] }
        const pattern = patternFor(text, {
          caseSensitive: flag("caseSensitive"),
          wholeWords: flag("wholeWords"),
          ignoreWhitespace: flag("ignoreWhitespace"),
          regex: flag("regex"),
        })
        checkPattern(pattern)
        const options = {
          types: query.text("types", Object.keys(searchTypes).join()).split(",").filter(isSearchType),
          limit: flag("showAll") ? mostHits : query.number("limit", 50),
          scope: scopeIn(query),
          inAnnotations: flag("annotations"),
          inIris: query.flag("searchIris", true),
          inNamespaces: /[:/#]/.test(text) && !flag("regex"),
          hideDeprecated: flag("hideDeprecated"),
          hideBuiltins: flag("hideBuiltins"),
        }
        const search = (match: TextMatcher) => searchEntities(open, match, options)
        const result = flag("regex")
          ? await withPatternThread(pattern, search)
          : await search(async texts => findRanges(pattern, texts))
        return { success: true, warming: false, ...result }
      }),
    ),
  )
}

function checkPattern({ source, flags }: { source: string; flags: string }): void {
  try {
    new RegExp(source, flags)
  } catch {
    throw new HttpError(400, "This is no valid regular expression.")
  }
}

function isSearchType(name: string): name is SearchType {
  return Object.hasOwn(searchTypes, name)
}
