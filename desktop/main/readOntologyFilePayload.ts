import { constants } from "node:buffer"
import { readFileSync, statSync } from "node:fs"
import { basename } from "node:path"
import type { OntologyFilePayload } from "../../protocol/records.ts"
import { fileFault } from "./fileFault.ts"
import { signOf } from "./signOf.ts"

/** A file goes to the page as one text. */
const longestFile = constants.MAX_STRING_LENGTH

/** The whole file: as text when it is UTF-8, else as its bytes, so that another encoding loses no letter. */
export function readOntologyFilePayload(filePath: string): OntologyFilePayload {
  const bytes = readBytes(filePath)
  const file = { fileName: basename(filePath), fileSize: bytes.length, filePath, sign: signOf(bytes) }
  try {
    const text = new TextDecoder("utf-8", { fatal: true, ignoreBOM: true }).decode(bytes)
    return { ...file, fileContent: text }
  } catch {
    if (Math.ceil(bytes.length / 3) * 4 > longestFile) throw tooLarge(filePath)
    return { ...file, fileContent: bytes.toString("base64"), isBase64: true }
  }
}

function readBytes(filePath: string): Buffer {
  try {
    if (statSync(filePath).size > longestFile) throw tooLarge(filePath)
    return readFileSync(filePath)
  } catch (error) {
    throw fileFault(error, filePath)
  }
}

function tooLarge(filePath: string): Error {
  return new Error(
    `“${basename(filePath)}” is too large to be opened this way. Open a project and upload it in its library.`,
  )
}
