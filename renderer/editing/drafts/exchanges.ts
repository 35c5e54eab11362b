/**
 * What goes from a draft to everybody or back, as the page's events call it. It leaves nothing to save, and the histories of
 * both change in other ways than by a step on top.
 */
type Exchange =
  "draftPublish" | "draftPull" | "draftDiscard" | "draftPrApproved" | "draftPrReverted" | "draftPrReapplied"

const exchanges: ReadonlySet<string> = new Set<Exchange>([
  "draftPublish",
  "draftPull",
  "draftDiscard",
  "draftPrApproved",
  "draftPrReverted",
  "draftPrReapplied",
])

/** Whether a change is one, by the names of what was done. */
export function isExchange(opTypes: readonly string[]): boolean {
  return opTypes.some(type => exchanges.has(type))
}
