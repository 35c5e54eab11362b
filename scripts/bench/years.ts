/*
 * Compares how long everyday requests take on a young ontology and on the same one after 300,000
 * further steps in its log. The order matters: times measures through servers that it closes
 * again, age then writes to the log directly, packed restarts servers until the log stops
 * shrinking, and times measures once more. Afterwards measureDrafts looks at a restart with drafts
 * of twelve people. Servers run inside this process, so its own memory figure includes them.
 */
import { randomUUID } from "node:crypto"
import { mkdtemp, rm, stat } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { nextStepTime, rememberStepTime } from "../../ontology-server/changes/stepTime.ts"
import { AppendLog } from "../../ontology-server/disk/AppendLog.ts"
import { startServer } from "../../ontology-server/main.ts"
import { rdfs } from "../../ontology-server/owl/vocabulary.ts"
import { desktopUser } from "../../ontology-server/projects/User.ts"
import type { LogRecord } from "../../ontology-server/store/LogRecord.ts"
import { tokenFor, tokenSecret, writePeople } from "../../ontology-server/testPeople.ts"
import { askServer, putFile } from "../askServer.ts"
import type { Measurement } from "../bench.ts"
import { largeOntology } from "../largeOntology.ts"
import { classIri } from "../serveLargeOntology.ts"

const classes = 20_000
const steps = 300_000
const rounds = 9
const people = Array.from({ length: 15 }, (_, number) => `person${number}`)
/** Saves are a matter of the desktop application: a team's server makes them when nobody waits. */
const owner = desktopUser.id
const withDrafts = people.slice(0, 12)

/** Everyday requests about an ontology that fifteen people have edited for a year, and about the same one when it was young. */
export async function* measure(): AsyncGenerator<Measurement> {
  const dataFolder = await mkdtemp(join(tmpdir(), "kelvarin-years-"))
  try {
    await writePeople(dataFolder, Object.fromEntries([owner, ...people].map(person => [person, "OWNER"])))
    const { pid, log } = await upload(dataFolder)
    const young = await times(dataFolder, pid)
    // Writes to the file behind the server's back, which works because upload and times have
    // closed theirs and packed opens the next.
    await age(log)
    await packed(dataFolder, pid, log)
    const old = await times(dataFolder, pid)
    // Both maps come from the same function, so each name has its young counterpart.
    for (const [name, value] of old)
      yield {
        name,
        value,
        unit: "ms",
        baseline: { name: "young", value: young.get(name)! },
        aim: "1.5 × at most",
      }
    yield* await measureDrafts(dataFolder, pid)
  } finally {
    await rm(dataFolder, { recursive: true, force: true })
  }
}

async function upload(dataFolder: string): Promise<{ readonly pid: string; readonly log: string }> {
  const { ask, close } = await start(dataFolder)
  const { project } = await ask("/api/projects", {
    workspaceId: "lab",
    name: "Years",
    shareWith: "all",
  })
  const content = [...largeOntology(classes)].join("")
  const fileId = await putFile(ask, project.projectId, "years.ttl", content)
  await close()
  const folder = join(dataFolder, "projects", project.projectId, "files", fileId)
  return { pid: `${project.projectId}--${fileId}`, log: join(folder, "changes.log") }
}

/** No label is given twice. */
let number = 0

/** A year of edits, of which nothing is left to be seen: each label is taken back by the next step, now and then by an undo. */
async function age(path: string): Promise<void> {
  const { log, entries } = await AppendLog.open<LogRecord, object>(path)
  // Makes the times already in the log known before nextStepTime is asked for new ones.
  for (const { head } of entries) rememberStepTime(head.time)
  let auditId = ""
  const writing: Promise<unknown>[] = []
  // Does not wait for each record, but lets up to 5,000 gather and then waits for them together.
  // splice(0) empties the list in the same move, so memory stays bounded.
  const append = async (record: LogRecord, body: object) => {
    writing.push(log.append(record, body, () => {}))
    if (writing.length >= 5_000) await Promise.all(writing.splice(0))
  }
  // Each turn writes two records, hence the step of 2: 150,000 turns make 300,000 records. As step
  // is even, the labels go to 10,000 of the 20,000 classes, 15 times each.
  for (let step = 0; step < steps; step += 2) {
    const iri = classIri(step % classes)
    // Takes people in turn: step 34 is turn 17, which falls to person2.
    const name = people[(step / 2) % people.length]!
    const user = { id: name, name }
    const value = `A better name of this class, number ${step}`
    const label = { type: "AnnotationAssertion", property: rdfs("label"), subject: iri, value: { value } }
    const made = { added: [label], removed: [] }
    const back = { added: [], removed: [label] }
    // Also sets the outer auditId, so that the closing "saved" record names the last step written.
    const change = (type: string): Extract<LogRecord, { type: "change" }> => {
      const data = { iri, property: rdfs("label"), value }
      const operations = [{ operationType: type, operationData: data }]
      const text = `Change the label of ${iri}`
      auditId = randomUUID()
      return {
        type: "change",
        auditId,
        id: randomUUID(),
        time: nextStepTime(),
        user,
        label: text,
        source: "Editor",
        entityIri: iri,
        entityLabel: value,
        parts: [{ label: text, operations }],
      }
    }
    const first = change("addAnnotation")
    await append(first, [made])
    // One turn in ten, at steps 0, 20, 40 and so on, ends with an undo. That refers to the first
    // change by its id and carries the same body, where a deletion carries the label as removed.
    if (step % 20 > 0) await append(change("deleteAnnotation"), [back])
    else {
      auditId = randomUUID()
      await append({ type: "undo", id: first.id, auditId, time: nextStepTime(), user, parts: [0] }, [made])
    }
  }
  await append({ type: "saved", auditId, time: nextStepTime() }, [])
  // Waits for the rest, fewer than 5,000, before a server may read the log.
  await Promise.all(writing)
}

