import { mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { DevToolsSession } from "./Chromium.ts"
import { putBack, takeOut } from "./page/takeOut.ts"
import type { FromPage, ToPage } from "./pageMessages.ts"

/**
 * Messages between the shell and a page travel as commands and events, which take a second for each megabyte and end
 * the connection when one has more than 100. So their long texts go beside them: to the page in files that Chromium
 * reads by itself, from the page piece by piece.
 */
const pieceSize = 8_000_000

export async function tellPage(session: DevToolsSession, contextId: number, message: ToPage): Promise<void> {
  const texts: string[] = []
  const short = takeOut(message, text => texts.push(text) - 1)
  if (texts.length === 0) {
    await session.send("Runtime.evaluate", { expression: `chromiumShellReceive(${short})`, contextId })
    return
  }
  const folder = await mkdtemp(join(tmpdir(), "kelvarin-message-"))
  try {
    const files = texts.map((_, index) => join(folder, `${index}`))
    // Reading drops one mark at the start, so that the text's own one stays.
    await Promise.all(files.map((file, index) => writeFile(file, `\uFEFF${texts[index]}`)))
    const { result } = await session.send("Runtime.evaluate", {
      expression: `Object.assign(document.createElement("input"), { type: "file", multiple: true })`,
      contextId,
    })
    const { objectId } = result
    await session.send("DOM.setFileInputFiles", { files, objectId })
    await session.send("Runtime.callFunctionOn", {
      objectId,
      functionDeclaration: "function (message) { return chromiumShellReceive(message, this.files) }",
      arguments: [{ value: short }],
      awaitPromise: true,
    })
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

export async function readFromPage(
  session: DevToolsSession,
  contextId: number,
  payload: string,
): Promise<FromPage> {
  const texts = new Map<number, string>()
  const message = putBack<FromPage>(payload, id => {
    texts.set(id, "")
    return ""
  })
  if (texts.size === 0) return message
  for (const id of texts.keys()) texts.set(id, await readText(session, contextId, id))
  return putBack<FromPage>(payload, id => texts.get(id) ?? "")
}

async function readText(session: DevToolsSession, contextId: number, id: number): Promise<string> {
  const { result } = await session.send("Runtime.evaluate", {
    expression: `chromiumShellTake(${id})`,
    contextId,
  })
  const { uuid } = await session.send("IO.resolveBlob", { objectId: result.objectId ?? "" })
  const decoder = new TextDecoder("utf-8", { ignoreBOM: true })
  let text = ""
  for (let offset = 0; ; ) {
    const handle = `blob:${uuid}`
    const piece = await session.send("IO.read", { handle, offset, size: pieceSize })
    const bytes = Buffer.from(piece.data, piece.base64Encoded ? "base64" : "utf8")
    text += decoder.decode(bytes, { stream: !piece.eof })
    offset += bytes.length
    if (piece.eof) return text
  }
}
