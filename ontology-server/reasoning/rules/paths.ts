import type { Properties } from "./Properties.ts"

interface Step {
  readonly from: number
  /** A link of this property or of one below it. */
  readonly property: number
  readonly to: number
}

/** The ways along which links add up to one of a property: they start at place 0. */
export interface Paths {
  readonly steps: readonly Step[]
  readonly ends: ReadonlySet<number>
  /**
   * Whether a chain names its own property in a place where no finite number of steps can follow it, which OWL 2 DL does not
   * allow: then there are more ways than these.
   */
  readonly isCircular: boolean
}

const START = 0
const END = 1

/**
 * Works out the ways from the property's chains and those of everything below it. `waysOf` gives those of the links in them; nothing for a
 * property whose ways are being worked out.
 */
export function pathsOf(
  wanted: number,
  properties: Properties,
  waysOf: (property: number) => Paths | undefined,
): Paths {
  const steps: Step[] = [{ from: START, property: wanted, to: END }]
  const chains = properties.chains.filter(({ property }) => properties.isBelow(property, wanted))
  if (chains.length === 0) return { steps, ends: new Set([END]), isCircular: false }
  /** Places that are the same as others as soon as one has come there. */
  const jumps: (readonly [from: number, to: number])[] = []
  let places = 4
  let isCircular = false
  const [start, end] = [2, 3]
  jumps.push([START, start], [end, END])
  steps[0] = { from: start, property: wanted, to: end }

  const isSame = (one: number, other: number) =>
    properties.isBelow(one, other) && properties.isBelow(other, one)
  const isStrictlyBelow = (one: number, other: number) =>
    properties.isBelow(one, other) && !properties.isBelow(other, one)

  const connect = (from: number, link: number, to: number): void => {
    const ways = waysOf(link)
    if (!ways || ways.isCircular) isCircular = true
    if (!ways) steps.push({ from, property: link, to })
    else {
      const first = places
      const placeOf = (place: number) => (place === START ? from : first + place)
      for (const step of ways.steps) {
        steps.push({ from: placeOf(step.from), property: step.property, to: placeOf(step.to) })
        places = Math.max(places, placeOf(step.to) + 1)
      }
      for (const last of ways.ends) jumps.push([placeOf(last), to])
    }
  }
  const follow = (links: readonly number[], first: number, last: number) => {
    let place = first
    for (const [index, link] of links.entries()) {
      const next = index === links.length - 1 ? last : places++
      connect(place, link, next)
      place = next
    }
  }
  const isTransitive = chains.some(
    ({ links, property }) =>
      isSame(property, wanted) && links.length === 2 && links.every(link => isSame(link, wanted)),
  )
  const lower: number[] = []
  for (const { links, property } of chains) {
    // What is below a transitive property adds up to it anyway.
    if (isTransitive && links.every(link => properties.isBelow(link, wanted))) continue
    if (isStrictlyBelow(property, wanted)) {
      lower.push(property)
      continue
    }
    const startsSame = isSame(links[0]!, wanted)
    const endsSame = isSame(links.at(-1)!, wanted)
    if (startsSame && endsSame) isCircular = true
    else if (startsSame) follow(links.slice(1), end, end)
    else if (endsSame) follow(links.slice(0, -1), start, start)
    else follow(links, start, end)
  }
  if (isTransitive) jumps.push([end, start])
  // Each of them brings what is below it.
  for (const [index, each] of lower.entries())
    if (!lower.some((other, place) => isStrictlyBelow(each, other) || (place < index && isSame(each, other))))
      connect(start, each, end)
  return { ...simplified(steps, jumps), isCircular }
}

/** The same ways without jumps, without places that nothing leads to, and with equal places as one. */
function simplified(
  steps: readonly Step[],
  jumps: readonly (readonly [number, number])[],
): Pick<Paths, "steps" | "ends"> {
  const jumpsFrom = byStart(jumps, ([from]) => from)
  const stepsFrom = byStart(steps, ({ from }) => from)
  const reach = (place: number) => {
    const found = new Set([place])
    for (const each of found) for (const [, to] of jumpsFrom.get(each) ?? []) found.add(to)
    return found
  }
  /** By place: whether it is an end, and what leads on from it. */
  let rows = new Map<number, { isEnd: boolean; steps: (readonly [property: number, to: number])[] }>()
  const waiting = [START]
  for (let place = waiting.pop(); place !== undefined; place = waiting.pop()) {
    if (rows.has(place)) continue
    const here = reach(place)
    const onward = [...here]
      .flatMap(each => stepsFrom.get(each) ?? [])
      .map(({ property, to }) => [property, to] as const)
    rows.set(place, { isEnd: here.has(END), steps: onward })
    for (const [, to] of onward) waiting.push(to)
  }
  for (let size = 0; size !== rows.size; ) {
    size = rows.size
    const firstLike = new Map<string, number>()
    const same = new Map<number, number>()
    for (const [place, row] of rows) {
      const onward = [...new Set(row.steps.map(step => step.join(">")))].sort()
      // Nothing may lead back to the start: what begins there has not made a link yet.
      const key = place === START ? "start" : `${row.isEnd} ${onward.join(" ")}`
      const first = firstLike.get(key) ?? place
      firstLike.set(key, first)
      same.set(place, first)
    }
    rows = new Map(
      [...rows]
        .filter(([place]) => same.get(place) === place)
        .map(([place, { isEnd, steps }]) => [
          place,
          { isEnd, steps: steps.map(([property, to]) => [property, same.get(to)!] as const) },
        ]),
    )
  }
  const known = new Set<string>()
  return {
    steps: [...rows]
      .flatMap(([from, row]) => row.steps.map(([property, to]) => ({ from, property, to })))
      .filter(step => {
        const key = `${step.from} ${step.property} ${step.to}`
        return !known.has(key) && known.add(key)
      }),
    ends: new Set([...rows].filter(([, { isEnd }]) => isEnd).map(([place]) => place)),
  }
}

function byStart<Way>(
  ways: readonly Way[],
  startOf: (way: Way) => number,
): ReadonlyMap<number, readonly Way[]> {
  const found = new Map<number, Way[]>()
  for (const way of ways) {
    const known = found.get(startOf(way))
    if (known) known.push(way)
    else found.set(startOf(way), [way])
  }
  return found
}
