import type { Steps } from "../timeSlices.ts"
import { bucketsFor, IntList, sharedInts, unshared } from "./IntList.ts"

export interface PackedTexts {
  readonly bytes: Uint8Array
  readonly records: Int32Array
  readonly buckets: Int32Array
  readonly length: number
  /** Another thread goes on writing into the memory of this. */
  readonly isInUse?: boolean
}

// What is known of a text stands together: where it ends (`~` that for one in UTF-8), its hash, and two numbers that
// the table's owner keeps for it.
const HASH = 1
const NOTES = 2
const RECORD = 4

/** In bytes; no string can be as long as all texts together. */
const blockSize = 16 * 1024 * 1024
const textsInNoTime = 1_000

/**
 * Every distinct text once, known by its number. They lie one behind the other in shared memory, a byte for each letter,
 * or in UTF-8 when they need more.
 */
export class TextTable {
  #bytes: Buffer
  #view: DataView
  readonly #records: IntList
  /** Open addressing: number of the text + 1, 0 = free. */
  #buckets: Int32Array
  #isInUse: boolean
  /** For texts on their way into bytes. */
  #scratch = Buffer.alloc(1000)
  #scratchView = viewOn(this.#scratch)
  /** What `#scratch` begins with. */
  #beginning: TextStart | undefined
  /** The text that is being looked up, and where it begins. */
  #wanted = this.#scratchView
  #wantedStart = 0
  #wantedHash = 0
  /** The larger text from which pieces came last. */
  #source: Buffer = this.#scratch
  #sourceView = this.#scratchView

  /** `expected` is a guess at how many texts will come. */
  constructor(packed?: PackedTexts, expected = 1024) {
    this.#bytes = packed ? bufferOn(packed.bytes) : sharedBytes(expected * 100)
    this.#view = viewOn(this.#bytes)
    this.#records = new IntList(packed?.records ?? expected * 2 * RECORD, (packed?.length ?? 0) * RECORD)
    this.#buckets = packed?.buckets ?? bucketsFor(expected)
    this.#isInUse = packed?.isInUse ?? false
  }

  get length(): number {
    return this.#records.length / RECORD
  }

  at(index: number): string {
    const start = this.#endOf(index - 1)
    const end = this.#records.items[index * RECORD]!
    return end < 0 ? this.#bytes.toString("utf8", start, ~end) : this.#bytes.toString("latin1", start, end)
  }

