import type { IncomingMessage, ServerResponse } from "node:http"
import { Readable } from "node:stream"
import { pipeline } from "node:stream/promises"
import type { EditedText } from "../texts/EditedText.ts"

interface SentFile {
  readonly fileName: string
  readonly mediaType: string
}

/** The head of an answer that is a text file to be kept; its content follows. */
export function startFile(response: ServerResponse, { fileName, mediaType }: SentFile, size: number): void {
  const plainName = fileName.replace(/[^\w.() -]/g, "_")
  response.writeHead(200, {
    "Content-Type": `${mediaType}; charset=utf-8`,
    "Content-Length": size,
    "Content-Disposition": `attachment; filename="${plainName}"; filename*=UTF-8''${encodeURIComponent(fileName)}`,
    "Cache-Control": "no-store",
  })
}

/** Answers with a text as a file. A long one goes out block by block. */
export async function sendText(
  { method }: IncomingMessage,
  response: ServerResponse,
  file: SentFile,
  text: EditedText,
): Promise<void> {
  startFile(response, file, text.length)
  if (method === "HEAD") response.end()
  else await pipeline(Readable.from(text.blocks()), response)
}
