import { mkdtemp, readFile, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { startServer } from "../../ontology-server/main.ts"
import type { Measurement } from "../bench.ts"
import { largeOntologyFile } from "../largeOntology.ts"

/** Another state of an ontology of 84,000 classes, in which a third of the labels differ, is merged into it. */
export async function measure(): Promise<Measurement[]> {
  const dataFolder = await mkdtemp(join(tmpdir(), "kelvarin-merging-"))
  const server = await startServer({ dataFolder })
  const ask = async (path: string, body: object | FormData = {}) => {
    const isForm = body instanceof FormData
    const start = performance.now()
    const answer = await fetch(`http://127.0.0.1:${server.port}${path}`, {
      method: "POST",
      headers: isForm ? {} : { "Content-Type": "application/json" },
      body: isForm ? body : JSON.stringify(body),
    })
    if (!answer.ok) throw new Error(`${path}: ${await answer.text()}`)
    return { body: await answer.json(), seconds: (performance.now() - start) / 1000 }
  }
  try {
    const text = await readFile(await largeOntologyFile(), "utf8")
    const formWith = (content: string, fields: Record<string, string> = {}) => {
      const form = new FormData()
      form.append("file", new Blob([content]), "large.ttl")
      for (const [name, value] of Object.entries(fields)) form.append(name, value)
      return form
    }
    const { projectId } = (await ask("/api/projects", { name: "Bench", description: "", shareWith: null }))
      .body.project
    const { fileId } = (
      await ask(`/api/projects/${projectId}/files`, formWith(text, { fileName: "large.ttl" }))
    ).body
    const id = `${projectId}--${fileId}`
    await ask(`/api/ontology/warm/${id}`)
    let label = 0
    const other = text.replace(/rdfs:label "/g, found => (label++ % 3 === 0 ? `${found}New ` : found))
    const analysis = await ask(`/api/projects/${id}/merge/analyze`, formWith(other))
    if (analysis.body.conflicts.length < 20_000) throw new Error("The two should differ much.")
    const merged = await ask(
      `/api/projects/${id}/merge/execute`,
      formWith(other, { strategy: "REPLACE_DUPLICATES" }),
    )
    return [
      { name: "merge analysed", value: analysis.seconds, unit: "s", aim: "5 s or less" },
      { name: "merged", value: merged.seconds, unit: "s", aim: "10 s or less" },
    ]
  } finally {
    await server.close()
    await rm(dataFolder, { recursive: true, force: true })
  }
}
