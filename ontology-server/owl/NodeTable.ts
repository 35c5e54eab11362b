import { bucketsFor, IntList, sharedInts } from "./IntList.ts"

export interface PackedNodes {
  readonly kinds: Int32Array
  readonly starts: Int32Array
  readonly firstUses: Int32Array
  readonly lastUses: Int32Array
  readonly operands: Int32Array
  readonly owners: Int32Array
  readonly nextUses: Int32Array
  readonly buckets: Int32Array
  readonly length: number
  readonly operandCount: number
}

/**
 * Expressions and axioms as numbers: a node is a kind and its operands, and equal nodes are one node.
 * An operand from 0 up is a node, one below 0 is `~` the number of a text. Every node knows where it is used.
 */
export class NodeTable {
  readonly #unordered: number
  readonly #kinds: IntList
  readonly #starts: IntList
  /** Uses of one node form a chain of places in `#operands`: place + 1, 0 = end. */
  readonly #firstUses: IntList
  readonly #lastUses: IntList
  readonly #operands: IntList
  readonly #owners: IntList
  readonly #nextUses: IntList
  #buckets: Int32Array

  /**
   * Nodes of the kind `unordered` are equal whatever the order of their operands; the first one met stays.
   * `expected` is a guess at how many nodes will come.
   */
  constructor(unordered: number, packed?: PackedNodes, expected = 1024) {
    this.#unordered = unordered
    this.#kinds = new IntList(packed?.kinds ?? expected * 2, packed?.length)
    this.#starts = new IntList(packed?.starts ?? expected * 2, packed?.length)
    this.#firstUses = new IntList(packed?.firstUses ?? expected * 2, packed?.length)
    this.#lastUses = new IntList(packed?.lastUses ?? expected * 2, packed?.length)
    this.#operands = new IntList(packed?.operands ?? expected * 8, packed?.operandCount)
    this.#owners = new IntList(packed?.owners ?? expected * 8, packed?.operandCount)
    this.#nextUses = new IntList(packed?.nextUses ?? expected * 8, packed?.operandCount)
    this.#buckets = packed?.buckets ?? bucketsFor(expected)
  }

  get length(): number {
    return this.#kinds.length
  }

  kind(node: number): number {
    return this.#kinds.items[node]!
  }

  size(node: number): number {
    return this.#end(node) - this.#starts.items[node]!
  }

  operand(node: number, index: number): number {
    return this.#operands.items[this.#starts.items[node]! + index]!
  }

  find(kind: number, operands: readonly number[]): number {
    return this.#buckets[this.#bucketOf(kind, operands)]! - 1
  }

  intern(kind: number, operands: readonly number[]): number {
    const bucket = this.#bucketOf(kind, operands)
    const known = this.#buckets[bucket]! - 1
    if (known >= 0) return known
    const node = this.#kinds.length
    this.#starts.push(this.#operands.length)
    this.#firstUses.push(0)
    this.#lastUses.push(0)
    for (const operand of operands) this.#use(operand, node)
    this.#kinds.push(kind)
    this.#buckets[bucket] = node + 1
    if (node * 2 > this.#buckets.length) this.#rehash()
    return node
  }

  /** Calls back for every node that has this one as an operand, with the operand's position. */
  eachUse(node: number, visit: (owner: number, index: number) => void): void {
    for (
      let place = this.#firstUses.items[node]! - 1;
      place >= 0 && place < this.#operands.length;
      place = this.#nextUses.items[place]! - 1
    ) {
      const owner = this.#owners.items[place]!
      visit(owner, place - this.#starts.items[owner]!)
    }
  }

  pack(): PackedNodes {
    return {
      kinds: this.#kinds.items,
      starts: this.#starts.items,
      firstUses: this.#firstUses.items,
      lastUses: this.#lastUses.items,
      operands: this.#operands.items,
      owners: this.#owners.items,
      nextUses: this.#nextUses.items,
      buckets: this.#buckets,
      length: this.length,
      operandCount: this.#operands.length,
    }
  }

  #end(node: number): number {
    return node + 1 < this.length ? this.#starts.items[node + 1]! : this.#operands.length
  }

  #use(operand: number, owner: number): void {
    const place = this.#operands.length
    this.#operands.push(operand)
    this.#owners.push(owner)
    this.#nextUses.push(0)
    if (operand < 0) return
    const last = this.#lastUses.items[operand]! - 1
    if (last < 0) this.#firstUses.items[operand] = place + 1
    else this.#nextUses.items[last] = place + 1
    this.#lastUses.items[operand] = place + 1
  }

  #bucketOf(kind: number, operands: readonly number[]): number {
    const mask = this.#buckets.length - 1
    for (let bucket = this.#hash(kind, operands) & mask; ; bucket = (bucket + 1) & mask) {
      const node = this.#buckets[bucket]! - 1
      if (node < 0 || this.#equal(node, kind, operands)) return bucket
    }
  }

  #equal(node: number, kind: number, operands: readonly number[]): boolean {
    if (node >= this.length || this.#kinds.items[node] !== kind) return false
    const start = this.#starts.items[node]!
    if (this.#end(node) - start !== operands.length) return false
    const items = this.#operands.items
    let index = 0
    while (index < operands.length && items[start + index] === operands[index]) index++
    if (index === operands.length) return true
    if (kind !== this.#unordered) return false
    const sorted = items.slice(start, start + operands.length).sort()
    return Int32Array.from(operands)
      .sort()
      .every((operand, place) => operand === sorted[place])
  }

  #hash(kind: number, operands: readonly number[]): number {
    let hash = kind
    if (kind === this.#unordered) for (const operand of operands) hash = (hash + mix(kind, operand)) | 0
    else for (const operand of operands) hash = mix(hash, operand)
    return mix(hash, operands.length)
  }

  #rehash(): void {
    const buckets = sharedInts(this.#buckets.length * 2)
    const mask = buckets.length - 1
    const operands: number[] = []
    for (let node = 0; node < this.length; node++) {
      operands.length = 0
      for (let place = this.#starts.items[node]!; place < this.#end(node); place++)
        operands.push(this.#operands.items[place]!)
      let bucket = this.#hash(this.kind(node), operands) & mask
      while (buckets[bucket] !== 0) bucket = (bucket + 1) & mask
      buckets[bucket] = node + 1
    }
    this.#buckets = buckets
  }
}

function mix(hash: number, value: number): number {
  const mixed = Math.imul(hash ^ value, 0x9e3779b1)
  return mixed ^ (mixed >>> 15)
}
