import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { expect, test, vi } from "vitest"
import { draftRequests, mayClose } from "./DraftCheck.ts"

type Answer = "save" | "update" | "leave" | "cancel"

/** Closes a window whose project has a draft, with the user's answers in turn. */
async function close({
  projectId = "p" as unknown,
  answers = [] as Answer[],
  saves = [] as (string | undefined)[],
  updateFile = async () => true,
}) {
  const asked: (string | undefined)[] = []
  const closes = await mayClose({
    readProjectId: async () => projectId,
    hasDraft: async () => true,
    save: async () => {
      // Each save takes the next entry: a text fails with it, while undefined or an empty list
      // succeeds.
      const failure = saves.shift()
      if (failure) throw new Error(failure)
    },
    readFileName: async () => "wine.ttl",
    updateFile,
    ask: async ({ failure, fileName }) => {
      expect(fileName).toBe("wine.ttl")
      asked.push(failure)
      return answers.shift() ?? "cancel"
    },
  })
  return { closes, asked }
}

test("without a project nobody is asked", async () => {
  expect(await close({ projectId: null })).toEqual({ closes: true, asked: [] })
})

test.each<[Answer, boolean]>([
  ["save", true],
  ["leave", true],
  ["cancel", false],
])("the answer %s: closes %s", async (answer, closes) => {
  expect(await close({ answers: [answer] })).toEqual({ closes, asked: [undefined] })
})

test("a failed save asks again with its reason, and leaving still works", async () => {
  // Two failed saves lead to three questions; the first has no reason to show, the other two name
  // the failure before them.
  const outcome = await close({ answers: ["save", "save", "leave"], saves: ["Disk full", "Disk full"] })
  expect(outcome).toEqual({ closes: true, asked: [undefined, "Disk full", "Disk full"] })
})

test("a file that could not be updated keeps the window open, and is not touched when the save has failed", async () => {
  const updateFile = vi.fn(async () => true)
  expect(await close({ answers: ["update", "cancel"], saves: ["Disk full"], updateFile })).toMatchObject({
    closes: false,
  })
  // The failed save sent the loop back to the question, and "cancel" ended it before the file's
  // turn came.
  expect(updateFile).not.toHaveBeenCalled()
  expect(await close({ answers: ["update"], updateFile })).toMatchObject({ closes: true })
  // The next call returns false and the one after it rejects; both must keep the window open.
  updateFile.mockResolvedValueOnce(false).mockRejectedValueOnce(new Error("The page does not answer"))
  expect(await close({ answers: ["update"], updateFile })).toMatchObject({ closes: false })
  expect(await close({ answers: ["update"], updateFile })).toMatchObject({ closes: false })
})

test("only a clear yes of the server counts as a draft; its reason for not saving is passed on", async () => {
  const server = createServer((request, response) => {
    response.statusCode = request.url?.includes("full") ? 500 : 200
    const name = decodeURIComponent(request.url?.split("/").at(-1) ?? "")
    const isOwn = request.headers["x-kelvarin-desktop-key"] === "key"
    // "full" claims a draft too, but with status 500, so the status has to count as well as the
    // body.
    response.end(name === "text" ? "hello" : JSON.stringify({ hasDraft: isOwn, message: "Disk full" }))
  }).listen(0, "127.0.0.1")
  await new Promise(resolve => server.once("listening", resolve))
  const { port } = server.address() as AddressInfo
  const { hasDraft, save } = draftRequests(`http://127.0.0.1:${port}`, "key")
  // The slash and the umlaut must arrive as one encoded path segment; "text" gets a body that is
  // not JSON.
  expect(await Promise.all(["a/b ä", "text", "full"].map(hasDraft))).toEqual([true, false, false])
  await expect(save("full")).rejects.toThrow("Disk full")
  await save("a")
  server.close()
  // No server answers on this port, and the failed request has to read as no draft instead of an
  // error.
  expect(await draftRequests("http://127.0.0.1:1", "key").hasDraft("a")).toBe(false)
})
