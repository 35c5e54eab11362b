import { createHash } from "node:crypto"

/** Two contents with the same sign are the same. */
export function signOf(content: Uint8Array): string {
  return createHash("sha256").update(content).digest("base64")
}
