import type { Steps } from "../timeSlices.ts"
import { bucketsFor, copying, IntList, sharedInts, unshared } from "./IntList.ts"

export interface PackedNodes {
  readonly nodes: Int32Array
  readonly nodeCount: number
  readonly operands: Int32Array
  readonly operandCount: number
  readonly buckets: Int32Array
  readonly bucketCount: number
  readonly nearby: Int32Array
  /** Another thread goes on writing into the memory of this. */
  readonly isInUse?: boolean
}

// A node is three numbers: its kind, the place of its first operand, the latest node that uses it + 1.
const START = 1
const USER = 2
const NODE = 3
// An operand is two: what it is, and the node that used it before this one + 1.
const EARLIER = 1
const OPERAND = 2

/** How many places are tried in `#nearby`. */
const neighbours = 12

/**
 * Expressions and axioms as numbers: a node is a kind and its operands, and equal nodes are one node.
 * An operand from 0 up is a node, one below 0 is `~` the number of a text. Every node knows where it is used.
 */
export class NodeTable {
  readonly #unordered: number
  readonly #nodes: IntList
  readonly #operands: IntList
  /**
   * Finds nodes: number of the node + 1, 0 = free. New nodes come with new parts, one after the other, so a node stands
   * near the place of its newest part: a large text then fills the table from one end to the other instead of all over,
   * which is several times quicker.
   */
  #nearby: Int32Array
  /** For nodes that find no room there: open addressing by hash. */
  #buckets: Int32Array
  #bucketCount: number
  #isInUse: boolean

