import type { EditorScreenModel } from "../types.ts"

/** While a file is being opened its loader fills the trees; refreshes would only get in its way. */
export function isFileOpenInProgress(model: EditorScreenModel): boolean {
  const isFileChosenOnly =
    model.parentProjectId !== null &&
    model.currentFileId !== null &&
    model.currentProjectId === model.parentProjectId
  return model.fileLoadInFlight || isFileChosenOnly
}
