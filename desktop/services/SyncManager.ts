/*
 * Runs a Syncthing daemon as a child process and steers it over its HTTP interface on 127.0.0.1.
 * Starting finds the program, prepares its home folder, spawns it and polls until it answers.
 * Later requests pass one gate that first checks that the child is alive and holds the port.
 * Changes wait in a queue, and each reads the whole configuration, alters a copy and writes it
 * back. Reads turn a failure into null or an empty list, while changes reject.
 */
import { type ChildProcess, execFile, spawn, spawnSync } from "node:child_process"
import { randomBytes } from "node:crypto"
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import type { ServiceLogLevel, ShareLinkPayload, SyncFolder } from "../../protocol/records.ts"
import { isListening } from "./isListening.ts"
import { createRotatingStream } from "./LogHygiene.ts"
import type { ProcessGuard } from "./ProcessGuard.ts"
import { textOf } from "./textOf.ts"

export const SYNC_PORT = 18384

/**
 * Covers the wait for the daemon's first answer; preparing the home folder has a limit of its own.
 */
const startLimitMs = 30_000
/**
 * How long stop waits after asking the daemon to end before it uses force.
 */
const stopLimitMs = 4000
const linkScheme = "kelvarin-sync://"

interface SyncManagerOptions {
  readonly userData: string
  /** Where the programs lie that come with the application. */
  readonly backendFolder: string
  /**
   * Read once, in the constructor, and written there when it is missing or empty.
   */
  readonly keyFile: string
  readonly guard: Pick<ProcessGuard, "register" | "killTree">
  readonly port?: number
  readonly platform?: NodeJS.Platform
  /** How other computers reach the daemon once a folder is shared. */
  readonly reach?: Reach
}

interface Reach {
  readonly listenAddresses: readonly string[]
  readonly globalAnnounceEnabled?: boolean
  readonly localAnnounceEnabled?: boolean
  readonly relaysEnabled?: boolean
  readonly natEnabled?: boolean
}

/** Until a folder is shared the daemon listens to this machine alone and tells nobody that it is there. */
const reachable: Reach = {
  listenAddresses: ["default"],
  globalAnnounceEnabled: true,
  localAnnounceEnabled: true,
  relaysEnabled: true,
  natEnabled: true,
}

/** The parts of the daemon's configuration that are read or changed here; the others are passed on as they are. */
interface SyncConfiguration {
  /**
   * Sharing a folder overwrites the fields that reach names and keeps the others.
   */
  readonly options: Reach
  readonly folders: readonly SyncedFolder[]
  readonly devices: readonly { readonly deviceID: string }[]
}

interface SyncedFolder {
  readonly id: string
  /**
   * May be missing or empty; listFolders then shows the id.
   */
  readonly label?: string
  readonly path: string
  readonly paused?: boolean
  /**
   * The devices this folder is shared with, as opposed to the list of known devices in the
   * configuration.
   */
  readonly devices: readonly { readonly deviceID: string }[]
}

/** Runs a private Syncthing and shares folders between computers through it. */
export class SyncManager {
  readonly SYNC_PORT: number
  readonly #options: SyncManagerOptions
  readonly #platform: NodeJS.Platform
  /**
   * The daemon gets it at its start and the requests send it, so it must stay the same while the
   * daemon runs.
   */
  readonly #apiKey: string
  /**
   * Stays set after the daemon has ended, so a value here does not mean that it runs; isRunning
   * tells.
   */
  #child: ChildProcess | undefined
  #callback: ((level: ServiceLogLevel, text: string) => void) | undefined
  /** Each change reads and writes the whole configuration, so one waits for the other. */
  #lastChange: Promise<unknown> = Promise.resolve()

  constructor(options: SyncManagerOptions) {
    this.#options = options
    this.#platform = options.platform ?? process.platform
    this.SYNC_PORT = options.port ?? SYNC_PORT
    this.#apiKey = readOrCreateKey(options.keyFile)
  }

  /**
   * There is one listener: a second call replaces the first. Messages logged before it is set
   * reach the console alone.
   */
  onLog(callback: (level: ServiceLogLevel, text: string) => void): void {
    this.#callback = callback
  }

