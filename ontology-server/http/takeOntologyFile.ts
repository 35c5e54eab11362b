import { largestFile } from "../../protocol/ontologyFiles.ts"
import { writeFlushed } from "../disk/replaceFile.ts"
import { lastSegment, ontologyFileName } from "../projects/names.ts"
import type { IncomingFile, ProjectStore } from "../projects/ProjectStore.ts"
import { unpackOntology } from "../projects/unpackOntology.ts"
import { Refusal } from "../Refusal.ts"
import type { RequestContext } from "./Router.ts"
import { receiveForm } from "./receiveForm.ts"

/**
 * Takes an ontology that `receive` writes to a path, packed or not, and hands it to `store` under the name it is to
 * have. Whatever goes wrong, nothing of it stays.
 */
export async function takeOntologyFile<Stored extends object>(
  projects: ProjectStore,
  receive: (path: string) => Promise<string>,
  store: (file: IncomingFile, name: string) => Promise<Stored>,
): Promise<Stored & { readonly notice?: string }> {
  const file = await projects.receive()
  try {
    const sent = await receive(file.path)
    const isArchive = lastSegment(sent).toLowerCase().endsWith(".zip")
    const { name, notice } = isArchive ? await unpackOntology(file.path, largestFile) : { name: sent }
    const stored = await store(file, ontologyFileName(name))
    return { ...stored, ...(notice !== undefined && { notice }) }
  } finally {
    await projects.dismiss(file)
  }
}

/** Writes the file of a request, sent as a form or as JSON with its bytes in base64, to `path`; gives its name. */
export async function receiveFile(context: RequestContext, path: string): Promise<string> {
  const { request, body } = context
  if (request.headers["content-type"]?.startsWith("multipart/")) {
    const { fields, fileName } = await receiveForm(context, path, largestFile)
    if (fileName === undefined) throw new Refusal("invalid", "This upload contains no file.")
    return fields.text("fileName", "") || fileName
  }
  const sent = body.text("fileData")
  const comma = sent.indexOf(",")
  const isBase64 = sent.startsWith("data:") && sent.slice(0, comma).endsWith(";base64")
  if (!isBase64) throw new Refusal("invalid", "“fileData” must be a data address in base64.")
  await writeFlushed(path, Buffer.from(sent.slice(comma + 1), "base64"))
  return body.text("fileName")
}
