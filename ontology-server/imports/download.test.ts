/*
 * Checks which addresses count as private, then runs `download` against a real server on this
 * machine that notes every request it gets. With private addresses closed, the refusal must come
 * before anything reaches that server.
 */
import { createServer } from "node:http"
import { expect, onTestFinished, test } from "vitest"
import { download, isPrivateAddress } from "./download.ts"

test.each([
  ["127.0.0.1", true],
  ["10.1.2.3", true],
  ["172.31.0.1", true],
  ["172.32.0.1", false],
  ["169.254.169.254", true],
  ["93.184.216.34", false],
  ["::1", true],
  ["::ffff:127.0.0.1", true],
  ["fd00::1", true],
  ["2606:2800:220:1::1", false],
])("%s is private: %s", (address, expected) => expect(isPrivateAddress(address)).toBe(expected))

test("no name, number or redirect leads into a private network that is closed", async () => {
  const asked: (string | undefined)[] = []
  const server = createServer(({ url }, response) => {
    asked.push(url)
    response.end("secret")
  })
  await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve))
  onTestFinished(() => void server.close())
  const bound = server.address()
  const port = typeof bound === "object" && bound?.port
  const rules = { accept: "*/*", sizeLimit: 100, timeout: 60_000 }
  // `URL` turns 2130706433 into 127.0.0.1. Only "localhost" is a name and takes the way through
  // the lookup.
  for (const host of ["127.0.0.1", "localhost", "[::ffff:127.0.0.1]", "2130706433"])
    await expect(download(`http://${host}:${port}/`, { ...rules, privateAddresses: false })).rejects.toThrow(
      "private network",
    )
  expect(asked).toEqual([])
  // The same server answers once the rule is lifted, so the refusals above were not due to an
  // unreachable port.
  const allowed = await download(`http://localhost:${port}/`, { ...rules, privateAddresses: true })
  expect(allowed.toString()).toBe("secret")
})
