/** A fraction in lowest terms, whose lower part is positive. */
export interface Fraction {
  readonly upper: bigint
  readonly lower: bigint
}

export type Point = bigint | string | Fraction

/** A place right below or right above a point: there a set begins or ends. */
interface Cut {
  readonly at: Point
  readonly isAbove: boolean
}

/** A part of a region's values, put as the cuts between what belongs to it and what does not. */
interface Part {
  /** Whether it holds what lies below all cuts. */
  readonly beginsInside: boolean
  readonly cuts: readonly Cut[]
}

const whole: Part = { beginsInside: true, cuts: [] }
const empty: Part = { beginsInside: false, cuts: [] }

export type Region = string

/** In these each value has a next one. Others have no end of values between any two, or no order that matters. */
const discrete: ReadonlySet<Region> = new Set(["integer", "float", "double", "boolean"])

/** A set of data values. Values of different regions are never equal; what it does not name is not in it. */
export class ValueSet {
  readonly #parts: ReadonlyMap<Region, Part>

  constructor(parts: ReadonlyMap<Region, Part>) {
    this.#parts = parts
  }

  /** All values of some regions. */
  static all(regions: readonly Region[]): ValueSet {
    return new ValueSet(new Map(regions.map(region => [region, whole])))
  }

  static of(region: Region, point: Point): ValueSet {
    const cuts = [
      { at: point, isAbove: false },
      { at: point, isAbove: true },
    ]
    return new ValueSet(new Map([[region, { beginsInside: false, cuts }]]))
  }

  /** What lies on one side of a point. */
  static beyond(region: Region, at: Point, side: "below" | "above", isIncluded: boolean): ValueSet {
    const isBelow = side === "below"
    return new ValueSet(
      new Map([[region, { beginsInside: isBelow, cuts: [{ at, isAbove: isBelow === isIncluded }] }]]),
    )
  }

  and(other: ValueSet): ValueSet {
    return this.#combine(other, (one, two) => one && two)
  }

  or(other: ValueSet): ValueSet {
    return this.#combine(other, (one, two) => one || two)
  }

  without(other: ValueSet): ValueSet {
    return this.#combine(other, (one, two) => one && !two)
  }

  #combine(other: ValueSet, isInside: (one: boolean, two: boolean) => boolean): ValueSet {
    const parts = new Map<Region, Part>()
    for (const region of new Set([...this.#parts.keys(), ...other.#parts.keys()])) {
      const part = combined(
        this.#parts.get(region) ?? empty,
        other.#parts.get(region) ?? empty,
        isInside,
        discrete.has(region),
      )
      if (part.beginsInside || part.cuts.length > 0) parts.set(region, part)
    }
    return new ValueSet(parts)
  }

  get isEmpty(): boolean {
    return this.#parts.size === 0
  }

  isWithin(other: ValueSet): boolean {
    return this.without(other).isEmpty
  }

  /** Its values when there are at most so many, each with its region; undefined when there are more. */
  values(most: number): (readonly [Region, Point])[] | undefined {
    const found: (readonly [Region, Point])[] = []
    for (const [region, { beginsInside, cuts }] of this.#parts) {
      if (beginsInside || cuts.length % 2 === 1) return undefined
      for (let index = 0; index < cuts.length; index += 2) {
        const [start, end] = [cuts[index]!.at, cuts[index + 1]!.at]
        if (typeof start === "bigint" && typeof end === "bigint") {
          if (end - start > BigInt(most)) return undefined
          for (let value = start; value < end; value++) found.push([region, value])
        } else if (comparePoints(start, end) === 0) found.push([region, start])
        else return undefined
        if (found.length > most) return undefined
      }
    }
    return found
  }

  /** The same for equal sets. */
  get key(): string {
    const textOf = ({ at, isAbove }: Cut) =>
      `${typeof at === "object" ? `${at.upper}/${at.lower}` : at}${isAbove ? "+" : "-"}`
    return [...this.#parts]
      .map(([region, { beginsInside, cuts }]) => `${region} ${beginsInside} ${cuts.map(textOf).join("\0")}`)
      .sort()
      .join("\n")
  }
}

function comparePoints(one: Point, other: Point): number {
  if (typeof one === "object" && typeof other === "object")
    return comparePoints(one.upper * other.lower, other.upper * one.lower)
  return one < other ? -1 : one > other ? 1 : 0
}

function compareCuts(one: Cut, other: Cut): number {
  return comparePoints(one.at, other.at) || Number(one.isAbove) - Number(other.isAbove)
}

/** Where each value has a next one, right above a value is right below the next. */
function inSteps(cut: Cut): Cut {
  return cut.isAbove && typeof cut.at === "bigint" ? { at: cut.at + 1n, isAbove: false } : cut
}

function combined(
  one: Part,
  other: Part,
  isInside: (one: boolean, two: boolean) => boolean,
  isDiscrete: boolean,
): Part {
  const [cuts, others] = isDiscrete
    ? [one.cuts.map(inSteps), other.cuts.map(inSteps)]
    : [one.cuts, other.cuts]
  let [inOne, inOther] = [one.beginsInside, other.beginsInside]
  const beginsInside = isInside(inOne, inOther)
  const result: Cut[] = []
  let isIn = beginsInside
  for (let [next, nextOther] = [0, 0]; next < cuts.length || nextOther < others.length; ) {
    const [cut, otherCut] = [cuts[next], others[nextOther]]
    const order = !cut ? 1 : !otherCut ? -1 : compareCuts(cut, otherCut)
    if (order <= 0) {
      inOne = !inOne
      next++
    }
    if (order >= 0) {
      inOther = !inOther
      nextOther++
    }
    if (isInside(inOne, inOther) === isIn) continue
    isIn = !isIn
    result.push((order <= 0 ? cut : otherCut)!)
  }
  return { beginsInside, cuts: result }
}
