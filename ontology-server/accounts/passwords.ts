import { randomBytes, type ScryptOptions, timingSafeEqual } from "node:crypto"
import { deriveKey } from "./deriveKeys.ts"

const keyLength = 32
// As hard to guess as with more memory and fewer rounds, but quicker where many sign in at once.
const cost = { N: 2 ** 14, r: 8, p: 5 }

/** Salted, and slow to work out on purpose. The cost stands in the hash, so that it can rise. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16)
  const key = await derive(password, salt, cost)
  return [cost.N, cost.r, cost.p, salt.toString("base64url"), key.toString("base64url")].join(":")
}

/** Without a hash, for a user who does not exist, the answer is false but takes as long. */
export async function isPassword(password: string, hash: string | undefined): Promise<boolean> {
  const [N = cost.N, r = cost.r, p = cost.p, salt = "", key = ""] = hash?.split(":") ?? []
  const options = { N: Number(N), r: Number(r), p: Number(p) }
  const given = await derive(password, Buffer.from(salt, "base64url"), options)
  const expected = Buffer.from(key, "base64url")
  return expected.length === given.length && timingSafeEqual(expected, given)
}

async function derive(password: string, salt: Buffer, options: ScryptOptions): Promise<Buffer> {
  // The same letters can be typed as different characters.
  const task = {
    password: password.normalize("NFC"),
    salt,
    keyLength,
    options: { ...options, maxmem: 2 ** 28 },
  }
  return Buffer.from(await deriveKey(task))
}
