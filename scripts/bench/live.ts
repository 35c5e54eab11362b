/*
 * Measures how a server copes when 200 people have the same large ontology open and edit it. One
 * ontology is uploaded and loaded, then the same series of edits runs three times against it: with
 * nobody listening, with 200 message connections, and with some real browser pages added. Last,
 * the server is restarted and a single listener catches up on the third series. The stages depend
 * on this order, because each later one builds on the listeners, versions and edits left by those
 * before.
 */
import { mkdtemp, readFile, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as pause } from "node:timers/promises"
import { type Browser, chromium, type Page } from "@playwright/test"
import { Client, type StompHeaders } from "@stomp/stompjs"
import SockJS from "sockjs-client"
import { findChromium } from "../../chromium-shell/findChromium.ts"
import servePage from "../../e2e/servePage.ts"
import { startServer } from "../../e2e/startServer.ts"
import { tokenFor, tokenSecret, writePeople } from "../../ontology-server/testPeople.ts"
import { randomNumbers } from "../../ontology-server/testRandomNumbers.ts"
import type { RemoteEditMessage } from "../../protocol/records.ts"
import { askServer, putFile } from "../askServer.ts"
import type { Measurement } from "../bench.ts"
import { largeOntologyFile } from "../largeOntology.ts"

const people = Array.from({ length: 200 }, (_, number) => `person${number}`)
/**
 * Editors come from the front of the list and the real pages from its end (person192 to
 * person199), so no page belongs to somebody who edits.
 */
const editors = people.slice(0, 20)
const edits = 200
/** Milliseconds from one edit to the next, whoever makes them. */
const rhythm = 100
/** So many of the 200 are real pages while their requests are counted. */
const realPages = 8

/** Two hundred people have one ontology of 84,000 classes open, and twenty of them edit it. */
export async function measure(): Promise<Measurement[]> {
  const dataFolder = await mkdtemp(join(tmpdir(), "kelvarin-live-"))
  const stopPage = await servePage()
  await writePeople(dataFolder, Object.fromEntries(people.map(person => [person, "OWNER"])))
  const server = await startServer(dataFolder, {
    switches: address => [`--app.page=${process.env.KELVARIN_PAGE_FOLDER}`, `--app.base-url=${address}`],
    environment: { JWT_SECRET: tokenSecret },
  })
  const browser = await chromium.launch({ executablePath: findChromium() })
  const connections: Client[] = []
  try {
    const as = (person: string) => askServer(server.address, tokenFor(person))
    const project = { workspaceId: "lab", name: "Bench", shareWith: "all" }
    const { projectId } = (await as("person0")("/api/projects", project)).project
    const content = await readFile(await largeOntologyFile())
    const fileId = await putFile(as("person0"), projectId, "large.ttl", content)
    const pid = `${projectId}--${fileId}`
    await as("person0")(`/api/ontology/warm/${pid}?timeoutMs=300000`, {})

    // All three series draw from this one generator, so its numbering runs on and no new class
    // name comes twice. 200 is not a multiple of 3, so a series can end inside a group of three:
    // edit 198 creates New66 and edit 200, the first of the next series, deletes it.
    const nextOperation = operations()
    /** Makes all the edits, and gives how long each took to be answered, when it was sent, and the versions since. */
    const edit = async () => {
      const sent = new Map<string, number>()
      const times: number[] = []
      const versions: number[] = []
      const answers: Promise<void>[] = []
      const editOnce = async (person: string) => {
        const start = performance.now()
        const { change } = await as(person)(`/api/ontology/mutations/${pid}`, { ops: [nextOperation()] })
        // Entries stand in the order of the answers, not of the sending, which is why the latest
        // version is later found with a maximum rather than taken from the end.
        times.push(performance.now() - start)
        sent.set(change.auditId, start)
        versions.push(change.version)
      }
      for (let number = 0; number < edits; number++) {
        // The answer is not awaited here, so a slow server doesn't stretch the rhythm. Each
        // editor's turn comes every 20 edits, about two seconds apart.
        const answer = editOnce(editors[number % editors.length]!)
        // A failure ends the trial as soon as all are answered.
        answer.catch(() => {})
        // The promise itself is kept, not the one that `catch` returned, so a failure still
        // reaches `Promise.all` below. The empty handler only keeps Node from ending the process
        // over an unhandled rejection while the loop is still pausing.
        answers.push(answer)
        await pause(rhythm)
      }
      await Promise.all(answers)
      return { sent, times, versions }
    }

    // Has to run before anybody connects, since it gives the baseline without listeners.
    const alone = await edit()
    const heard: { readonly id: string | undefined; readonly time: number }[] = []
    for (const person of people)
      connections.push(
        await connect(server.address, person, pid, ({ change }) =>
          heard.push({ id: change?.auditId, time: performance.now() }),
        ),
      )
    const together = await edit()
    // Gives the messages about the last edits time to arrive before they are counted.
    await pause(1000)
    // Messages are matched with their edits only now, because a listener may hear of an edit
    // before its editor has the answer that carries the `auditId`. A message with an unknown id,
    // or none, becomes NaN. Both times come from the clock of this one process, so they can be
    // subtracted.
    const arrivals = heard.map(({ id, time }) => time - (together.sent.get(id ?? "") ?? Number.NaN))
    // 200 listeners times 200 edits make 40,000 expected messages.
    const missing = people.length * edits - arrivals.filter(Number.isFinite).length
    if (missing > 0) throw new Error(`${missing} messages have not arrived`)

    const pages = await openPages(browser, server.address)
    // Counting starts once the pages have settled, so what they ask while opening stays out. The
    // count is then scaled up to everybody: 800 requests over 200 edits would be 4 per edit from 8
    // pages, hence 100 from 200.
    let requests = 0
    for (const page of pages)
      page.on("request", request => {
        if (request.url().includes(pid)) requests++
      })
    await edit()
    await pause(1000)

    await server.stop()
    await server.start()
    // Loading the ontology again comes before the clock starts, so that only the catching up is
    // timed.
    await as("person0")(`/api/ontology/warm/${pid}?timeoutMs=300000`, {})
    const restart = performance.now()
    let missed = 0
    await new Promise<void>(resolve => {
      // Resolves at the 200th message. The highest version of the second series is the starting
      // point, so what was missed is exactly the third series.
      const hear = () => ++missed === edits && resolve()
      const since = String(Math.max(...together.versions))
      // The time to connect is part of the measurement. Messages can arrive before `then` runs, so
      // `hear` must not rely on the client being in `connections`.
      void connect(server.address, "person0", pid, hear, { since }).then(client => connections.push(client))
    })
    const caughtUp = performance.now() - restart
    return [
      {
        name: "an edit reaches the 200",
        value: median(arrivals),
        unit: "ms",
        aim: "under 50 ms",
      },
      {
        name: "it is answered",
        value: median(together.times),
        unit: "ms",
        baseline: { name: "without listeners", value: median(alone.times) },
        aim: "as fast",
      },
      {
        name: "what 200 pages ask after it",
        value: ((requests / edits) * people.length) / realPages,
        unit: "requests",
        aim: "at most 100",
      },
      {
        name: `whoever comes back after a restart has heard of ${edits} edits`,
        value: caughtUp,
        unit: "ms",
        aim: "under 1000 ms",
      },
    ]
  } finally {
    // Deactivating also stops the clients from reconnecting by themselves once the server is gone.
    for (const connection of connections) void connection.deactivate({ force: true })
    await browser.close()
    await server.stop()
    await stopPage()
    // The folder goes last, after the server that works in it has stopped.
    await rm(dataFolder, { recursive: true, force: true, maxRetries: 5 })
  }
}

