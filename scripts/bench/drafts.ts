import { mkdtemp, readFile, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setFlagsFromString } from "node:v8"
import { runInNewContext } from "node:vm"
import { startServer } from "../../ontology-server/main.ts"
import { parseOntology } from "../../ontology-server/owl/parseOntology.ts"
import { OwnEngine } from "../../ontology-server/reasoning/OwnEngine.ts"
import { tokenFor, tokenSecret, writePeople } from "../../ontology-server/testPeople.ts"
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
  const server = await startServer({ dataFolder, web: { tokenSecret } })
  try {
    const ask = async (person: string, method: string, path: string, body?: object | FormData) => {
      const isForm = body instanceof FormData
      const answer = await fetch(`http://127.0.0.1:${server.port}${path}`, {
        method,
        headers: {
          Authorization: `Bearer ${tokenFor(person)}`,
          ...(body && !isForm && { "Content-Type": "application/json" }),
        },
        ...(body && { body: isForm ? body : JSON.stringify(body) }),
      })
      if (!answer.ok) throw new Error(`${method} ${path}: ${await answer.text()}`)
      return answer.json()
    }
    const project = { workspaceId: "lab", name: "Bench", shareWith: "all" }
    const { projectId } = (await ask("olga", "POST", "/api/projects", project)).project
    const form = new FormData()
    form.append("file", new Blob([await readFile(await largeOntologyFile())]), "large.ttl")
    form.append("fileName", "large.ttl")
    const { fileId } = await ask("olga", "POST", `/api/projects/${projectId}/files`, form)
    const id = `${projectId}--${fileId}`
    await ask("olga", "POST", `/api/ontology/warm/${id}`, {})
    const edit = async (person: string, number: number) => {
      const start = performance.now()
      const op = { type: "updateClassLabel", iri: classIri(number), label: `Label of ${person}` }
      await ask(person, "POST", `/api/ontology/mutations/${id}?draft=true`, { ops: [op] })
      return performance.now() - start
    }
    const before = memoryInUse()
    const first: number[] = []
    for (const person of people) first.push(await edit(person, 1000 * first.length))
    for (let number = 1; number < edits; number++)
      for (const person of people) await edit(person, number * 1600 + people.indexOf(person))
    const memory = memoryInUse() - before
    first.sort((one, other) => one - other)
    return [
      {
        name: "twenty drafts with 50 edits each",
        value: memory / 2 ** 20,
        unit: "MB",
        aim: "under 450 MB more in all",
      },
      {
        name: "the first edit in a new one",
        value: first[first.length >> 1]!,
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
  await engine.classify([ontology])
  const times: number[] = []
  for (let round = 0; round < 5; round++) {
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
    await engine.classify([ontology])
  }
  engine.close()
  const value = times.sort((one, other) => one - other)[times.length >> 1]!
  return { name: "classifying a draft after the ontology", value, unit: "ms", aim: "under 1000 ms" }
}

/** Without what only waits for being cleared up. */
function memoryInUse(): number {
  setFlagsFromString("--expose-gc")
  const collectGarbage: () => void = runInNewContext("gc")
  for (let round = 0; round < 3; round++) collectGarbage()
  return process.memoryUsage().rss
}
