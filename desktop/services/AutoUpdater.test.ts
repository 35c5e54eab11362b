/*
 * Tests the updater against a fake update client, an event emitter that answers at once, and a
 * temporary folder that serves as both download cache and resources folder. The updater() helper
 * starts a subject and records its side effects in `calls` and its status changes in `seen`, while
 * cacheInstaller() leaves a file as an earlier download would have. The cache has to be filled
 * before install() runs, because the file is looked up and its checksum compared at that moment.
 */
import { createHash } from "node:crypto"
import { EventEmitter } from "node:events"
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest"
import type { UpdateStatus } from "../../protocol/records.ts"
import { AutoUpdater, type AutoUpdaterOptions, type UpdateClient } from "./AutoUpdater.ts"

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "updates-"))
  mkdirSync(join(folder, "pending"))
})
afterEach(() => {
  // Only one test fakes the timers, but they are reset after each, so that a failure there cannot
  // stall the others.
  vi.useRealTimers()
  rmSync(folder, { recursive: true })
})

/**
 * Base64 of SHA-512 is the form in which the feed gives its checksums, so the two can be compared
 * as text.
 */
const checksumOf = (content: string) => createHash("sha512").update(content).digest("base64")

/** An updater of version 1 whose feed offers version 2 with the given installer. */
function updater(options: Partial<AutoUpdaterOptions> = {}, offered: string | null = "installer") {
  const events = new EventEmitter()
  const calls: string[] = []
  // The emitter itself becomes the client: events emitted on it reach the handlers that the
  // updater registers, and a test can replace a client method by assigning to `events`.
  const client = Object.assign(events, {
    setFeedURL: () => {},
    // The result travels by event, emitted before the promise resolves, so the status is settled
    // when the awaited check returns.
    checkForUpdates: async () => {
      calls.push("check")
      if (offered === null) events.emit("update-not-available", { version: "1.0.0" })
      else events.emit("update-available", { version: "2.0.0", sha512: checksumOf(offered), files: [] })
      return null
    },
    downloadUpdate: async () => {
      events.emit("download-progress", { percent: 41.6 })
      events.emit("update-downloaded", { version: "2.0.0" })
      return []
    },
    quitAndInstall: () => void calls.push("client installs"),
  }) as unknown as UpdateClient
  const seen: UpdateStatus[] = []
  const subject = new AutoUpdater({
    currentVersion: "1.0.0",
    UPDATE_URL: "http://feed",
    MANUAL_DOWNLOAD_URL: "http://manual",
    isPackaged: true,
    platform: "win32",
    isStoreBuild: false,
    updaterCacheDir: folder,
    resourcesFolder: folder,
    client,
    programs: {
      spawnDetached: async (program, args) => void calls.push([program, ...args].join(" ")),
      openPath: async () => "no program",
    },
    notify: title => void calls.push(title),
    quit: () => void calls.push("quit"),
    ...options,
  })
  subject.start(status => void seen.push(status))
  // Goes the two steps that a caller has to go: prepareInstall() gives either a function to hand
  // to installUpdate(), or the refusal itself.
  const install = async () => {
    const prepared = await subject.prepareInstall()
    return typeof prepared === "function" ? subject.installUpdate(prepared) : prepared
  }
  return { subject, calls, seen, install, events }
}

function cacheInstaller(content: string, fileName = "Kelvarin-2.exe"): string {
  const path = join(folder, "pending", fileName)
  writeFileSync(path, content)
  // The updater learns the installer's name from this file, so a test can point it elsewhere by
  // rewriting it.
  writeFileSync(join(folder, "pending", "update-info.json"), JSON.stringify({ fileName }))
  return path
}

test("the first check comes after half a minute, the next every four hours until the window closes", async () => {
  vi.useFakeTimers()
  const { subject, calls } = updater({}, null)
  await vi.advanceTimersByTimeAsync(29_999)
  expect(calls).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  expect(calls).toEqual(["check"])
  // The interval counts from the start, not from the first check: after 8 h 30 s the checks at 30
  // s, 4 h and 8 h have run, which makes three.
  await vi.advanceTimersByTimeAsync(8 * 60 * 60 * 1000)
  expect(calls).toHaveLength(3)
  subject.stop()
  await vi.advanceTimersByTimeAsync(8 * 60 * 60 * 1000)
  expect(calls).toHaveLength(3)
})

