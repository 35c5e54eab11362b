/*
 * Tests SyncManager against a real Syncthing daemon that keeps its files in a temporary folder.
 * One daemon, started in beforeAll, serves the whole run, so the order of the tests matters: the
 * first expects that no folder is shared yet, and the last kills the daemon. Changes go through
 * the manager, while the checks on them mostly read the daemon's configuration directly over HTTP
 * with the key from the key file.
 */
import { spawnSync } from "node:child_process"
import { once } from "node:events"
import { mkdtempSync, readFileSync, rmSync, statSync } from "node:fs"
import { createServer as createHttpServer } from "node:http"
import { createServer } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest"
import { createProcessGuard } from "./ProcessGuard.ts"
import { SyncManager } from "./SyncManager.ts"

const userData = mkdtempSync(join(tmpdir(), "sync-"))
/**
 * Must match the folder that SyncManager builds below userData, because the last test looks for
 * this path in the command lines of running processes.
 */
const home = join(userData, "sync", "config")
const guard = createProcessGuard({ registryFile: join(userData, "children.json"), marker: userData })
/**
 * The backend folder does not exist, so the manager falls back to a syncthing on the PATH. Without
 * one, start gives false and beforeAll fails.
 */
const options = { userData, backendFolder: join(userData, "none"), keyFile: join(userData, "key"), guard }
const peerId = "MFZWI3D-BONSGYC-YLTMRWG-C43ENR5-QXGZDMM-FZWI3DP-BONSGYY-LTMRWAD"
const sharingAddress = "tcp://127.0.0.2:0"
let sync: SyncManager

beforeAll(async () => {
  // The daemon of a test speaks to nobody but this machine.
  sync = new SyncManager({ ...options, port: await freePort(), reach: { listenAddresses: [sharingAddress] } })
  // A failed start gives false instead of throwing, so the result has to be checked here.
  expect(await sync.start()).toBe(true)
})

afterAll(async () => {
  // The daemon writes below userData, so it ends before the folder is removed.
  await sync.stop()
  rmSync(userData, { recursive: true })
})

test("the daemon answers whoever has the key, and other computers from the first shared folder on", async () => {
  expect((await fetch(`http://127.0.0.1:${sync.SYNC_PORT}/`)).status).toBe(401)
  // Nothing is shared yet, so these are the values that were written into the file before the
  // daemon started.
  expect((await configuration()).options).toMatchObject({
    listenAddresses: ["tcp://127.0.0.1:0"],
    globalAnnounceEnabled: false,
    localAnnounceEnabled: false,
    relaysEnabled: false,
    natEnabled: false,
  })
  await sync.shareFolder(join(userData, "beers"), "Beers")
  // The addresses are replaced, not extended: the loopback entry is gone.
  expect((await configuration()).options.listenAddresses).toEqual([sharingAddress])
})

test("a folder is shared once, a peer added once", async () => {
  const path = join(userData, "wines")
  // Both calls start at once. The second reads the configuration after the first has written it,
  // finds the path and gives the same id; its label "Again" is dropped.
  const ids = await Promise.all([sync.shareFolder(path, "Wines"), sync.shareFolder(path, "Again")])
  const id = ids[0] ?? ""
  expect(ids).toEqual([id, id])
  // The second call has no name and would use the default one, but a device that is already known
  // keeps "Desk".
  await Promise.all([sync.addPeer(peerId, id, "Desk"), sync.addPeer(peerId, id)])
  const { devices, folders } = await configuration()
  expect(devices.filter(({ deviceID }) => deviceID === peerId)).toMatchObject([{ name: "Desk" }])
  const folder = folders.find(shared => shared.id === id)
  expect(folder?.devices.filter(({ deviceID }) => deviceID === peerId)).toHaveLength(1)

  await sync.setFolderPaused(id, true)
  expect(await sync.listFolders()).toContainEqual({ id, label: "Wines", path, paused: true })
  await sync.removePeer(peerId, id)
  // Removing a peer takes it out of the folder and leaves it in the list of devices, so the
  // folders alone are searched.
  const left = (await configuration()).folders.flatMap(({ devices }) => devices)
  expect(left.some(({ deviceID }) => deviceID === peerId)).toBe(false)
})

