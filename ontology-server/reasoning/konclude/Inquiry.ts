import type { ClassExpression, Iri, OwlAxiom } from "../../owl/axioms.ts"
import { Ontology } from "../../owl/Ontology.ts"
import { BOTTOM, type Taxonomy, TOP } from "../Taxonomy.ts"
import { type Contradiction, contradictionOf } from "./contradictionOf.ts"
import { joined, type Konclude, type KoncludeOptions, NoAnswerError, TooMuchMemoryError } from "./Konclude.ts"

/** More of them would take a program of hundreds of megabytes some minutes. */
export const mostQuestions = 100_000
/** Milliseconds of processor time for everything that is asked. */
const patience = 90_000
/** What a question counts for that takes too much memory: the next ones are likely to do so, too. */
const costOfMemory = 15_000

/** What is asked about one thing: for which groups of a taxonomy a statement follows. */
export interface Search {
  readonly taxonomy: Taxonomy
  readonly direction: "down" | "up"
  /** Groups for which it follows; the search adds what it finds. */
  readonly found: Set<number>
  readonly statement: (name: Iri) => OwlAxiom
  /** Saves questions whose answer is no. */
  readonly isExcluded?: (group: number) => boolean
}

interface Question {
  readonly statement: OwlAxiom
  readonly contradiction: Contradiction
  /** What the statement is about: one exception may contradict all statements about the same thing. */
  readonly subject: string
}

/** How many of some statements are expected to follow; "some" when it is known that there cannot be exceptions to all. */
type Expected = "all" | "some" | "none"

/**
 * Finds out which statements follow from some axioms. Konclude is reliable when it is asked whether axioms contradict each other, so
 * it is told of exceptions to the statements. When there can be an exception to each, none follows; when something that is an
 * exception to any of them cannot exist, all do. One call answers thousands of questions in this way, and groups with both
 * kinds of answer are halved.
 */
export class Inquiry {
  /** What was confirmed. */
  readonly confirmed: OwlAxiom[] = []
  /** Some questions got no answer, because there were too many or they took too long. */
  isCut = false
  readonly #axioms: Iterable<OwlAxiom>
  readonly #konclude: Konclude
  readonly #options: KoncludeOptions
  #left = patience

  constructor(axioms: Iterable<OwlAxiom>, konclude: Konclude, options: KoncludeOptions) {
    this.#axioms = axioms
    this.#konclude = konclude
    this.#options = options
  }

  /** Undefined for a kind of statement that cannot be asked about, and when there was no answer in time. */
  async follows(statement: OwlAxiom): Promise<boolean | undefined> {
    const [question] = questionsAbout([statement])
    if (!question) return undefined
    const canBeFalse = await this.#canExist(exceptionsTo([question]), true)
    return canBeFalse === undefined ? undefined : !canBeFalse
  }

