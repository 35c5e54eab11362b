/** The head of a text tells what its body uses, so room is kept for it in front. */
const headRoom = 1 << 14

/** Puts a long text together in UTF-8, piece by piece. */
export class TextBuilder {
  #bytes: Buffer
  #length = headRoom

  /** `expected` is a guess at how many bytes will come. */
  constructor(expected = 0) {
    this.#bytes = Buffer.allocUnsafeSlow(headRoom * 2 + expected)
  }

  add(text: string): void {
    // A letter takes three bytes at most.
    if (this.#length + text.length * 3 > this.#bytes.length) {
      const grown = Buffer.allocUnsafeSlow(this.#bytes.length * 2 + text.length * 3)
      grown.set(this.#bytes)
      this.#bytes = grown
    }
    // For the short pieces that come by the million this is quicker than `write`.
    const bytes = this.#bytes
    const start = this.#length
    for (let index = 0; index < text.length; index++) {
      const code = text.charCodeAt(index)
      if (code > 127) {
        // Without a length nothing is written where more than 2 GB are free.
        this.#length = start + bytes.write(text, start, text.length * 3)
        return
      }
      bytes[start + index] = code
    }
    this.#length = start + text.length
  }

  clear(): void {
    this.#length = headRoom
  }

  /** The whole text. */
  behind(head: string): Buffer {
    const size = Buffer.byteLength(head)
    if (size > headRoom)
      return Buffer.concat([Buffer.from(head), this.#bytes.subarray(headRoom, this.#length)])
    this.#bytes.write(head, headRoom - size, size)
    return this.#bytes.subarray(headRoom - size, this.#length)
  }
}
