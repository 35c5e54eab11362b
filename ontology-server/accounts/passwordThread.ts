/*
 * Works out one scrypt key per message on a worker thread, so that the blocking call does not hold
 * up the thread that asks.
 */
import { type ScryptOptions, scryptSync } from "node:crypto"
import { parentPort } from "node:worker_threads"

export interface PasswordTask {
  readonly password: string
  readonly salt: Uint8Array
  readonly keyLength: number
  readonly options: ScryptOptions
}

parentPort?.on("message", ({ password, salt, keyLength, options }: PasswordTask) =>
  parentPort?.postMessage(scryptSync(password, salt, keyLength, options)),
)
