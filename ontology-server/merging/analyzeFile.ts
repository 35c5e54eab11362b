import { statSync } from "node:fs"
import { whileUnchanged } from "../owl/Ontology.ts"
import { tasksOf } from "../owl/runInThread.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { type Analysis, analyzeMerge } from "./describeMerge.ts"
import { type MergedFile, readMerged, type threadTasks } from "./mergeThread.ts"

const inThread = tasksOf<typeof threadTasks>(new URL("./mergeThread.ts", import.meta.url))

/** In bytes: shorter files are read before another thread could begin. */
const longestAtOnce = 300_000

/**
 * What a file and an ontology have, and where they disagree. Of a small file that is known sooner than a thread has its copy of a large
 * ontology.
 */
export async function analyzeFile(open: OpenOntology, file: MergedFile): Promise<Analysis> {
  const { ontology, format } = open
  if (statSync(file.path).size > longestAtOnce) return inThread("analyze", ontology.pack(false), format, file)
  const source = readMerged(file, format)
  return whileUnchanged([ontology], () => analyzeMerge(source, open))
}