  /** True once the daemon answers. A daemon that is missing or slow never keeps the application from starting. */
  async start(): Promise<boolean> {
    const program = this.#syncBin()
    if (!program) {
      this.#log("warn", "Syncthing binary not found — sync unavailable")
      return false
    }
    try {
      this.#log("info", "Starting Syncthing sync engine…")
      // The daemon reads its configuration when it starts, so the file must be ready before the
      // spawn.
      const home = await this.#prepareHome(program)
      // Set before the wait, because the polling requests look at this field and refuse to go out
      // without a running child.
      this.#child = this.#startDaemon(program, home)
      await this.#waitForSyncApi(startLimitMs)
      this.#log("ok", `Syncthing ready on port ${this.SYNC_PORT}`)
      return true
    } catch (error) {
      this.#log("warn", `Syncthing did not start: ${textOf(error)}`)
      return false
    }
  }

  /**
   * Asks the daemon to end, waits up to four seconds and then forces it. Does nothing when no
   * daemon runs.
   */
  async stop(): Promise<void> {
    const child = this.#child
    // Node sets killed once child.kill has sent a signal, so a second call during the wait returns
    // at once.
    if (!child?.pid || !this.isRunning() || child.killed) return
    const { pid } = child
    const { killTree } = this.#options.guard
    // The listener is in place before the signal, so the exit cannot be missed.
    const ended = new Promise(resolve => child.once("exit", resolve))
    // Windows has no SIGTERM that a program could handle, so the guard ends the process there.
    if (this.#platform === "win32") killTree(pid)
    else child.kill("SIGTERM")
    let timer: NodeJS.Timeout | undefined
    const tooLong = new Promise(resolve => {
      timer = setTimeout(resolve, stopLimitMs)
    })
    await Promise.race([ended, tooLong])
    // A timer left running would keep Node alive until it fires.
    clearTimeout(timer)
    if (!this.isRunning()) return
    killTree(pid)
    child.kill("SIGKILL")
  }

  /** Works without waiting, for the way out after a crash. */
  killNow(): void {
    if (this.#child?.pid && this.isRunning()) this.#options.guard.killTree(this.#child.pid)
  }

  /**
   * Both codes are needed: a process ended by a signal has the exit code null and a signal code
   * such as "SIGKILL". A spawn that failed has no pid.
   */
  isRunning(): boolean {
    const child = this.#child
    return child?.pid !== undefined && child.exitCode === null && child.signalCode === null
  }

  async getDeviceId(): Promise<string | null> {
    try {
      const { myID }: { myID?: string } = await this.#syncApiRequest("GET", "/rest/system/status")
      return myID || null
    } catch {
      return null
    }
  }

  /**
   * A daemon that cannot be asked gives the same empty list as one without folders.
   */
  async listFolders(): Promise<readonly SyncFolder[]> {
    try {
      const { folders } = await this.#readConfiguration()
      return folders.map(({ id, label, path, paused }) => ({
        id,
        label: label || id,
        path,
        paused: paused ?? false,
      }))
    } catch {
      return []
    }
  }

  /** The id of the folder; one that is shared already keeps its own. */
  shareFolder(path: string, label: string): Promise<string> {
    return this.#changeConfiguration(configuration => {
      // Paths are compared as exact text, so "/a" and "/a/" count as two folders.
      const shared = configuration.folders.find(folder => folder.path === path)
      // Without a changed configuration nothing is written, and the existing label stays.
      if (shared) return { result: shared.id }
      // Four random bytes give eight hexadecimal digits after the prefix.
      const id = `kelvarin-${randomBytes(4).toString("hex")}`
      const folder = {
        id,
        label,
        path,
        type: "sendreceive",
        rescanIntervalS: 60,
        fsWatcherEnabled: true,
        fsWatcherDelayS: 10,
        ignorePerms: false,
        autoNormalize: true,
        devices: [],
      }
      return {
        result: id,
        changed: {
          ...configuration,
          options: { ...configuration.options, ...(this.#options.reach ?? reachable) },
          folders: [...configuration.folders, folder],
        },
        done: `Folder "${label}" added to sync (id: ${id})`,
      }
    })
  }

  /**
   * The list of devices and the folder are checked separately. A device known from one folder can
   * thus join another without a second entry in the list, and its name stays.
   */
  addPeer(deviceId: string, folderId: string, name?: string): Promise<void> {
    return this.#changeConfiguration(configuration => {
      const { devices } = configuration
      const device = {
        deviceID: deviceId,
        name: name || "Kelvarin Peer",
        compression: "metadata",
        introducer: false,
        skipIntroductionRemovals: false,
        autoAcceptFolders: false,
      }
      const entry = { deviceID: deviceId, introducedBy: "", encryptionPassword: "" }
      const isKnown = devices.some(({ deviceID }) => deviceID === deviceId)
      return {
        result: undefined,
        changed: {
          ...configuration,
          devices: isKnown ? devices : [...devices, device],
          folders: configuration.folders.map(folder =>
            folder.id !== folderId || folder.devices.some(({ deviceID }) => deviceID === deviceId)
              ? folder
              : { ...folder, devices: [...folder.devices, entry] },
          ),
        },
        done: `Peer ${deviceId.slice(0, 7)}… added to folder ${folderId}`,
      }
    })
  }

