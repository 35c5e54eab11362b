/*
 * Sends forms to a running server and checks what becomes of them when they break off, grow too
 * large or meet a failing disk. `begin` writes only the head of a request by hand, and `sendFile`
 * adds the start of a file, so a test can act in between. The outcome is polled, since the server
 * cleans up some time after the socket has gone.
 */
import { readdirSync, readlinkSync } from "node:fs"
import { readdir, rm } from "node:fs/promises"
import { connect } from "node:net"
import { join } from "node:path"
import { expect, test } from "vitest"
import { tokenFor } from "../testPeople.ts"
import { webServer } from "../testWebServer.ts"

async function serverWithForms() {
  const server = await webServer({ ann: "OWNER" })
  const incoming = join(server.dataFolder, "incoming")
  /** Begins to send a form with a file, whose end never comes. */
  const begin = (path: string) => {
    const socket = connect(server.port, "127.0.0.1").setEncoding("utf8")
    // Without a listener, a connection that the server resets would end the test run with an
    // uncaught error.
    socket.on("error", () => {})
    // The announced 50 MB lie below the limits of both receivers, so the head alone gets no form
    // refused.
    const head = [
      `POST ${path} HTTP/1.1`,
      "Host: localhost",
      `Authorization: Bearer ${tokenFor("ann")}`,
      "Content-Type: multipart/form-data; boundary=x",
      "Content-Length: 50000000",
    ]
    socket.write(`${head.join("\r\n")}\r\n\r\n`)
    const sendFile = () =>
      socket.write(
        `--x\r\nContent-Disposition: form-data; name="file"; filename="a.ttl"\r\n\r\n${"a".repeat(200_000)}`,
      )
    return { socket, sendFile }
  }
  return { incoming, begin }
}

/** Files that are open or that nothing but that keeps on the disk. */
function openIn(folder: string): string[] {
  if (process.platform !== "linux") return []
  return readdirSync("/proc/self/fd").filter(number => {
    try {
      // A deleted file that is still open keeps its old path at the start of its link, so it is
      // found too.
      return readlinkSync(`/proc/self/fd/${number}`).startsWith(folder)
    } catch {
      return false
    }
  })
}

test.each(["/api/ontology/upload/pets", "/api/v1/issues/report"])(
  "nothing is left of a form that breaks off: %s",
  async path => {
    const { incoming, begin } = await serverWithForms()
    const { socket, sendFile } = begin(path)
    sendFile()
    const files = async () => (await readdir(incoming, { recursive: true })).length
    // Without this wait, the zero below could be met before the upload had begun.
    await expect.poll(files).toBe(2)
    socket.destroy()
    await expect.poll(files).toBe(0)
    await expect.poll(() => openIn(incoming)).toEqual([])
  },
)

test("all fields of a form together have a limit", async () => {
  const { as } = await webServer({ ann: "OWNER" })
  const form = new FormData()
  // Each field is below the 16 MB for all of them, and so are two with 12,000,000; the third makes
  // 18,000,000.
  for (const name of ["one", "two", "three"]) form.append(name, "x".repeat(6_000_000))
  form.append("file", new Blob(["Ontology(<http://x.org/>)"]), "a.ofn")
  expect((await as("ann", "POST", "/api/ontology/upload/pets", form)).status).toBe(413)
})

test("a report that the disk refuses is refused, and the server goes on", async () => {
  const { incoming, begin } = await serverWithForms()
  const { socket, sendFile } = begin("/api/v1/issues/report")
  let answer = ""
  socket.on("data", text => {
    answer += text
  })
  await expect.poll(async () => (await readdir(incoming)).length).toBe(1)
  // The form is under way but its file is not, so opening the file for writing fails.
  await rm(incoming, { recursive: true })
  sendFile()
  await expect.poll(() => answer).toMatch(/^HTTP\/1.1 500 /)
})
