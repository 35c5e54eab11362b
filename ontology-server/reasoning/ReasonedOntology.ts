import { setTimeout as wait } from "node:timers/promises"
import type { ReasonerType } from "../../protocol/routes/reasoning.ts"
import type { ClassExpression, Iri, OwlAxiom } from "../owl/axioms.ts"
import { isLogicalAxiom } from "../owl/axioms.ts"
import { sharedSize } from "../owl/countShared.ts"
import { Ontology } from "../owl/Ontology.ts"
import { owl } from "../owl/vocabulary.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { inSlices } from "../timeSlices.ts"
import type { EngineRoom, SharedMind } from "./EngineRoom.ts"
import { findMissing } from "./konclude/findMissing.ts"
import { Inquiry } from "./konclude/Inquiry.ts"
import { isKnownToKonclude, type Konclude, KoncludeError } from "./konclude/Konclude.ts"
import { openEqualities, openStatements } from "./konclude/openStatements.ts"
import { placeWithKonclude } from "./konclude/placeWithKonclude.ts"
import { unknownToKonclude } from "./konclude/unknownToKonclude.ts"
import type { Possibilities } from "./Possibilities.ts"
import { packConclusions } from "./packConclusions.ts"
import type {
  Conclusions,
  QueryAnswer,
  ReasoningEngine,
  ReasoningOptions,
  Relations,
} from "./ReasoningEngine.ts"
import { readThroughImports } from "./readThroughImports.ts"
import { sides } from "./rules/Concepts.ts"
import { TOP } from "./Taxonomy.ts"

/** Milliseconds that the record of an individual waits for an engine that is busy with something else. */
const longestLook = 1000

/** Milliseconds after which worlds are imagined, too, while our engine tries out the cases of a small ontology: mostly it is ready by then. */
const headStart = 500

/** Bytes that any conclusions take beside the memory that threads share. */
const usualSize = 50_000

const manyClasses = 10_000
/** So many statements are decided one by one. */
const few = 20

/** Why conclusions may be missing. */
export type Shortfall =
  /** Axioms that the reasoner cannot take in, and what would. */
  | {
      readonly reason: "leftOut"
      readonly axioms: readonly OwlAxiom[]
      readonly remedy?: "HermiT" | "Konclude" | undefined
    }
  /** Axioms that no reasoner takes in. */
  | { readonly reason: "ignored"; readonly axioms: readonly OwlAxiom[] }
  | { readonly reason: "importsMissing"; readonly imports: readonly Iri[] }
  | { readonly reason: "statedOnly" }
  /** Konclude has not answered everything. */
  | { readonly reason: "notAllAsked" }
  /** The question itself has a part that the engine cannot take in. */
  | { readonly reason: "queryNotUnderstood"; readonly remedy?: "Konclude" | undefined }
  | { readonly reason: "failed"; readonly text: string }

export interface Reasoned {
  readonly conclusions: Conclusions
  /** None when the conclusions are complete. */
  readonly shortfalls: readonly Shortfall[]
  readonly durationMs: number
}

/** Whether an ontology contradicts itself. */
export interface Verdict extends Omit<Reasoned, "conclusions"> {
  readonly isConsistent: boolean
}

type Found = Omit<Reasoned, "durationMs">

/** All cases are tried out while others look for a shorter way. */
interface Trial {
  /** Called when an engine is there for that. */
  readonly begin: () => void
  readonly enough: AbortSignal
}

interface ClassifyOptions extends Pick<ReasoningOptions, "withCases" | "enough"> {
  /** What follows, as others have found out. */
  readonly confirmed?: readonly OwlAxiom[]
}

/** Where a query's expression belongs. */
interface Placement {
  /** What the numbers of the answer mean. */
  readonly conclusions: Conclusions
  /** Missing when the ontology is inconsistent. */
  readonly answer?: QueryAnswer
  readonly shortfalls: readonly Shortfall[]
}

/** Two of the four names stand for the same way to think; none for our engine alone with all cases tried out. */
type Effort = "stated" | "engine" | "cases" | "complete"
const efforts: Readonly<Record<ReasonerType, Effort>> = {
  STRUCTURAL: "stated",
  ELK: "engine",
  HERMIT: "complete",
  FACTPLUSPLUS: "complete",
}

export interface ReasoningTools {
  readonly engines: EngineRoom
  /** Undefined where the program is not installed. */
  readonly konclude: Konclude | undefined
}

/** What conclusions depend on. */
type Premises = Pick<OpenOntology, "ontology" | "imports" | "missingImports">

