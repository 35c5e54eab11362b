/*
 * Connects the source view with the assistant in both directions. Effects tell the assistant the
 * project, file, selection and callbacks whenever one of the values they read changes, and
 * withdraw all that when the screen ends. The other way round, the operations note in
 * pendingHighlight what is to be marked and start a load if one is needed. The last effect waits
 * until the text is there, turns the note into line marks and clears it.
 */
import { tellAssistant } from "../../../assistant/assistantEditor.ts"
import { followRecoveryLock } from "../../../assistant/recoveryLock.ts"
import type { EditorSelection } from "../../../assistant/selectionContext.ts"
import { type AppliedRange, changedLinesFor } from "../../../codeView/changedLines.ts"
import { type CodeFormat, normalizeCodeFormat, sameCodeFormat } from "../../../codeView/codeFormats.ts"
import type { ChangedLineMark } from "../../../codeView/lineMarks.ts"
import type { CodeViewSelection } from "../../../codeView/selection.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import type { EditorScreenModel } from "../types.ts"

/** Where the source view and the language-model assistant meet. */
interface CodeViewAssistantGroup {
  readonly ofOntology: {
    readonly codeViewSelection: CodeViewSelection | null
    /** By line of the shown text, counted from 1. */
    readonly highlightedLineNumbers: ReadonlyMap<number, ChangedLineMark> | null
    /** What is to be highlighted as soon as the text has arrived. */
    readonly pendingHighlight: PendingHighlight | null
  }
  readonly ofScreen: {
    readonly askAiPanelOpen: boolean
    /** In pixels. */
    readonly askAiPanelWidth: number
  }
  readonly operations: {
    /** The assistant has changed the ontology: shows the new text and where it has changed. */
    handleAskAiApplySuccess(texts: readonly string[], ranges: readonly AppliedRange[]): void
    /** Shows a line, counted from 0 in the whole text of a format. */
    handleShowInCodeView(format: string, startLine: number): void
    highlightChangedLines(lines: ReadonlyMap<number, ChangedLineMark>): Promise<void>
  }
}

type PendingHighlight =
  | {
      readonly texts: readonly string[]
      readonly ranges: readonly AppliedRange[]
      readonly startedAt: number
    }
  | { readonly format: CodeFormat; readonly startLine: number }

const ASK_AI_HIGHLIGHT_MS = 4000

/** The selection as the assistant is told of it. */
function editorSelection(model: EditorScreenModel): EditorSelection | null {
  const { codeViewSelection, codeViewFormat: format, codeViewPage } = model
  return codeViewSelection && { ...codeViewSelection, format, pageStartLine: codeViewPage?.startLine ?? 0 }
}

/** Whether the text is read again because of the assistant. */
export function isFollowingAssistant(model: EditorScreenModel): boolean {
  // handleShowInCodeView sets a pending highlight as well, but one with a format instead of texts;
  // that is the user's own wish and does not count here.
  return model.codeViewRefreshing && model.pendingHighlight !== null && "texts" in model.pendingHighlight
}