/** What people do all over the ontology, most often near the top of the tree, where others look too. */
function operations(): () => object {
  const random = randomNumbers(20_260_303)
  // The fourth power draws the picks towards low numbers: 0.5 gives 0.0625 × 84,000 = 5250, hence
  // B_0005250, while 0.9 gives 55,112.
  const some = () => `http://example.org/bio/B_${String(Math.floor(84_000 * random() ** 4)).padStart(7, "0")}`
  let number = 0
  return () => {
    const made = `http://example.org/bio/New${Math.floor(number / 3)}`
    const label = `Label ${number}`
    // All three objects are built on each call, so `some` draws two random numbers whichever is
    // chosen. Calls 3, 4 and 5 create New1, relabel some existing class and delete New1 again, so
    // the ontology hardly grows.
    const operation = [
      { type: "createClass", iri: made, label, parent: some() },
      { type: "updateClassLabel", iri: some(), label },
      { type: "deleteClass", iri: made },
    ][number++ % 3]
    // The index is 0, 1 or 2, so the fallback only satisfies the type checker.
    return operation ?? {}
  }
}

/** Listens like a page that has the ontology open. */
async function connect(
  address: string,
  person: string,
  pid: string,
  hear: (message: RemoteEditMessage) => void,
  headers?: StompHeaders,
): Promise<Client> {
  const client = new Client({
    webSocketFactory: () => new SockJS(`${address}/ws`, null, { transports: ["websocket"], timeout: 15_000 }),
    connectHeaders: { Authorization: `Bearer ${tokenFor(person)}` },
  })
  // Subscribing needs an established connection, so this waits for `onConnect`. The handler is set
  // before activation so that it cannot be missed.
  await new Promise<void>(resolve => {
    client.onConnect = () => resolve()
    client.activate()
  })
  client.subscribe(`/topic/ontology/${pid}`, ({ body }) => hear(JSON.parse(body)), headers)
  // These messages are ignored, but the server still has to deliver them, as it would to a page.
  // The extra headers go with the edits' subscription alone.
  for (const topic of ["presence", "locks"]) client.subscribe(`/topic/${topic}/${pid}`, () => {})
  return client
}

/** Each shows another class, somewhere down the tree. */
async function openPages(browser: Browser, address: string): Promise<readonly Page[]> {
  const random = randomNumbers(20_260_304)
  const pages: Page[] = []
  for (const person of people.slice(-realPages)) {
    const context = await browser.newContext({ viewport: { width: 1280, height: 800 } })
    // The token is stored before any script of the page runs, so the first load is already signed
    // in.
    await context.addInitScript(
      token => localStorage.setItem("authToken", token),
      tokenFor(person, tokenSecret, 0, "lab"),
    )
    const page = await context.newPage()
    await page.goto(`${address}/projects/Bench/files/large.ttl`)
    await page.getByRole("treeitem").nth(1).click()
    for (let level = 0; level < 4; level++) {
      await page.keyboard.press("ArrowRight")
      await page.waitForTimeout(300)
      // Presses the key 1 to 12 times, as `row` starts at 0 to 11 and the loop includes 0. The
      // pause before it leaves time for the subclasses to appear.
      for (let row = Math.floor(random() * 12); row >= 0; row--) await page.keyboard.press("ArrowDown")
    }
    await page.waitForLoadState("networkidle")
    pages.push(page)
  }
  return pages
}

/**
 * Sorts a copy, so the caller's order stays. For an even count it takes the upper of the two
 * middle values, index 100 of 200. The list must not be empty.
 */
function median(times: readonly number[]): number {
  return times.toSorted((one, other) => one - other)[times.length >> 1]!
}
