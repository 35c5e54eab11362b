import { isOverlayUp } from "../model/files/loadingMarks.ts"
import type { EditorScreenModel } from "../model/types.ts"

/** The names of what is still loading; none while the overlay speaks for all of it. */
export function loadingSections(model: EditorScreenModel): readonly string[] {
  if (isOverlayUp(model) || model.pendingImportProjectId !== null) return []
  const sections: readonly (readonly [name: string, isLoading: boolean])[] = [
    ["classes", model.isLoadingClasses],
    ["ontology metadata", model.isLoadingMetadata && model.activeEditorTab !== "Entities"],
    ["properties", model.isLoadingProperties],
    ["individuals", model.isLoadingIndividuals],
    ["annotation properties", model.isLoadingAnnotationProperties],
    ["datatypes", model.isLoadingDatatypes],
  ]
  return sections.filter(([, isLoading]) => isLoading).map(([name]) => name)
}