test("a refused change is an error, and the next one still works", async () => {
  await expect(sync.addPeer("no device id", "x")).rejects.toThrow(/device id/i)
  // The refused change before this one must not block the queue. An unknown folder leaves the
  // configuration as it was.
  await sync.removePeer(peerId, "unknown")
  // The daemon does answer here, so a missing figure counts as 0; null means that it could not be
  // asked.
  expect(await sync.folderCompletion("unknown", peerId)).toBe(0)
})

test("the key is in no command line and in a file of its owner", () => {
  const key = readFileSync(options.keyFile, "utf8")
  // The key reaches the daemon through its environment, which this listing of arguments does not
  // show.
  expect(spawnSync("ps", ["-eo", "args"], { encoding: "utf8" }).stdout).not.toContain(key)
  // The mask drops the bits for the file type and leaves the permissions.
  expect(statSync(options.keyFile).mode & 0o777).toBe(0o600)
})

test("a share link carries this computer and its folders, also without its scheme", async () => {
  const link = await sync.generateShareLink(["a"])
  const payload = { deviceId: await sync.getDeviceId(), folderIds: ["a"], v: 1 }
  expect(sync.parseShareLink(link)).toEqual(payload)
  expect(sync.parseShareLink(link.replace("kelvarin-sync://", ""))).toEqual(payload)
  // Decoding skips the question mark, so empty text is left, and that is no JSON.
  expect(() => sync.parseShareLink("kelvarin-sync://?")).toThrow("Invalid share link")
})

test("killed at once, no process stays behind and the reads give nothing, whoever has the port now", async () => {
  sync.killNow()
  // killNow does not wait for the end, so the state is polled.
  await expect.poll(() => sync.isRunning()).toBe(false)
  const { stdout } = spawnSync("ps", ["-eo", "args"], { encoding: "utf8" })
  expect(stdout).not.toContain(home)
  // This answer would pass for a device id and a completion of 1. The nulls below therefore show
  // that the manager does not take answers from a foreign process on its port.
  const other = createHttpServer((_, answer) =>
    answer.end(`{ "myID": "other", "folders": [], "completion": 1 }`),
  )
  await once(other.listen(sync.SYNC_PORT, "127.0.0.1"), "listening")
  onTestFinished(() => void other.close())
  expect(await sync.getDeviceId()).toBeNull()
  expect(await sync.listFolders()).toEqual([])
  expect(await sync.folderCompletion("a", "b")).toBeNull()
  await expect(sync.generateShareLink([])).rejects.toThrow("Sync engine not running")
  // With the daemon gone this returns at once, and so does the stop in afterAll.
  await sync.stop()
})

interface Configuration {
  readonly options: { readonly listenAddresses: readonly string[] }
  readonly devices: readonly { readonly deviceID: string; readonly name: string }[]
  readonly folders: readonly {
    readonly id: string
    readonly devices: readonly { readonly deviceID: string }[]
  }[]
}

/**
 * Goes around the manager, so the tests see what the daemon has really stored.
 */
async function configuration(): Promise<Configuration> {
  const answer = await fetch(`http://127.0.0.1:${sync.SYNC_PORT}/rest/config`, {
    headers: { "X-API-Key": readFileSync(options.keyFile, "utf8") },
  })
  return (await answer.json()) as Configuration
}

/**
 * The system picks the port. It is given out after the server has closed, so that the daemon can
 * bind it.
 */
function freePort(): Promise<number> {
  return new Promise(resolve => {
    const server = createServer().listen(0, "127.0.0.1", () => {
      const address = server.address()
      server.close(() => resolve(typeof address === "object" && address ? address.port : 0))
    })
  })
}
