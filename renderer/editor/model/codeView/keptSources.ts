import { isDesktopApp } from "../../../core/hostEnvironment.ts"
import { isDraftRequestMode } from "../../../editing/drafts/draftRequests.ts"
import type { ScreenEffect } from "../effects.ts"
import type { EditorScreenModel } from "../types.ts"

type KeptSource = Pick<
  EditorScreenModel,
  "codeViewContent" | "codeViewBase" | "codeViewFormat" | "codeViewSourceVersion"
>

/** Edited texts that the screen has left without a question, such as for a page of help or for a private draft. */
const kept = new Map<string, KeptSource>()
let isEditedTextShown = false
let isWarning = false

function keyOf(projectId: string | null, isDraft: boolean): string {
  return `${projectId} ${isDraft}`
}

/** Keeps the text for the next time that this version of the ontology is shown. */
export function keepUnsavedSource(model: EditorScreenModel): void {
  const { codeViewContent, codeViewBase, codeViewFormat, codeViewSourceVersion } = model
  if (!model.hasUnsavedCodeViewChanges) return
  const source = { codeViewContent, codeViewBase, codeViewFormat, codeViewSourceVersion }
  kept.set(keyOf(model.currentProjectId, model.isCodeViewDraft), source)
  warnBeforeLoss()
}

/** The text that was left behind in an ontology, once. */
export function takeKeptSource(projectId: string): KeptSource | undefined {
  const key = keyOf(projectId, isDraftRequestMode())
  const source = kept.get(key)
  kept.delete(key)
  return source
}

/** No server knows of edited source text: whoever closes the window is asked. */
function warnBeforeLoss(): void {
  const isUnsaved = isEditedTextShown || kept.size > 0
  if (isUnsaved === isWarning) return
  isWarning = isUnsaved
  if (isDesktopApp()) void window.desktopBridge?.setUnsavedSource(isUnsaved)
  else if (isUnsaved) window.addEventListener("beforeunload", askBeforeUnload)
  else window.removeEventListener("beforeunload", askBeforeUnload)
}

function askBeforeUnload(event: BeforeUnloadEvent): void {
  event.preventDefault()
}

export const keptSourceEffects: readonly ScreenEffect[] = [
  {
    reads: () => [],
    run(_model, store) {
      const unsubscribe = store.subscribe((model, former) => {
        if (model.currentProjectId !== former.currentProjectId) keepUnsavedSource(former)
      })
      return () => {
        unsubscribe()
        keepUnsavedSource(store.getState())
      }
    },
  },
  {
    reads: model => [model.hasUnsavedCodeViewChanges],
    run({ hasUnsavedCodeViewChanges }) {
      isEditedTextShown = hasUnsavedCodeViewChanges
      warnBeforeLoss()
      return () => {
        isEditedTextShown = false
        warnBeforeLoss()
      }
    },
  },
]
