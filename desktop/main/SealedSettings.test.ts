/*
 * Checks how keys and the login token are kept in the settings store, and how the store treats its
 * own file. The first tests put SealedSettings over a real store in a temporary folder, with a key
 * store that can be usable, plain-text only or changed. The later ones work on the store alone and
 * look at the file's mode, its content and what happens when it cannot be read.
 */
import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmdirSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import { type KeyStore, SealedSettings } from "./SealedSettings.ts"
import { openSettingsStore, type SettingsStore } from "./SettingsStore.ts"

let folder: string
let store: SettingsStore
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "settings-"))
  store = openSettingsStore(folder)
})
afterEach(() => rmSync(folder, { recursive: true }))

/**
 * Sealing only puts the secret in front of the text, so another secret fails to unseal it just as
 * a foreign key would.
 */
function keyStore(backend: ReturnType<KeyStore["getSelectedStorageBackend"]>, secret = "s"): KeyStore {
  return {
    isEncryptionAvailable: () => true,
    getSelectedStorageBackend: () => backend,
    encryptString: text => Buffer.from(`${secret}${text}`),
    decryptString: sealed => {
      const text = sealed.toString()
      if (!text.startsWith(secret)) throw new Error("Foreign key")
      return text.slice(secret.length)
    },
  }
}
/**
 * Built anew at each call, so a value can pass from one step to the next only through the store.
 */
const usable = () => new SealedSettings(store, keyStore("gnome_libsecret"), "linux")
const plainText = () => new SealedSettings(store, keyStore("basic_text"), "linux")

test("a key is stored sealed; a blank one deletes it", () => {
  usable().write("assistantKeySealed", " key ")
  // The spaces around the key are gone before it is sealed: "s" and "key" give "skey", stored as
  // Base64.
  expect(store.get("assistantKeySealed")).toBe(Buffer.from("skey").toString("base64"))
  expect(usable().read("assistantKeySealed")).toBe("key")
  usable().write("assistantKeySealed", "  ")
  expect(store.get("assistantKeySealed")).toBeUndefined()
})

test("with a plain-text key store no key is ever stored", () => {
  usable().write("assistantKeySealed", "old")
  expect(plainText().read("assistantKeySealed")).toBe("")
  plainText().write("assistantKeySealed", "new")
  // Neither the new key nor the old sealed one is left.
  expect(store.get("assistantKeySealed")).toBeUndefined()
  expect(plainText().secure).toBe(false)
})

test("a key that cannot be unsealed any more is dropped", () => {
  usable().write("zoteroKeySealed", "key")
  // The stored text begins with "s" and not with "other", so decryptString throws; the read
  // answers with an empty string instead of passing the error on.
  const changed = new SealedSettings(store, keyStore("gnome_libsecret", "other"), "linux")
  expect(changed.read("zoteroKeySealed")).toBe("")
  expect(store.get("zoteroKeySealed")).toBeUndefined()
})

test("an older clear token is read, then moved; without a key store it stays readable", () => {
  plainText().writeToken("t")
  expect(plainText().readToken()).toBe("t")
  expect(usable().readToken()).toBe("t")
  expect(store.get("authToken")).toBeUndefined()
  // The clear entry is gone by now, so this answer shows that the token was moved and not lost.
  expect(usable().readToken()).toBe("t")
  usable().clearToken()
  expect(usable().readToken()).toBeNull()
})

test("the file belongs to its owner alone after every write, and does not show its values", () => {
  store.set("localProfile", { email: "reporter@example.org" })
  // Opens the file to other users on purpose; the next write has to narrow it to 0600 again.
  chmodSync(store.path, 0o644)
  store.set("authToken", "t")
  expect(statSync(store.path).mode & 0o777).toBe(0o600)
  expect(readFileSync(store.path, "utf8")).not.toContain("reporter")
  expect(openSettingsStore(folder).get("localProfile")).toEqual({ email: "reporter@example.org" })
})

test("settings that cannot be read are kept aside and start anew", () => {
  store.set("authToken", "t")
  // The file can be read here but its content makes no sense, unlike in the next test, where the
  // reading itself fails.
  writeFileSync(store.path, "\u0000broken")
  expect(openSettingsStore(folder).get("authToken", null)).toBeNull()
  expect(readdirSync(folder)).toContain("config.json.damaged")
})

test("a file that cannot be read for a moment keeps its keys", () => {
  store.set("authToken", "t")
  const file = join(folder, "config.json")
  renameSync(file, `${file}.held`)
  // A folder in the file's place makes the read fail with EISDIR. Opening must throw then and not
  // start empty, and the token is there again once the file is back.
  mkdirSync(file)
  expect(() => openSettingsStore(folder)).toThrow("EISDIR")
  rmdirSync(file)
  renameSync(`${file}.held`, file)
  expect(openSettingsStore(folder).get("authToken")).toBe("t")
})
