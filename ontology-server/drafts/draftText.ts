import { textFor } from "../texts/changeText.ts"
import type { EditedText } from "../texts/EditedText.ts"
import { inSlices } from "../timeSlices.ts"
import type { Draft } from "./Draft.ts"

/** The source of a private draft, in the format of the shared file: that file's text with what the draft says, comments included. */
export async function draftText({ format, ontology, base }: Draft, begin: () => void): Promise<EditedText> {
  const { text, since } = await base.shared.storedText()
  const { mine, theirs } = base
  if (mine.size === 0 || theirs.size === 0)
    return textFor(text, format, () => {
      begin()
      return { ontology, changed: differing(since.changed, [...base.mine, ...base.theirs]) }
    })
  // First what the draft does not know of others, then its own changes: in one, a class that others have added could be taken for the
  // former name of a new one here.
  const unknown = differing(since.changed, theirs)
  const own = new Set(mine)
  const known = ontology.copy()
  const sinceNow = ontology.changesFromNow()
  await inSlices(known.toggle(own))
  const before = await textFor(text, format, () => ({ ontology: known, changed: unknown }))
  return textFor(await before.joined(), format, () => {
    begin()
    return { ontology, changed: differing(own, sinceNow.changed) }
  })
}

/** In a table that all share, what differs twice is the same again. */
function differing(one: Iterable<number>, other: Iterable<number>): ReadonlySet<number> {
  const changed = new Set(one)
  for (const axiom of other) if (!changed.delete(axiom)) changed.add(axiom)
  return changed
}
