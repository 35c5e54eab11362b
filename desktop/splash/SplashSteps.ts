/*
 * Turns the progress lines of a start into step states, a percentage and short texts, without
 * touching the page. A line goes through route to the first rule that matches, and that rule calls
 * the step methods. Steps advance by their place in ORDER, while ticks move the bar within the
 * backend step. Callers read the public fields afterwards.
 */
import { backendMilestones, startPhrases } from "../startPhrases.ts"

/** The steps of a start in their order; each moves the bar at least to its base percentage. */
export const ORDER = ["java", "database", "backend", "ready"] as const
export type StepKey = (typeof ORDER)[number]

/**
 * Applied when a step begins, not when it ends: a finished Java check still stands at 5. The bar
 * is therefore full as soon as "ready" becomes active.
 */
export const BASE_PCT: Readonly<Record<StepKey, number>> = { java: 5, database: 15, backend: 30, ready: 100 }

export const BACKEND_MESSAGES = [
  "Loading ontology engine…",
  "Preparing reasoner…",
  "Setting up plugins…",
  "Warming up your workspace…",
  "Almost there…",
] as const

type StepState = "pending" | "active" | "done"

/** How far the start is, learnt from the texts of its progress lines. */
export class SplashSteps {
  readonly states: Record<StepKey, StepState> = {
    java: "pending",
    database: "pending",
    backend: "pending",
    ready: "pending",
  }
  percent = 2
  phase = "Starting up…"
  backendDetail = ""
  /**
   * Index in ORDER of the furthest step begun; -1 before the first.
   */
  #current = -1
  #backendTicks = 0

  /** The steps only move forward. */
  activateStep(key: StepKey): void {
    const index = ORDER.indexOf(key)
    // Equality counts too, so a repeated line cannot turn a finished step active again.
    if (index <= this.#current) return
    // An installation need not have them all.
    for (const earlier of ORDER.slice(0, index)) this.states[earlier] = "done"
    this.#current = index
    this.states[key] = "active"
    this.percent = BASE_PCT[key]
  }

  completeStep(key: StepKey): void {
    // Marks the earlier steps as done and moves the bar if this step was never begun; otherwise it
    // changes nothing.
    this.activateStep(key)
    this.states[key] = "done"
  }

  /** The ontology server gives signs of life but no figure, so the bar creeps. */
  nudgeBackend(): void {
    this.#backendTicks++
    // The first tick gives 36, the ninth 84, and from the tenth on it stays at 88, short of a full
    // bar.
    this.percent = Math.min(88, BASE_PCT.backend + 6 * this.#backendTicks)
    // Tick 1 takes the first message, tick 5 and all later ones the fifth.
    this.backendDetail = BACKEND_MESSAGES[Math.min(this.#backendTicks, BACKEND_MESSAGES.length) - 1] ?? ""
  }

  route(message: string): void {
    const text = message.toLowerCase()
    // A line that no rule matches leaves everything as it is.
    rules.find(({ matches }) => matches(text))?.act(this)
  }
}

interface Rule {
  readonly matches: (text: string) => boolean
  readonly act: (steps: SplashSteps) => void
}

/** The first rule that matches counts. */
const rules: readonly Rule[] = [
  { matches: containing(startPhrases.checkingJava), act: steps => steps.activateStep("java") },
  {
    // Two separate parts, because the version stands between them, as in "Java 17.0.9 detected".
    matches: text => text.includes("java") && text.includes("detected"),
    act: steps => steps.completeStep("java"),
  },
  {
    matches: containing(startPhrases.withoutBackend, "skipping bundled service startup"),
    act: steps => {
      for (const key of ["java", "database", "backend"] as const) steps.completeStep(key)
      steps.activateStep("ready")
    },
  },
  { matches: containing(startPhrases.startingDatabase), act: steps => steps.activateStep("database") },
  { matches: containing(startPhrases.databaseReady), act: steps => steps.completeStep("database") },
  {
    matches: containing(startPhrases.startingBackend),
    act: steps => {
      steps.activateStep("backend")
      steps.backendDetail = BACKEND_MESSAGES[0]
    },
  },
  {
    matches: containing(startPhrases.backendStillStarting, ...backendMilestones),
    // A milestone counts as one tick, just like a line that says the backend is still starting.
    act: steps => steps.nudgeBackend(),
  },
  {
    matches: containing(startPhrases.backendReady),
    act: steps => {
      steps.completeStep("backend")
      steps.activateStep("ready")
      steps.phase = "Opening your workspace…"
    },
  },
  {
    matches: containing(startPhrases.proxyReady),
    act: steps => {
      steps.completeStep("ready")
      // Set outright, since activateStep leaves the percentage alone when "ready" is already
      // active.
      steps.percent = 100
      steps.phase = "Ready"
    },
  },
]

function containing(...parts: readonly string[]): (text: string) => boolean {
  // Only the phrases are put in lower case here; the text must arrive so, as route sees to.
  return text => parts.some(part => text.includes(part.toLowerCase()))
}
