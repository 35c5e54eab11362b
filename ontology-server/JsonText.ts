import { StringDecoder } from "node:string_decoder"
import { timeSlices } from "./timeSlices.ts"

/** A large text may be given as its bytes in UTF-8. */
type WithBytes<Content> = {
  readonly [Name in keyof Content]: Content[Name] | (string extends Content[Name] ? Uint8Array : never)
}

/** A record that is written as JSON already: what may be large is written ahead, while others have their turn. */
export class JsonText<Content = unknown> {
  /** The record in UTF-8, in pieces because a large one takes time to copy. */
  readonly pieces: readonly Uint8Array[]
  /** Only for the compiler: what was written. */
  declare readonly content: Content

  constructor(pieces: readonly Uint8Array[]) {
    this.pieces = pieces
  }

  static async of<Content extends object>(record: Content | JsonText<Content>): Promise<JsonText<Content>> {
    return record instanceof JsonText ? record : new JsonText(await write(record))
  }

  static async withBytes<Content extends object>(record: WithBytes<Content>): Promise<JsonText<Content>> {
    return new JsonText(await write(record))
  }

  get length(): number {
    return this.pieces.reduce((total, piece) => total + piece.length, 0)
  }

  /** One record with the fields of both; neither may be empty. */
  joinedWith<Other>({ pieces: [first, ...others] }: JsonText<Other>): JsonText<Content & Other> {
    const last = this.pieces.at(-1)!
    return new JsonText([
      ...this.pieces.slice(0, -1),
      last.subarray(0, -1),
      Buffer.from(","),
      first!.subarray(1),
      ...others,
    ])
  }
}

async function write(record: object): Promise<Buffer[]> {
  const pause = timeSlices()
  const pieces: Buffer[] = []
  let text = ""
  const add = (piece: string) => {
    text += piece
    if (text.length < 100_000) return
    pieces.push(Buffer.from(text))
    text = ""
  }
  const addText = async (bytes: Uint8Array): Promise<void> => {
    const decoder = new StringDecoder("utf8")
    add('"')
    for (let start = 0; start < bytes.length; start += 50_000) {
      const piece = bytes.subarray(start, start + 50_000)
      add(
        JSON.stringify(decoder.write(Buffer.from(piece.buffer, piece.byteOffset, piece.length))).slice(1, -1),
      )
      if (pause.isDue) await pause.take()
    }
    add('"')
  }
  const addAll = async (value: object): Promise<void> => {
    const isList = Array.isArray(value)
    let separator = isList ? "[" : "{"
    for (const name in value) {
      const part: unknown = value[name as keyof typeof value]
      if (part === undefined && !isList) continue
      add(isList ? separator : `${separator}${JSON.stringify(name)}:`)
      separator = ","
      if (part instanceof Uint8Array) await addText(part)
      else if (isNested(part)) await addAll(part)
      else add(JSON.stringify(part) ?? "null")
      if (pause.isDue) await pause.take()
    }
    if (separator !== ",") add(separator)
    add(isList ? "]" : "}")
  }
  await addAll(record)
  pieces.push(Buffer.from(text))
  return pieces
}

/** Whether there is anything inside that could be large. */
function isNested(value: unknown): value is object {
  if (typeof value !== "object" || value === null) return false
  for (const name in value) {
    const part: unknown = value[name as keyof typeof value]
    if (typeof part === "object" && part !== null && !(Array.isArray(part) && part.length === 0)) return true
  }
  return false
}
