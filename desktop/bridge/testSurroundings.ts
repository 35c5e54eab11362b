import { vi } from "vitest"
import type { HostToPageMessage } from "../../protocol/hostMessages.ts"
import type { ImportStatusRecord } from "../../protocol/records.ts"
import type { HostSurroundings } from "./HostSurroundings.ts"

type Answer = unknown | ((request: Request) => unknown)

/**
 * Spread before the test's own channels, which therefore win; a channel in neither answers
 * undefined.
 */
const emptyStore: Readonly<Record<string, Answer>> = {
  "auth:get": null,
  "zoteroKey:get": { value: "", secure: false },
}

/** What stands around the bridge in a test, with a record of everything that it did there. */
export function testSurroundings({
  channels = {},
  server = {},
  storage = {},
}: {
  /** Answers by request channel. */
  readonly channels?: Readonly<Record<string, Answer>>
  /** Answers by "METHOD /path"; an address that is missing cannot be reached. */
  readonly server?: Readonly<Record<string, Answer>>
  readonly storage?: Record<string, string>
}) {
  const requests: Request[] = []
  const asked: [channel: string, argument: unknown][] = []
  const posted: HostToPageMessage[] = []
  const announced: ImportStatusRecord[] = []
  const saved: { readonly content: Blob; readonly filename: string }[] = []

  // Stays in place after the call, until the stub is removed or the next call replaces it.
  vi.stubGlobal("fetch", async (address: string, options?: RequestInit) => {
    const request = new Request(address, options)
    requests.push(request)
    const answer = server[`${request.method} ${new URL(address).pathname}`]
    if (answer === undefined) throw new TypeError("fetch failed")
    const given = typeof answer === "function" ? await answer(request) : answer
    // Cloned because a body can be read only once, and polling may receive the same Response
    // repeatedly.
    return given instanceof Response ? given.clone() : Response.json(given)
  })

  const surroundings: HostSurroundings = {
    DESKTOP_API: "http://desk",
    request: async (channel, ...args) => {
      // Records the first argument only, and does so before answering, so a request that fails is
      // listed too.
      asked.push([channel, args[0]])
      const answer = { ...emptyStore, ...channels }[channel]
      return typeof answer === "function" ? answer() : answer
    },
    toggleDevTools: () => void asked.push(["devtools:toggle", undefined]),
    localStorage: {
      getItem: name => storage[name] ?? null,
      setItem: (name, value) => {
        // Writes into the object that the test passed in.
        storage[name] = value
      },
    },
    postToPage: message => void posted.push(message),
    announceImport: progress => void announced.push(progress),
    saveFile: (content, filename) => void saved.push({ content, filename }),
  }
  return { surroundings, requests, asked, posted, announced, saved, storage }
}