const known = new WeakMap<Premises, ReasonedOntology>()

/** An open ontology with what follows from it. Results are kept until it or one of its imports changes. */
export class ReasonedOntology {
  readonly #open: Premises
  readonly #tools: ReasoningTools
  readonly #mind: SharedMind
  #kept = new Map<Effort, Reasoned>()
  #version = ""
  /** What the statements mean that only make sense with the imports, at one version. */
  readonly #throughImports = Ontology.of()
  #readVersion = ""

  /** Undefined as long as nobody has asked for conclusions. */
  static of(open: OpenOntology): ReasonedOntology | undefined {
    return known.get(open)
  }

  constructor(open: Premises, tools: ReasoningTools, mind: SharedMind) {
    known.set(open, this)
    this.#open = open
    this.#tools = tools
    this.#mind = mind
  }

  get konclude(): Konclude | undefined {
    return this.#tools.konclude
  }

  /** What was worked out of the ontology as it stands; never waits. */
  kept(type?: ReasonerType): Reasoned | undefined {
    this.#forgetOld()
    if (type) return this.#kept.get(efforts[type])
    return this.#kept.get("complete") ?? this.#kept.get("cases") ?? this.#kept.get("engine")
  }

  reason(type: ReasonerType, signal: AbortSignal): Promise<Reasoned> {
    return this.#reason(efforts[type], signal)
  }

