/*
 * Tells the user that the reasoner added nothing, once its result is loaded and current, either
 * because the model says so or because no listed individual has an inferred type.
 */
import { useEditorScreen } from "../model/EditorScreenContext.ts"
import { viewModeOf } from "../model/trees/hierarchySources.ts"
import type { EditorScreenModel } from "../model/types.ts"

/** Below an inferred tree or list that shows no more than the asserted one. */
export function NothingInferred() {
  const isShown = useEditorScreen(
    model =>
      viewModeOf(model) === "inferred" &&
      !model.isReasonerLoading &&
      !model.isReasonerOutdated &&
      (model.isNothingNew || areTypesStated(model)),
  )
  return isShown ? (
    <p role="status" className="border-t border-line px-3 py-1 text-sm text-muted">
      The reasoner adds nothing here.
    </p>
  ) : null
}

/**
 * Holds for a non-empty list on the Individuals tab in which no entry has an inferred type. An
 * entry without `inferredTypes` counts as having none, and an empty list gives false.
 */
function areTypesStated({ entitiesTab, inferredIndividuals: individuals }: EditorScreenModel): boolean {
  const hasTypes = individuals.some(({ inferredTypes = [] }) => inferredTypes.length > 0)
  return entitiesTab === "Individuals" && individuals.length > 0 && !hasTypes
}
