import { createHash, createHmac, pbkdf2Sync, randomBytes } from "node:crypto"
import { connect } from "node:net"

/** One statement and whom it goes to. */
interface PgStatement {
  readonly host?: string
  readonly port: number
  readonly user: string
  readonly password: string
  readonly database: string
  readonly sql: string
  readonly timeoutMs?: number
  /** The server may let this user in without a password. */
  readonly allowTrust?: boolean
}

const protocolVersion = 196_608
const scram = "SCRAM-SHA-256"
/** Says that no channel binding is used. */
const gs2Header = "n,,"

const wrongPassword = "the database failed the password check"

/** Logs in with SCRAM-SHA-256 and runs one statement of which only the success matters. */
export function run({
  host = "127.0.0.1",
  port,
  user,
  password,
  database,
  sql,
  timeoutMs = 30_000,
  allowTrust = false,
}: PgStatement): Promise<void> {
  return new Promise((resolve, reject) => {
    const socket = connect({ host, port })
    const finish = (failure?: Error) => {
      clearTimeout(timer)
      socket.destroy()
      if (failure) reject(failure)
      else resolve()
    }
    const timer = setTimeout(
      () => finish(new Error(`the database did not answer within ${Math.round(timeoutMs / 1000)}s`)),
      timeoutMs,
    )
    socket.once("connect", () => socket.write(startupMessage(user, database)))
    socket.once("error", finish)
    socket.once("close", () => finish(new Error("the database closed the connection")))

    const clientNonce = randomBytes(18).toString("base64")
    const clientFirstBare = `n=,r=${clientNonce}`
    let expectedSignature = ""
    let loggedIn = allowTrust
    let querySent = false
    let refusal: Error | undefined

    const readMessages = messageReader((type, body) => {
      if (type === "R") authenticate(body.readInt32BE(0), body.toString("utf8", 4))
      else if (type === "E") {
        refusal = new PgRefusal(body)
        if (!querySent) throw refusal
      } else if (type === "Z") {
        requireLogin()
        if (querySent) {
          socket.end(message("X", Buffer.alloc(0)))
          finish(refusal)
          return
        }
        querySent = true
        socket.write(message("Q", text(sql)))
      }
    })
    socket.on("data", chunk => {
      try {
        readMessages(chunk)
      } catch (error) {
        finish(error instanceof Error ? error : new Error(String(error)))
      }
    })

    /** Whoever holds the port can say that all is well; only a server that knows the password can have signed. */
    function requireLogin(): void {
      if (!loggedIn) throw new Error(wrongPassword)
    }

    function authenticate(code: number, data: string): void {
      switch (code) {
        case 0:
          requireLogin()
          return
        case 10: {
          const first = Buffer.from(gs2Header + clientFirstBare)
          socket.write(message("p", Buffer.concat([text(scram), int32(first.length), first])))
          return
        }
        case 11: {
          if (!scramFields(data).r?.startsWith(clientNonce)) throw new Error(wrongPassword)
          const answer = scramClientFinal({ password, clientFirstBare, serverFirst: data })
          expectedSignature = answer.serverSignature
          socket.write(message("p", Buffer.from(answer.clientFinal)))
          return
        }
        case 12:
          if (!expectedSignature || data !== `v=${expectedSignature}`) throw new Error(wrongPassword)
          loggedIn = true
          return
        default:
          throw new Error(`the database asked for an unsupported login method (${code})`)
      }
    }
  })
}

/** The client's proof of the password and the signature by which the server must prove that it knows it too. */
export function scramClientFinal({
  password,
  clientFirstBare,
  serverFirst,
}: {
  readonly password: string
  readonly clientFirstBare: string
  readonly serverFirst: string
}): { readonly clientFinal: string; readonly serverSignature: string } {
  const { r: nonce = "", s: salt = "", i: iterations = "" } = scramFields(serverFirst)
  const saltedPassword = pbkdf2Sync(password, Buffer.from(salt, "base64"), Number(iterations), 32, "sha256")
  const clientKey = hmac(saltedPassword, "Client Key")
  const storedKey = createHash("sha256").update(clientKey).digest()
  const withoutProof = `c=${Buffer.from(gs2Header).toString("base64")},r=${nonce}`
  const authMessage = [clientFirstBare, serverFirst, withoutProof].join(",")
  const clientSignature = hmac(storedKey, authMessage)
  const proof = clientKey.map((byte, index) => byte ^ (clientSignature[index] ?? 0))
  return {
    clientFinal: `${withoutProof},p=${Buffer.from(proof).toString("base64")}`,
    serverSignature: hmac(hmac(saltedPassword, "Server Key"), authMessage).toString("base64"),
  }
}

export function startupMessage(user: string, database: string): Buffer {
  const body = Buffer.concat([
    int32(protocolVersion),
    ...["user", user, "database", database].map(text),
    Buffer.alloc(1),
  ])
  return Buffer.concat([int32(body.length + 4), body])
}

export function message(type: string, body: Buffer): Buffer {
  return Buffer.concat([Buffer.from(type, "latin1"), int32(body.length + 4), body])
}

/** Cuts the incoming bytes into whole messages. */
function messageReader(handle: (type: string, body: Buffer) => void): (chunk: Buffer) => void {
  let pending: Buffer = Buffer.alloc(0)
  return chunk => {
    pending = Buffer.concat([pending, chunk])
    while (pending.length >= 5) {
      const end = 1 + pending.readInt32BE(1)
      if (end < 5) throw new Error("the database sent something that is no answer")
      if (pending.length < end) return
      const [type, body] = [pending.toString("latin1", 0, 1), pending.subarray(5, end)]
      pending = pending.subarray(end)
      handle(type, body)
    }
  }
}

/** The server's own words, with its code for the reason. */
export class PgRefusal extends Error {
  readonly state: string | undefined

  constructor(body: Buffer) {
    const fields = body.toString("utf8").split("\0")
    const field = (type: string) => fields.find(text => text.startsWith(type))?.slice(1)
    super(field("M") || "the database reported an error")
    this.state = field("C")
  }

  get isWrongPassword(): boolean {
    return this.state === "28P01"
  }
}

function scramFields(data: string): Readonly<Record<string, string>> {
  return Object.fromEntries(data.split(",").map(part => [part.charAt(0), part.slice(2)]))
}

function hmac(key: Buffer, data: string): Buffer {
  return createHmac("sha256", key).update(data).digest()
}

function int32(value: number): Buffer {
  const bytes = Buffer.alloc(4)
  bytes.writeInt32BE(value)
  return bytes
}

function text(value: string): Buffer {
  return Buffer.from(`${value}\0`)
}
