import { editBetween, type TextEdit } from "../../../codeview/EditHistory.ts"
import { SourceText } from "../../../codeview/SourceText.ts"
import { sessionStore } from "../../../core/browserStorage.ts"
import { isDraftRequestMode } from "../../../core/draftRequests.ts"
import { isDesktopApp } from "../../../core/hostEnvironment.ts"
import type { EditorScreenStore } from "../createEditorScreenStore.ts"
import type { ScreenEffect } from "../effects.ts"
import type { EditorScreenModel } from "../types.ts"

type KeptSource = Pick<
  EditorScreenModel,
  "codeViewContent" | "codeViewBase" | "codeViewFormat" | "codeViewSourceVersion"
>

/** As it outlives a reload of the page: the text, and the edit that takes it back to what was loaded. */
interface StoredSource extends Pick<EditorScreenModel, "codeViewFormat" | "codeViewSourceVersion"> {
  readonly key: string
  readonly text: string
  readonly wayBack: TextEdit
}

const STORE_KEY = "kelvarin-unsaved-source"

/** Edited texts that the screen has left without a question, such as for a page of help or for a private draft. */
const kept = new Map(readStoredSources())
let screen: EditorScreenStore | undefined
let isEditedTextShown = false
let isWarning = false

/** Whoever signs in next does not see the texts of others. */
function keyOf({ user, currentProjectId }: EditorScreenModel, isDraft: boolean): string {
  return `${user?.userId} ${currentProjectId} ${isDraft}`
}

function sourceOf(model: EditorScreenModel): [key: string, KeptSource] {
  const { codeViewContent, codeViewBase, codeViewFormat, codeViewSourceVersion } = model
  const source = { codeViewContent, codeViewBase, codeViewFormat, codeViewSourceVersion }
  return [keyOf(model, model.isCodeViewDraft), source]
}

/** Keeps the text for the next time that this version of the ontology is shown. */
export function keepUnsavedSource(model: EditorScreenModel): void {
  if (!model.hasUnsavedCodeViewChanges) return
  kept.set(...sourceOf(model))
  warnBeforeLoss()
}

/** The text that was left behind in the open ontology, once. */
export function takeKeptSource(model: EditorScreenModel): KeptSource | undefined {
  const key = keyOf(model, isDraftRequestMode())
  const source = kept.get(key)
  kept.delete(key)
  return source
}

/** The page may be loaded again, and the desktop does not ask then. */
function storeSources(): void {
  const model = screen?.getState()
  const sources = new Map([...kept, ...(model?.hasUnsavedCodeViewChanges ? [sourceOf(model)] : [])])
  const stored = [...sources].map(([key, { codeViewContent, codeViewBase, ...source }]): StoredSource => {
    const text = codeViewContent?.text ?? ""
    return { key, text, wayBack: editBetween(text, codeViewBase?.text ?? ""), ...source }
  })
  if (stored.length > 0) sessionStore.set(STORE_KEY, JSON.stringify(stored))
  else sessionStore.remove(STORE_KEY)
}

function readStoredSources(): [key: string, KeptSource][] {
  // Only `storeSources` writes there.
  const stored = (sessionStore.getJson(STORE_KEY) ?? []) as readonly StoredSource[]
  sessionStore.remove(STORE_KEY)
  return stored.map(({ key, text, wayBack: { start, removed, inserted }, ...source }) => {
    const codeViewContent = new SourceText(text)
    const codeViewBase = codeViewContent.replace(start, start + removed.length, inserted)
    return [key, { codeViewContent, codeViewBase, ...source }]
  })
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

// After a reload the window may be closed, or the page loaded once more, before anybody opens the editor.
window.addEventListener("pagehide", storeSources)
warnBeforeLoss()

export const keptSourceEffects: readonly ScreenEffect[] = [
  {
    reads: () => [],
    run(_model, store) {
      const unsubscribe = store.subscribe((model, former) => {
        if (model.currentProjectId !== former.currentProjectId) keepUnsavedSource(former)
      })
      screen = store
      return () => {
        screen = undefined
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
