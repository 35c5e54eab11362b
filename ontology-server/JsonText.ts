import { timeSlices } from "./timeSlices.ts"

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
  const addAll = async (value: object): Promise<void> => {
    const isList = Array.isArray(value)
    let separator = isList ? "[" : "{"
    for (const name in value) {
      const part: unknown = value[name as keyof typeof value]
      if (part === undefined && !isList) continue
      add(isList ? separator : `${separator}${JSON.stringify(name)}:`)
      separator = ","
      if (isNested(part)) await addAll(part)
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
