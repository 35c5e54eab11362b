/*
 * Times the two steps of merging a changed copy of a large ontology into the stored one: the
 * analysis that finds the conflicts, then the merge itself. The server runs inside this process,
 * on a temporary folder that is removed at the end. The stored ontology is loaded beforehand, and
 * both requests upload the whole changed copy, so each figure includes that transfer.
 */
import { mkdtemp, readFile, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { startServer } from "../../ontology-server/main.ts"
import { askServer, formWith, putFile } from "../askServer.ts"
import type { Measurement } from "../bench.ts"
import { largeOntologyFile } from "../largeOntology.ts"

/** Another state of an ontology of 84,000 classes, in which a third of the labels differ, is merged into it. */
export async function measure(): Promise<Measurement[]> {
  const dataFolder = await mkdtemp(join(tmpdir(), "kelvarin-merging-"))
  const server = await startServer({ dataFolder })
  const ask = askServer(`http://127.0.0.1:${server.port}`)
  const timed = async (path: string, form: FormData) => {
    const start = performance.now()
    const body = await ask(path, form)
    return { body, seconds: (performance.now() - start) / 1000 }
  }
  try {
    const text = await readFile(await largeOntologyFile(), "utf8")
    const { projectId } = (await ask("/api/projects", { name: "Bench", description: "", shareWith: null }))
      .project
    const fileId = await putFile(ask, projectId, "large.ttl", text)
    const id = `${projectId}--${fileId}`
    await ask(`/api/ontology/warm/${id}`, {})
    let label = 0
    // Labels 0, 3, 6 and so on change, as from `rdfs:label "Heart` to `rdfs:label "New Heart`.
    const other = text.replace(/rdfs:label "/g, found => (label++ % 3 === 0 ? `${found}New ` : found))
    const analysis = await timed(`/api/projects/${id}/merge/analyze`, formWith("large.ttl", other))
    // Guards the figures: if the replacement no longer matched the file's text, the merge would
    // have little to do and look fast.
    if (analysis.body.conflicts.length < 20_000) throw new Error("The two should differ much.")
    const form = formWith("large.ttl", other)
    form.append("strategy", "REPLACE_DUPLICATES")
    const merged = await timed(`/api/projects/${id}/merge/execute`, form)
    return [
      { name: "merge analysed", value: analysis.seconds, unit: "s", aim: "5 s or less" },
      { name: "merged", value: merged.seconds, unit: "s", aim: "10 s or less" },
    ]
  } finally {
    await server.close()
    await rm(dataFolder, { recursive: true, force: true })
  }
}
