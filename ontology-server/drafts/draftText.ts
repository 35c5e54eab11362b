import { findUndeclared, textFor } from "../texts/changeText.ts"
import type { EditedText } from "../texts/EditedText.ts"
import { inSlices } from "../timeSlices.ts"
import type { Draft } from "./Draft.ts"

/** The source of a private draft, in the format of the shared file: that file's text with what the draft says, comments included. */
export async function draftText(draft: Draft, begin: () => void): Promise<EditedText> {
  const { format, ontology, base } = draft
  const { text, since } = await base.shared.storedText()
  const undeclared = await findUndeclared(text, format, declaredBy(draft))
  const withDeclarations = (changed: ReadonlySet<number>) => {
    const declared = undeclared.map(declaration => ontology.table.intern(declaration))
    return new Set([...changed, ...declared.filter(each => ontology.isStated(each))])
  }
  const { mine, theirs } = base
  if (mine.size === 0 || theirs.size === 0)
    return textFor(text, format, () => {
      begin()
      const changed = differing(since.changed, [...base.mine, ...base.theirs])
      return { ontology, changed: withDeclarations(changed) }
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
    return { ontology, changed: withDeclarations(differing(own, sinceNow.changed)) }
  })
}

/** What its steps declare that the shared ontology has already, maybe without saying so in its text. */
function declaredBy({ history, base: { steps } }: Draft) {
  return history
    .nextUndos(Number.POSITIVE_INFINITY)
    .flatMap(({ set, undone }) =>
      set.parts.flatMap(({ declares = [] }, part) =>
        undone.has(part) || steps.isForgotten(set.id, part) ? [] : declares,
      ),
    )
}

/** In a table that all share, what differs twice is the same again. */
function differing(one: Iterable<number>, other: Iterable<number>): ReadonlySet<number> {
  const changed = new Set(one)
  for (const axiom of other) if (!changed.delete(axiom)) changed.add(axiom)
  return changed
}
