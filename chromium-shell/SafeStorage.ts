/*
 * Encrypts and decrypts texts with AES-256-GCM under a key kept in a file of the user data folder.
 * Both directions fetch the key through one method, which throws while the environment does not
 * ask for a usable store.
 */
import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto"
import { existsSync, readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import type * as Electron from "electron"
import { app } from "./App.ts"
import { PartOfElectron } from "./PartOfElectron.ts"

type Parts = "decryptString" | "encryptString" | "getSelectedStorageBackend" | "isEncryptionAvailable"

/**
 * This machine's key store is out of reach here, and the shell says so, unless a test asks for a usable one
 * (`SHELL_KEY_STORE=1`), whose key then lies in a file.
 */
class SafeStorage extends PartOfElectron implements Pick<Electron.SafeStorage, Parts> {
  isEncryptionAvailable(): boolean {
    return process.env.SHELL_KEY_STORE === "1"
  }

  getSelectedStorageBackend(): ReturnType<Electron.SafeStorage["getSelectedStorageBackend"]> {
    return this.isEncryptionAvailable() ? "gnome_libsecret" : "basic_text"
  }

  encryptString(text: string): Buffer {
    const start = randomBytes(12)
    const cipher = createCipheriv("aes-256-gcm", this.key(), start)
    const sealed = Buffer.concat([cipher.update(text, "utf8"), cipher.final()])
    // decryptString cuts at these same places: 12 bytes of nonce, 16 of tag, then the text. Five
    // ASCII letters give 33 bytes.
    return Buffer.concat([start, cipher.getAuthTag(), sealed])
  }

  decryptString(sealed: Buffer): string {
    const decipher = createDecipheriv("aes-256-gcm", this.key(), sealed.subarray(0, 12))
    decipher.setAuthTag(sealed.subarray(12, 28))
    // The call to final throws when the tag does not fit, as with another key or changed bytes.
    return Buffer.concat([decipher.update(sealed.subarray(28)), decipher.final()]).toString("utf8")
  }

  private key(): Buffer {
    if (!this.isEncryptionAvailable()) throw new Error("Encryption is not available.")
    const file = join(app.getPath("userData"), "key-store")
    // An existing key stays, since a new one would make earlier texts unreadable.
    if (!existsSync(file)) writeFileSync(file, randomBytes(32), { mode: 0o600 })
    return readFileSync(file)
  }
}

export const safeStorage = new SafeStorage()
