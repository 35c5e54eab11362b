import { sharedCopy } from "../../core/ontologyCopy.ts"
import type { EditorScreenStore } from "./createEditorScreenStore.ts"

/** For tests: turns the screen to an ontology as everybody sees it, without reading it. */
export function showOntology({ getState, setState }: EditorScreenStore, projectId: string): void {
  getState().setCurrentProjectId(projectId)
  setState({ copy: sharedCopy(projectId) })
}
