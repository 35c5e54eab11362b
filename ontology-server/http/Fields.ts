import { isRecord } from "../../protocol/checks.ts"
import { Refusal } from "../Refusal.ts"

/**
 * The fields of a query or of a JSON body, read by type. A field without a default must be there and be
 * right, else the request is refused with 400; one with a default may be missing or null.
 */
export class Fields<Name extends string = string> {
  /** As it was sent, for what the readers below do not cover. */
  readonly value: unknown

  constructor(value: unknown) {
    this.value = value
  }

  get(name: Name): unknown {
    const { value } = this
    return isRecord(value) && Object.hasOwn(value, name) ? value[name] : undefined
  }

  has(name: Name): boolean {
    return this.get(name) != null
  }

  text(name: Name, fallback?: string): string {
    const value = this.get(name) ?? fallback
    if (typeof value === "string") return value
    if (value instanceof Uint8Array) return Buffer.from(value.buffer).toString()
    if (typeof value === "number" || typeof value === "boolean") return String(value)
    throw wrong(name, "a text", value)
  }

  /** A text that may be so large that it came as bytes, for whoever can take it like that. */
  largeText(name: Name): string | Uint8Array {
    const value = this.get(name)
    return value instanceof Uint8Array ? value : this.text(name)
  }

  flag(name: Name, fallback?: boolean): boolean {
    const value = this.get(name) ?? fallback
    if (value === true || value === "true") return true
    if (value === false || value === "false" || value === "") return false
    throw wrong(name, "true or false", value)
  }

  number(name: Name, fallback?: number): number {
    const value = this.get(name) ?? fallback
    const number = typeof value === "string" && value.trim() !== "" ? Number(value) : value
    if (typeof number === "number" && Number.isFinite(number)) return number
    throw wrong(name, "a number", value)
  }

  texts(name: Name, fallback?: readonly string[]): readonly string[] {
    const value = this.get(name) ?? fallback
    if (Array.isArray(value) && value.every(item => typeof item === "string")) return value
    throw wrong(name, "a list of texts", value)
  }

  record(name: Name): Fields {
    const value = this.get(name)
    if (isRecord(value)) return new Fields(value)
    throw wrong(name, "a record", value)
  }

  records(name: Name, fallback?: readonly Record<string, unknown>[]): readonly Fields[] {
    const value = this.get(name) ?? fallback
    if (Array.isArray(value) && value.every(isRecord)) return value.map(item => new Fields(item))
    throw wrong(name, "a list of records", value)
  }
}

function wrong(name: string, wanted: string, value: unknown): Refusal {
  return new Refusal("invalid", value == null ? `“${name}” is missing.` : `“${name}” must be ${wanted}.`)
}

/** Whether a request means the asker's private draft, wherever it says so. */
export function speakOfDraft(...parts: readonly Fields[]): boolean {
  return parts.some(part => String(part.get("draft")) === "true")
}
