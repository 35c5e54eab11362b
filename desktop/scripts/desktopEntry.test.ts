/*
 * Tries the desktop entry with the real gio instead of comparing its text. A shell script takes
 * the place of the program, the entry is linked into a temporary data folder, and a Turtle file is
 * opened through it. The script writes its first argument to a file beside the one it was given,
 * so the test sees which path came through.
 */
import { execFileSync, spawnSync } from "node:child_process"
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { desktopEntry } from "./desktopEntry.ts"

/**
 * Without the shared MIME database gio can't tell that a .ttl file is text/turtle, so the test is
 * skipped there.
 */
const knowsFileTypes = existsSync("/usr/share/mime/packages/freedesktop.org.xml")

test.runIf(knowsFileTypes && spawnSync("gio", ["version"]).status === 0)(
  "through a link to its entry a Linux desktop opens ontologies with the program, wherever it lies",
  async () => {
    const folder = mkdtempSync(join(tmpdir(), "desktop entry-"))
    onTestFinished(() => rmSync(folder, { recursive: true }))
    // The space, the accent and the dollar sign each break a command that is quoted badly.
    const packed = join(folder, "Kelvárin $tudio")
    mkdirSync(packed)
    const program = join(packed, "Kelvarin Studio")
    writeFileSync(program, `#!/bin/sh\nprintf %s "$1" > "$1.opened"\n`)
    chmodSync(program, 0o755)
    writeFileSync(join(packed, "kelvarin-studio.desktop"), desktopEntry("Kelvarin Studio"))
    // Keeps the link and the chosen default program inside the temporary folder, away from the
    // user's own settings.
    const env = { ...process.env, XDG_DATA_HOME: join(folder, "data"), XDG_CONFIG_HOME: folder }
    const applications = join(folder, "data/applications")
    mkdirSync(applications, { recursive: true })
    symlinkSync(join(packed, "kelvarin-studio.desktop"), join(applications, "kelvarin-studio.desktop"))

    const file = join(folder, "my wine.ttl")
    writeFileSync(file, "@prefix : <http://x.org/> .")
    execFileSync("gio", ["mime", "text/turtle", "kelvarin-studio.desktop"], { env, stdio: "ignore" })
    execFileSync("gio", ["open", file], { env })
    // The program runs on its own after gio has been called, so its file may appear a little
    // later.
    await expect.poll(() => existsSync(`${file}.opened`) && readFileSync(`${file}.opened`, "utf8")).toBe(file)
  },
)
