/**
 * With which seeds a random check runs: as many as usual, the first ones or the given ones. `TIMES=100` takes a hundred times as many,
 * `SEEDS="7 20-30"` only these.
 */
export function testSeeds(usual: number | readonly number[]): readonly number[] {
  const { SEEDS, TIMES = "1" } = process.env
  if (SEEDS)
    return SEEDS.split(" ").flatMap(range => {
      const [first = 0, last = first] = range.split("-").map(Number)
      return numbersFrom(first, last + 1 - first)
    })
  const seeds = typeof usual === "number" ? numbersFrom(1, usual) : usual
  return [...seeds, ...numbersFrom(Math.max(...seeds) + 1, seeds.length * (Number(TIMES) - 1))]
}

function numbersFrom(first: number, count: number): readonly number[] {
  return Array.from({ length: count }, (_, index) => first + index)
}
