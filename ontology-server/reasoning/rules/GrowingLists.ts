/** Many lists of numbers in one array. A list that outgrows its place moves, and others use the place again. */
export class GrowingLists {
  /** List `n` goes from `starts[n]` to `starts[n] + lengths[n]`. An array is replaced when it grows: don't keep it. */
  items: Int32Array
  starts: Int32Array
  lengths: Int32Array
  /** By list: its room as a power of two, 0 for a list that has no place yet. */
  #rooms: Uint8Array
  #end = 1
  /** By power of two: the first free place of that size; a free place holds the next one. */
  readonly #free = new Int32Array(32)
  readonly #firstRoom: number

  /** `expected` is a guess at how many lists will come, each beginning with room for two to the power of `firstRoom`. */
  constructor(expected = 16, firstRoom = 1) {
    // Room that is never used costs nothing as long as it is much, growing does.
    this.items = new Int32Array(expected << (firstRoom + (expected > 10_000 ? 4 : 1)))
    this.starts = new Int32Array(expected)
    this.lengths = new Int32Array(expected)
    this.#rooms = new Uint8Array(expected)
    this.#firstRoom = firstRoom
  }

  /** How much of the array is taken. */
  get size(): number {
    return this.#end
  }

  /** Makes room for this many lists. */
  reach(lists: number): void {
    if (lists <= this.starts.length) return
    const size = Math.max(lists, this.starts.length * 2)
    this.starts = grown(this.starts, size)
    this.lengths = grown(this.lengths, size)
    const rooms = new Uint8Array(size)
    rooms.set(this.#rooms)
    this.#rooms = rooms
  }

  push(list: number, value: number): void {
    const length = this.lengths[list]!
    const room = this.#rooms[list]!
    if (room === 0 || length === 1 << room) this.#move(list, room === 0 ? this.#firstRoom : room + 1)
    this.items[this.starts[list]! + length] = value
    this.lengths[list] = length + 1
  }

  /** Adds `values` from one place up to another. */
  append(list: number, values: Int32Array, from: number, to: number): void {
    const length = this.lengths[list]!
    const needed = length + to - from
    if (needed === length) return
    const room = this.#rooms[list]!
    if (room === 0 || needed > 1 << room)
      this.#move(list, Math.max(32 - Math.clz32(needed - 1), this.#firstRoom))
    this.items.set(values.subarray(from, to), this.starts[list]! + length)
    this.lengths[list] = needed
  }

  /** Empties a list, which keeps its place. */
  clear(list: number): void {
    this.lengths[list] = 0
  }

  at(list: number, index: number): number {
    return this.items[this.starts[list]! + index]!
  }

  includes(list: number, value: number): boolean {
    const start = this.starts[list]!
    const end = start + this.lengths[list]!
    for (let place = start; place < end; place++) if (this.items[place] === value) return true
    return false
  }

  /** Its numbers as they are now. */
  of(list: number): Int32Array {
    const start = this.starts[list]!
    return this.items.subarray(start, start + this.lengths[list]!)
  }

  #move(list: number, room: number): void {
    const size = 1 << room
    let place = this.#free[room]!
    if (place > 0) this.#free[room] = this.items[place]!
    else {
      place = this.#end
      this.#end += size
      if (this.#end > this.items.length)
        this.items = grown(this.items, Math.max(this.#end, this.items.length * 2))
    }
    const start = this.starts[list]!
    const last = this.#rooms[list]!
    if (last > 0) {
      this.items.copyWithin(place, start, start + this.lengths[list]!)
      this.items[start] = this.#free[last]!
      this.#free[last] = start
    }
    this.starts[list] = place
    this.#rooms[list] = room
  }
}

export function grown(items: Int32Array, size: number): Int32Array<ArrayBuffer> {
  const larger = new Int32Array(size)
  larger.set(items)
  return larger
}

export function grownBytes(bytes: Uint8Array, size: number): Uint8Array<ArrayBuffer> {
  const larger = new Uint8Array(size)
  larger.set(bytes)
  return larger
}