export const codeViewAssistantGroup: ScreenGroup<CodeViewAssistantGroup> = {
  ofOntology: { codeViewSelection: null, highlightedLineNumbers: null, pendingHighlight: null },
  ofScreen: { askAiPanelOpen: false, askAiPanelWidth: 420 },
  operations: (set, get) => ({
    handleAskAiApplySuccess(texts, ranges) {
      const { hasUnsavedCodeViewChanges, codeViewPage, codeViewFormat } = get()
      // A reload would overwrite what the user has typed, so neither text nor marks change.
      if (hasUnsavedCodeViewChanges) {
        console.log("[Dashboard] Ask AI apply finished while Code View has unsaved edits; not reloading")
        return
      }
      // Noted before the load starts, so that the effect finds it when the text arrives. The time
      // is kept to measure the reload.
      set({ pendingHighlight: { texts, ranges, startedAt: performance.now() } })
      // In a paged text the same page is read again, so the user keeps their place.
      if (codeViewPage) void get().loadCodeViewPage(codeViewPage.startLine, true)
      else void get().fetchCodeViewContent(codeViewFormat, true, true)
    },

    handleShowInCodeView(name, startLine) {
      const format = normalizeCodeFormat(name)
      if (!format) return
      const isShown = format === get().codeViewFormat
      // For the format on screen the note alone is enough, as the effect below reads it. Another
      // format has to be fetched, and replaceSourceSafely first guards unsaved text.
      const show = () => {
        set({ pendingHighlight: { format, startLine } })
        if (!isShown) void get().fetchCodeViewContent(format)
      }
      if (isShown) show()
      else get().replaceSourceSafely(show)
    },

    async highlightChangedLines(highlightedLineNumbers) {
      const request = get().startRequest({ name: "codeViewHighlight" })
      set({ highlightedLineNumbers })
      // The marks go after 4000 ms, but only if pause answers true; otherwise they are left as
      // they are.
      if (await request.pause(ASK_AI_HIGHLIGHT_MS)) set({ highlightedLineNumbers: null })
    },
  }),
  effects: [
    {
      reads: model => [
        model.currentProjectId,
        model.copy,
        model.activeFileName,
        model.askAiPanelOpen,
        model.codeViewSelection,
        model.hasUnsavedCodeViewChanges,
      ],
      run(model, store) {
        tellAssistant({
          projectId: model.currentProjectId,
          isDraft: model.copy.isDraft,
          documentPath: model.activeFileName,
          isPanelOpen: model.askAiPanelOpen,
          editorSelection: editorSelection(model),
          hasUnsavedCodeViewChanges: model.hasUnsavedCodeViewChanges,
          onClearEditorSelection: () => store.setState({ codeViewSelection: null }),
          onShowInCodeView: model.handleShowInCodeView,
          onApplySuccess: model.handleAskAiApplySuccess,
          leaveSafely: model.leaveSafely,
          closePanel: () => store.setState({ askAiPanelOpen: false }),
        })
      },
    },
    {
      reads: () => [],
      // Reads nothing, so no change makes it run again; its cleanup tells the assistant that there
      // is no editor any more.
      run: () => () => tellAssistant(),
    },
    {
      reads: model => [model.currentProjectId],
      run: ({ currentProjectId }) => (currentProjectId ? followRecoveryLock(currentProjectId) : undefined),
    },
    {
      reads: model => [model.codeViewContent, model.codeViewFormat],
      run({ codeViewSelection }, store) {
        // The selection belongs to the text before, and its positions mean nothing in the new one.
        if (codeViewSelection) store.setState({ codeViewSelection: null })
      },
    },
    {
      reads: model => [
        model.pendingHighlight,
        model.codeViewContent,
        model.codeViewPage,
        model.codeViewLoading || model.codeViewRefreshing,
      ],
      run(model, store) {
        const {
          pendingHighlight: pending,
          codeViewContent: source,
          codeViewPage: page,
          codeViewFormat,
        } = model
        // The note stays while a load runs. The end of the load changes a value read above, and
        // the effect runs again.
        if (!pending || !source || model.codeViewLoading || model.codeViewRefreshing) return
        const pageStart = page?.startLine ?? 0
        if ("format" in pending) {
          // The wanted format has not arrived yet, so the note is kept for it.
          if (pending.format !== codeViewFormat) return
          const line = pending.startLine - pageStart
          const isElsewhere =
            page && (line < 0 || line >= page.lineCount) && pending.startLine < page.totalLines
          if (isElsewhere) {
            void model.loadCodeViewPage(pending.startLine, true)
            return
          }
          // Cleared before marking, else the next run would mark the same line again.
          store.setState({ pendingHighlight: null })
          if (line >= 0) void model.highlightChangedLines(new Map([[line + 1, "full"]]))
          return
        }
        const start = performance.now()
        store.setState({ pendingHighlight: null })
        // The lines may be those of a page only, so its start is passed along to place ranges that
        // count from the whole text.
        const lines = changedLinesFor(pending, source.lines(0, source.lineCount), codeViewFormat, pageStart)
        const reload = Math.round(start - pending.startedAt)
        const highlight = Math.round(performance.now() - start)
        // Serves the log only: whether any range was given for the format on screen, or the lines
        // were found by their text.
        const hasRanges = pending.ranges.some(range => sameCodeFormat(range.format, codeViewFormat))
        const way = lines.size === 0 ? "none" : hasRanges ? "ranges" : "text"
        console.log(
          `[Dashboard] [PERF] Ask AI apply refresh: reload=${reload}ms highlight=${highlight}ms source=${way} lines=${lines.size}`,
        )
        if (lines.size > 0) void model.highlightChangedLines(lines)
      },
    },
  ],
}
