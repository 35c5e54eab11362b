import { once } from "node:events"
import { createServer, type Socket } from "node:net"
import { expect, onTestFinished, test } from "vitest"
import { message, run, scramClientFinal } from "./PgSimpleClient.ts"

const integer = (value: number) => Buffer.from([0, 0, 0, value])
const authentication = (code: number, text = "") =>
  message("R", Buffer.concat([integer(code), Buffer.from(text)]))
const ready = message("Z", Buffer.from("I"))

/** Runs a statement against a server that answers so; gives the outcome and how much the server was sent. */
async function runAgainst(answer: (socket: Socket, received: string) => void, timeoutMs = 60_000) {
  let received = ""
  const server = createServer(socket => {
    socket.on("error", () => {})
    socket.on("data", chunk => {
      received += chunk.toString("latin1")
      answer(socket, received)
    })
  })
  await once(server.listen(0, "127.0.0.1"), "listening")
  onTestFinished(() => void server.close())
  const address = server.address()
  const port = typeof address === "object" ? (address?.port ?? 0) : 0
  const login = { port, user: "kelvarin", password: "secret", database: "postgres", timeoutMs }
  const outcome = await run({ ...login, sql: "SELECT 1" }).then(
    () => "success",
    (error: Error) => error.message,
  )
  return { outcome, received }
}

test("computes the worked example of RFC 7677", () => {
  const nonce = "rOprNGfwEbeRWgbNEkqO%hvYDpWUa2RaTCAfuxFIlj)hNlF$k0"
  expect(
    scramClientFinal({
      password: "pencil",
      clientFirstBare: "n=user,r=rOprNGfwEbeRWgbNEkqO",
      serverFirst: `r=${nonce},s=W22ZaJ0SNY7soEsUEjb6gQ==,i=4096`,
    }),
  ).toEqual({
    clientFinal: `c=biws,r=${nonce},p=dHzbZapWIk4jUhN+Ute9ytag9zjfMHgsqmmiz7AndVQ=`,
    serverSignature: "6rriTRBi23WpRR/wtup+mMhUZUn/dB5nLTJRsjl95G4=",
  })
})

test("a program that holds the port and only says that all is well is not believed", async () => {
  for (const claim of [Buffer.concat([authentication(0), ready]), ready]) {
    const { outcome, received } = await runAgainst(socket => socket.write(claim))
    expect(outcome).toBe("the database failed the password check")
    expect(received).not.toContain("SELECT")
  }
})

test("a foreign nonce gets no proof of the password", async () => {
  const { outcome, received } = await runAgainst((socket, text) =>
    socket.write(
      text.includes("SCRAM") ? authentication(11, "r=other,s=c2FsdA==,i=4096") : authentication(10),
    ),
  )
  expect(outcome).toBe("the database failed the password check")
  expect(received).not.toContain(",p=")
})

test.each([
  [
    "the database asked for an unsupported login method (5)",
    (socket: Socket) => socket.write(authentication(5)),
  ],
  ["no such user", (socket: Socket) => socket.write(message("E", Buffer.from("SFATAL\0Mno such user\0\0")))],
  [
    "the database reported an error",
    (socket: Socket) => socket.write(message("E", Buffer.from("SFATAL\0\0"))),
  ],
  ["the database closed the connection", (socket: Socket) => socket.end()],
  ["the database did not answer within 1s", () => {}, 500],
] as const)("says: %s", async (text, answer, timeoutMs?: number) => {
  expect((await runAgainst(answer, timeoutMs)).outcome).toBe(text)
})
