/*
 * Checks how plugins are published, handed out and counted. The first test lays out a plugin
 * folder by hand, the others publish through PublishedPlugins into the data folder that the server
 * reads. Installs are then made over HTTP and compared with the statistics and the version list.
 */
import { createHash } from "node:crypto"
import { mkdir, rename, symlink, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import { PublishedPlugins } from "../plugins/PublishedPlugins.ts"
import { temporaryFolder, testServer } from "../testServer.ts"
import { webServer } from "../testWebServer.ts"

test("only bundles of the manifest are handed out", async () => {
  const pluginFolder = await temporaryFolder()
  const plugin = { pluginId: "graph", name: "Graph", shortDescription: "", description: "", category: "" }
  // "empty" is in the manifest but has no bundle, while "secret" below has a bundle but no entry
  // here. Only "graph" has both, so only it can be downloaded.
  const manifest = [
    { ...plugin, version: "1.2.0" },
    { ...plugin, pluginId: "empty", version: "1.0.0" },
  ]
  await writeFile(join(pluginFolder, "plugins-manifest.json"), JSON.stringify(manifest))
  for (const id of ["graph", "secret"]) {
    await mkdir(join(pluginFolder, id))
    await writeFile(join(pluginFolder, id, "index.js"), `var ${id}`)
  }
  const { ask } = await testServer({ pluginFolder })
  const download = async (id: string) => (await ask("GET", `/api/plugins/${id}/download`)).status
  // In the last id "%2F" is an encoded slash, so it would decode to a path that leads back to the
  // existing "graph" bundle.
  expect(await Promise.all(["graph", "empty", "secret", "..%2Fgraph"].map(download))).toEqual([
    200, 404, 404, 404,
  ])
  // A version has to match exactly: "1.0" is not taken for 1.2.0.
  expect((await ask("GET", "/api/plugins/graph/download?version=1.0")).status).toBe(404)
  expect((await ask("GET", "/api/plugins/graph")).body).toMatchObject({ manifest: { version: "1.2.0" } })
  expect((await ask("POST", "/api/plugins/graph/rate", { stars: 5 })).status).toBe(401)
})

test("whoever is signed in counts once as a plugin's user, strangers never", async () => {
  const { ask, as, dataFolder } = await webServer({ ann: "OWNER", bob: "MEMBER" })
  const plugin = { pluginId: "graph", name: "Graph", shortDescription: "", description: "", category: "" }
  const published = new PublishedPlugins(dataFolder)
  await published.publish({ ...plugin, version: "1.0.0" }, Buffer.from("var graph"), { replace: false })
  const install = "/api/plugins/graph/install"
  // The second install by ann adds nothing, so two people make two downloads. After bob
  // uninstalls, one active install is left, while the downloads stay at two.
  for (const person of ["ann", "ann", "bob"]) await as(person, "POST", install)
  // A stranger gets the same answer as others but does not show in the figures.
  expect((await ask("POST", install)).status).toBe(200)
  await as("bob", "POST", "/api/plugins/graph/uninstall")
  const stats = { totalDownloads: 2, activeInstalls: 1 }
  expect((await ask("GET", "/api/plugins/graph/stats")).body).toMatchObject(stats)
  // While the disk does not tell what was counted, nothing is written in its place.
  const figures = join(dataFolder, "plugins.json")
  await rename(figures, `${figures}.kept`)
  // A link to itself makes reading fail with an error other than "not found". A file that is
  // merely absent could pass for one where nothing has been counted yet.
  await symlink(figures, figures)
  expect((await as("ann", "POST", install)).status).toBe(500)
  // Renaming replaces the link with the kept file, and the figures must be as they were before the
  // failed install.
  await rename(`${figures}.kept`, figures)
  expect((await ask("GET", "/api/plugins/graph/stats")).body).toMatchObject(stats)
})

test("a version stays to be had when the next one comes, and one that is out cannot be changed", async () => {
  const { ask, dataFolder } = await testServer({})
  const published = new PublishedPlugins(dataFolder)
  const plugin = { pluginId: "graph", name: "Graph", shortDescription: "", description: "", category: "" }
  const publish = (version: string, bundle: string) =>
    published.publish({ ...plugin, version, changelog: `Brings ${version}` }, Buffer.from(bundle), {
      replace: false,
    })
  expect(await publish("1.9.0", "old")).toBe(false)
  expect(await publish("1.10.0", "new")).toBe(false)
  // The result is true when the version is already out with another bundle. With replace set to
  // false the old bundle stays, which the integrity of "old" below confirms.
  expect(await publish("1.9.0", "other")).toBe(true)
  // The version is no plain number and would lead out of its folder if used in a path.
  await expect(publish("../1", "")).rejects.toThrow()
  await ask("POST", "/api/plugins/graph/install?version=1.9.0")
  // Versions are ordered by number, newest first. Compared as text, "1.10.0" would come before
  // "1.9.0" and pass for the older one.
  expect((await ask("GET", "/api/plugins/graph/versions")).body).toMatchObject([
    { version: "1.10.0", downloads: 0, changelog: "Brings 1.10.0" },
    {
      version: "1.9.0",
      downloads: 1,
      integrity: `sha256-${createHash("sha256").update("old").digest("base64")}`,
    },
  ])
  expect((await ask("GET", "/api/plugins")).body).toMatchObject([{ latestVersion: "1.10.0" }])
})