  /** Asks a single question, where the conclusions may take thousands. */
  async checkConsistency(type: ReasonerType, signal: AbortSignal): Promise<Verdict> {
    const effort = efforts[type]
    const { konclude } = this.#tools
    const start = performance.now()
    const verdict = (isConsistent: boolean, shortfalls: readonly Shortfall[]): Verdict => ({
      isConsistent,
      shortfalls,
      durationMs: Math.round(performance.now() - start),
    })
    const known = this.kept(type)
    const isAsked = !known && effort === "complete"
    const { conclusions, shortfalls } = known ?? (await this.#reason(isAsked ? "engine" : effort, signal))
    const { isConsistent, outside } = conclusions
    if (!isAsked || !isConsistent || outside.length === 0) return verdict(isConsistent, shortfalls)
    const canAsk = konclude !== undefined && conclusions.classes.size < manyClasses
    const isPossible = await this.#think(signal, async engine => {
      if (this.#mind.current?.of !== this) await this.#classifyWith(engine, signal, {})
      return engine.isPossible({ signal, isBrief: canAsk })
    })
    if (isPossible !== undefined) return verdict(isPossible, isPossible ? this.#unread(conclusions) : [])
    if (!konclude) {
      const all = await this.#reason(effort, signal)
      return verdict(all.conclusions.isConsistent, all.shortfalls)
    }
    let gaps: readonly Shortfall[]
    try {
      if (!(await konclude.isConsistent(this.#axioms, { signal }))) return verdict(false, [])
      gaps = leftOut(unknownToKonclude(outside, this.#axioms))
    } catch (error) {
      gaps = failure(error, outside)
    }
    const isSure = gaps.length === 0 || (await this.#imagineWorlds(signal)).length > 0
    return verdict(true, [...this.#unread(conclusions), ...(isSure ? [] : gaps)])
  }

  async #reason(effort: Effort, signal: AbortSignal, trial?: Trial): Promise<Reasoned> {
    this.#forgetOld()
    const known = this.#kept.get(effort)
    if (known) return known
    await this.readImports()
    const version = this.#readVersion
    const start = performance.now()
    const { conclusions, shortfalls } = await this.#work(effort, signal, trial)
    const reasoned = {
      conclusions,
      // No axiom that was left out makes good again what contradicts itself.
      shortfalls: conclusions.isConsistent ? [...this.#unread(conclusions), ...shortfalls] : [],
      durationMs: Math.round(performance.now() - start),
    }
    this.#forgetOld()
    // Whoever has asked gets what an edit has overtaken; nobody else does.
    if (this.#version === version) this.#kept.set(effort, reasoned)
    return reasoned
  }

  #work(effort: Effort, signal: AbortSignal, trial?: Trial): Promise<Found> {
    switch (effort) {
      case "stated":
        return this.#followStated(signal)
      case "engine":
        return this.#followRules(signal)
      case "cases":
        return this.#tryCases(signal, trial)
      case "complete":
        return this.#complete(signal)
    }
  }

  async #followStated(signal: AbortSignal): Promise<Found> {
    const conclusions = await this.#tools.engines.lend(undefined, signal, engine =>
      engine.classify(this.ontologies, { signal, statedOnly: true }),
    )
    return { conclusions, shortfalls: [{ reason: "statedOnly" }] }
  }

  async #followRules(signal: AbortSignal): Promise<Found> {
    const conclusions = await this.#classify(signal, {})
    return { conclusions, shortfalls: leftOut(conclusions.outside, "HermiT") }
  }

  async #tryCases(signal: AbortSignal, trial: Trial | undefined): Promise<Found> {
    const conclusions = await this.#think(signal, engine => {
      trial?.begin()
      return this.#classifyWith(engine, signal, { withCases: true, enough: trial?.enough })
    })
    return { conclusions, shortfalls: this.#leftOutOfCases(conclusions) }
  }

  #leftOutOfCases({ outside }: Conclusions): Shortfall[] {
    const canHelp = !this.#tools.konclude && outside.some(isKnownToKonclude)
    return leftOut(outside, canHelp ? "Konclude" : undefined)
  }

  async #complete(signal: AbortSignal): Promise<Found> {
    const isWhole = ({ isConsistent, outside }: Conclusions) => !isConsistent || outside.length === 0
    const { conclusions: first, durationMs } = await this.#reason("engine", signal)
    if (isWhole(first)) return { conclusions: first, shortfalls: [] }
    const needless = new AbortController()
    const needed = AbortSignal.any([signal, needless.signal])
    let begin = () => {}
    const begun = new Promise<void>(resolve => {
      begin = resolve
    })
    const imagined = begun.then(() => this.#imagineWorlds(needed, durationMs < headStart ? headStart : 0))
    const { konclude } = this.#tools
    // What the worlds leave open others know sooner than all cases are tried out: Konclude, unless it had to read too much.
    const canAsk = konclude !== undefined && first.classes.size < manyClasses
    const enough = new AbortController()
    const settled = imagined.then(async worlds => {
      const confirmed = await this.#settle(first, worlds, canAsk ? 0 : few, needed)
      if (confirmed || (canAsk && worlds.length > 0)) enough.abort()
      return confirmed
    })
    settled.catch(() => {})
    const trial = { begin, enough: enough.signal }
    const { conclusions } = await this.#reason("cases", signal, trial).catch(error => {
      needless.abort(error)
      throw error
    })
    begin()
    if (isWhole(conclusions)) {
      needless.abort(new Error("All cases were tried out."))
      return { conclusions, shortfalls: [] }
    }
    const confirmed = await settled
    if (confirmed)
      return {
        conclusions: confirmed.length === 0 ? conclusions : await this.#classify(signal, { confirmed }),
        shortfalls: [],
      }
    if (!konclude) return { conclusions, shortfalls: this.#leftOutOfCases(conclusions) }
    const worlds = await imagined
    try {
      const inquiry = new Inquiry(this.#axioms, konclude, { signal })
      const classify = (confirmed: readonly OwlAxiom[]) => this.#classify(signal, { confirmed })
      const complete = await findMissing(conclusions, this.#axioms, inquiry, classify, worlds)
      const unsure = inquiry.isCut ? [{ reason: "notAllAsked" } as const] : []
      return {
        conclusions: complete,
        shortfalls: [...leftOut(unknownToKonclude(conclusions.outside, this.#axioms)), ...unsure],
      }
    } catch (error) {
      return { conclusions, shortfalls: failure(error, conclusions.outside) }
    }
  }

  /** What follows beyond the conclusions, where the worlds leave no more than so many statements open; undefined where that is not clear. */
  async #settle(
    conclusions: Conclusions,
    worlds: readonly Possibilities[],
    most: number,
    signal: AbortSignal,
  ): Promise<readonly OwlAxiom[] | undefined> {
    if (worlds.length === 0 || openEqualities(conclusions, worlds).length > 0) return undefined
    const open = await inSlices(openStatements(conclusions, worlds, () => true))
    if (open.length === 0) return open
    if (open.length > most) return undefined
    const answers = await this.#askAside(engine => engine.decide(this.ontologies, open, signal), signal)
    return answers && open.filter((_, index) => answers[index])
  }

  /** Some worlds that the axioms allow: what does not hold there does not follow. */
  async #imagineWorlds(signal: AbortSignal, delay = 0): Promise<readonly Possibilities[]> {
    await wait(delay, undefined, { signal })
    const worlds = await Promise.all(
      sides.map(side => this.#askAside(engine => engine.imagine(this.ontologies, side, signal), signal)),
    )
    return worlds.filter(world => world !== undefined)
  }

  /**
   * Has the engine think about this ontology, and then about questions, which nobody else interrupts. After a failure it would work out
   * anew what it had in mind, perhaps more of it than before, and its numbers would mean something else.
   */
  async #think<Answer>(
    signal: AbortSignal | undefined,
    work: (engine: ReasoningEngine) => Promise<Answer>,
  ): Promise<Answer> {
    return this.#tools.engines.lend(this.#mind, signal, async engine => {
      try {
        return await work(engine)
      } catch (error) {
        this.#mind.current = undefined
        throw error
      }
    })
  }

  /** Asks an engine of its own for what only saves work: undefined when that fails. */
  async #askAside<Answer>(
    ask: (engine: ReasoningEngine) => Promise<Answer>,
    signal: AbortSignal,
  ): Promise<Answer | undefined> {
    try {
      return await this.#tools.engines.lend(undefined, signal, ask)
    } catch {
      signal.throwIfAborted()
      return undefined
    }
  }

  #classify(signal: AbortSignal, options: ClassifyOptions): Promise<Conclusions> {
    return this.#think(signal, engine => this.#classifyWith(engine, signal, options))
  }

  async #classifyWith(
    engine: ReasoningEngine,
    signal: AbortSignal | undefined,
    { withCases = false, enough, confirmed = [] }: ClassifyOptions,
  ): Promise<Conclusions> {
    const also = confirmed.length > 0 ? [Ontology.of(confirmed)] : []
    const mind = this.#mind
    mind.current = undefined
    const conclusions = await engine.classify([...this.ontologies, ...also], { signal, withCases, enough })
    mind.current = { of: this, conclusions, isQuick: !withCases && confirmed.length === 0 }
    return conclusions
  }