  /**
   * By number of a text: 1 when the pattern finds something in it. The pattern must be global and must not ask what
   * stands around a find, because many texts are searched in one go.
   */
  *textsWith(pattern: RegExp): Steps<Uint8Array> {
    const found = new Uint8Array(this.length)
    for (let first = 0, next = 0; first < found.length; first = next) {
      const start = this.#endOf(first - 1)
      while (next < found.length && (next === first || this.#endOf(next) - start <= blockSize)) next++
      const block = this.#bytes.toString("latin1", start, this.#endOf(next - 1))
      let text = first
      let matches = 0
      pattern.lastIndex = 0
      for (let match = pattern.exec(block); match; match = pattern.exec(block)) {
        const end = start + match.index + match[0].length
        while (this.#endOf(text) <= start + match.index) text++
        const isInside = end <= this.#endOf(text)
        if (isInside) found[text] = 1
        pattern.lastIndex = isInside ? this.#endOf(text) - start : match.index + 1
        if (++matches % textsInNoTime === 0) yield
      }
      yield
      for (let index = first; index < next; index++) {
        // What stands there in UTF-8 looks otherwise.
        if (this.#records.items[index * RECORD]! >= 0) continue
        pattern.lastIndex = 0
        found[index] = pattern.test(this.at(index)) ? 1 : 0
        if (index % textsInNoTime === 0) yield
      }
    }
    return found
  }

  /** The number of a text, -1 when it was never met. */
  find(text: string): number {
    return this.#buckets[this.#bucketOf(this.#want(text))]! - 1
  }

  intern(text: string): number {
    return this.#intern(this.#want(text))
  }

  /** The same for a piece of a larger text in UTF-8. */
  internBytes(source: Buffer, start: number, end: number): number {
    if (source !== this.#source) {
      this.#source = source
      this.#sourceView = viewOn(source)
    }
    return this.#hash(this.#sourceView, start, end)
      ? this.#intern(end - start)
      : // Letters beyond ASCII have another form here.
        this.intern(source.toString("utf8", start, end))
  }

  /** The same behind a beginning that many texts have in common. */
  internBehind(beginning: TextStart, source: Buffer, start: number, end: number): number {
    const { length } = beginning.bytes
    const size = length + end - start
    if (size > this.#scratch.length) return this.intern(beginning.text + source.toString("utf8", start, end))
    const scratch = this.#scratch
    if (beginning !== this.#beginning) scratch.set(beginning.bytes)
    for (let from = start, to = length; from < end; from++, to++) scratch[to] = source[from]!
    const isAscii = this.#hash(this.#scratchView, 0, size)
    this.#beginning = beginning
    return isAscii ? this.#intern(size) : this.intern(scratch.toString("utf8", 0, size))
  }

  #intern(size: number): number {
    const bucket = this.#bucketOf(size)
    const known = this.#buckets[bucket]! - 1
    if (known >= 0) return known
    const index = this.length
    this.#append(size)
    if (this.#isInUse) this.#buckets = unshared(this.#buckets)
    this.#isInUse = false
    this.#buckets[bucket] = index + 1
    if (index * 1.5 > this.#buckets.length) this.#rehash()
    return index
  }

  /** A number that was kept for a text, else 0; there is room for two. */
  note(index: number, which: 0 | 1): number {
    return this.#records.items[index * RECORD + NOTES + which]!
  }

  keepNote(index: number, which: 0 | 1, value: number): void {
    this.#records.items[index * RECORD + NOTES + which] = value
  }

  pack(): PackedTexts {
    return {
      bytes: this.#bytes,
      records: this.#records.items,
      buckets: this.#buckets,
      length: this.length,
    }
  }

  /**
   * Numbers are kept for texts that exist already, so a table that goes on growing gives away a copy of these. There is no room
   * behind the texts: whoever adds some does so in memory of their own.
   */
  copy(): PackedTexts {
    const records = unshared(this.#records.items.subarray(0, this.#records.length))
    return {
      ...this.pack(),
      bytes: this.#bytes.subarray(0, this.#endOf(this.length - 1)),
      records,
      isInUse: true,
    }
  }

  /** Writes a text into `#scratch` and returns its size there; `~` that when it is in UTF-8. */
  #want(text: string): number {
    const { length } = text
    this.#beginning = undefined
    if (length * 3 > this.#scratch.length) {
      this.#scratch = Buffer.alloc(length * 4)
      this.#scratchView = viewOn(this.#scratch)
    }
    const scratch = this.#scratch
    for (let index = 0; index < length; index++) {
      const code = text.charCodeAt(index)
      if (code > 255) {
        const size = scratch.write(text, "utf8")
        this.#hash(this.#scratchView, 0, size)
        return ~size
      }
      scratch[index] = code
    }
    this.#hash(this.#scratchView, 0, length)
    return length
  }

  /** Makes a text the wanted one. Tells whether it is all ASCII. Four letters at a time, because it is done so often. */
  #hash(view: DataView, start: number, end: number): boolean {
    let hash = end - start
    let letters = 0
    let place = start
    for (; place + 4 <= end; place += 4) {
      const word = view.getInt32(place, true)
      letters |= word
      hash = Math.imul(hash ^ word, 0x2c1b3c6d)
      hash ^= hash >>> 15
    }
    for (; place < end; place++) {
      const letter = view.getUint8(place)
      letters |= letter
      hash = Math.imul(hash, 31) + letter
    }
    this.#wanted = view
    this.#wantedStart = start
    this.#wantedHash = mixed(hash)
    return (letters & 0x80808080) === 0
  }

  #append(sizeOrWide: number): void {
    const size = sizeOrWide < 0 ? ~sizeOrWide : sizeOrWide
    const start = this.#endOf(this.length - 1)
    if (start + size > this.#bytes.length) {
      const grown = sharedBytes(this.#bytes.length * 2 + size)
      grown.set(this.#bytes)
      this.#bytes = grown
      this.#view = viewOn(grown)
    }
    const view = this.#view
    const wanted = this.#wanted
    const from = this.#wantedStart
    let place = 0
    for (; place + 4 <= size; place += 4) view.setInt32(start + place, wanted.getInt32(from + place))
    for (; place < size; place++) view.setUint8(start + place, wanted.getUint8(from + place))
    const record = this.#records.extend(RECORD)
    this.#records.items[record] = sizeOrWide < 0 ? ~(start + size) : start + size
    this.#records.items[record + HASH] = this.#wantedHash
  }

  #endOf(index: number): number {
    const end = index < 0 ? 0 : this.#records.items[index * RECORD]!
    return end < 0 ? ~end : end
  }

  #bucketOf(wanted: number): number {
    const mask = this.#buckets.length - 1
    const records = this.#records.items
    const hash = this.#wantedHash
    for (let bucket = hash & mask; ; bucket = (bucket + 1) & mask) {
      const index = this.#buckets[bucket]! - 1
      if (
        index < 0 ||
        (records[index * RECORD + HASH] === hash && index < this.length && this.#isWanted(index, wanted))
      )
        return bucket
    }
  }

  #isWanted(index: number, sizeOrWide: number): boolean {
    const start = this.#endOf(index - 1)
    const size = sizeOrWide < 0 ? ~sizeOrWide : sizeOrWide
    const isWide = this.#records.items[index * RECORD]! < 0
    if (isWide !== sizeOrWide < 0 || this.#endOf(index) - start !== size) return false
    const view = this.#view
    const wanted = this.#wanted
    const from = this.#wantedStart
    let place = 0
    for (; place + 4 <= size; place += 4)
      if (view.getInt32(start + place) !== wanted.getInt32(from + place)) return false
    for (; place < size; place++)
      if (view.getUint8(start + place) !== wanted.getUint8(from + place)) return false
    return true
  }

  #rehash(): void {
    const buckets = sharedInts(this.#buckets.length * 2)
    const mask = buckets.length - 1
    for (let index = 0; index < this.length; index++) {
      let bucket = this.#records.items[index * RECORD + HASH]! & mask
      while (buckets[bucket] !== 0) bucket = (bucket + 1) & mask
      buckets[bucket] = index + 1
    }
    this.#buckets = buckets
  }
}

/** The beginning of many texts, such as a namespace. */
export interface TextStart {
  readonly text: string
  readonly bytes: Uint8Array
}

export function hashOf(text: string): number {
  let hash = text.length
  for (let index = 0; index < text.length; index++) hash = Math.imul(hash, 31) + text.charCodeAt(index)
  return mixed(hash)
}

function mixed(hash: number): number {
  const first = Math.imul(hash ^ (hash >>> 15), 0x2c1b3c6d)
  return first ^ (first >>> 13)
}

function viewOn(bytes: Uint8Array): DataView {
  return new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
}

function sharedBytes(length: number): Buffer {
  return Buffer.from(new SharedArrayBuffer(Math.ceil(length)))
}

function bufferOn(bytes: Uint8Array): Buffer {
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
}
