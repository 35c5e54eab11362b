/*
 * Tests the marketplace from the user's side: the dialog is rendered, buttons are pressed, and the
 * real service code runs on a stubbed fetch. A test first puts its answers into a shared table and
 * then opens the dialog; a path that is not in the table answers with 404. Notifications are
 * caught by a spy and checked by their message. Only the last test does without rendering and
 * compares version numbers directly.
 */
import { render, screen, waitFor, within } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { notificationService } from "../../core/notificationService.ts"
import { pluginLoader } from "../PluginLoader.ts"
import { isNewerVersion } from "./marketplacePlugins.ts"
import { PluginMarketplace } from "./PluginMarketplace.tsx"

/**
 * Answers by path, without the query, so "/api/plugins" also matches the request that carries a
 * size. They are functions because the body of a Response can be read only once.
 */
const answers: Record<string, () => Response> = {}
const told = vi.fn()
beforeEach(() => {
  // Emptied in place, since the stub and the tests share this one object.
  for (const name of Object.keys(answers)) delete answers[name]
  localStorage.clear()
  for (const level of ["log", "warn", "error"] as const) vi.spyOn(console, level).mockImplementation(() => {})
  vi.spyOn(notificationService, "notify").mockImplementation(({ message }) => told(message))
  // The spy is created once for all tests, so it would otherwise still hold the calls of the test
  // before.
  told.mockClear()
  vi.stubGlobal("fetch", async (url: string) => {
    // The URL constructor throws on a relative address, so requests have to be made with absolute
    // ones.
    const answer = answers[new URL(url).pathname]
    return answer?.() ?? new Response("gone", { status: 404 })
  })
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/**
 * The plugin that open() declares as installed. It has no category, which puts its card under
 * "Utility".
 */
const graph = { pluginId: "ontology-graph", name: "Graph", description: "Draws", latestVersion: "1.2.0" }
const query = {
  pluginId: "sparql-editor",
  name: "Query",
  description: "Asks",
  latestVersion: "1.0",
  category: "Query",
}

/**
 * Returns once the loading text is gone, so a test starts with cards or with the empty state. The
 * dialog remembers search, category and sorting beyond a single test; none of the tests here
 * changes them.
 */
async function open(onInstall = vi.fn(async () => {}), onUninstall = vi.fn(async () => {})) {
  render(
    <PluginMarketplace
      onClose={() => {}}
      onInstall={onInstall}
      onUninstall={onUninstall}
      installedPlugins={new Set(["ontology-graph"])}
    />,
  )
  await waitFor(() => expect(screen.queryByText("Loading plugins...")).toBeNull())
  return { onInstall, onUninstall }
}
/**
 * Narrows the queries to the list item around a heading, for buttons and texts that may occur on
 * several cards.
 */
const cardOf = (name: string) => within(screen.getByRole("heading", { name }).closest("li")!)
/**
 * Fails when no button or more than one has the name, so a name that occurs twice needs the
 * narrower scope as second argument.
 */
const press = (name: string | RegExp, within_ = within(document.body)) =>
  userEvent.click(within_.getByRole("button", { name }))

// A bare array and a page with "content" are both read, and another object counts as an empty list
// without an error. The names come in the order of the answer, because without downloads the cards
// tie and sorting leaves ties in place.
test.each<[string, () => Response, string[]]>([
  ["a list", () => Response.json([graph, query]), ["Graph", "Query"]],
  ["a page of one", () => Response.json({ content: [query] }), ["Query"]],
  ["something else", () => Response.json({ plugins: [query] }), []],
])("%s is read", async (_, answer, names) => {
  answers["/api/plugins"] = answer
  await open()
  expect(screen.queryAllByRole("heading", { level: 3 }).map(({ textContent }) => textContent)).toEqual(names)
  expect(told).not.toHaveBeenCalled()
})

// With no answer prepared, the request for the list gets status 404 and the body "gone", and both
// must appear in the message.
test("a server that refuses says why", async () => {
  await open()
  expect(told).toHaveBeenCalledWith("Failed to load plugins: HTTP 404: gone")
  screen.getByText("No plugins found")
})

test("behind its stars a plugin's reviews can be read", async () => {
  answers["/api/plugins"] = () => Response.json([query])
  answers["/api/plugins/sparql-editor/stats"] = () =>
    Response.json({ totalDownloads: 2, activeInstalls: 1, totalRatings: 1, averageRating: 4 })
  answers["/api/plugins/sparql-editor/ratings"] = () =>
    Response.json([{ username: "mia", stars: 4, recommended: true, demerits: "No charts" }])
  await open()
  // The name of the button comes from the statistics above: an average of 4 from one rating.
  await press("4.0 (1)", cardOf("Query"))
  const review = within((await screen.findByRole("heading", { name: /mia/ })).closest("li")!)
  review.getByText("Recommends it")
  review.getByText("No charts")
})

test("a card follows what is done to its plugin", async () => {
  answers["/api/plugins"] = () => Response.json([graph, query])
  // The installed version comes from the loader and not from the server. 1.1.9 here against 1.2.0
  // in the list is what brings up the update button.
  vi.spyOn(pluginLoader, "getPlugin").mockReturnValue({
    id: "ontology-graph",
    manifest: { ...pluginLoader.defaultBuiltinManifest("ontology-graph"), version: "1.1.9" },
    component: null,
    loaded: false,
  })
  // Rejects the first call only, so pressing the same button fails once and then succeeds.
  const onInstall = vi.fn<() => Promise<void>>().mockRejectedValueOnce(new Error("Offline"))
  const { onUninstall } = await open(onInstall)
  cardOf("Query").getByText("No ratings yet")
  await press("Update to v1.2.0")
  expect(told).toHaveBeenLastCalledWith("Failed to update plugin. Please try again.")
  cardOf("Graph").getByText("Installed: v1.1.9")
  await press("Update to v1.2.0")
  cardOf("Graph").getByText("✓ Up to date")
  await press("Uninstall", cardOf("Graph"))
  // The button on the card merely opens the question; this second press, inside the alert dialog,
  // does the uninstalling.
  await press("Uninstall", within(screen.getByRole("alertdialog")))
  expect(onUninstall).toHaveBeenCalledWith("ontology-graph")
  cardOf("Graph").getByText("Latest: v1.2.0")
  expect(screen.queryByText("Update Available")).toBeNull()
})

test("twelve versions show five; a failed install keeps the list open and says why", async () => {
  answers["/api/plugins"] = () => Response.json([graph])
  // Runs from 1.12.0 at index 0 down to 1.1.0 at index 11, newest first as the dialog needs it.
  answers["/api/plugins/ontology-graph/versions"] = () =>
    Response.json(Array.from({ length: 12 }, (_, index) => ({ version: `1.${12 - index}.0` })))
  const onInstall = vi.fn<() => Promise<void>>().mockRejectedValueOnce(new Error("Wrong checksum"))
  await open(onInstall)
  await press("Version History")
  await screen.findByText(/^Showing 5 of 12 versions\./)
  // The first entry reads "Install Latest" and is not among these, so they begin with 1.11.0, and
  // the second one is 1.10.0.
  const rollback = screen.getAllByRole("button", { name: "Rollback to This" })
  await userEvent.click(rollback[0]!)
  expect((await screen.findByRole("alert")).textContent).toContain("Wrong checksum")
  // The list has stayed mounted after the failure, so the buttons found before it can still be
  // clicked.
  await userEvent.click(rollback[1]!)
  expect(onInstall).toHaveBeenLastCalledWith("ontology-graph", "1.10.0")
  expect(screen.queryByText(/^Showing 5/)).toBeNull()
})

test("a rating that fails keeps its texts", async () => {
  answers["/api/plugins"] = () => Response.json([graph])
  await open()
  await press("Rate Plugin")
  // Has to be awaited, because the dialog opens only after the former rating has been asked for.
  const submit = await screen.findByRole<HTMLButtonElement>("button", { name: "Submit Rating" })
  expect(submit.disabled).toBe(true)
  await press("4 stars")
  await userEvent.type(screen.getByLabelText("Review (Optional)"), "Fine")
  await userEvent.click(submit)
  expect((await screen.findByRole("alert")).textContent).toContain("Please log in to rate plugins")
  expect(screen.getByLabelText<HTMLTextAreaElement>("Review (Optional)").value).toBe("Fine")
})

// A missing third part counts as zero, and a fourth part makes no difference.
test.each([
  ["1.0.1", "1.0", true],
  ["1.0.0", "1.0", false],
  ["1.0.0.9", "1.0.0.1", false],
  ["2.0", "1.9.9", true],
])("%s beside %s: newer %s", (one, other, isNewer) => expect(isNewerVersion(one, other)).toBe(isNewer))
