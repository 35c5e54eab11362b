/*
 * Tells the user that the individuals list was cut, when no search is on, the list has reached its
 * limit and the metadata gives a larger total.
 */
import { useEditorScreen } from "../model/EditorScreenContext.ts"
import { individualsListed } from "../model/trees/entityLists.ts"

/** Below a list that ends at its limit. */
export function UnlistedIndividuals() {
  const { isShown, total } = useEditorScreen(({ entitiesTab, shownSearch, individuals, metadata }) => ({
    isShown: entitiesTab === "Individuals" && !shownSearch && individuals.length >= individualsListed,
    total: Number(metadata?.individualCount),
  }))
  // Written as a negated "greater than" because missing metadata makes `total` NaN: the comparison
  // is then false and the note stays away, where `total <= individualsListed` would let it
  // through.
  if (!isShown || !(total > individualsListed)) return null
  return (
    <p className="border-t border-line px-3 py-1 text-sm text-muted">
      {individualsListed.toLocaleString()} of {total.toLocaleString()} individuals are listed. Search finds
      the others.
    </p>
  )
}
