import { createWriteStream } from "node:fs"
import type { IncomingMessage } from "node:http"
import { join } from "node:path"
import { pipeline } from "node:stream/promises"
import busboy from "busboy"
import { Refusal } from "../Refusal.ts"

const mostBytes = 100 * 1024 * 1024
const mostFiles = 30
/** All fields together; they stay in memory until the report is whole, and anybody can send some. */
const longestText = 2 * 1024 * 1024

/** Reads a form with any number of files, which go into `folder` under numbers; gives its fields and the files' names. */
export async function receiveReport(
  request: IncomingMessage,
  folder: string,
): Promise<{ readonly fields: Readonly<Record<string, string>>; readonly attachments: readonly string[] }> {
  const tooLarge = new Refusal("tooLarge", "A report can have up to 100 MB.", { success: false })
  if (Number(request.headers["content-length"] ?? 0) > mostBytes) throw tooLarge
  const form = newForm(request)
  const fields: Record<string, string> = {}
  const attachments: string[] = []
  const saved: Promise<void>[] = []
  let bytes = 0
  let textLength = 0
  try {
    await new Promise<void>((resolve, reject) => {
      request.on("data", (chunk: Buffer) => {
        bytes += chunk.length
        if (bytes > mostBytes) reject(tooLarge)
      })
      form.on("field", (name, value) => {
        textLength += value.length
        if (textLength > longestText)
          reject(new Refusal("tooLarge", "The texts of this report are too long.", { success: false }))
        else fields[name] = value
      })
      form.on("file", (_, content, { filename }) => {
        // What a stranger calls a file is no path of ours.
        const path = join(folder, `attachment-${attachments.push(filename ?? "")}`)
        const written = pipeline(content, createWriteStream(path))
        written.catch(reject)
        saved.push(written)
      })
      form.on("error", () =>
        reject(new Refusal("invalid", "The report was not complete.", { success: false })),
      )
      form.on("close", () => Promise.all(saved).then(() => resolve(), reject))
      request.once("close", () => request.complete || reject(new Refusal("invalid", "The report broke off.")))
      request.pipe(form)
    })
  } finally {
    request.unpipe(form)
    request.resume()
    // Files of a form that has broken off would else stay open, and on the disk.
    form.destroy()
    await Promise.allSettled(saved)
  }
  return { fields, attachments }
}

function newForm(request: IncomingMessage): busboy.Busboy {
  try {
    return busboy({
      headers: request.headers,
      defParamCharset: "utf8",
      limits: { files: mostFiles, fields: 100, fieldSize: 1024 * 1024 },
    })
  } catch {
    throw new Refusal("invalid", "A report is sent as a form.", { success: false })
  }
}
