import { useStore } from "zustand"
import { useShallow } from "zustand/react/shallow"
import { createStore } from "zustand/vanilla"
import type { ApplyResult } from "../../protocol/routes/assistant.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import type { EditorSelection } from "./selectionContext.ts"

/** All that the assistant knows of the editor around it, and may ask of it. The editor keeps the record up to date. */
export interface AssistantEditor {
  readonly projectId: string | null
  /** The user works in a private draft of it. */
  readonly isDraft: boolean
  /** The name of the open file. */
  readonly documentPath: string | null
  readonly isPanelOpen: boolean
  readonly editorSelection: EditorSelection | null
  readonly hasUnsavedCodeViewChanges: boolean
  readonly onClearEditorSelection: () => void
  /** Shows a line of the source, counted from 0. */
  readonly onShowInCodeView: (format: string, startLine: number) => void
  /** The source has changed: marks where, by lines in a format or by the texts that stand there now. */
  readonly onApplySuccess: (texts: readonly string[], ranges: ApplyResult["appliedRanges"]) => void
  /** Asks about unsaved work first. */
  readonly leaveSafely: (onLeave: () => void) => void
  readonly closePanel: () => void
}

const nothing = () => {}

const noEditor: AssistantEditor = {
  projectId: null,
  isDraft: false,
  documentPath: null,
  isPanelOpen: false,
  editorSelection: null,
  hasUnsavedCodeViewChanges: false,
  onClearEditorSelection: nothing,
  onShowInCodeView: nothing,
  onApplySuccess: nothing,
  leaveSafely: onLeave => onLeave(),
  closePanel: nothing,
}

const editor = createStore<AssistantEditor>()(() => noEditor)

/** Called by the editor whenever something of it has changed; without a record when it closes. */
export function tellAssistant(record: AssistantEditor = noEditor): void {
  editor.setState(record, true)
}

export const readEditor = editor.getState
export const subscribeEditor = editor.subscribe

export function useEditor<Slice>(read: (record: AssistantEditor) => Slice): Slice {
  return useStore(editor, useShallow(read))
}

/** Shows in the source view what the assistant has changed, if that copy of the ontology is open. */
export function markChanges(
  copy: OntologyCopy,
  { texts, ranges }: { readonly texts: readonly string[]; readonly ranges: ApplyResult["appliedRanges"] },
): void {
  const { projectId, isDraft, onApplySuccess } = readEditor()
  if (projectId === copy.projectId && isDraft === copy.isDraft && texts.length + ranges.length > 0)
    onApplySuccess(texts, ranges)
}
