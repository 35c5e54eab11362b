/*
 * Generates ontologies of growing size, uploads each to a server and times everyday requests,
 * while a second loop keeps asking about a small ontology. Each size is used twice: by a team's
 * server for reading, editing and exporting, and by a desktop one for saving. measuring() wraps
 * each request and gives two results, its own time and the longest wait in the other loop. Results
 * are yielded as they come, so those of small sizes are there long before the large ones are done.
 */
import { createWriteStream, openAsBlob } from "node:fs"
import { mkdir, mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { Readable } from "node:stream"
import { pipeline } from "node:stream/promises"
import { setTimeout as pause } from "node:timers/promises"
import { type Server, startServer } from "../../e2e/startServer.ts"
import { tokenFor, tokenSecret, writePeople } from "../../ontology-server/testPeople.ts"
import { askServer, formWith, putFile, sendTo } from "../askServer.ts"
import type { Measurement } from "../bench.ts"
import { largeOntology } from "../largeOntology.ts"
import { classIri } from "../serveLargeOntology.ts"

/** Others may be asked for with `CLASSES="50000 200000"`. A million take 12 GB and half an hour. */
const sizes = (process.env.CLASSES ?? "50000 200000 1000000").split(" ").map(Number)
/** Every twentieth class is directly below this one, too. */
const hub = classIri(7)

/**
 * Everyday requests about very large ontologies, and how long somebody else with a small one has to wait for each answer meanwhile.
 * What doesn't depend on the size stays level.
 */
export async function* measure(): AsyncGenerator<Measurement> {
  for (const classes of sizes) {
    const folder = await mkdtemp(join(tmpdir(), "kelvarin-giant-"))
    try {
      const file = join(folder, "giant.ttl")
      // The text goes to the file piece by piece, so it is never in memory as a whole.
      await pipeline(Readable.from(giantOntology(classes)), createWriteStream(file))
      yield* await measureTeam(join(folder, "team"), classes, file)
      yield* await measureSaves(join(folder, "desktop"), classes, file)
    } finally {
      // Runs after a failure, too, so the file of one size does not stay behind.
      await rm(folder, { recursive: true, force: true, maxRetries: 5 })
    }
  }
}

async function* measureTeam(dataFolder: string, classes: number, file: string): AsyncGenerator<Measurement> {
  await mkdir(dataFolder)
  await writePeople(dataFolder, { ada: "OWNER", ben: "OWNER" })
  const server = await startServer(dataFolder, {
    switches: address => [`--app.base-url=${address}`],
    environment: { JWT_SECRET: tokenSecret },
  })
  try {
    const [ada, ben] = [person(server, "ada"), person(server, "ben")]
    const time = await measuring(classes, ben)
    // Set by the first measurement, "read", which therefore has to come before all others.
    let pid = ""
    yield* await time("read", async () => {
      // The blob refers to the file on disk instead of loading it. upload() also waits until the
      // ontology is open, so "read" includes that.
      pid = await ada.upload(await openAsBlob(file), "giant.ttl")
    })
    const page = { format: "turtle", startLine: "0", lineCount: "100" }
    yield* await time("top of the tree", () => ada.ask(`classes/top-level/${pid}`))
    yield* await time("class with many children", () =>
      ada.ask(`classes/children/${pid}`, { parentIri: hub }),
    )
    yield* await time("its usage", () => ada.ask(`classes/usage/${pid}`, { classIri: hub }))
    yield* await time("search", () => ada.ask(`search/${pid}`, { q: "renal cortex" }))
    yield* await time("edit", () => ada.edit(pid, classes))
    yield* await time("source", () => ada.ask(`${pid}/content-page`, page))
    yield* await time("export", () => ada.ask(`export/${pid}`, { format: "turtle" }))
    yield* await time("export in another format", () => ada.ask(`export/${pid}`, { format: "functional" }))
    // Comes before the source of the draft, which needs a draft that differs from the shared
    // ontology.
    yield* await time("first edit of a draft", () => ada.edit(pid, classes, { draft: "true" }))
    yield* await time("source of the draft", () => ada.ask(`${pid}/content-page`, { ...page, draft: "true" }))
    yield* await time("merge of one class analysed", () => ada.analyse(pid, [...largeOntology(1)].join("")))
  } finally {
    await server.stop()
  }
}

/** On a desktop, since a team's server saves when nobody waits for it. */
async function* measureSaves(dataFolder: string, classes: number, file: string): AsyncGenerator<Measurement> {
  const server = await startServer(dataFolder)
  try {
    const user = person(server, "ada")
    const time = await measuring(classes, user)
    const pid = await user.upload(await openAsBlob(file), "giant.ttl")
    for (const name of ["first save", "save"]) {
      // Each save needs a change to write. The edit is awaited outside the clock, so just the
      // saving is measured.
      await user.edit(pid, classes)
      yield* await time(name, () => user.save(pid))
    }
  } finally {
    await server.stop()
  }
}

/** Measures requests while somebody else is at work on a small ontology. */
async function measuring(classes: number, somebodyElse: ReturnType<typeof person>) {
  // A hundred classes are enough to include the hub, number 7, which the other loop asks about.
  const small = await somebodyElse.upload(new Blob([...largeOntology(100)]), "small.ttl")
  return async (request: string, work: () => Promise<unknown>): Promise<readonly Measurement[]> => {
    // Starts before the clock, so that the other loop is already waiting for an answer when the
    // work begins.
    const others = watch(() => somebodyElse.ask(`classes/details/${small}`, { classIri: hub }))
    const start = performance.now()
    await work()
    // Taken before others.end(), which waits for the last answer of the other loop and would add
    // to the time.
    const value = performance.now() - start
    const name = `${classes.toLocaleString("en")} classes: ${request}`
    const waited = { name: `${name}, longest wait of others`, value: await others.end(), unit: "ms" }
    return [
      { name, value, unit: "ms" },
      { ...waited, aim: "100 ms" },
    ]
  }
}

function* giantOntology(classes: number): Generator<string> {
  yield* largeOntology(classes)
  // Starts at 20, so 50,000 classes give 2,499 more children. The rdfs prefix has to be declared
  // by the text before it.
  for (let index = 20; index < classes; index += 20) yield `<${classIri(index)}> rdfs:subClassOf <${hub}> .\n`
}

/** Somebody of the workspace, and what they ask the server for. */
function person({ address }: Server, id: string) {
  const token = tokenFor(id, tokenSecret, 0, "lab")
  const ask = askServer(address, token)
  // Makes every label a new one, so that no edit sets what is there already.
  let edits = 0
  return {
    /** The answer may be very long: it is taken and let go. */
    async ask(path: string, query: Readonly<Record<string, string>> = {}, body?: object) {
      const answer = await sendTo(address, `/api/ontology/${path}?${new URLSearchParams(query)}`, {
        body,
        token,
      })
      // Reads to the end, so that the time covers the whole answer and not just its beginning.
      for await (const _ of answer.body ?? []);
    },
    // Makes a project for the one file, puts the file there and opens it. The id that all other
    // requests take joins both ids with two hyphens.
    async upload(content: Blob, fileName: string): Promise<string> {
      const project = { workspaceId: "lab", name: fileName, shareWith: "all" }
      const { projectId } = (await ask("/api/projects", project)).project
      const fileId = await putFile(ask, projectId, fileName, content)
      const pid = `${projectId}--${fileId}`
      await this.open(pid)
      return pid
    },
    async open(pid: string) {
      // Waits for up to 1,200,000 ms, which is 20 minutes, since the largest sizes take long to
      // open.
      await ask(`/api/ontology/warm/${pid}?timeoutMs=1200000`, {})
    },
    async edit(pid: string, classes: number, query: Readonly<Record<string, string>> = {}) {
      // The class in the middle: number 100,000 of 200,000.
      const ops = [{ type: "updateClassLabel", iri: classIri(classes >> 1), label: `Label ${edits++}` }]
      await this.ask(`mutations/${pid}`, query, { ops })
    },
    async save(pid: string) {
      await ask(`/api/desktop/save/${pid}`, {})
    },
    async analyse(pid: string, text: string) {
      await ask(`/api/projects/${pid}/merge/analyze`, formWith("one.ttl", text))
    },
  }
}

/** Asks again and again until the end; gives the longest wait for an answer. */
function watch(ask: () => Promise<unknown>) {
  // The loop sends its first request at once, before watch() returns, so there is at least one
  // wait even when the work is very short.
  let longest = 0
  let isOver = false
  const watching = (async () => {
    while (!isOver) {
      const start = performance.now()
      await ask()
      longest = Math.max(longest, performance.now() - start)
      // A short rest between requests, so that this loop is a light user and not a load of its
      // own.
      await pause(5)
    }
  })()
  // It fails when the server has ended because of another failure.
  watching.catch(() => {})
  return {
    async end() {
      isOver = true
      // The request under way is still finished and counted, as it may be the longest. If a
      // request has failed, the error comes out here.
      await watching
      return longest
    },
  }
}
