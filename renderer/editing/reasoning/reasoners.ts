import type { ReasonerType } from "../../../protocol/routes/reasoning.ts"

/** The reasoners that the server offers, by the name that users choose. */
export const reasonerTypeByName = {
  HermiT: "HERMIT",
  ELK: "ELK",
  "JFact (FaCT++ port)": "FACTPLUSPLUS",
  Structural: "STRUCTURAL",
} as const satisfies Record<string, ReasonerType>

const byName: ReadonlyMap<string, ReasonerType> = new Map(Object.entries(reasonerTypeByName))

export const reasonerChoices: readonly string[] = [...byName.keys()]

/** Takes a display name or a code; anything else means HermiT. */
export function normalizeReasonerType(reasoner: string | null | undefined): ReasonerType {
  const code = reasoner?.toUpperCase()
  return byName.get(reasoner ?? "") ?? [...byName.values()].find(type => type === code) ?? "HERMIT"
}

const slowReasoners = ["HERMIT", "FACTPLUSPLUS", "FACT++", "JFACT"]
const slownessTexts = ["timed out", "too complex", "took too long"]

const configuredLimit = Number(import.meta.env.VITE_HERMIT_LARGE_ONTOLOGY_AXIOMS)
export const hermitAxiomLimit =
  Number.isFinite(configuredLimit) && configuredLimit > 0 ? configuredLimit : 50_000

function codeOf(reasoner: string): string {
  return byName.get(reasoner.trim()) ?? reasoner.trim().toUpperCase()
}

function isSlow(reasoner: string): boolean {
  return slowReasoners.includes(codeOf(reasoner))
}

/** What to know while a reasoner is at work for minutes. */
export function longRunAdvice(reasoner: string, minutes: number): string {
  const time = minutes === 1 ? "a minute" : `${minutes} minutes`
  const way = isSlow(reasoner) ? " ELK answers within seconds, but it supports fewer OWL constructs." : ""
  return `${reasoner} has been at work for ${time}.${way}`
}

/** What to try after a reasoner gave up on a large ontology. */
export function slowReasonerAdvice(reasoner: string, errorText: string): string | null {
  const text = errorText.toLowerCase()
  return isSlow(reasoner) && slownessTexts.some(sign => text.includes(sign))
    ? `${reasoner} can be very slow on large ontologies. ELK is much faster on them, but it supports fewer OWL constructs.`
    : null
}

/** What to consider before HermiT starts on a large ontology. */
export function hermitSizeAdvice(
  reasoner: string,
  axiomCount: number | null | undefined,
  limit = hermitAxiomLimit,
): string | null {
  const isLarge = typeof axiomCount === "number" && Number.isFinite(axiomCount) && axiomCount > limit
  return isLarge && codeOf(reasoner) === "HERMIT"
    ? `This ontology has ${axiomCount.toLocaleString("en-US")} axioms and HermiT can take many minutes on one this size. ELK is much faster, but it supports fewer OWL constructs.`
    : null
}
