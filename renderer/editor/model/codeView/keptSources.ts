import { isDraftRequestMode } from "../../../editing/drafts/draftRequests.ts"
import type { ScreenEffect } from "../effects.ts"
import type { EditorScreenModel } from "../types.ts"

type KeptSource = Pick<
  EditorScreenModel,
  "codeViewContent" | "codeViewBase" | "codeViewFormat" | "codeViewSourceVersion"
>

/** Edited texts of ontologies that the screen has left without a question, such as for a page of help. */
const kept = new Map<string, KeptSource>()

function keyOf(projectId: string | null, isDraft: boolean): string {
  return `${projectId} ${isDraft}`
}

function keep(model: EditorScreenModel): void {
  const { codeViewContent, codeViewBase, codeViewFormat, codeViewSourceVersion } = model
  if (!model.hasUnsavedCodeViewChanges) return
  kept.set(keyOf(model.currentProjectId, model.isCodeViewDraft), {
    codeViewContent,
    codeViewBase,
    codeViewFormat,
    codeViewSourceVersion,
  })
}

/** The text that was left behind in an ontology, once. */
export function takeKeptSource(projectId: string): KeptSource | undefined {
  const key = keyOf(projectId, isDraftRequestMode())
  const source = kept.get(key)
  kept.delete(key)
  return source
}

export const keepingSources: ScreenEffect = {
  reads: () => [],
  run(_model, store) {
    const unsubscribe = store.subscribe((model, former) => {
      if (model.currentProjectId !== former.currentProjectId) keep(former)
    })
    return () => {
      unsubscribe()
      keep(store.getState())
    }
  },
}
