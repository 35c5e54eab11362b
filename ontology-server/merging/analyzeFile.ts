import { statSync } from "node:fs"
import type { OntologyFormat } from "../owl/formats.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { tasksOf } from "../owl/runInThread.ts"
import { analyzeMerge } from "./describeMerge.ts"
import { type MergedFile, readMerged, type threadTasks } from "./mergeThread.ts"
import { countShared } from "./sharedEntities.ts"

const inThread = tasksOf<typeof threadTasks>(new URL("./mergeThread.ts", import.meta.url))

/** In bytes: shorter files are read before another thread could begin. */
const longestAtOnce = 300_000
const mostAtOnce = 10_000

/**
 * What a file and an ontology have, and where they disagree at the moment of the call. Of a small file that is known sooner than a thread
 * has its copy of a large ontology.
 */
export async function analyzeFile(
  ontology: Ontology,
  format: OntologyFormat,
  file: MergedFile,
): Promise<ReturnType<typeof analyzeMerge>> {
  if (statSync(file.path).size <= longestAtOnce) {
    const source = readMerged(file, format)
    if (countShared(source, ontology) <= mostAtOnce) return analyzeMerge(source, ontology)
  }
  return inThread("analyze", ontology.pack(false), format, file)
}