  /**
   * Takes the device out of this one folder. It stays in the list of devices and in the other
   * folders.
   */
  removePeer(deviceId: string, folderId: string): Promise<void> {
    return this.#changeConfiguration(configuration => ({
      result: undefined,
      changed: {
        ...configuration,
        folders: configuration.folders.map(folder =>
          folder.id === folderId
            ? { ...folder, devices: folder.devices.filter(({ deviceID }) => deviceID !== deviceId) }
            : folder,
        ),
      },
    }))
  }

  setFolderPaused(folderId: string, paused: boolean): Promise<void> {
    return this.#changeConfiguration(configuration => {
      // An unknown folder leaves nothing to change, so the write is spared.
      if (!configuration.folders.some(({ id }) => id === folderId)) return { result: undefined }
      const folders = configuration.folders.map(folder =>
        folder.id === folderId ? { ...folder, paused } : folder,
      )
      return { result: undefined, changed: { ...configuration, folders } }
    })
  }

  /**
   * Uses the plain request, not the one that throws on a refusal. An answer without a figure, or
   * one that is no JSON, therefore gives 0, and null is left for requests that failed. A
   * completion of 42.6 gives 43.
   */
  async folderCompletion(folderId: string, deviceId: string): Promise<number | null> {
    const query = new URLSearchParams({ folder: folderId, device: deviceId })
    try {
      const answer = await this.#request("GET", `/rest/db/completion?${query}`)
      const { completion }: { completion?: number } = await answer.json().catch(() => ({}))
      return Math.round(completion ?? 0)
    } catch {
      return null
    }
  }

  /**
   * Needs a running daemon, since the device id comes from it. The folder ids go into the link as
   * given.
   */
  async generateShareLink(folderIds: readonly string[]): Promise<string> {
    const deviceId = await this.getDeviceId()
    if (!deviceId) throw new Error("Sync engine not running")
    const payload: ShareLinkPayload = { deviceId, folderIds, v: 1 }
    return linkScheme + Buffer.from(JSON.stringify(payload)).toString("base64url")
  }

  /**
   * The scheme is cut off when it is there, so the bare code works too. Text that does not decode
   * to JSON ends in the one error message.
   */
  parseShareLink(link: string): ShareLinkPayload {
    try {
      return JSON.parse(Buffer.from(link.replace(linkScheme, ""), "base64url").toString("utf8"))
    } catch {
      throw new Error("Invalid share link")
    }
  }

  /**
   * The daemon's own web page would answer every account of this machine, so it asks for a password that nobody knows.
   * Until a folder is shared there is nothing that another computer could ask for.
   */
  async #prepareHome(program: string): Promise<string> {
    const home = join(this.#options.userData, "sync", "config")
    mkdirSync(home, { recursive: true, mode: 0o700 })
    // The single dash makes the program read the password from its input, which keeps it out of
    // the command line. It is a new random one at each start.
    await runWithInput(
      program,
      ["generate", `--home=${home}`, "--gui-user=kelvarin", "--gui-password=-", "--no-default-folder"],
      randomBytes(24).toString("hex"),
    )
    const file = join(home, "config.xml")
    const configuration = readFileSync(file, "utf8")
    // The pattern wants at least one character in the id: id="abc" counts as a shared folder,
    // id="" does not. Once a folder is there the file stays untouched, or a restart would cut the
    // computer off from its peers.
    if (!/<folder id="[^"]/.test(configuration)) writeFileSync(file, unreachable(configuration))
    return home
  }

  /**
   * Returns as soon as the process is spawned; whether it answers is for the caller to find out.
   */
  #startDaemon(program: string, home: string): ChildProcess {
    const { userData, guard } = this.#options
    mkdirSync(join(userData, "logs"), { recursive: true })
    const child = spawn(
      program,
      [
        "serve",
        "--no-browser",
        "--no-restart",
        `--gui-address=127.0.0.1:${this.SYNC_PORT}`,
        `--home=${home}`,
      ],
      {
        env: {
          ...process.env,
          // Command lines are open to every user of the computer.
          STGUIAPIKEY: this.#apiKey,
          // One process instead of two, so that none stays behind when it is killed.
          STMONITORED: "yes",
          // It comes with the application, and is replaced with that.
          STNOUPGRADE: "1",
        },
        stdio: ["ignore", "pipe", "pipe"],
        windowsHide: true,
      },
    )
    // Registered right after the spawn, so the guard knows the process even when the rest of the
    // start fails.
    guard.register("Syncthing", this.#platform === "win32" ? "syncthing.exe" : "syncthing", child)
    const log = createRotatingStream(join(userData, "logs", "syncthing.log"))
    // The pipes have to be read, or the daemon would block once they are full.
    child.stdout.on("data", chunk => log.write(chunk))
    child.stderr.on("data", chunk => log.write(chunk))
    // Without a listener Node would throw this event as an uncaught error. The child then has no
    // pid, so the wait for the daemon ends by itself.
    child.once("error", error => this.#log("error", `Syncthing could not be run: ${error.message}`))
    child.once("exit", code => {
      log.end()
      // The code is 0 after a clean end and null after a signal; neither is reported as an error.
      if (code) this.#log("error", `Syncthing exited with code ${code}`)
    })
    return child
  }

  /**
   * Looks in the folder for the platform, for example syncthing/linux/syncthing, then one level
   * up, then on the PATH. The last gives the bare name, which spawn looks up again.
   */
  #syncBin(): string | undefined {
    const name = this.#platform === "win32" ? "syncthing.exe" : "syncthing"
    const folder = join(this.#options.backendFolder, "syncthing")
    const bundled = [join(folder, this.#platform, name), join(folder, name)].find(path => existsSync(path))
    if (bundled) return bundled
    const finder = this.#platform === "win32" ? "where" : "which"
    return spawnSync(finder, ["syncthing"], { windowsHide: true }).status === 0 ? name : undefined
  }

  async #waitForSyncApi(limitMs: number): Promise<void> {
    const deadline = Date.now() + limitMs
    for (;;) {
      if (Date.now() > deadline) throw new Error("Timeout waiting for Syncthing API")
      // Ends the wait early when the daemon has died, instead of using up the whole limit.
      if (!this.isRunning()) throw new Error("The program has ended")
      // While the port is not open yet the request throws, which counts as no answer. The 1500 ms
      // keep one hanging request from taking up the time of the others.
      const answer = await this.#request("GET", "/rest/system/ping", undefined, 1500).catch(() => null)
      if (answer?.status === 200) return
      await new Promise(resolve => setTimeout(resolve, 100))
    }
  }

  /**
   * Runs one change after those before it. The function gets the configuration as it is at that
   * moment, not as it was at the call, so it can rely on earlier changes. The done text is logged
   * after a successful write.
   */
  #changeConfiguration<Result>(
    change: (configuration: SyncConfiguration) => {
      readonly result: Result
      /** Absent when there is nothing to write. */
      readonly changed?: SyncConfiguration
      readonly done?: string
    },
  ): Promise<Result> {
    const work = this.#lastChange.then(async () => {
      const { result, changed, done } = change(await this.#readConfiguration())
      if (changed) await this.#syncApiRequest("PUT", "/rest/config", changed)
      if (done) this.#log("ok", done)
      return result
    })
    // The queue swallows the failure so that the next change still runs; the caller gets it
    // through the promise returned below.
    this.#lastChange = work.catch(() => undefined)
    return work
  }

  /**
   * Holds more fields than the type names. A change must spread what it was given, because the PUT
   * sends the whole configuration back and a dropped field would be lost.
   */
  #readConfiguration(): Promise<SyncConfiguration> {
    return this.#syncApiRequest("GET", "/rest/config")
  }

  /** The answer's record; a refusal fails with the daemon's own words. */
  async #syncApiRequest(method: string, path: string, body?: unknown) {
    const answer = await this.#request(method, path, body)
    const text = await answer.text()
    // The text is read before the status is checked, because a refusal carries its reason there.
    if (!answer.ok) throw new Error(text.trim() || `Syncthing answered ${answer.status}`)
    // An answer without a body gives an empty record, since JSON.parse would throw on empty text.
    return text ? JSON.parse(text) : {}
  }

  /**
   * The one way to the daemon. It throws when the daemon is not there, but fetch does not reject
   * on a status such as 403, so callers check that themselves. Without timeoutMs no limit is set
   * here.
   */
  async #request(method: string, path: string, body?: unknown, timeoutMs?: number): Promise<Response> {
    // Whoever else has the port gets no key, and answers for nobody.
    if (!this.#child || !this.isRunning() || !isListening(this.#child, this.SYNC_PORT))
      throw new Error("Sync engine not running")
    return fetch(`http://127.0.0.1:${this.SYNC_PORT}${path}`, {
      method,
      headers: { "X-API-Key": this.#apiKey, "Content-Type": "application/json" },
      ...(body !== undefined && { body: JSON.stringify(body) }),
      ...(timeoutMs !== undefined && { signal: AbortSignal.timeout(timeoutMs) }),
    })
  }

  #log(level: ServiceLogLevel, text: string): void {
    console.log(`[SYNC][${level.toUpperCase()}] ${text}`)
    this.#callback?.(level, text)
  }
}

