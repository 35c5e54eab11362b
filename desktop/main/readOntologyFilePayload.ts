import { readFileSync } from "node:fs"
import { basename } from "node:path"
import type { OntologyFilePayload } from "../../protocol/records.ts"

/** The whole file: as text when it is UTF-8, else as its bytes, so that another encoding loses no letter. */
export function readOntologyFilePayload(filePath: string): OntologyFilePayload {
  const bytes = readFileSync(filePath)
  const file = { fileName: basename(filePath), fileSize: bytes.length, filePath }
  try {
    const text = new TextDecoder("utf-8", { fatal: true, ignoreBOM: true }).decode(bytes)
    return { ...file, fileContent: text }
  } catch {
    return { ...file, fileContent: bytes.toString("base64"), isBase64: true }
  }
}
