import { renameSync } from "node:fs"
import { join } from "node:path"
import Conf from "conf"
import type { LocalProfile } from "../../protocol/requestChannels.ts"

/** What the desktop process remembers of its user. */
export interface Settings {
  /** The sign-in token where the system has no usable key store. */
  authToken: string
  authTokenSealed: string
  assistantKeySealed: string
  zoteroKeySealed: string
  localProfile: LocalProfile
  desktopSecretsSealed: string
  desktopSecretsPlain: Readonly<Record<string, string>>
  /** Of the user's files, by their paths. */
  fileSigns: Readonly<Record<string, string>>
}

export interface SettingsStore {
  get<Key extends keyof Settings>(key: Key): Settings[Key] | undefined
  get<Key extends keyof Settings, Missing>(key: Key, missing: Missing): Settings[Key] | Missing
  set<Key extends keyof Settings>(key: Key, value: Settings[Key]): void
  delete(key: keyof Settings): void
  readonly path: string
}

/**
 * The key only keeps the file from being read at a glance, and existing files need it. What must stay secret is sealed
 * by the system's key store first, and the file belongs to its owner alone.
 */
const encryptionKey = process.env.KELVARIN_SETTINGS_KEY || "varimelt-quorpan-z4"

const pausesMs = [50, 200, 500, 1000]

export function openSettingsStore(folder: string): SettingsStore {
  const open = () =>
    new Conf<Settings>({
      cwd: folder,
      encryptionKey,
      configFileMode: 0o600,
      accessPropertiesByDotNotation: false,
    })
  for (const pause of pausesMs) {
    try {
      return open()
    } catch (error) {
      if (!isOfSystem(error)) return openAnew(error)
      // A scanner or a backup may hold the file for a moment.
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, pause)
    }
  }
  return open()

  /** A damaged file must not keep the application from starting, nor be lost. */
  function openAnew(error: unknown): SettingsStore {
    const file = join(folder, "config.json")
    console.error(`The settings could not be read and are kept as ${file}.damaged:`, error)
    renameSync(file, `${file}.damaged`)
    return open()
  }
}

/** Such as missing rights or a full disk, which says nothing about what the file holds. */
function isOfSystem(error: unknown): boolean {
  return error instanceof Error && "syscall" in error
}
