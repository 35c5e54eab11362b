/*
 * Takes the code blocks out of docs/plugins.md, builds the page with them in a temporary copy of
 * the sources, and uses the resulting plugin in a browser. The copy has to be filled before the
 * plugin is written into it, and the build has to follow that. The environment variable then names
 * the built page, and the test publishes from the same copy.
 */
import { execFile } from "node:child_process"
import { cpSync } from "node:fs"
import { mkdir, mkdtemp, readFile, rm, symlink, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { fileURLToPath } from "node:url"
import { promisify } from "node:util"
import { expect, test } from "./team.ts"

const root = fileURLToPath(new URL("..", import.meta.url))
const run = promisify(execFile)
const formerPage = process.env.KELVARIN_PAGE_FOLDER
let copy = ""

test.use({ people: { olga: "OWNER" } })

// The page must know the plugin, so this one is built from a copy of the sources.
test.beforeAll(async () => {
  copy = await mkdtemp(join(tmpdir(), "kelvarin-plugin-"))
  const sources = ["renderer", "protocol", "plugins", "ontology-server", "scripts", "desktop/scripts"]
  // Node's own copying without a pause: the other one did not always come to an end.
  for (const name of [...sources, "package.json", "package-lock.json", "tsconfig.json"])
    cpSync(join(root, name), join(copy, name), { recursive: true })
  // Linked instead of copied; `npx --no-install` finds vite through it.
  await symlink(join(root, "node_modules"), join(copy, "node_modules"))
  await writePlugin(await readFile(join(root, "docs/plugins.md"), "utf8"))
  await run("npx", ["--no-install", "vite", "build", "--config", "renderer/vite.config.ts"], { cwd: copy })
  process.env.KELVARIN_PAGE_FOLDER = join(copy, "renderer/dist")
})

test.afterAll(async () => {
  process.env.KELVARIN_PAGE_FOLDER = formerPage
  await rm(copy, { recursive: true, force: true })
})

test("the plugin in the documentation is published and used, as it stands there", async ({ team }) => {
  const publish = ["--import", "tsx", "scripts/publishPlugin.ts", "missing-labels", team.folder]
  const { stdout } = await run(process.execPath, publish, { cwd: copy })
  expect(stdout).toContain("missing-labels 1.0.0 is offered now.")

  // Soup has no label, so the plugin must list it under its full address.
  const soup = "<http://x.org/#Soup> a <http://www.w3.org/2002/07/owl#Class> ."
  await team.shareFile("olga", "Menu", "menu.ttl", soup)
  const page = await team.openPage("/projects/Menu/files/menu.ttl", "olga")
  await page.getByRole("tab", { name: "Missing Labels" }).click()
  await page.getByRole("button", { name: "http://x.org/#Soup" }).click()
  await expect(page.getByRole("treeitem", { name: "Soup", selected: true })).toBeVisible()
})

/** Puts each piece of code on the page where the text above it says. */
async function writePlugin(page: string): Promise<void> {
  // The closing text of each list that a plugin joins. Code for these files goes in before its
  // last occurrence; code for other paths becomes a file of its own.
  const lists: Readonly<Record<string, string>> = {
    "desktop/scripts/plugins-manifest.json": "\n]",
    "renderer/plugins/pluginIds.ts": "\n] as const",
    "renderer/editor/plugins/builtInPlugins.ts": "\n}\n",
  }
  // Finds a one-line paragraph, an empty line and a code block. A block whose paragraph names no
  // path in backticks is skipped.
  for (const [, paragraph = "", code = ""] of page.matchAll(/\n([^\n]+)\n\n```(?:tsx?|json)\n(.*?)```/gs)) {
    const path = /`((?:plugins|desktop|renderer)\/[\w./-]+\.\w+)`/.exec(paragraph)?.[1]
    if (!path) continue
    const file = join(copy, path)
    const end = lists[path]
    await mkdir(dirname(file), { recursive: true })
    if (end === undefined) {
      await writeFile(file, code)
      continue
    }
    const text = await readFile(file, "utf8")
    const place = text.lastIndexOf(end)
    // The last entry of a JSON list has no comma after it, so one must come before the new entry.
    const comma = path.endsWith(".json") ? "," : ""
    await writeFile(file, `${text.slice(0, place)}${comma}\n${code}${text.slice(place)}`)
  }
}