/** A server packs old steps as they come; so many at once take it some time. */
async function packed(dataFolder: string, pid: string, log: string): Promise<void> {
  // Infinity lets the first pass through. With sizes 90, 30 and 30 it starts two servers: the
  // second one saves nothing more, so the loop ends.
  for (let before = Number.POSITIVE_INFINITY; (await stat(log)).size < before; ) {
    before = (await stat(log)).size
    const { ask, close } = await start(dataFolder)
    await ask(`/api/ontology/warm/${pid}`, {})
    await close()
  }
}

/** What each request takes, in the middle of several. */
async function times(dataFolder: string, pid: string): Promise<ReadonlyMap<string, number>> {
  const found = new Map<string, number[]>()
  const measured = async (name: string, work: () => Promise<unknown>) => {
    const start = performance.now()
    await work()
    // The map keeps the order in which names first appear, which is also the order of the results.
    found.set(name, [...(found.get(name) ?? []), performance.now() - start])
  }
  // The class is chosen before the number goes up: 7 gives class 7 the label "Now 7", and the next
  // call uses 8. The counter lives outside, so the old run goes on where the young one stopped.
  const label = () => ({
    ops: [{ type: "updateClassLabel", iri: classIri(number), label: `Now ${number++}` }],
  })
  const edit = `/api/ontology/mutations/${pid}`
  // Three desktop servers in turn give three openings, but 27 times for each of the other
  // requests.
  for (let round = 0; round < 3; round++) {
    const { ask, close } = await start(dataFolder, true)
    await measured("opening", () => ask(`/api/ontology/warm/${pid}`, {}))
    for (let each = 0; each < rounds; each++) {
      await measured("edit", () => ask(edit, label()))
      await measured("undo", () => ask(`/api/ontology/${pid}/undo`, {}))
      // The undo has just taken the edit back, so this untimed one gives the save something to
      // write.
      await ask(edit, label())
      const page = "format=turtle&startLine=0&lineCount=100"
      await measured("source view", () => ask(`/api/ontology/${pid}/content-page?${page}`))
      await measured("save", () => ask(`/api/desktop/save/${pid}`, {}))
    }
    await close()
  }
  // Drafts are measured on a team server, where requests carry a token; the person is the owner
  // unless another is named.
  const { ask, close } = await start(dataFolder)
  await ask(`/api/ontology/warm/${pid}`, {})
  for (let each = 0; each < rounds; each++) {
    await ask(`${edit}?draft=true`, label())
    const draft = `/api/ontology/${pid}`
    await measured("comparison", () => ask(`${draft}/drafts/publish-preview?draft=true`))
    const { pr } = await ask(`${draft}/draft-prs`, { title: "Labels" })
    await measured("approval", () => ask(`${draft}/draft-prs/${pr.id}/approve`, {}))
  }
  await close()
  return new Map([...found].map(([name, all]) => [name, median(all)]))
}

async function* measureDrafts(dataFolder: string, pid: string): AsyncGenerator<Measurement> {
  const before = await start(dataFolder)
  await before.ask(`/api/ontology/warm/${pid}`, {})
  // Each of the twelve changes a class of their own, 100 to 111, within their own draft.
  for (const [index, person] of withDrafts.entries()) {
    const ops = [{ type: "updateClassLabel", iri: classIri(100 + index), label: person }]
    await before.ask(`/api/ontology/mutations/${pid}?draft=true`, { ops }, person)
  }
  await before.close()
  // A new server has none of the drafts in memory. The ontology is warmed before clock and memory
  // reading start, so that the figures are about the drafts.
  const { ask, close } = await start(dataFolder)
  await ask(`/api/ontology/warm/${pid}`, {})
  const memory = process.memoryUsage().rss
  const begun = performance.now()
  const tree = `/api/ontology/classes/top-level/${pid}?draft=true`
  // All twelve ask at the same moment, and the time runs until the last has an answer.
  await Promise.all(withDrafts.map(person => ask(tree, undefined, person)))
  const value = performance.now() - begun
  yield { name: "twelve people with drafts after a restart", value, unit: "ms", aim: "3000 ms at most" }
  const more = (process.memoryUsage().rss - memory) / 2 ** 20
  yield { name: "what they take", value: more, unit: "MB", aim: "50 MB more at most" }
  await close()
}

async function start(dataFolder: string, isDesktop = false) {
  // A desktop server gets no web settings, and its requests go without a token.
  const server = await startServer({ dataFolder, ...(!isDesktop && { web: { tokenSecret } }) })
  const ask = (path: string, body?: unknown, person = owner) =>
    askServer(`http://127.0.0.1:${server.port}`, isDesktop ? undefined : tokenFor(person))(path, body)
  return { ask, close: () => server.close() }
}

function median(times: readonly number[]): number {
  // toSorted leaves the caller's list as it is. The list must not be empty; 27 times give index
  // 13.
  return times.toSorted((one, other) => one - other)[times.length >> 1]!
}
