import { ProviderError, ProviderResponseError } from "./providers/Provider.ts"

export interface StreamEvent {
  readonly name: string
  readonly data: string
}

/** Calls back with each event of an answer as it comes. */
export async function readEventStream(
  response: Response,
  onEvent: (event: StreamEvent) => void,
): Promise<void> {
  if (!response.body) throw new ProviderError("The provider did not send a response stream.")
  const reader = response.body.getReader()
  const decoder = new TextDecoder()
  let unfinished = ""
  const takeBlocks = (blocks: readonly string[]) => {
    for (const block of blocks) {
      const event = parseSseChunk(block)
      if (event) onEvent(event)
    }
  }
  try {
    for (;;) {
      const { done, value } = await reader.read()
      unfinished += decoder.decode(value, { stream: !done })
      const blocks = unfinished.split(/\r?\n\r?\n/)
      unfinished = done ? "" : (blocks.pop() ?? "")
      takeBlocks(blocks)
      if (done) return
    }
  } finally {
    // Whoever stops in the middle does not leave the connection open.
    await reader.cancel().catch(() => {})
  }
}

/** Null for a block without data. */
function parseSseChunk(block: string): StreamEvent | null {
  let name = "message"
  const data: string[] = []
  for (const line of block.split(/\r?\n/)) {
    if (line.startsWith("event:")) name = line.slice("event:".length).trim()
    if (line.startsWith("data:")) data.push(line.slice("data:".length).replace(/^ /, ""))
  }
  return data.length > 0 ? { name, data: data.join("\n") } : null
}

/** What an event says; nothing for the mark at the end of a stream. */
export function parseStreamData(data: string): unknown {
  if (data.trim() === "[DONE]") return undefined
  try {
    return JSON.parse(data)
  } catch {
    throw new ProviderResponseError("The provider sent a stream event that could not be read. Ask again.")
  }
}