  /**
   * Nodes of the kind `unordered` are equal whatever the order of their operands; the first one met stays.
   * `expected` is a guess at how many nodes will come.
   */
  constructor(unordered: number, packed?: PackedNodes, expected = 1024) {
    this.#unordered = unordered
    this.#nodes = new IntList(packed?.nodes ?? expected * 2 * NODE, (packed?.nodeCount ?? 0) * NODE)
    this.#operands = new IntList(
      packed?.operands ?? expected * 6 * OPERAND,
      (packed?.operandCount ?? 0) * OPERAND,
    )
    this.#buckets = packed?.buckets ?? bucketsFor(expected / 8)
    this.#bucketCount = packed?.bucketCount ?? 0
    this.#nearby = packed?.nearby ?? bucketsFor(expected)
    this.#isInUse = packed?.isInUse ?? false
  }

  get length(): number {
    return this.#nodes.length / NODE
  }

  kind(node: number): number {
    return this.#nodes.items[node * NODE]!
  }

  size(node: number): number {
    return (this.#end(node) - this.#start(node)) / OPERAND
  }

  operand(node: number, index: number): number {
    return this.#operands.items[this.#start(node) + index * OPERAND]!
  }

  /** -1 when there is none. */
  find(kind: number, operands: readonly number[]): number {
    return Math.max(this.#look(kind, operands), -1)
  }

  intern(kind: number, operands: readonly number[]): number {
    const found = this.#look(kind, operands)
    if (found >= 0) return found
    const node = this.add(kind, operands)
    this.#keep(node, ~found)
    return node
  }

  /** A node that `find` and `intern` never give: the caller knows whether it exists. */
  add(kind: number, operands: readonly number[]): number {
    const place = this.#nodes.extend(NODE)
    const node = place / NODE
    let next = this.#operands.extend(operands.length * OPERAND)
    const nodes = this.#nodes.items
    const items = this.#operands.items
    nodes[place] = kind
    nodes[place + START] = next
    for (let index = 0; index < operands.length; index++) {
      const operand = operands[index]!
      items[next] = operand
      if (operand >= 0 && nodes[operand * NODE + USER] !== node + 1) {
        items[next + EARLIER] = nodes[operand * NODE + USER]!
        nodes[operand * NODE + USER] = node + 1
      }
      next += OPERAND
    }
    return node
  }

  isUsed(node: number): boolean {
    return this.#nodes.items[node * NODE + USER]! > 0
  }

  /**
   * Calls back for every node that has this one as an operand, latest first, with the operand's position; an answer of `true`
   * ends it.
   */
  eachUse(node: number, visit: (owner: number, index: number) => unknown): void {
    const items = this.#operands.items
    for (let owner = this.#nodes.items[node * NODE + USER]! - 1; owner >= 0; ) {
      const start = this.#start(owner)
      const end = this.#end(owner)
      let earlier = -1
      for (let place = start; place < end; place += OPERAND) {
        if (items[place] !== node) continue
        // Only the first of several uses by one node is linked.
        if (earlier < 0) earlier = items[place + EARLIER]!
        if (visit(owner, (place - start) / OPERAND) === true) return
      }
      owner = earlier - 1
    }
  }

  /** Uses are written into nodes that exist already, so a table that goes on growing gives away a copy of these. */
  copy(): PackedNodes {
    return this.#packWith(unshared(this.#nodes.items.subarray(0, this.#nodes.length)))
  }

  *copying(): Steps<PackedNodes> {
    return this.#packWith(yield* copying(this.#nodes.items.subarray(0, this.#nodes.length)))
  }

  /** Without room behind the operands: whoever adds some does so in memory of their own. */
  #packWith(nodes: Int32Array): PackedNodes {
    const operands = this.#operands.items.subarray(0, this.#operands.length)
    return { ...this.pack(), nodes, operands, isInUse: true }
  }

  pack(): PackedNodes {
    return {
      nodes: this.#nodes.items,
      nodeCount: this.length,
      operands: this.#operands.items,
      operandCount: this.#operands.length / OPERAND,
      buckets: this.#buckets,
      bucketCount: this.#bucketCount,
      nearby: this.#nearby,
    }
  }

  #start(node: number): number {
    return this.#nodes.items[node * NODE + START]!
  }

  #end(node: number): number {
    const next = (node + 1) * NODE
    return next < this.#nodes.length ? this.#nodes.items[next + START]! : this.#operands.length
  }

  /** The number of a node, or `~` the place where it belongs: in `#nearby`, or behind that in `#buckets`. */
  #look(kind: number, operands: readonly number[]): number {
    let newest = 0
    for (let index = 0; index < operands.length; index++)
      if (operands[index]! > newest) newest = operands[index]!
    const nearby = this.#nearby
    const size = nearby.length
    // The table has room for twice as many as there are nodes.
    for (let tries = 0; tries < neighbours; tries++) {
      const place = (newest * 2 + tries) & (size - 1)
      const node = nearby[place]! - 1
      if (node < 0) return ~place
      if (this.#equal(node, kind, operands)) return node
    }
    const buckets = this.#buckets
    const mask = buckets.length - 1
    for (let place = this.#hash(kind, operands) & mask; ; place = (place + 1) & mask) {
      const node = buckets[place]! - 1
      if (node < 0) return ~(size + place)
      if (this.#equal(node, kind, operands)) return node
    }
  }

  #keep(node: number, place: number): void {
    if (this.#isInUse) {
      this.#nearby = unshared(this.#nearby)
      this.#buckets = unshared(this.#buckets)
      this.#isInUse = false
    }
    const size = this.#nearby.length
    if (place < size) {
      this.#nearby[place] = node + 1
      return
    }
    this.#buckets[place - size] = node + 1
    if (++this.#bucketCount * 1.5 > this.#buckets.length) this.#rehash()
  }

  #equal(node: number, kind: number, operands: readonly number[]): boolean {
    if (node >= this.length || this.kind(node) !== kind || this.size(node) !== operands.length) return false
    const start = this.#start(node)
    const items = this.#operands.items
    let index = 0
    while (index < operands.length && items[start + index * OPERAND] === operands[index]) index++
    if (index === operands.length) return true
    if (kind !== this.#unordered) return false
    const sorted = Int32Array.from(operands, (_, place) => items[start + place * OPERAND]!).sort()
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
    const old = this.#buckets
    const buckets = sharedInts(old.length * 2)
    const mask = buckets.length - 1
    for (const entry of old) {
      if (entry === 0) continue
      const node = entry - 1
      const operands = Array.from({ length: this.size(node) }, (_, index) => this.operand(node, index))
      let place = this.#hash(this.kind(node), operands) & mask
      while (buckets[place] !== 0) place = (place + 1) & mask
      buckets[place] = entry
    }
    this.#buckets = buckets
  }
}

function mix(hash: number, value: number): number {
  const mixed = Math.imul(hash ^ value, 0x9e3779b1)
  return mixed ^ (mixed >>> 15)
}
