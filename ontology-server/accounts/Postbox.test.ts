import { createServer } from "node:net"
import { createInterface } from "node:readline"
import { expect, onTestFinished, test } from "vitest"
import { webServer } from "../testWebServer.ts"

/** Takes every mail and remembers what it was told. */
async function mailServer() {
  const lines: string[] = []
  const server = createServer(socket => {
    let isMail = false
    socket.write("220 ready\r\n")
    createInterface({ input: socket }).on("line", line => {
      lines.push(line)
      if (line === "DATA") isMail = true
      else if (line === ".") isMail = false
      else if (isMail) return
      socket.write(isMail ? "354 go on\r\n" : "250 done\r\n")
      if (line === "QUIT") socket.end()
    })
  })
  await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve))
  const close = () => new Promise(resolve => server.close(resolve))
  onTestFinished(() => void close())
  const bound = server.address()
  return { lines, close, url: `smtp://127.0.0.1:${typeof bound === "object" && bound?.port}` }
}

test("mails go out over SMTP; whom no mail reaches is not invited", async () => {
  const { url, lines, close } = await mailServer()
  const server = await webServer({ olga: "OWNER" }, { mailServer: { url, from: "studio@x.org" } })
  const invite = (email: string) =>
    server.as("olga", "POST", "/api/invitations/send", { workspaceId: "lab", email, role: "MEMBER" })
  const sent = await invite("new@x.org")
  expect([sent.status, sent.body.link]).toEqual([200, undefined])
  expect(lines).toContain("MAIL FROM:<studio@x.org>")
  expect(lines.filter(line => line.startsWith("RCPT"))).toEqual(["RCPT TO:<new@x.org>"])
  // Its long lines are broken somewhere.
  expect(lines.join("\n").replaceAll("=\n", "")).toContain("/invitation?token=")

  await close()
  expect(await invite("late@x.org")).toMatchObject({ status: 500, body: { error: /nobody was invited/ } })
  expect((await server.as("olga", "GET", "/api/invitations/workspace/lab")).body.invitations).toHaveLength(1)
})
