import { mkdtemp, readFile, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { startServer } from "../../ontology-server/main.ts"
import type { Measurement } from "../bench.ts"
import { largeOntologyFile } from "../largeOntology.ts"

const rounds = 101

/** What an editor asks for again and again, from an ontology of 84,000 classes: medians, from request to answer. */
export async function measure(): Promise<Measurement[]> {
  const dataFolder = await mkdtemp(join(tmpdir(), "kelvarin-editing-"))
  const server = await startServer({ dataFolder })
  try {
    const ask = async (method: string, path: string, body?: object | FormData) => {
      const isForm = body instanceof FormData
      const answer = await fetch(`http://127.0.0.1:${server.port}${path}`, {
        method,
        ...(body && { body: isForm ? body : JSON.stringify(body) }),
        ...(body && !isForm && { headers: { "Content-Type": "application/json" } }),
      })
      if (!answer.ok) throw new Error(`${method} ${path}: ${await answer.text()}`)
      return answer.json()
    }
    const created = await ask("POST", "/api/projects", { name: "Bench", description: "", shareWith: null })
    const form = new FormData()
    form.append("file", new Blob([await readFile(await largeOntologyFile())]), "large.ttl")
    form.append("fileName", "large.ttl")
    const { projectId } = created.project
    const { fileId } = await ask("POST", `/api/projects/${projectId}/files`, form)
    const pid = `${projectId}--${fileId}`
    await ask("POST", `/api/ontology/warm/${pid}`, {})

    const iri = (number: number) => `http://example.org/bio/B_${String(number).padStart(7, "0")}`
    /** Classes from all over the tree, the busy ones near its top included. */
    const some = (round: number) => iri(Math.floor(84_000 * (round / rounds) ** 4))
    const read = (path: string, query: Record<string, string>) =>
      ask("GET", `/api/ontology/${path.replace("{pid}", pid)}?${new URLSearchParams(query)}`)
    const words = ["membrane", "renal cortex", "zz", "a", "nerve of skin", "gland"]

    const median = async (name: string, aim: string, request: (round: number) => Promise<unknown>) => {
      const times: number[] = []
      for (let round = 0; round < rounds; round++) {
        const startTime = performance.now()
        await request(round)
        times.push(performance.now() - startTime)
      }
      times.sort((one, other) => one - other)
      return { name, value: times[Math.floor(rounds / 2)]!, unit: "ms", aim }
    }
    const edit = (...ops: object[]) => ask("POST", `/api/ontology/mutations/${pid}`, { ops })
    return [
      await median("children of a class", "under 10 ms", round =>
        read("classes/children/{pid}", { parentIri: some(round) }),
      ),
      await median("class details", "under 10 ms", round =>
        read("classes/details/{pid}", { classIri: some(round) }),
      ),
      await median("typed edit, flushed", "under 10 ms", round =>
        edit({
          type: "createClass",
          iri: iri(900_000 + round),
          label: `New class ${round}`,
          parent: some(round),
        }),
      ),
      await median("moving a class, flushed", "under 10 ms", round =>
        edit(
          { type: "deleteSubClassOf", iri: iri(900_000 + round), target: some(round) },
          { type: "addSubClassOf", iri: iri(900_000 + round), target: some(round + 1) },
        ),
      ),
      await median("undo", "under 10 ms", () => ask("POST", `/api/ontology/${pid}/undo`, {})),
      await median("search in all labels", "under 50 ms", round =>
        read("search/{pid}", { q: words[round % words.length]!, types: "CLASS", searchIris: "false" }),
      ),
      await median("search in annotations too", "", round =>
        read("search/{pid}", { q: words[round % words.length]!, annotations: "true" }),
      ),
    ]
  } finally {
    await server.close()
    await rm(dataFolder, { recursive: true, force: true })
  }
}