  /** Whether there can be exceptions to all statements at once, together with something else. */
  async noneFollows(statements: readonly OwlAxiom[], claims: readonly OwlAxiom[] = []): Promise<boolean> {
    if (statements.length > mostQuestions) return false
    if (statements.length + claims.length === 0) return true
    return (await this.#canExist([...exceptionsTo(questionsAbout(statements)), ...claims], false)) === true
  }

  /** Those that follow. */
  async whichFollow(
    statements: readonly OwlAxiom[],
    expected: Expected = "none",
  ): Promise<ReadonlySet<OwlAxiom>> {
    if (statements.length > mostQuestions) {
      this.isCut = true
      return new Set()
    }
    const found = await this.#whichFollow(questionsAbout(statements), expected)
    this.confirmed.push(...found)
    return new Set(found)
  }

  async #whichFollow(questions: readonly Question[], expected: Expected): Promise<OwlAxiom[]> {
    if (questions.length === 0) return []
    const isLast = questions.length === 1
    if (expected === "some" && !isLast) return this.#whichOfHalves(questions, "none")
    const areLikely = expected === "all"
    const canExist = await this.#canExist(
      areLikely ? anyExceptionTo(questions) : exceptionsTo(questions),
      isLast,
    )
    if (areLikely && canExist === false) return questions.map(({ statement }) => statement)
    if (!areLikely && canExist) return []
    if (isLast) {
      if (canExist === undefined) this.isCut = true
      return canExist === false ? questions.map(({ statement }) => statement) : []
    }
    return this.#whichOfHalves(questions, expected)
  }

  async #whichOfHalves(questions: readonly Question[], expected: Expected): Promise<OwlAxiom[]> {
    const half = questions.length >> 1
    const halves = [questions.slice(0, half), questions.slice(half)]
    return (await Promise.all(halves.map(each => this.#whichFollow(each, expected)))).flat()
  }

  /** What Konclude itself says of classes and individuals; nothing when that takes too long. */
  async proposed(signal: AbortSignal): Promise<Ontology> {
    const { signal: ended = signal, ...options } = this.#options
    const either = AbortSignal.any([signal, ended])
    return this.#konclude
      .propose(this.#axioms, { ...this.#limited(3), ...options, signal: either })
      .catch(error => {
        if (error instanceof NoAnswerError) return new Ontology()
        throw error
      })
  }

  /** For one call: a part of what is left. */
  #limited(parts: number): KoncludeOptions {
    const onEnd = (used: number) => {
      this.#left -= used
    }
    return { timeLimit: Math.max(this.#left, 0) / parts, onEnd }
  }

  /** Undefined when there was no answer in time. */
  async #canExist(claims: readonly OwlAxiom[], isLast: boolean): Promise<boolean | undefined> {
    if (this.#left <= 0) return undefined
    // Smaller groups may be easier.
    const limits = this.#limited(isLast ? 1 : 3)
    return this.#konclude
      .isConsistent(joined(this.#axioms, claims), { ...limits, ...this.#options })
      .catch(error => {
        if (error instanceof TooMuchMemoryError) this.#left -= costOfMemory
        if (error instanceof NoAnswerError) return undefined
        throw error
      })
  }

  /**
   * What lies below a class lies below everything above that, so whoever searches downwards asks about a group only when
   * the answer was yes for all groups above it. Upwards it is the other way round.
   */
  async search(searches: readonly Search[]): Promise<void> {
    let open = searches
    while (open.length > 0 && !this.isCut) {
      const questions = open.flatMap(nextQuestions)
      const found = await this.whichFollow(questions.map(({ statement }) => statement))
      const isFurther = new Set<Search>()
      for (const { search, group, statement } of questions) {
        if (!found.has(statement)) continue
        search.found.add(group)
        isFurther.add(search)
      }
      open = [...isFurther]
    }
  }
}

/** What to ask next, with the group that each question is about. */
export function nextQuestions(search: Search) {
  const { taxonomy, direction, found, isExcluded } = search
  const isDown = direction === "down"
  const next = (group: number) => (isDown ? taxonomy.children(group) : taxonomy.parents(group))
  const before = (group: number) => (isDown ? taxonomy.parents(group) : taxonomy.children(group))
  const candidates = new Set([...found].flatMap(group => [...next(group)]))
  return [...candidates]
    .filter(
      group =>
        group !== TOP &&
        group !== BOTTOM &&
        !found.has(group) &&
        !isExcluded?.(group) &&
        before(group).every(each => found.has(each)),
    )
    .map(group => ({ search, group, statement: search.statement(taxonomy.members(group)[0]!) }))
}

/**
 * In the order of what is said of the subjects: of "everybody is a man or a woman" neither follows for anybody, but there can be no
 * exception to both, so questions about the one and about the other should end up in different halves.
 */
function questionsAbout(statements: readonly OwlAxiom[]): Question[] {
  const subjects = new Map<string, string>()
  const said = new Map<string, OwlAxiom[]>()
  for (const statement of statements) {
    const what = saidBy(statement)
    const others = said.get(what)
    if (others) others.push(statement)
    else said.set(what, [statement])
  }
  return [...said.values()].flat().flatMap((statement, index) => {
    const key = subjectOf(statement) ?? `${index}`
    const subject = subjects.get(key) ?? `${subjects.size}`
    subjects.set(key, subject)
    const contradiction = contradictionOf(statement, subject)
    return contradiction ? [{ statement, contradiction, subject }] : []
  })
}

function saidBy(statement: OwlAxiom): string {
  if (statement.type === "SubClassOf") return JSON.stringify(statement.superClass)
  return statement.type === "ClassAssertion" ? JSON.stringify(statement.class) : statement.type
}

function subjectOf(statement: OwlAxiom): string | undefined {
  switch (statement.type) {
    case "SubClassOf":
      return JSON.stringify(statement.subClass)
    case "ClassAssertion":
      return `individual ${statement.individual}`
    case "SubObjectPropertyOf":
      return `property ${JSON.stringify(statement.subProperty)}`
    default:
      return undefined
  }
}

/** Says that there is an exception to each statement. */
function exceptionsTo(questions: readonly Question[]): OwlAxiom[] {
  /** What individuals must not belong to. */
  const denied = new Map<Iri, ClassExpression[]>()
  const others: OwlAxiom[] = questions.flatMap(({ statement, contradiction, subject }) => {
    if (statement.type !== "ClassAssertion")
      return [
        ...contradiction.axioms,
        {
          type: "ClassAssertion",
          class: eitherOf(contradiction.classes),
          individual: `urn:question:exception-${subject}`,
        },
      ]
    const known = denied.get(statement.individual)
    if (known) known.push(statement.class)
    else denied.set(statement.individual, [statement.class])
    return []
  })
  // Said of an individual itself, and at once, it is answered ten times as fast.
  const claims = [...denied].map(
    ([individual, classes]): OwlAxiom => ({
      type: "ClassAssertion",
      class: { type: "ObjectComplementOf", operand: eitherOf(classes) },
      individual,
    }),
  )
  return [...others, ...claims]
}

/** Says that there is an exception to one of the statements at least. */
function anyExceptionTo(questions: readonly Question[]): OwlAxiom[] {
  const exceptions = questions.flatMap(({ contradiction }) => contradiction.classes)
  return [
    ...questions.flatMap(({ contradiction }) => contradiction.axioms),
    { type: "ClassAssertion", class: eitherOf(exceptions), individual: "urn:question:exception" },
  ]
}

function eitherOf(classes: readonly ClassExpression[]): ClassExpression {
  const [only, ...others] = classes
  return only !== undefined && others.length === 0 ? only : { type: "ObjectUnionOf", operands: classes }
}
