/*
 * Tests plugin loading and update checks against a fake server and a fake page. A request is
 * looked up in answers by method and path, and noted in asked; a script appended to the head is
 * noted in scripts and gets a load or error event without being run. The tests compare these two
 * lists, and the loader's entries, with what they expect. The shared state is reset around each
 * test, so a test sets up just the answers that differ.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { PluginLoader, pluginLoader } from "./PluginLoader.ts"
import { BUILT_IN_PLUGIN_IDS } from "./pluginIds.ts"
import { checkPluginUpdates, clearPluginUpdateCache, compareDottedVersions } from "./pluginUpdates.ts"

const scripts: string[] = []
const asked: string[] = []
const answers: Record<string, Response | undefined> = {}
/**
 * How many of the next scripts fail: with 1, the first fires error and the second fires load.
 */
let failures = 0

/**
 * The made-up checksum carries its version, so the scripts list shows whether a bundle was paired
 * with the right one.
 */
const versionsOf = (id: string, ...versions: readonly string[]) => {
  answers[`GET /api/plugins/${id}/versions`] = Response.json(
    versions.map(version => ({ version, integrity: `sha256-${version}` })),
  )
}

beforeEach(() => {
  localStorage.clear()
  scripts.length = 0
  asked.length = 0
  failures = 0
  for (const name of Object.keys(answers)) delete answers[name]
  versionsOf("sparql-editor", "1.1.0", "1.0.0")
  for (const level of ["log", "warn", "error", "info"] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
  vi.stubGlobal("fetch", async (url: string, { method = "GET" }: RequestInit = {}) => {
    // The query is left out of the name, so a request with ?size=1000 still finds "GET
    // /api/plugins".
    const name = `${method} ${new URL(url).pathname}`
    asked.push(name)
    // A Response body can be read just once, so a request gets a clone and the answer stays good
    // for the next.
    return answers[name]?.clone() ?? new Response("", { status: 404 })
  })
  // jsdom runs no scripts: this is what a bundle would do.
  vi.spyOn(document.head, "append").mockImplementation(element => {
    const script = element as HTMLScriptElement
    // Cuts off what stands before "/api", so that the expectations do not depend on the gateway's
    // address.
    scripts.push(`${script.src.replace(/.*(?=\/api)/, "")} ${script.integrity}`)
    Object.assign(window, { KelvarinSparqlEditor: { default: () => null } })
    // Fired in a microtask, after append has returned, as a browser's event would come later. The
    // count may fall below zero, which still means load.
    queueMicrotask(() => script.dispatchEvent(new Event(failures-- > 0 ? "error" : "load")))
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  // A global left behind would let the next test find a component that its own bundle never
  // defined.
  Reflect.deleteProperty(window, "KelvarinSparqlEditor")
  Reflect.deleteProperty(window, "__DESKTOP_MODE__")
})

function loaderWith(stored: unknown): PluginLoader {
  localStorage.setItem("kelvarin_installed_plugins", JSON.stringify(stored))
  const loader = new PluginLoader()
  loader.loadFromStorage()
  return loader
}
const entry = (loader: PluginLoader, id: string) => loader.getInstalledPlugins().find(each => each.id === id)

test("a bundle runs once and gives its component; entries that cannot be read are passed over", async () => {
  const loader = loaderWith([
    { id: "sparql-editor", manifest: { version: "1.0.0" } },
    { id: "broken" },
    null,
    3,
  ])
  expect(loader.getInstalledPlugins()).toHaveLength(1)
  const component = await loader.loadPlugin("sparql-editor")
  expect(component).toBeTypeOf("function")
  expect(await loader.loadPlugin("sparql-editor")).toBe(component)
  // Still one script after two loads: the second was answered from the entry.
  expect(scripts).toEqual(["/api/plugins/sparql-editor/download?version=1.0.0 sha256-1.0.0"])
})

test("a bundle without a checksum does not run; a version that is gone gives way to the newest", async () => {
  const loader = loaderWith([{ id: "sparql-editor", manifest: { version: "0.9.0" } }])
  // This version has no checksum, so no script may be appended. The load after it succeeds, which
  // shows that the first failure does not stick.
  answers["GET /api/plugins/sparql-editor/versions"] = Response.json([{ version: "1.1.0" }])
  expect(await loader.loadPlugin("sparql-editor")).toBeNull()
  expect(scripts).toEqual([])
  versionsOf("sparql-editor", "1.1.0")
  expect(await loader.loadPlugin("sparql-editor")).not.toBeNull()
  expect(entry(loader, "sparql-editor")?.manifest.version).toBe("1.1.0")
})

test("a bundle that fails when it runs does not pass for the version before it", async () => {
  const loader = loaderWith([{ id: "sparql-editor", manifest: { version: "1.0.0" } }])
  expect(await loader.loadPlugin("sparql-editor")).not.toBeNull()
  const former = entry(loader, "sparql-editor")!
  const manifest = { ...former.manifest, version: "1.1.0" }
  answers["GET /api/plugins/sparql-editor"] = Response.json({ manifest })
  await loader.installPlugin("sparql-editor")
  // From here on a script loads but defines nothing, like a bundle that throws while it runs. The
  // global set by 1.0.0 must not be taken for the component of 1.1.0.
  vi.mocked(document.head.append).mockImplementation(script =>
    queueMicrotask(() => (script as HTMLScriptElement).dispatchEvent(new Event("load"))),
  )
  expect(await loader.loadPlugin("sparql-editor")).toBeNull()
  expect(entry(loader, "sparql-editor")?.error).toMatch(/not found on window/)
})

test("whatever could never be shown does not run", async () => {
  const loader = loaderWith([{ id: "stranger", manifest: {} }])
  expect(await loader.loadPlugin("stranger")).toBeNull()
  expect(entry(loader, "stranger")?.error).toBe("Unknown plugin library name for stranger")
  expect(scripts).toEqual([])
})

test("a browser tries a second time, past an answer that was kept", async () => {
  vi.useFakeTimers()
  failures = 1
  const loader = loaderWith([{ id: "sparql-editor", manifest: {} }])
  const loaded = loader.loadPlugin("sparql-editor")
  // Carries the fake clock past the wait between the two attempts; without this the load would
  // never end.
  await vi.advanceTimersByTimeAsync(2000)
  expect(await loaded).not.toBeNull()
  expect(scripts[1]).toMatch(/download\?version=1.1.0&_t=\d+ sha/)
})

test("one request tells which plugins the server lacks; they neither run nor fail", async () => {
  vi.stubGlobal("desktopBridge", {})
  Object.assign(window, { __DESKTOP_MODE__: true })
  answers["GET /api/plugins"] = Response.json([{ pluginId: "sparql-editor" }])
  const loader = new PluginLoader()
  loader.loadFromStorage()
  // The storage is empty, so in desktop mode the list consists of the built-in plugins alone, in
  // their own order.
  expect(loader.getInstalledPlugins().map(({ id }) => id)).toEqual(BUILT_IN_PLUGIN_IDS)
  await Promise.all(BUILT_IN_PLUGIN_IDS.map(id => loader.loadPlugin(id)))
  // Seven loads at once share one request for the list, and the one plugin on that list goes on to
  // ask for its versions.
  expect(asked).toEqual(["GET /api/plugins", "GET /api/plugins/sparql-editor/versions"])
  expect(scripts).toEqual(["/api/plugins/sparql-editor/download?version=1.1.0 sha256-1.1.0"])
  expect(entry(loader, "ontology-graph")).toMatchObject({ isMissing: true, loaded: false })
  expect(entry(loader, "ontology-graph")?.error).toBeUndefined()
  // Somebody has added it meanwhile.
  answers["GET /api/plugins"] = Response.json([{ pluginId: "ontology-graph" }])
  await loader.loadPlugin("ontology-graph")
  // No versions are given for this plugin, so its load may still fail; what counts is that the
  // earlier mark is gone.
  expect(entry(loader, "ontology-graph")?.isMissing).toBeUndefined()
})

test("a server that cannot list its plugins for a moment has none that it lacks", async () => {
  vi.useFakeTimers()
  const loader = loaderWith([{ id: "ontology-graph", manifest: { version: "1.0.0" } }])
  answers["GET /api/plugins"] = new Response("", { status: 503 })
  const loading = loader.loadPlugin("ontology-graph")
  // readOffered waits 1000 ms after its first failure. At 500 ms the 503 has been met and the
  // answer is swapped, so the second try, at 1000 ms of the 1500 in all, gets the list.
  await vi.advanceTimersByTimeAsync(500)
  answers["GET /api/plugins"] = Response.json([{ pluginId: "sparql-editor" }])
  await vi.advanceTimersByTimeAsync(1000)
  expect(await loading).toBeNull()
  expect(entry(loader, "ontology-graph")).toMatchObject({ isMissing: true })
})

test.each([
  ["1.0.0", "1.0", 0],
  ["1.0.0.1", "1.0.0", 1],
  ["1.9", "1.10", -1],
  ["x", "0", 0],
])("version %s beside %s: %i", (one, other, result) => {
  expect(compareDottedVersions(one, other)).toBe(result)
})

test("only what somebody installed can be out of date, and a start without a connection tells nothing", async () => {
  pluginLoader.ensureDefaultBuiltInPlugins()
  expect(await checkPluginUpdates()).toEqual([])
  expect(asked).toEqual([])
  // The empty result above was cached and would otherwise answer the checks below.
  clearPluginUpdateCache()
  const manifest = { version: "1.0.0", category: "Reasoning" }
  answers["GET /api/plugins/owl-reasoner"] = Response.json({ manifest })
  await pluginLoader.installPlugin("owl-reasoner")
  // Now both the list and the plugin's record give 404: the list is unknown, the record is null,
  // and so nothing may be cached.
  delete answers["GET /api/plugins/owl-reasoner"]
  expect(await checkPluginUpdates()).toEqual([])
  expect(localStorage.getItem("kelvarin:pluginUpdateCheck")).toBeNull()
  answers["GET /api/plugins/owl-reasoner"] = Response.json({ latestVersion: "1.2.0" })
  expect(await checkPluginUpdates()).toMatchObject([{ pluginId: "owl-reasoner", latestVersion: "1.2.0" }])
  answers["GET /api/plugins/owl-reasoner"] = Response.json({ latestVersion: "1.3.0" })
  // The server already says 1.3.0, but the cache written a moment ago still holds; the forced
  // check below goes past it.
  expect(await checkPluginUpdates()).toMatchObject([{ latestVersion: "1.2.0" }])
  expect(await checkPluginUpdates(true)).toMatchObject([{ latestVersion: "1.3.0" }])
})
