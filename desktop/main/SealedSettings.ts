import type { SafeStorage } from "electron"
import type { Settings, SettingsStore } from "./SettingsStore.ts"

export type KeyStore = Pick<
  SafeStorage,
  "isEncryptionAvailable" | "getSelectedStorageBackend" | "encryptString" | "decryptString"
>

type SealedKey = Extract<keyof Settings, "authTokenSealed" | "assistantKeySealed" | "zoteroKeySealed">

/** On Linux the system may fall back to a storage that seals nothing. */
export function assistantKeyEncryptionIsSecure(
  keyStore: KeyStore,
  platform: NodeJS.Platform = process.platform,
): boolean {
  if (!keyStore.isEncryptionAvailable()) return false
  return platform !== "linux" || keyStore.getSelectedStorageBackend() !== "basic_text"
}

/** Settings that are never stored in the clear: without a usable key store they are not stored at all. */
export class SealedSettings {
  readonly #store: SettingsStore
  readonly #keyStore: KeyStore
  readonly #platform: NodeJS.Platform

  constructor(store: SettingsStore, keyStore: KeyStore, platform: NodeJS.Platform = process.platform) {
    this.#store = store
    this.#keyStore = keyStore
    this.#platform = platform
  }

  get secure(): boolean {
    return assistantKeyEncryptionIsSecure(this.#keyStore, this.#platform)
  }

  /** The unsealed value, or the empty text. */
  read(key: SealedKey): string {
    const sealed = this.#store.get(key)
    if (!sealed || !this.secure) return ""
    try {
      return this.#keyStore.decryptString(Buffer.from(sealed, "base64"))
    } catch {
      // The system's key store has changed; what was sealed by the old one is lost.
      this.#store.delete(key)
      return ""
    }
  }

  /** Anything but a text with letters in it removes the stored value. */
  write(key: SealedKey, value: unknown): void {
    const text = typeof value === "string" ? value.trim() : ""
    if (!text || !this.secure) this.#store.delete(key)
    else this.#store.set(key, this.#keyStore.encryptString(text).toString("base64"))
  }

  /** The sign-in token survives a restart everywhere: sealed where that is possible, else in the owner's file. */
  readToken(): string | null {
    const sealed = this.read("authTokenSealed")
    const clear = this.#store.get("authToken")
    if (sealed || !clear) return sealed || null
    if (this.secure) this.writeToken(clear)
    return clear
  }

  writeToken(token: string): void {
    this.write("authTokenSealed", token)
    if (this.secure) this.#store.delete("authToken")
    else this.#store.set("authToken", token)
  }

  clearToken(): void {
    this.#store.delete("authTokenSealed")
    this.#store.delete("authToken")
  }
}
