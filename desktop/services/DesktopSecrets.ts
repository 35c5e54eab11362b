import { randomBytes } from "node:crypto"
import { chmodSync } from "node:fs"
import type { DesktopSecrets } from "../main/Backend.ts"
import { assistantKeyEncryptionIsSecure, type KeyStore } from "../main/SealedSettings.ts"
import type { SettingsStore } from "../main/SettingsStore.ts"

export const ADMIN_PASSWORD_OVERRIDE_ENV = "KELVARIN_DESKTOP_ADMIN_PASSWORD"

/** What the backend's services trust each other by. No user ever types one of these. */
export type GeneratedSecrets = Pick<DesktopSecrets, "jwtSecret" | "adminPassword" | "dbPassword">

/** The secrets of the first start again, sealed by the system's key store where it has a usable one. */
export function loadDesktopSecrets(
  store: SettingsStore,
  keyStore: KeyStore,
  platform: NodeJS.Platform = process.platform,
  environment: NodeJS.ProcessEnv = process.env,
): DesktopSecrets {
  const sealed = assistantKeyEncryptionIsSecure(keyStore, platform)
  const stored = (sealed && readSealed(store, keyStore)) || asRecord(store.get("desktopSecretsPlain"))
  const secrets = complete(stored)
  if (secrets !== stored || (sealed && store.get("desktopSecretsPlain"))) {
    if (sealed) {
      const text = keyStore.encryptString(JSON.stringify(secrets)).toString("base64")
      store.set("desktopSecretsSealed", text)
      store.delete("desktopSecretsPlain")
    } else {
      store.delete("desktopSecretsSealed")
      store.set("desktopSecretsPlain", { ...secrets })
      closeToOthers(store.path, platform)
    }
  }
  const adminPassword = environment[ADMIN_PASSWORD_OVERRIDE_ENV] || secrets.adminPassword
  return { ...secrets, adminPassword, sealed, created: stored === undefined }
}

export function generateSecrets(): GeneratedSecrets {
  return {
    jwtSecret: randomBytes(32).toString("base64"),
    adminPassword: randomBytes(24).toString("base64url"),
    dbPassword: randomBytes(24).toString("base64url"),
  }
}

/** Records from before the database had a password of its own keep the others. */
function complete(stored: GeneratedSecrets | undefined): GeneratedSecrets {
  if (!stored) return generateSecrets()
  return stored.dbPassword.length >= 16 ? stored : { ...stored, dbPassword: generateSecrets().dbPassword }
}

function readSealed(store: SettingsStore, keyStore: KeyStore): GeneratedSecrets | undefined {
  const sealed = store.get("desktopSecretsSealed")
  if (!sealed) return undefined
  try {
    const record = asRecord(JSON.parse(keyStore.decryptString(Buffer.from(sealed, "base64"))))
    if (record) return record
  } catch {
    // The key store has changed, or belongs to somebody else.
  }
  store.delete("desktopSecretsSealed")
  return undefined
}

function asRecord(value: Partial<Record<string, unknown>> | null | undefined): GeneratedSecrets | undefined {
  const text = (name: keyof GeneratedSecrets) => {
    const member = value?.[name]
    return typeof member === "string" ? member : ""
  }
  const record = {
    jwtSecret: text("jwtSecret"),
    adminPassword: text("adminPassword"),
    dbPassword: text("dbPassword"),
  }
  return record.jwtSecret.length >= 44 && record.adminPassword.length >= 16 ? record : undefined
}

function closeToOthers(file: string, platform: NodeJS.Platform): void {
  if (platform === "win32") return
  try {
    chmodSync(file, 0o600)
  } catch {
    // The store creates its file for the owner alone already.
  }
}
