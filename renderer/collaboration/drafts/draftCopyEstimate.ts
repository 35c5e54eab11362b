const estimates: readonly (readonly [below: number, text: string])[] = [
  [5_000, "a few seconds"],
  [50_000, "about 10–30 seconds"],
  [200_000, "about a minute"],
]

/** How long it takes to copy an ontology of so many triples. */
export function draftCopyEstimate(tripleCount: number): string {
  return estimates.find(([below]) => tripleCount < below)?.[1] ?? "a few minutes"
}
