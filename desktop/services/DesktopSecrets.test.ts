/*
 * Loads secrets again and again from one settings store, as successive starts of the application
 * would, and compares the values and the entry that holds them. The store is a real one in a
 * temporary folder made anew for each test, while the key store is a fake whose sealing only puts
 * a key in front of the text.
 */
import { mkdtempSync, rmSync, statSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import type { KeyStore } from "../main/SealedSettings.ts"
import { openSettingsStore, type SettingsStore } from "../main/SettingsStore.ts"
import { generateSecrets, loadDesktopSecrets } from "./DesktopSecrets.ts"

let folder: string
let store: SettingsStore
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "secrets-"))
  store = openSettingsStore(folder)
})
afterEach(() => rmSync(folder, { recursive: true }))

/**
 * Usability hangs on the backend's name alone, since encryption counts as available either way.
 * Text sealed under "k" does not begin with "other", so opening it with that key throws.
 */
const keyStore = (isUsable: boolean, key = "k"): KeyStore => ({
  isEncryptionAvailable: () => true,
  getSelectedStorageBackend: () => (isUsable ? "gnome_libsecret" : "basic_text"),
  encryptString: text => Buffer.from(key + text),
  decryptString(sealed) {
    const text = sealed.toString()
    if (!text.startsWith(key)) throw new Error("sealed by another key")
    return text.slice(key.length)
  },
})
const load = (keys = keyStore(true), environment = {}) =>
  loadDesktopSecrets(store, keys, "linux", environment)
const storedIn = () =>
  (["desktopSecretsSealed", "desktopSecretsPlain"] as const).filter(key => store.get(key) !== undefined)

test.each([
  [true, "desktopSecretsSealed"],
  [false, "desktopSecretsPlain"],
])("later starts get the values of the first (sealed: %s)", (sealed, entry) => {
  const first = load(keyStore(sealed))
  expect(first).toMatchObject({ created: true, sealed })
  // 32 random bytes make 44 characters of padded base64, and 24 bytes make 32 of base64url.
  expect([first.jwtSecret.length, first.adminPassword.length, first.dbPassword.length]).toEqual([44, 32, 32])
  expect(load(keyStore(sealed))).toEqual({ ...first, created: false })
  expect(storedIn()).toEqual([entry])
  expect(statSync(store.path).mode & 0o777).toBe(0o600)
})

test("plain secrets are sealed as soon as that is possible; a key store that is gone costs them", () => {
  const plain = load(keyStore(false))
  expect(load()).toEqual({ ...plain, sealed: true, created: false })
  expect(storedIn()).toEqual(["desktopSecretsSealed"])
  const other = load(keyStore(true, "other"))
  expect(other).toMatchObject({ created: true, sealed: true })
  // Without a usable key store the sealed entry is not read at all, and with no plain one left new
  // secrets are made.
  expect(load(keyStore(false))).toMatchObject({ created: true, sealed: false })
  expect(storedIn()).toEqual(["desktopSecretsPlain"])
})

test("a record without a database password keeps the rest; one with a short key is replaced", () => {
  const { jwtSecret, adminPassword } = generateSecrets()
  store.set("desktopSecretsPlain", { jwtSecret, adminPassword })
  const upgraded = load()
  expect(upgraded).toMatchObject({ jwtSecret, adminPassword, created: false })
  expect(upgraded.dbPassword).toHaveLength(32)
  expect(load().dbPassword).toBe(upgraded.dbPassword)

  // The load above has sealed the record, and a sealed one would win over the plain one set next.
  store.delete("desktopSecretsSealed")
  // 43 of 44 characters remain, which voids the whole record, so the intact administrator's
  // password is replaced too.
  store.set("desktopSecretsPlain", { jwtSecret: jwtSecret.slice(1), adminPassword })
  const replaced = load()
  expect(replaced.created).toBe(true)
  expect(replaced.adminPassword).not.toBe(adminPassword)
})

test("an administrator password from the environment holds for one start and is not stored", () => {
  const { adminPassword } = load()
  expect(load(keyStore(true), { KELVARIN_DESKTOP_ADMIN_PASSWORD: "of-the-day" }).adminPassword).toBe(
    "of-the-day",
  )
  expect(load().adminPassword).toBe(adminPassword)
})
