import { bucketsFor, grownInts, IntList, sharedInts } from "./IntList.ts"

export interface PackedTexts {
  readonly text: string
  readonly ends: Int32Array
  readonly hashes: Int32Array
  readonly buckets: Int32Array
  readonly length: number
}

/** Every distinct text once, known by its number. Texts that were there at the start are cut from one long string. */
export class TextTable {
  readonly #text: string
  readonly #ends: Int32Array
  readonly #packed: number
  readonly #added: string[] = []
  readonly #hashes: IntList
  /** Open addressing: number of the text + 1, 0 = free. */
  #buckets: Int32Array

  /** `expected` is a guess at how many texts will come. */
  constructor(packed?: PackedTexts, expected = 1024) {
    this.#text = packed?.text ?? ""
    this.#ends = packed?.ends ?? new Int32Array(0)
    this.#packed = packed?.length ?? 0
    this.#hashes = new IntList(packed?.hashes ?? expected * 2, packed?.length)
    this.#buckets = packed?.buckets ?? bucketsFor(expected)
  }

  get length(): number {
    return this.#hashes.length
  }

  at(index: number): string {
    return index < this.#packed
      ? this.#text.slice(index === 0 ? 0 : this.#ends[index - 1]!, this.#ends[index]!)
      : this.#added[index - this.#packed]!
  }

  /** The number of a text, -1 when it was never met. */
  find(text: string): number {
    return this.#buckets[this.#bucketOf(text, hashOf(text))]! - 1
  }

  intern(text: string): number {
    const hash = hashOf(text)
    const bucket = this.#bucketOf(text, hash)
    const known = this.#buckets[bucket]! - 1
    if (known >= 0) return known
    const index = this.#hashes.length
    this.#hashes.push(hash)
    this.#added.push(text)
    this.#buckets[bucket] = index + 1
    if (index * 2 > this.#buckets.length) this.#rehash()
    return index
  }

  pack(): PackedTexts {
    const ends = grownInts(this.#ends, this.length)
    let end = this.#packed === 0 ? 0 : ends[this.#packed - 1]!
    this.#added.forEach((text, index) => {
      end += text.length
      ends[this.#packed + index] = end
    })
    return {
      text: this.#text + this.#added.join(""),
      ends,
      hashes: this.#hashes.items,
      buckets: this.#buckets,
      length: this.length,
    }
  }

  #bucketOf(text: string, hash: number): number {
    const mask = this.#buckets.length - 1
    const hashes = this.#hashes.items
    for (let bucket = hash & mask; ; bucket = (bucket + 1) & mask) {
      const index = this.#buckets[bucket]! - 1
      if (index < 0) return bucket
      if (hashes[index] === hash && index < this.length && this.at(index) === text) return bucket
    }
  }

  #rehash(): void {
    const buckets = sharedInts(this.#buckets.length * 2)
    const mask = buckets.length - 1
    for (let index = 0; index < this.length; index++) {
      let bucket = this.#hashes.items[index]! & mask
      while (buckets[bucket] !== 0) bucket = (bucket + 1) & mask
      buckets[bucket] = index + 1
    }
    this.#buckets = buckets
  }
}

export function hashOf(text: string): number {
  let hash = text.length
  for (let index = 0; index < text.length; index++) hash = Math.imul(hash, 31) + text.charCodeAt(index)
  hash = Math.imul(hash ^ (hash >>> 15), 0x2c1b3c6d)
  return hash ^ (hash >>> 13)
}
