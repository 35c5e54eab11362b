import type { Iri } from "../owl/axioms.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import { bufferOn } from "../owl/ontologyTasks.ts"
import { parseStated } from "../owl/parseOntology.ts"
import { tasksOf } from "../owl/runInThread.ts"
import { SyntaxFault } from "../owl/SyntaxFault.ts"
import { undeclaredNames } from "../owl/undeclaredNames.ts"
import type { KeptText } from "./KeptText.ts"

const inThread = tasksOf<typeof threadTasks>(new URL("./diagnose.ts", import.meta.url))
const longestAtOnce = 100_000
const mostWarnings = 50

interface Undeclared {
  readonly iri: Iri
  /** From 1. */
  readonly line: number
}

export const threadTasks = { findUndeclared }

/** What is wrong with a text, for the model that may mend it. */
export async function diagnose(
  { bytes, format }: Pick<KeptText, "bytes" | "format">,
  isImported: (iri: Iri) => boolean,
): Promise<string[]> {
  try {
    const found =
      bytes.length <= longestAtOnce
        ? findUndeclared(bytes, format)
        : await inThread("findUndeclared", Uint8Array.from(bytes), format)
    const unknown = found.filter(({ iri }) => !isImported(iri)).slice(0, mostWarnings)
    return unknown.map(
      ({ iri, line }) => `WARNING: line ${line}: <${iri}> is used, but not declared in this text.`,
    )
  } catch (error) {
    if (error instanceof SyntaxFault) return [`ERROR: ${error.message}`]
    throw error
  }
}

function findUndeclared(source: Uint8Array, format: OntologyFormat): Undeclared[] {
  const bytes = bufferOn(source)
  const names = new Set(undeclaredNames(parseStated(bytes, format).ontology).map(({ entity }) => entity))
  return [...names].map(iri => ({ iri, line: lineNaming(bytes, iri) }))
}

/** However a text writes a name, its last part stands there as a word of its own; but for odd letters. */
function lineNaming(bytes: Buffer, iri: Iri): number {
  const name = Buffer.from(/[^#/:]*$/.exec(iri)![0])
  let place = bytes.indexOf(name)
  while (
    place >= 0 &&
    name.length > 0 &&
    (isInWord(bytes[place - 1]) || isInWord(bytes[place + name.length]))
  )
    place = bytes.indexOf(name, place + 1)
  let line = 1
  for (let end = bytes.indexOf(10); end >= 0 && end < place; end = bytes.indexOf(10, end + 1)) line++
  return line
}

/** Whether a byte of UTF-8 belongs to a name: any letter outside ASCII does. */
function isInWord(byte: number | undefined): boolean {
  return byte !== undefined && (byte >= 0x80 || /[\w-]/.test(String.fromCharCode(byte)))
}
