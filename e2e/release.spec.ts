/*
 * Builds the portable application with the real build script, then checks what it contains and
 * that it starts. The archive is compared with the staging folder it was made from; after that the
 * folder is made read-only and the program launched, used and quit. Last come the packed server
 * and the licence texts.
 */
import { execFileSync } from "node:child_process"
import { existsSync, readdirSync } from "node:fs"
import { join } from "node:path"
import { fileURLToPath } from "node:url"
import { listPackage } from "@electron/asar"
import { launchDesktop } from "../chromium-shell/testInterface.ts"
import { compileSource } from "../scripts/compileSources.ts"
import { expect, test } from "./application.ts"

const driver = fileURLToPath(new URL("../desktop/scripts/build-desktop.ts", import.meta.url))

test("a packed folder holds everything and starts from wherever it lies", async ({ folder }) => {
  // The space and the letters beyond ASCII check that no path breaks on them.
  const portable = join(folder, "Kelvárin Stüdio")
  const staging = join(folder, "staging")
  execFileSync(
    process.execPath,
    ["--import", "tsx", driver, "--portable", `--portable-dir=${portable}`, `--staging-dir=${staging}`],
    { stdio: "ignore" },
  )
  // The archive lists its entries with a leading slash, the file system without one, and their
  // orders may differ; hence the added slash and the sorting.
  const staged = readdirSync(staging, { recursive: true }).map(name => `/${name}`)
  expect(listPackage(join(portable, "resources/app.asar"), { isPack: false }).sort()).toEqual(staged.sort())
  // By this the test drives the application; nobody else gets it.
  await compileSource("chromium-shell/testControl.ts", join(portable, "shell"))
  // From here on the application can write only elsewhere, such as its data folder. The test
  // control has to be compiled in before this, since it is written into the same folder.
  execFileSync("chmod", ["-R", "a-w", portable])

  const desktop = launchDesktop({
    userData: join(folder, "data"),
    packed: join(portable, "Kelvarin Studio"),
    environment: { KELVARIN_PORT_OFFSET: String(12_000 + Math.floor(Math.random() * 5000)) },
  })
  try {
    const page = await desktop.page("http://kelvarin.app.localhost")
    await expect(page.getByRole("heading", { name: "My projects" })).toBeVisible()
    await desktop.control.quit()
    expect(await desktop.exited).toBe(0)
  } catch (error) {
    console.error(desktop.output())
    throw error
  } finally {
    // The application is ended even after a failure, and the write permission returned, because a
    // read-only folder could not be cleared away.
    await desktop.end()
    execFileSync("chmod", ["-R", "u+w", portable])
  }
  expect(existsSync(join(portable, "resources/backend/server/ontology-server"))).toBe(true)
  // The terms of everything that is passed on.
  const licences = join(portable, "licences")
  expect(readdirSync(join(licences, "packages"))).toEqual(expect.arrayContaining(["react", "oxigraph"]))
  expect(readdirSync(join(licences, "programs"))).toContain("syncthing.txt")
})
