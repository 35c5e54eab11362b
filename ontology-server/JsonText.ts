import { timeSlices } from "./timeSlices.ts"

/** A record that is written as JSON already: what may be large is written ahead, while others have their turn. */
export class JsonText<Content = unknown> {
  readonly bytes: Buffer
  /** Only for the compiler: what was written. */
  declare readonly content: Content

  private constructor(bytes: Buffer) {
    this.bytes = bytes
  }

  static async of<Content extends object>(record: Content): Promise<JsonText<Content>> {
    return new JsonText(await write(record))
  }

  /** One record with the fields of both; neither may be empty. */
  joinedWith<Other>({ bytes }: JsonText<Other>): JsonText<Content & Other> {
    return new JsonText(Buffer.concat([this.bytes.subarray(0, -1), Buffer.from(","), bytes.subarray(1)]))
  }
}

async function write(record: object): Promise<Buffer> {
  const pause = timeSlices()
  const pieces: Buffer[] = []
  let text = ""
  const add = (piece: string) => {
    text += piece
    if (text.length < 100_000) return
    pieces.push(Buffer.from(text))
    text = ""
  }
  const addAll = async (value: unknown): Promise<void> => {
    if (!isNested(value)) return add(JSON.stringify(value) ?? "null")
    const isList = Array.isArray(value)
    let separator = isList ? "[" : "{"
    for (const [name, part] of Object.entries(value)) {
      if (part === undefined && !isList) continue
      add(isList ? separator : `${separator}${JSON.stringify(name)}:`)
      separator = ","
      await addAll(part)
      if (pause.isDue) await pause.take()
    }
    add(isList ? "]" : "}")
  }
  await addAll(record)
  pieces.push(Buffer.from(text))
  return Buffer.concat(pieces)
}

/** Whether there is anything inside that could be large. */
function isNested(value: unknown): value is object {
  return (
    typeof value === "object" &&
    value !== null &&
    Object.values(value).some(part => typeof part === "object" && part !== null)
  )
}
