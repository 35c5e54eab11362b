import { inSlices, type Steps } from "../timeSlices.ts"
import { editPieces, type TextEdit } from "./TextEdit.ts"

const blockSize = 1024 * 1024

/** A text with its edits as a row of old and new pieces: a long one is not copied for each of them. */
export class EditedText {
  readonly #pieces: readonly Buffer[]
  /** In bytes. */
  readonly length: number

  constructor(pieces: readonly Buffer[]) {
    this.#pieces = pieces
    this.length = pieces.reduce((total, { length }) => total + length, 0)
  }

  static of({ buffer, byteOffset, byteLength }: Uint8Array): EditedText {
    return new EditedText([Buffer.from(buffer, byteOffset, byteLength)])
  }

  with(edits: readonly TextEdit[]): EditedText {
    return edits.length === 0 ? this : new EditedText(editPieces(this.#pieces, edits))
  }

  /** The text in blocks that are worth a write each. */
  *blocks(): Generator<Buffer> {
    let small: Buffer[] = []
    let size = 0
    for (const piece of this.#pieces)
      for (let start = 0; start < piece.length; ) {
        const part = piece.subarray(start, start + blockSize - size)
        start += part.length
        size += part.length
        small.push(part)
        if (size < blockSize) continue
        yield small.length === 1 ? part : Buffer.concat(small)
        small = []
        size = 0
      }
    if (size > 0) yield Buffer.concat(small)
  }

  /** The text in one piece. */
  async joined(): Promise<Buffer> {
    const [only, another] = this.#pieces
    return only && !another ? only : this.copy()
  }

  /** The same in memory of its own, which a thread can take over for good. */
  copy(): Promise<Buffer> {
    return inSlices(this.#copying())
  }

  *#copying(): Steps<Buffer> {
    const whole = Buffer.allocUnsafeSlow(this.length)
    let place = 0
    for (const block of this.blocks()) {
      whole.set(block, place)
      place += block.length
      yield
    }
    return whole
  }
}
