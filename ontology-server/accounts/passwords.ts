import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from "node:crypto"
import { Turns } from "../store/Turns.ts"

const keyLength = 32
const cost = { N: 2 ** 15, r: 8, p: 3 }
/** One at a time: a rush of sign-ins would take the threads that read and write files. */
const turns = new Turns()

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

function derive(password: string, salt: Buffer, options: ScryptOptions): Promise<Buffer> {
  return turns.run(
    () =>
      new Promise((resolve, reject) => {
        // The same letters can be typed as different characters.
        scrypt(password.normalize("NFC"), salt, keyLength, { ...options, maxmem: 2 ** 28 }, (error, key) =>
          error ? reject(error) : resolve(key),
        )
      }),
  )
}
