import type { OwlAxiom } from "../owl/axioms.ts"

/** Whether the statement that is to be explained follows from these axioms. More axioms never make it follow less. */
export type Follows = (axioms: readonly OwlAxiom[]) => boolean | Promise<boolean>

/** Axioms from which a statement follows, and from no part of them alone. */
export type Justification = readonly OwlAxiom[]

interface Justifications {
  readonly found: readonly Justification[]
  /** The time was up before all were found. */
  readonly isLate: boolean
}

/** Many justifications can be left out in more ways than there is memory for. */
const mostAttempts = 200_000

interface SearchOptions {
  readonly most: number
  /** Whether it is time to be content with what was found. */
  readonly isLate: () => boolean
  /** One justification among these axioms; undefined when there is none. */
  readonly shrink: (axioms: readonly OwlAxiom[]) => Promise<Justification | undefined>
}

/**
 * Finds the different reasons for a statement. Each further one must do without at least one axiom of each that is known,
 * so these are left out in turn, the fewest first (a hitting-set tree).
 */
export async function findJustifications(
  axioms: readonly OwlAxiom[],
  { most, isLate, shrink }: SearchOptions,
): Promise<Justifications> {
  const found: Justification[] = []
  const numbers = new Map(axioms.map((axiom, number) => [axiom, number]))
  const tried = new Set<string>()
  /** Without these nothing is left from which the statement follows. */
  const needed: ReadonlySet<OwlAxiom>[] = []
  const attempts: ReadonlySet<OwlAxiom>[] = [new Set()]
  for (const leftOut of attempts) {
    if (found.length >= most) return { found, isLate: false }
    if (found.length > 0 && (isLate() || attempts.length > mostAttempts)) return { found, isLate: true }
    if (needed.some(enough => [...enough].every(axiom => leftOut.has(axiom)))) continue
    const known = found.find(justification => !justification.some(axiom => leftOut.has(axiom)))
    const justification = known ?? (await shrink(axioms.filter(axiom => !leftOut.has(axiom))))
    if (!justification) {
      needed.push(leftOut)
      continue
    }
    if (!known) found.push(justification)
    for (const axiom of justification) {
      const next = new Set(leftOut).add(axiom)
      const key = [...next]
        .map(each => numbers.get(each))
        .sort()
        .join()
      if (tried.has(key)) continue
      tried.add(key)
      attempts.push(next)
    }
  }
  return { found, isLate: false }
}

/** The axioms without any that are not needed; undefined when the statement does not follow at all. */
export async function minimalPart(
  axioms: readonly OwlAxiom[],
  follows: Follows,
): Promise<Justification | undefined> {
  if (!(await follows(axioms))) return undefined
  /** What has to join `given`; halves that are not needed go in one step. */
  const missing = async (
    given: readonly OwlAxiom[],
    candidates: readonly OwlAxiom[],
    isNew: boolean,
  ): Promise<readonly OwlAxiom[]> => {
    if (isNew && (await follows(given))) return []
    if (candidates.length <= 1) return candidates
    const half = candidates.length >> 1
    const first = candidates.slice(0, half)
    const second = candidates.slice(half)
    const fromSecond = await missing([...given, ...first], second, true)
    const fromFirst = await missing([...given, ...fromSecond], first, fromSecond.length > 0)
    return [...fromFirst, ...fromSecond]
  }
  return missing([], axioms, true)
}
