/*
 * Runs a server with one large shared ontology and twenty private drafts, and measures edits,
 * comparisons, memory, reopening and publishing. The steps build on each other: memory is taken
 * right after the drafts are filled, the comparisons need edits on both sides, and the server is
 * restarted before drafts are opened anew. Reasoning is measured apart from this, on an engine
 * without a server.
 */
import { mkdtemp, readFile, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { monitorEventLoopDelay } from "node:perf_hooks"
import { setFlagsFromString } from "node:v8"
import { runInNewContext } from "node:vm"
import { startServer } from "../../ontology-server/main.ts"
import { parseOntology } from "../../ontology-server/owl/parseOntology.ts"
import { OwnEngine } from "../../ontology-server/reasoning/OwnEngine.ts"
import { tokenFor, tokenSecret, writePeople } from "../../ontology-server/testPeople.ts"
import { askServer, putFile } from "../askServer.ts"
import type { Measurement } from "../bench.ts"
import { largeOntologyFile } from "../largeOntology.ts"

const people = Array.from({ length: 20 }, (_, number) => `person${number}`)
const edits = 50
const classIri = (number: number) => `http://example.org/bio/B_${String(number).padStart(7, "0")}`

/** Twenty people who each work in a private draft of an ontology of 84,000 classes. */
export async function measure(): Promise<Measurement[]> {
  return [...(await measureEdits()), await measureReasoning()]
}

async function measureEdits(): Promise<Measurement[]> {
  const dataFolder = await mkdtemp(join(tmpdir(), "kelvarin-drafts-"))
  await writePeople(dataFolder, Object.fromEntries(["olga", ...people].map(person => [person, "OWNER"])))
  const start = () => startServer({ dataFolder, web: { tokenSecret } })
  let server = await start()
  try {
    // Reads the port at each call, so that requests after the restart go to the new server.
    const as = (person: string) => askServer(`http://127.0.0.1:${server.port}`, tokenFor(person))
    const project = { workspaceId: "lab", name: "Bench", shareWith: "all" }
    const { projectId } = (await as("olga")("/api/projects", project)).project
    const content = await readFile(await largeOntologyFile(), "utf8")
    const fileId = await putFile(as("olga"), projectId, "large.ttl", content)
    const id = `${projectId}--${fileId}`
    // Opens the shared ontology beforehand, so that neither the first edit nor the memory of the
    // drafts includes it.
    await as("olga")(`/api/ontology/warm/${id}`, {})
    const timed = async (work: () => Promise<unknown>) => {
      const start = performance.now()
      await work()
      return performance.now() - start
    }
    // Counts on for all people, so each edit sets a label that was not there before.
    let labels = 0
    const edit = (person: string, number: number, query = "?draft=true") => {
      const op = { type: "updateClassLabel", iri: classIri(number), label: `Label ${labels++}` }
      return timed(() => as(person)(`/api/ontology/mutations/${id}${query}`, { ops: [op] }))
    }
    const before = memoryInUse()
    const first: number[] = []
    // Each person's first edit is timed by itself. They go to classes 0, 1000, 2000 and so on up
    // to 19,000.
    for (const person of people) first.push(await edit(person, 1000 * first.length))
    // Starts at 1, since the first edit is made already: 50 for each person. The highest class is
    // 49 × 1600 + 19 = 78,419, within the 84,000.
    for (let number = 1; number < edits; number++)
      for (const person of people) await edit(person, number * 1600 + people.indexOf(person))
    // Taken before the edits below, which would add to it.
    const memory = memoryInUse() - before

    const [author = ""] = people
    // Every second class is one that the author has changed, too.
    for (let number = 0; number < edits; number++) await edit(author, 31 + number * 1600)
    // An empty query edits the shared ontology. Classes 31, 831, 1631 and so on are changed here,
    // of which the author's draft has 31, 1631 and so on, too.
    for (let number = 0; number < 2 * edits; number++) await edit("olga", 31 + number * 800, "")
    const answers = async (name: string, path: string, body?: object): Promise<Measurement> => {
      const times: number[] = []
      for (let round = 0; round < 21; round++) {
        // The page asks after each edit, so that nothing is worked out already.
        await edit(author, 31 + round * 1600)
        // The edit before it is not timed. It touches a class that the draft has changed already,
        // so the draft stays at 100 changed classes in all rounds.
        times.push(await timed(() => as(author)(`/api/ontology/${id}/${path}`, body)))
      }
      return { name, value: median(times), unit: "ms", aim: "under 50 ms" }
    }
    const exchange = [
      await answers("what publishing meets, 100 edits on each side", "drafts/publish-preview"),
      await answers("what the draft has changed", "drafts/full-diff"),
      await answers("what a pull brings", "pull-from-public/analyze", {}),
    ]

    // After a restart no draft is in memory, so each has to be opened from the data folder.
    await server.close()
    server = await start()
    // The shared ontology is opened outside the clock; what remains is the work for the draft.
    await as("olga")(`/api/ontology/warm/${id}`, {})
    const opening: number[] = []
    for (const person of people)
      opening.push(await timed(() => as(person)(`/api/ontology/classes/top-level/${id}?draft=true`)))
    // Puts "new " before every label by replacing text, which makes a draft that differs nearly
    // everywhere.
    const source = { content: content.replaceAll('rdfs:label "', 'rdfs:label "new '), format: "turtle" }
    await as("olga")(`/api/ontology/${id}/content?draft=true`, source)
    // Watches the event loop of this process, where the server runs as well. It is enabled just
    // around the publishing; max is in nanoseconds, so 200,000,000 is shown as 200 ms.
    const delay = monitorEventLoopDelay({ resolution: 5 })
    delay.enable()
    await as("olga")(`/api/ontology/${id}/drafts/apply`, {})
    delay.disable()
    return [
      ...exchange,
      {
        name: "the longest that others wait while 168,000 changes are published",
        value: delay.max / 1e6,
        unit: "ms",
        aim: "under 250 ms",
      },
      {
        name: "the class tree of a draft that nobody has opened",
        value: median(opening),
        unit: "ms",
        aim: "under 150 ms",
      },
      {
        name: "twenty drafts with 50 edits each",
        value: memory / 2 ** 20,
        unit: "MB",
        aim: "under 450 MB more in all",
      },
      {
        name: "the first edit in a new one",
        value: median(first),
        unit: "ms",
        aim: "under 150 ms",
      },
    ]
  } finally {
    await server.close()
    await rm(dataFolder, { recursive: true, force: true })
  }
}

async function measureReasoning(): Promise<Measurement> {
  const { ontology } = parseOntology(await readFile(await largeOntologyFile()), "turtle")
  const engine = new OwnEngine()
  // The first classification of the whole ontology is not timed: the question is what a draft
  // costs after it.
  await engine.classify([ontology])
  const times: number[] = []
  for (let round = 0; round < 5; round++) {
    // A new copy with 50 links of its own. The round is added to the number of the subclass, so no
    // draft repeats the links of an earlier one.
    const draft = ontology.copy()
    for (let number = 0; number < edits; number++)
      draft.add({
        type: "SubClassOf",
        subClass: classIri(20_000 + number * 1000 + round),
        superClass: classIri(100 + number),
      })
    const start = performance.now()
    await engine.classify([draft])
    times.push(performance.now() - start)
    // Goes back to the ontology, so that the next draft is not measured against this one.
    await engine.classify([ontology])
  }
  engine.close()
  return {
    name: "classifying a draft after the ontology",
    value: median(times),
    unit: "ms",
    aim: "under 1000 ms",
  }
}

/**
 * Sorts a copy. With an even number it gives the upper of the two in the middle: the 11th of 20.
 */
function median(times: readonly number[]): number {
  return times.toSorted((one, other) => one - other)[times.length >> 1]!
}

/** Without what only waits for being cleared up. */
function memoryInUse(): number {
  // The flag has to be set before the new context is made, since a context gets its gc function
  // when it is created.
  setFlagsFromString("--expose-gc")
  const collectGarbage: () => void = runInNewContext("gc")
  for (let round = 0; round < 3; round++) collectGarbage()
  return process.memoryUsage().rss
}
