import { readdir } from "node:fs/promises"
import { join } from "node:path"
import { logIn } from "../disk/AppendLog.ts"

/** By the folders of ontologies. */
const known = new Map<string, Promise<readonly string[]>>()

/** Holds a folder for each person who has a private draft of the ontology. */
export function draftsIn(folder: string): string {
  return join(folder, "drafts")
}

/** Holds the copies of imports that were fetched for the ontology. */
export function importsIn(folder: string): string {
  return join(folder, "imports")
}

/** The logs of all private drafts of an ontology and the copies of its imports: looked for once, until `lookAgain`. */
export function filesBeside(folder: string): Promise<readonly string[]> {
  const finding = known.get(folder) ?? find(folder)
  known.set(folder, finding)
  return finding
}

/** A draft or a copy has come. */
export function lookAgain(folder: string): void {
  known.delete(folder)
}

async function find(folder: string): Promise<readonly string[]> {
  const drafts = await pathsIn(draftsIn(folder))
  return [...drafts.map(logIn), ...(await pathsIn(importsIn(folder)))]
}

async function pathsIn(folder: string): Promise<readonly string[]> {
  const names = await readdir(folder).catch(() => [])
  return names.map(name => join(folder, name))
}