test("a manual check and a download tell the page every step", async () => {
  const { subject, seen, calls } = updater()
  await subject.checkForUpdates()
  const { status, percent } = await subject.downloadUpdate()
  expect([status, percent]).toEqual(["downloaded", 100])
  // The fake client does not emit "checking-for-update", so "checking" comes from
  // checkForUpdates() itself. The progress of 41.6 arrives rounded to 42.
  expect(seen.map(({ status, percent }) => `${status} ${percent}`)).toEqual([
    "checking 0",
    "available 0",
    "downloading 0",
    "downloading 42",
    "downloaded 100",
  ])
  expect(calls).toEqual(["check", "Kelvarin update available", "Kelvarin update ready"])
})

test.each<[Partial<AutoUpdaterOptions>, string, string]>([
  [{ isPackaged: false, client: undefined }, "dev-skipped", "Skipped in unpackaged/dev mode"],
  [{ platform: "linux", client: undefined }, "dev-skipped", "Windows-only feed — skipped on linux"],
  [{ client: undefined }, "unavailable", "Skipped — module not available"],
  [{ isStoreBuild: true }, "store-managed", "Skipped — Microsoft Store handles updates for this install"],
])("without updates log and check say why: %o", async (options, status, reason) => {
  // The spy has to be in place before updater() is called, since start() logs the reason right
  // there.
  const log = vi.spyOn(console, "log").mockImplementation(() => {})
  onTestFinished(() => log.mockRestore())
  const { subject, seen } = updater(options)
  expect(log).toHaveBeenCalledWith(`[AutoUpdater] ${reason}`)
  expect(await subject.checkForUpdates()).toMatchObject({ status })
  // start() returns before it keeps the listener, and the check answers without broadcasting, so
  // the page hears nothing.
  expect(seen).toEqual([])
})

test("the installer of the offered version is started, and the application quits", async () => {
  const path = cacheInstaller("installer")
  const { install, calls } = updater()
  expect(await install()).toEqual({ ok: true })
  // The application quits in a setImmediate callback, queued before the install's answer arrives.
  // One queued after it therefore runs later, when "quit" is already recorded.
  await new Promise(resolve => setImmediate(resolve))
  expect(calls.slice(-2)).toEqual([`${path} --updated --force-run`, "quit"])
})

test("any other program in the cache folder is not", async () => {
  const nothing = { ok: false, error: "No update downloaded yet", manualDownloadUrl: "http://manual" }
  // The feed offers the checksum of "installer", so this content does not match.
  cacheInstaller("changed")
  expect(await updater().install()).toEqual(nothing)
  cacheInstaller("installer")
  // The file is the right one here, but the feed offers nothing, so there is no checksum to hold
  // it against.
  expect(await updater({}, null).install()).toEqual(nothing)
  rmSync(join(folder, "pending", "Kelvarin-2.exe"))
  // Its content has the offered checksum, so only its place outside the pending folder can get it
  // refused.
  writeFileSync(join(folder, "evil.exe"), "installer")
  writeFileSync(join(folder, "pending", "update-info.json"), JSON.stringify({ fileName: "../evil.exe" }))
  expect(await updater().install()).toEqual(nothing)
})

test("the client installs what it has downloaded, and its refusal is passed on", async () => {
  const { subject, install, calls } = updater()
  // Nothing is in the cache folder, so the status "downloaded" is what makes prepareInstall()
  // choose the client.
  await subject.downloadUpdate()
  expect(await install()).toEqual({ ok: true })
  expect(calls).toContain("client installs")

  const refusing = updater()
  await refusing.subject.downloadUpdate()
  const { events } = refusing
  // Replaces the client's method with one that reports its refusal as an event and returns
  // normally. The updater must notice the error status it leaves and turn it into a failed
  // install.
  Object.assign(events, { quitAndInstall: () => events.emit("error", new Error("Not signed")) })
  expect(await refusing.install()).toMatchObject({ ok: false, error: "Not signed" })
})

test("an installer that does not start is tried with raised rights, then by the system", async () => {
  // The cached file has no .exe ending; the program expected below lies beside it under another
  // name.
  const path = cacheInstaller("installer", "windows-x64")
  writeFileSync(join(folder, "elevate.exe"), "")
  const started: string[] = []
  const { install } = updater({
    programs: {
      spawnDetached: async program => {
        started.push(program)
        // Each start fails, so the attempts go on to the last resort, openPath, whose text comes
        // back as the error.
        throw new Error("refused")
      },
      openPath: async () => "no program",
    },
  })
  expect(await install()).toEqual({ ok: false, error: "no program", manualDownloadUrl: "http://manual" })
  // The order counts: first the installer directly, then elevate.exe from the resources folder.
  expect(started).toEqual([join(path, "../Kelvarin-Update-Installer.exe"), join(folder, "elevate.exe")])
})
