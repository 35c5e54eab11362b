/*
 * Runs measurements against a real server that holds one large ontology in a temporary folder. The
 * caller passes a function, which gets the ontology's pid, a way to send requests and a timer that
 * takes the median; server and folder last only as long as that function runs.
 */
import { mkdtemp, readFile, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { startServer } from "../ontology-server/main.ts"
import { type Ask, askServer, putFile } from "./askServer.ts"
import type { Measurement } from "./bench.ts"
import { largeOntologyFile } from "./largeOntology.ts"

/**
 * Odd, so that one time stands exactly in the middle: index 50, with 50 times on either side.
 */
const rounds = 101

/** A server with an open ontology of 84,000 classes, to be measured from request to answer. */
interface LargeServer {
  readonly pid: string
  readonly ask: Ask
  /** The middle one of many times that a request takes. */
  median(name: string, aim: string, request: (round: number) => Promise<unknown>): Promise<Measurement>
}

/** Classes from all over the tree, the busy ones near its top included. */
export function someClass(round: number): string {
  // The fourth power crowds the rounds towards low numbers: round 10 gives class 8, round 50 class
  // 5045 and round 100 class 80722.
  return classIri(Math.floor(84_000 * (round / rounds) ** 4))
}

export function classIri(number: number): string {
  return `http://example.org/bio/B_${String(number).padStart(7, "0")}`
}

export async function withLargeServer(
  measure: (server: LargeServer) => Promise<Measurement[]>,
): Promise<Measurement[]> {
  const dataFolder = await mkdtemp(join(tmpdir(), "kelvarin-bench-"))
  const server = await startServer({ dataFolder })
  try {
    const ask = askServer(`http://127.0.0.1:${server.port}`)
    const { projectId } = (await ask("/api/projects", { name: "Bench", description: "", shareWith: null }))
      .project
    const fileId = await putFile(ask, projectId, "large.ttl", await readFile(await largeOntologyFile()))
    const pid = `${projectId}--${fileId}`
    // Awaited before measuring begins, so its time enters no median.
    await ask(`/api/ontology/warm/${pid}`, {})
    const median = async (name: string, aim: string, request: (round: number) => Promise<unknown>) => {
      const times: number[] = []
      for (let round = 0; round < rounds; round++) {
        const startTime = performance.now()
        await request(round)
        times.push(performance.now() - startTime)
      }
      // Without a comparison function sort would order the numbers as text.
      times.sort((one, other) => one - other)
      return { name, value: times[Math.floor(rounds / 2)]!, unit: "ms", aim }
    }
    return await measure({ pid, ask, median })
  } finally {
    // The server is closed before its data folder goes, even when a measurement throws.
    await server.close()
    await rm(dataFolder, { recursive: true, force: true })
  }
}
