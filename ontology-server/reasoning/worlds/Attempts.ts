import { Efforts } from "./Efforts.ts"
import type { Exclusions } from "./Exclusions.ts"
import type { Case, Cases, Scene } from "./Scene.ts"

/** A choice between cases, of which one is tried out. */
interface Choice<Progress> extends Cases {
  /** How many events there were before the next case, and how far they had been followed up. */
  events: number
  readonly progress: Progress
  next: number
  /** The choices behind it and behind the failures so far. */
  failures: number
}

/** More do not count: what fails for some things may be right for the next one. */
const mostFailures = 3

/** Tries out cases, one after the other. Each choice has a number: its place among those that are still open. */
export class Attempts<Progress extends object> {
  /** What individuals should not belong to, where there is a choice. */
  unwanted: ReadonlyMap<number, ReadonlySet<number>> = new Map()
  readonly #scene: Scene
  readonly #exclusions: Exclusions
  readonly #efforts: Efforts
  readonly #choices: Choice<Progress>[] = []
  #kept = 0
  /** How often a concept was tried out in vain. */
  readonly #failures = new Map<number, number>()

  constructor(scene: Scene, exclusions: Exclusions) {
    this.#scene = scene
    this.#exclusions = exclusions
    this.#efforts = new Efforts(scene)
  }

  /** How many events there were before the first choice; undefined when there is none. */
  get firstChoice(): number | undefined {
    return this.#choices[0]?.events
  }

  /** How many choices are open. */
  get count(): number {
    return this.#choices.length
  }

  /** Begins anew, with the first choices as they are: nobody goes back to them. */
  restart(kept = 0): void {
    this.#choices.length = kept
    this.#kept = kept
    this.#failures.clear()
  }

  choose({ cases, behind }: Cases, progress: Progress): void {
    let all = behind
    const possible = cases.filter(each => {
      if (!("concept" in each)) return true
      const denial = this.#exclusions.denial(this.#scene.world.things[each.thing]!, each.concept)
      if (denial !== undefined) all = this.#scene.choices.union(all, denial)
      return denial === undefined
    })
    const doubts = new Map(possible.map(each => [each, possible.length > 1 ? this.#doubtAbout(each) : 0]))
    this.#choices.push({
      cases: possible.sort((one, other) => doubts.get(one)! - doubts.get(other)!),
      behind: all,
      failures: all,
      events: this.#scene.world.events.length,
      progress: { ...progress },
      next: 0,
    })
    this.#tryNext()
  }

  /** What is unwanted, has failed or asks for much comes last. */
  #doubtAbout(each: Case): number {
    if (!("concept" in each)) return 1
    // Individuals are the first things.
    const individual = this.#scene.terms.individuals[each.thing] ?? -1
    if (this.unwanted.get(individual)?.has(each.concept)) return 1_000_000
    const failures = Math.min(this.#failures.get(each.concept) ?? 0, mostFailures)
    return failures + this.#efforts.of(this.#scene.world.things[each.thing]!, each.concept)
  }

  /** Tries out the next case of the latest choice. The last one is no choice any more. */
  #tryNext(): void {
    const { choices, world } = this.#scene
    const level = this.#choices.length - 1
    const choice = this.#choices[level]!
    const each = choice.cases[choice.next++]
    const isLast = choice.next >= choice.cases.length
    const behind = isLast ? choice.failures : choices.with(choice.behind, level)
    if (isLast) this.#choices.pop()
    if (!each) world.clash = behind
    else if ("concept" in each) world.hold(each.thing, each.concept, behind)
    else world.join(each.one, each.other, behind)
  }

  /**
   * Goes back to the latest choice that has led to the contradiction, and on with its next case. Gives how far events had been followed
   * up then; undefined when there is no such choice.
   */
  retreat(): Progress | undefined {
    const { choices, world } = this.#scene
    const { clash } = world
    const level = choices.latest(clash)
    const choice = this.#choices[level]
    if (!choice || level < this.#kept) return undefined
    this.#choices.length = level + 1
    const reasons = choices.rest(clash)
    choice.failures = choices.union(choice.failures, reasons)
    world.undo(choice.events)
    const failed = choice.cases[choice.next - 1]!
    if ("concept" in failed) {
      world.deny(failed.thing, failed.concept, reasons)
      this.#failures.set(failed.concept, (this.#failures.get(failed.concept) ?? 0) + 1)
    }
    choice.events = world.events.length
    this.#tryNext()
    return { ...choice.progress }
  }
}