  /** Where a class expression belongs among the classes, and who belongs to it. */
  async place(expression: ClassExpression, signal: AbortSignal): Promise<Placement> {
    const { conclusions, shortfalls } = await this.#reason("complete", signal)
    if (!conclusions.isConsistent) return { conclusions, shortfalls }
    const group = typeof expression === "string" ? conclusions.classes.groupOf(expression) : undefined
    if (group !== undefined) return { conclusions, answer: placeOfClass(conclusions, group), shortfalls }
    // Konclude can be asked when trying out cases takes long.
    const isBrief = this.#tools.konclude !== undefined
    const { current, answer } = await this.#think(signal, async engine => {
      // It may have thought about something else meanwhile.
      const { current: last } = this.#mind
      const current =
        last?.of === this && !last.isQuick
          ? last.conclusions
          : await this.#classifyWith(engine, signal, { withCases: true })
      return { current, answer: await engine.query(expression, { signal, isBrief }) }
    })
    if (answer.isComplete && current.outside.length === 0) return { conclusions: current, answer, shortfalls }
    // What took too much when it was asked about everything would do so again.
    if (shortfalls.some(({ reason }) => reason === "notAllAsked"))
      return { conclusions: current, answer, shortfalls }
    const { konclude } = this.#tools
    const withGap = (shortfall: Shortfall): Placement => ({
      conclusions: current,
      answer,
      shortfalls: [...shortfalls, shortfall],
    })
    if (!konclude)
      return answer.isComplete
        ? { conclusions: current, answer, shortfalls }
        : withGap({ reason: "queryNotUnderstood", remedy: "Konclude" })
    try {
      const inquiry = new Inquiry(this.#axioms, konclude, { signal })
      const better = await placeWithKonclude(current, answer, expression, inquiry)
      const asked: OwlAxiom = { type: "SubClassOf", subClass: expression, superClass: owl("Thing") }
      const unknown = unknownToKonclude(current.outside, [...this.#axioms, asked])
      return {
        conclusions: current,
        answer: better,
        shortfalls: [
          ...shortfalls.filter(({ reason }) => reason !== "leftOut"),
          ...leftOut(unknown.filter(axiom => axiom !== asked)),
          ...(unknown.includes(asked) ? [{ reason: "queryNotUnderstood" } as const] : []),
          ...(inquiry.isCut ? [{ reason: "notAllAsked" } as const] : []),
        ],
      }
    } catch (error) {
      if (error instanceof KoncludeError) return withGap({ reason: "failed", text: error.message })
      throw error
    }
  }

  /** What an individual is related to, once somebody has had the ontology worked out as it stands. Hardly waits. */
  async relationsOf(individual: Iri): Promise<Relations | undefined> {
    const known = this.kept()
    if (!known?.conclusions.isConsistent) return undefined
    const late = new AbortController()
    const relations = this.#think(late.signal, async engine => {
      // What takes long is only thought about when somebody asks for that.
      const isQuick = known.durationMs < longestLook
      if (this.#mind.current?.of !== this && isQuick)
        await this.#classifyWith(engine, undefined, { withCases: true })
      return this.#mind.current?.of === this ? engine.relations(individual) : undefined
    }).catch(() => undefined)
    const answer = await Promise.race([relations, wait(longestLook, undefined, { ref: false })])
    late.abort()
    return answer
  }

  /** Bytes that the results take, more or less. */
  get size(): number {
    return Array.from(this.#kept.values(), ({ conclusions }) => sizeOf(conclusions)).reduce(
      (sum, size) => sum + size,
      0,
    )
  }

  /** Drops what is kept. */
  forget(): void {
    this.#kept.clear()
  }

  /** The same with the memory that the engine takes. */
  clear(): void {
    this.forget()
    this.#tools.engines.forget(this.#mind)
  }

  /** Before anything is asked about `ontologies`. */
  async readImports(): Promise<void> {
    this.#forgetOld()
    if (this.#readVersion === this.#version) return
    const version = this.#version
    const found = Ontology.of(await inSlices(readThroughImports(this.#stated)))
    // The same ontology each time: the engine then only thinks about what has changed.
    const last = this.#throughImports
    for (const axiom of [...last.axioms()]) if (!found.has(axiom)) last.remove(axiom)
    for (const axiom of found.axioms()) last.add(axiom)
    this.#readVersion = version
  }

  /** The ontology itself, then its imports. */
  get #stated(): Ontology[] {
    return [this.#open.ontology, ...this.#open.imports.map(({ ontology }) => ontology)]
  }

  get ontologies(): Ontology[] {
    return this.#throughImports.size === 0 ? this.#stated : [...this.#stated, this.#throughImports]
  }

  /** The statements that count, to be gone through again and again. */
  get #axioms(): Iterable<OwlAxiom> {
    const ontologies = this.ontologies
    return {
      *[Symbol.iterator]() {
        for (const ontology of ontologies)
          for (const axiom of ontology.axioms()) if (isLogicalAxiom(axiom)) yield axiom
      },
    }
  }

  /** What counts for none of the reasoners. */
  #unread({ ignored }: Conclusions): Shortfall[] {
    const { missingImports: imports } = this.#open
    return [
      ...(imports.length > 0 ? [{ reason: "importsMissing", imports } as const] : []),
      ...(ignored.length > 0 ? [{ reason: "ignored", axioms: ignored } as const] : []),
    ]
  }

  #forgetOld(): void {
    const version = [
      ...this.#stated.map(ontology => `${numberOf(ontology)}.${ontology.revision}`),
      ...this.#open.missingImports,
    ].join()
    if (version === this.#version) return
    this.#version = version
    this.#kept.clear()
  }
}

const sizes = new WeakMap<Conclusions, number>()

function sizeOf(conclusions: Conclusions): number {
  const size = sizes.get(conclusions) ?? usualSize + sharedSize(packConclusions(conclusions))
  sizes.set(conclusions, size)
  return size
}

/** A class that has a name has its place already. */
function placeOfClass({ classes, individuals }: Conclusions, group: number): QueryAnswer {
  const below = classes.descendants(group)
  const instances: number[] = []
  const directInstances: number[] = []
  for (let number = 0; number < individuals.size; number++) {
    const types = individuals.directTypes(number)
    const isBelow = types.some(type => type !== group && below.has(type))
    if (!isBelow && !types.includes(group) && group !== TOP) continue
    instances.push(number)
    if (!isBelow) directInstances.push(number)
  }
  return {
    equivalent: group,
    directSuperclasses: classes.parents(group),
    directSubclasses: classes.children(group),
    instances: Int32Array.from(instances),
    directInstances: Int32Array.from(directInstances),
    isComplete: true,
  }
}

const numbers = new WeakMap<Ontology, number>()
let lastNumber = 0

/** Tells ontologies apart without keeping them. */
function numberOf(ontology: Ontology): number {
  const number = numbers.get(ontology) ?? ++lastNumber
  numbers.set(ontology, number)
  return number
}

function leftOut(axioms: readonly OwlAxiom[], remedy?: "HermiT" | "Konclude"): Shortfall[] {
  return axioms.length === 0 ? [] : [{ reason: "leftOut", axioms, remedy }]
}

/** What is missing when Konclude gave no answer. */
function failure(error: unknown, outside: readonly OwlAxiom[]): Shortfall[] {
  if (!(error instanceof KoncludeError)) throw error
  return [...leftOut(outside), { reason: "failed", text: error.message }]
}
