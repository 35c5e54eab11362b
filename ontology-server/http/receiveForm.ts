import { createWriteStream } from "node:fs"
import type { IncomingMessage } from "node:http"
import { finished, pipeline } from "node:stream/promises"
import busboy from "busboy"
import { Refusal } from "../Refusal.ts"
import { SharedRoom } from "../SharedRoom.ts"
import { Fields } from "./Fields.ts"
import type { RequestContext } from "./Router.ts"
import { giveUpLater } from "./readBody.ts"

interface ReceivedForm {
  readonly fields: Fields
  /** The name that came with the file, as it was sent; undefined when the form had none. */
  readonly fileName: string | undefined
}

/** Room for all fields beside the file together. */
const formOverhead = 16 * 1024 * 1024

/** No storage limit counts what has not ended: so many come at a time, and one account's others wait their turn. */
const uploads = new SharedRoom({ all: { size: Number.POSITIVE_INFINITY }, each: { size: 4 } })

/** Reads a multipart form; its one file streams to `path` and is flushed there. */
export function receiveForm(
  { request, user }: Pick<RequestContext, "request" | "user">,
  path: string,
  sizeLimit: number,
): Promise<ReceivedForm> {
  return uploads.within(user.id, 1, () => {
    // A connection that is gone without a word would keep its place for ever.
    giveUpLater(request, { after: 120_000, unlessBytes: 1 })
    return receive(request, path, sizeLimit)
  })
}

async function receive(request: IncomingMessage, path: string, sizeLimit: number): Promise<ReceivedForm> {
  const tooLarge = () =>
    new Refusal("tooLarge", `Files can have up to ${Math.floor(sizeLimit / 1024 / 1024)} MB.`)
  if (Number(request.headers["content-length"]) > sizeLimit + formOverhead) throw tooLarge()
  const form = newForm(request, sizeLimit)
  const fields = new Map<string, string>()
  let fileName: string | undefined
  let truncated = false
  let saved = Promise.resolve()
  const received = new Promise<void>((resolve, reject) => {
    let fieldSize = 0
    form.on("field", (name, value) => {
      fieldSize += value.length
      // A field that is longer arrives cut off there.
      if (fieldSize < formOverhead) fields.set(name, value)
      else reject(new Refusal("tooLarge", "The fields of this form are too long."))
    })
    form.on("file", (_, content, info) => {
      fileName = info.filename ?? ""
      content.on("limit", () => {
        truncated = true
      })
      saved = pipeline(content, createWriteStream(path, { flush: true }))
      saved.catch(reject)
    })
    form.on("error", () => reject(new Refusal("invalid", "The upload was not complete. Please try again.")))
    form.on("close", () => saved.then(resolve, reject))
    finished(request, { writable: false }).catch(reject)
  })
  try {
    request.pipe(form)
    await received
  } finally {
    // What is left of a refused upload is read and dropped, or the sender would not see the refusal.
    request.unpipe(form)
    request.resume()
    // The file of a form that has broken off would else stay open, and on the disk although it is deleted.
    form.destroy()
    await saved.catch(() => {})
  }
  if (truncated) throw tooLarge()
  return { fields: new Fields(Object.fromEntries(fields)), fileName }
}

function newForm(request: IncomingMessage, sizeLimit: number): busboy.Busboy {
  try {
    return busboy({
      headers: request.headers,
      defParamCharset: "utf8",
      // The parser takes a file for cut off that has just the limit's size.
      limits: { files: 1, fileSize: sizeLimit + 1, fields: 100, fieldSize: formOverhead },
    })
  } catch {
    throw new Refusal("invalid", "The form of this upload is malformed.")
  }
}
