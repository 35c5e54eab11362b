import { EditHistory, editBetween, type TextEdit } from "../../../codeView/EditHistory.ts"
import { SourceText } from "../../../codeView/SourceText.ts"
import { dropUnsavedText, keepUnsavedText, keyInTab, readUnsavedText } from "../../../core/unsavedTexts.ts"
import { noteTyped } from "../../../ui/unfinishedWork.ts"
import type { ScreenEffect } from "../effects.ts"
import type { EditorScreenModel } from "../types.ts"

/** An edited text, and the edit that takes it back to what the server had. */
interface KeptSource extends Pick<EditorScreenModel, "codeViewFormat" | "codeViewSourceVersion"> {
  readonly text: string
  readonly wayBack: TextEdit
}

/** A text of 60 MB takes a moment to copy. */
const pauseFor = (source: SourceText | null) => 1000 + (source?.length ?? 0) / 10_000

const keyOf = ({ user, currentProjectId }: EditorScreenModel, isDraft: boolean) =>
  keyInTab(`${user?.userId} source ${currentProjectId}${isDraft ? " draft" : ""}`)

/** Keeps the edited text on the disk until it is saved or discarded. */
function keepSource(model: EditorScreenModel): void {
  const { codeViewContent, codeViewBase, codeViewFormat, codeViewSourceVersion } = model
  keepUnsavedText(
    keyOf(model, model.isCodeViewDraft),
    (): KeptSource => {
      const text = codeViewContent?.text ?? ""
      return {
        text,
        wayBack: editBetween(text, codeViewBase?.text ?? ""),
        codeViewFormat,
        codeViewSourceVersion,
      }
    },
    pauseFor(codeViewContent),
  )
}

/** The text that was typed into the open ontology's source and never saved. */
export async function readKeptSource(model: EditorScreenModel): Promise<Partial<EditorScreenModel> | null> {
  const isCodeViewDraft = model.copy.isDraft
  // Only `keepSource` writes there.
  const kept = (await readUnsavedText(keyOf(model, isCodeViewDraft))) as KeptSource | undefined
  if (!kept) return null
  const { text, wayBack, ...source } = kept
  const { start, removed, inserted } = wayBack
  const codeViewContent = new SourceText(text)
  return {
    ...source,
    codeViewContent,
    codeViewBase: codeViewContent.replace(start, start + removed.length, inserted),
    codeViewHistory: new EditHistory(),
    hasUnsavedCodeViewChanges: true,
    isCodeViewDraft,
  }
}

/** Who has left a text while it was saved finds it among the unsaved ones otherwise. What was typed after it stays. */
export async function forgetSavedSource(left: EditorScreenModel, saved: SourceText): Promise<void> {
  const key = keyOf(left, left.isCodeViewDraft)
  const kept = (await readUnsavedText(key)) as KeptSource | undefined
  if (kept?.text === saved.text) dropUnsavedText(key)
}

export const keptSourceEffects: readonly ScreenEffect[] = [
  {
    reads: () => [],
    run(_model, store) {
      const unsubscribe = store.subscribe((model, former) => {
        if (former.hasUnsavedCodeViewChanges && !model.hasUnsavedCodeViewChanges) noteTyped(store, false)
        // What is left behind when another ontology or draft is shown stays where it is.
        if (model.currentProjectId !== former.currentProjectId || !model.codeViewContent) return
        const isSame = (
          ["codeViewContent", "codeViewBase", "codeViewSourceVersion", "isCodeViewDraft"] as const
        ).every(name => model[name] === former[name])
        const isTakenAlong =
          model.codeViewContent === former.codeViewContent && model.isCodeViewDraft !== former.isCodeViewDraft
        if (isTakenAlong) dropUnsavedText(keyOf(model, former.isCodeViewDraft))
        if (model.hasUnsavedCodeViewChanges) {
          if (!isSame) keepSource(model)
          // A text that has come back from the disk goes there again: only who has typed is asked.
          if (former.codeViewContent && model.codeViewContent !== former.codeViewContent)
            noteTyped(store, true)
        } else if (former.hasUnsavedCodeViewChanges) dropUnsavedText(keyOf(model, former.isCodeViewDraft))
      })
      return () => {
        unsubscribe()
        noteTyped(store, false)
      }
    },
  },
]