/**
 * Edits the XML as text. A run of listen addresses, however many, becomes a single loopback one
 * with a port that the system picks, and the four switches go from true to false. Applying it
 * again changes nothing more.
 */
function unreachable(configuration: string): string {
  return configuration
    .replace(
      /(<listenAddress>[^<]*<\/listenAddress>\s*)+/,
      "<listenAddress>tcp://127.0.0.1:0</listenAddress>\n",
    )
    .replace(/<(globalAnnounce|localAnnounce|relays|nat)Enabled>true/g, "<$1Enabled>false")
}

function runWithInput(program: string, args: readonly string[], input: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = execFile(program, args, { windowsHide: true, timeout: 30_000 }, error =>
      error ? reject(error) : resolve(),
    )
    // The program may end before it has read its input. That error is dropped because the callback
    // above reports how the program ended. Closing the input tells the program that the password
    // is complete.
    child.stdin?.on("error", () => undefined).end(input)
  })
}

/** One key for each computer. Where it cannot be kept it serves for this run. */
function readOrCreateKey(file: string): string {
  try {
    const key = readFileSync(file, "utf8").trim()
    // An empty file counts as no key and gets a new one.
    if (key) return key
  } catch {
    // The first start on this computer.
  }
  const key = randomBytes(16).toString("hex")
  try {
    // The mode goes in with the creation, so a new file is never open to other accounts, not even
    // for a moment.
    writeFileSync(file, key, { mode: 0o600 })
  } catch (error) {
    console.warn("[SYNC][WARN] The key could not be kept:", error)
  }
  return key
}
