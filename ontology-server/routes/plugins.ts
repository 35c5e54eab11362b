/*
 * Answers the HTTP requests about plugins: listing them, delivering their script bundles, noting
 * installations and keeping ratings. Apart from the list, each handler looks its plugin up through
 * `find` before it reads or records anything, so an unknown id ends in the same refusal
 * everywhere. The state lives behind `plugins`; the handlers check the input and shape the records
 * for the client.
 */
import type { PluginRating } from "../../protocol/routes/plugins.ts"
import type { Router } from "../http/Router.ts"
import type { CataloguedPlugin } from "../plugins/PublishedPlugins.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"

const author = "Kelvarin Studio"

/** Plugins are loaded by script elements, which carry no token: all but the ratings is open. */
export function pluginRoutes(router: Router, { plugins, desktopMode }: Services): void {
  // Throws instead of returning nothing, so the handlers can use the result without a check of
  // their own.
  const find = async (id: string, version?: string) => {
    const plugin = await plugins.find(id, version)
    if (!plugin) throw new Refusal("missing", "This server has no such plugin.")
    return plugin
  }

  // The limit is applied after the whole catalogue is read: of 130 plugins a request without
  // `size` gets the first 100, and nothing in the answer tells that more exist.
  router.on(
    "GET /api/plugins",
    async ({ query }) =>
      (await plugins.all()).slice(0, query.number("size", 100)).map(plugin => ({
        pluginId: plugin.pluginId,
        name: plugin.name,
        description: plugin.shortDescription,
        latestVersion: plugin.version,
        author,
        category: plugin.category,
        verified: true,
      })),
    { open: true },
  )

  router.on(
    "GET /api/plugins/{id}",
    async ({ params }) => {
      const plugin = await find(params.id)
      const { pluginId, name, version } = plugin
      return { pluginId, name, latestVersion: version, manifest: manifestOf(plugin) }
    },
    { open: true },
  )

  router.on(
    "GET /api/plugins/{id}/download",
    async ({ params, query, response, request }) => {
      // An absent and an empty `version` both become undefined, so `?version=` asks for the same
      // as no version at all. A known plugin may still have no bundle, hence the second refusal
      // below.
      const bundle = await plugins.bundle(await find(params.id, query.text("version", "") || undefined))
      if (!bundle) throw new Refusal("missing", "This server has no such bundle.")
      // With `no-cache` a browser may keep the script but has to ask again before it uses its
      // copy.
      response.writeHead(200, {
        "Content-Type": "text/javascript; charset=utf-8",
        "Content-Length": bundle.length,
        "Cache-Control": "no-cache",
      })
      // A HEAD request gets the same headers, length included, without the body.
      response.end(request.method === "HEAD" ? undefined : bundle)
      return undefined
    },
    { open: true },
  )

  router.on(
    "POST /api/plugins/{id}/install",
    async ({ params, query, user }) =>
      plugins.noteInstaller(await find(params.id, query.text("version", "") || undefined), user, true),
    { open: true },
  )
  router.on(
    "POST /api/plugins/{id}/uninstall",
    async ({ params, user }) => plugins.noteInstaller(await find(params.id), user, false),
    { open: true },
  )
  router.on("GET /api/plugins/{id}/stats", async ({ params }) => plugins.stats(await find(params.id)), {
    open: true,
  })
  // The lookup comes first so that an unknown id is refused rather than passed on to `versions`.
  router.on(
    "GET /api/plugins/{id}/versions",
    async ({ params }) => plugins.versions((await find(params.id)).pluginId),
    { open: true },
  )
  // These name people.
  router.on("GET /api/plugins/{id}/ratings", async ({ params }) =>
    Object.values(await plugins.ratings(await find(params.id))),
  )

  router.on("POST /api/plugins/{id}/rate", async ({ params, body, user }) => {
    // Its one user has no account that could speak for anybody.
    if (desktopMode) throw new Refusal("signedOut", "Please log in to rate plugins")
    const plugin = await find(params.id)
    const stars = body.number("stars")
    // 1 and 5 pass; 0, 6 and 4.5 are refused before anything is stored.
    if (!Number.isInteger(stars) || stars < 1 || stars > 5)
      throw new Refusal("invalid", "A rating has one to five stars.")
    // Gives an empty object for a missing or empty text, so that the spread below leaves the key
    // out: merits “Fast” and demerits “” store `merits` and no `demerits`.
    const text = (name: "review" | "merits" | "demerits") =>
      body.text(name, "") === "" ? {} : { [name]: body.text(name) }
    const rating: PluginRating = {
      stars,
      recommended: body.flag("recommended", false),
      ...text("review"),
      ...text("merits"),
      ...text("demerits"),
    }
    await plugins.rate(plugin, user, rating)
  })

  router.on("GET /api/plugins/{id}/my-rating", async ({ params, user }) => {
    // Ratings are keyed by the user's id, which makes one rating for each user and plugin.
    const own = (await plugins.ratings(await find(params.id)))[user.id]
    if (!own) throw new Refusal("missing", "You have not rated this plugin.")
    // The name is dropped, since the asker is the person rated under it.
    const { username: _, ...rating } = own
    return rating
  })
}

/**
 * The names change places here: the manifest's `name` is the plugin's id, and its readable name
 * goes to `displayName`.
 */
function manifestOf({ pluginId, name, version, description, category }: CataloguedPlugin) {
  return { name: pluginId, displayName: name, version, description, main: "./index.js", category, author }
}
