const mostTries = 100
const longestName = 254

/** The first of "Lab (2)", "Lab (3)" … that nobody uses; fails when there is none within reach. */
export async function findFreeName(
  name: string,
  isTaken: (name: string) => Promise<boolean>,
): Promise<string> {
  for (let number = 2; number < 2 + mostTries; number++) {
    const candidate = `${name} (${number})`
    if (candidate.length > longestName) break
    if (!(await isTaken(candidate))) return candidate
  }
  throw new Error(`No free name like "${name}" was found. Please choose another one.`)
}
