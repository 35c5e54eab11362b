import type { IncomingMessage } from "node:http"
import { lastSegment, ontologyFileName } from "../store/names.ts"
import type { IncomingFile, ProjectStore } from "../store/ProjectStore.ts"
import { writeFlushed } from "../store/replaceFile.ts"
import { unpackOntology } from "../store/unpackOntology.ts"
import type { Fields } from "./Fields.ts"
import { HttpError } from "./HttpError.ts"
import { receiveForm } from "./receiveForm.ts"

/** The largest file that is stored, also after unpacking. */
export const largestFile = 1024 ** 3

/**
 * Takes an uploaded ontology, as a form or as JSON with the bytes in base64, packed or not, and hands it to
 * `store` under the name it is to have. Whatever goes wrong, nothing of it stays.
 */
export async function receiveOntologyFile<Stored>(
  { request, body }: { readonly request: IncomingMessage; readonly body: Fields },
  projects: ProjectStore,
  store: (file: IncomingFile, name: string, fields: Fields) => Promise<Stored>,
): Promise<Stored> {
  const file = await projects.receive()
  try {
    const { fields, fileName } = request.headers["content-type"]?.startsWith("multipart/")
      ? await receiveForm(request, file.path, largestFile)
      : await receiveText(body, file.path)
    if (fileName === undefined) throw new HttpError(400, "This upload contains no file.")
    return await store(file, await finalName(fields.text("fileName", "") || fileName, file.path), fields)
  } finally {
    await projects.dismiss(file)
  }
}

async function receiveText(body: Fields, path: string): Promise<{ fields: Fields; fileName: string }> {
  const sent = body.text("fileData")
  const comma = sent.indexOf(",")
  const isBase64 = sent.startsWith("data:") && sent.slice(0, comma).endsWith(";base64")
  if (!isBase64) throw new HttpError(400, "“fileData” must be a data address in base64.")
  await writeFlushed(path, Buffer.from(sent.slice(comma + 1), "base64"))
  return { fields: body, fileName: body.text("fileName") }
}

async function finalName(sent: string, path: string): Promise<string> {
  const isArchive = lastSegment(sent).toLowerCase().endsWith(".zip")
  return ontologyFileName(isArchive ? await unpackOntology(path, largestFile) : sent)
}
