import { onPageEvent } from "../../../../protocol/pageEvents.ts"
import { type CodeFormat, maxCodeViewBytes, normalizeCodeFormat } from "../../../codeView/codeFormats.ts"
import {
  type CodeViewPage,
  type CodeViewPreview,
  fetchContentPage,
  previewOf,
  toContentPageInfo,
} from "../../../codeView/contentPages.ts"
import { describeJsonError } from "../../../codeView/describeJsonError.ts"
import { EditHistory, editBetween } from "../../../codeView/EditHistory.ts"
import { lineNaming } from "../../../codeView/lineNaming.ts"
import { SourceText } from "../../../codeView/SourceText.ts"
import { apiClient } from "../../../core/apiClient.ts"
import { localStore } from "../../../core/browserStorage.ts"
import { subscribeCommittedChanges } from "../../../core/committedChanges.ts"
import { ensureDesktopFusekiSync } from "../../../core/desktop/desktopFastPaths.ts"
import { isDesktopApp } from "../../../core/hostEnvironment.ts"
import { notificationService } from "../../../core/notificationService.ts"
import { isCopyKnown } from "../access.ts"
import type { EditorScreenStore } from "../createEditorScreenStore.ts"
import { isFileOpenInProgress } from "../files/isFileOpenInProgress.ts"
import type { ScreenRequest } from "../requests.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import type { EditorScreenModel } from "../types.ts"
import { keptSourceEffects, readKeptSource } from "./keptSources.ts"

/** The open ontology as text, and what is typed into it. */
interface CodeViewTextGroup {
  readonly ofOntology: {
    /** Null until a text has been loaded: an empty one may be what the user wants. */
    readonly codeViewContent: SourceText | null
    /** The ontology's text before the user's edits, as the server writes it: loaded, or read after the last save. */
    readonly codeViewBase: SourceText | null
    /** What was done to the text. Every text that is loaded begins one of its own. */
    readonly codeViewHistory: EditHistory
    /** Set when the text is one page of a larger one, which cannot be edited. */
    readonly codeViewPage: CodeViewPage | null
    /** Set when the text is only the beginning, which cannot be edited. */
    readonly codeViewPreview: CodeViewPreview | null
    /** The version of the ontology that the text was made from. */
    readonly codeViewSourceVersion: number | null
    /** Whether the text is that of the user's draft. */
    readonly isCodeViewDraft: boolean
    /** Ends when the text has come along into the draft to which its user has turned. */
    readonly codeViewArrival: Promise<void>
    /** Comments that are typed into the text do not last. */
    readonly codeViewLosesComments: boolean
    /** The ontology has changed since the text was loaded. */
    readonly codeViewStale: boolean
    /** The text was saved as it was typed; how the server writes it is not known yet. */
    readonly isCodeViewAsTyped: boolean
    /** When it last changed: a text that was asked for before that is out of date when it comes. */
    readonly codeViewChangedAt: number
    readonly hasUnsavedCodeViewChanges: boolean
    /** It is known whether an earlier visit has left unsaved text behind. */
    readonly isKeptSourceRead: boolean
    readonly codeViewLoading: boolean
    /** The text stays shown while a newer one is loaded. */
    readonly codeViewRefreshing: boolean
    /** What the last load failed with, in lines; the text is still the one before. */
    readonly codeViewLoadFailure: readonly string[] | null
    readonly codeViewSyntaxError: string | null
  }
  readonly ofScreen: { readonly codeViewFormat: CodeFormat }
  readonly operations: {
    /** Loads the text, or the first page of a large one. The format that is shown already is loaded again only with `reload`. */
    fetchCodeViewContent(format: CodeFormat, reload?: boolean, background?: boolean): Promise<void>
    /** Loads the page that begins at a line, counted from 0. */
    loadCodeViewPage(startLine: number, background?: boolean): Promise<void>
    handleCodeViewEdit(source: SourceText): void
    /**
     * Puts another text in the place of the shown one, in one step of its history. `onTravel` is called whenever the
     * user takes the step back or makes it again.
     */
    changeWholeSource(text: string, onTravel?: () => void): SourceText
    /** Does what replaces the text, after a question when something typed would go. */
    replaceSourceSafely(onReplace: () => void): void
  }
}

const noText = () => ({
  codeViewContent: null,
  codeViewBase: null,
  codeViewHistory: new EditHistory(),
  codeViewPage: null,
  codeViewPreview: null,
  codeViewSourceVersion: null,
  isCodeViewDraft: false,
  codeViewArrival: Promise.resolve(),
  codeViewLosesComments: false,
  codeViewStale: false,
  isCodeViewAsTyped: false,
  codeViewChangedAt: 0,
  hasUnsavedCodeViewChanges: false,
  isKeptSourceRead: false,
  codeViewLoading: false,
  codeViewRefreshing: false,
  codeViewLoadFailure: null,
  codeViewSyntaxError: null,
})

/** A longer JSON text is checked only when typing pauses. */
const longText = 500_000
const typingPause = 300

const otherFormat = "// Try using Turtle or RDF/XML format instead."

/** Under this name the browser keeps the format that the user has chosen last. */
export const chosenFormat = "kelvarin_codeViewFormat"

export const codeViewTextGroup: ScreenGroup<CodeViewTextGroup> = {
  ofOntology: noText,
  ofScreen: () => ({ codeViewFormat: normalizeCodeFormat(localStore.get(chosenFormat) ?? "") ?? "rdfxml" }),
  operations: (set, get) => {
    /** One request at a time: a newer one ends the busy state of those before, and their answers are dropped. */
    function startLoad(background: boolean): ScreenRequest {
      const request = get().startRequest({ name: "codeView" })
      const isRefresh = background && get().codeViewContent !== null
      set({ codeViewLoading: !isRefresh, codeViewRefreshing: isRefresh, codeViewLoadFailure: null })
      return request
    }

    const idle = { codeViewLoading: false, codeViewRefreshing: false }

    /** While a text is refreshed it can be edited: what was typed by then stays. */
    function show(
      request: ScreenRequest,
      text: string,
      fields: Partial<EditorScreenModel>,
      /** The ontology's own text, when this is one that the server keeps for the user. */
      base?: string,
    ): void {
      if (!request.isCurrent()) return
      const model = get()
      const isUnsaved = base !== undefined
      const { codeViewContent, codeViewRefreshing, codeViewSourceVersion: version } = model
      // A text field knows line feeds only.
      const written = text.includes("\r") ? text.replace(/\r\n?/g, "\n") : text
      const isSameVersion = codeViewRefreshing && version !== null && version === fields.codeViewSourceVersion
      if (codeViewRefreshing && model.hasUnsavedCodeViewChanges) {
        set({
          isCodeViewAsTyped: false,
          ...(isSameVersion ? { codeViewBase: new SourceText(written) } : { codeViewStale: true }),
        })
        return
      }
      const isShown = codeViewContent?.length === written.length && codeViewContent.text === written
      const source =
        codeViewContent && (isShown || isSameVersion)
          ? get().changeWholeSource(written)
          : new SourceText(written)
      set({
        codeViewPage: null,
        codeViewPreview: null,
        ...fields,
        codeViewContent: source,
        codeViewBase: base === undefined ? source : new SourceText(base),
        ...(!isShown && !isSameVersion && { codeViewHistory: new EditHistory() }),
        ...(!isShown && { codeViewSyntaxError: null, preSaveIssues: warningsIn(source, model) }),
        isCodeViewDraft: request.copy.isDraft,
        codeViewStale: model.codeViewChangedAt > request.startedAt,
        isCodeViewAsTyped: false,
        hasUnsavedCodeViewChanges: isUnsaved,
        sourceOnServer: isUnsaved ? source : null,
      })
    }

    /** Shows the first page of a text that is too large; tells whether it did. */
    async function showFirstPage(request: ScreenRequest, format: CodeFormat): Promise<boolean> {
      const asked = fetchContentPage(request.copy, format, 0, request.signal)
      const answer = await request.answer(asked).catch(error => {
        console.warn("[Dashboard] content-page probe unavailable, using full content path:", error)
        return null
      })
      if (!answer?.success) return false
      const page = toContentPageInfo(answer, 0)
      if (page.totalBytes <= maxCodeViewBytes(format)) return false
      show(request, answer.content ?? "", {
        codeViewFormat: format,
        codeViewPage: page,
        codeViewSourceVersion: versionOf(answer),
        codeViewLosesComments: answer.losesComments === true,
      })
      return true
    }

    async function showWholeText(request: ScreenRequest, format: CodeFormat): Promise<void> {
      const read = (forceRefresh: "true" | "false") =>
        request.answer(
          apiClient.request("GET /api/ontology/{pid}/content", {
            copy: request.copy,
            query: { format, forceRefresh },
            signal: request.signal,
          }),
        )
      const answer = await read("false")
      if (!answer) return
      const { codeViewContent, sourceOnServer } = get()
      if (sourceOnServer && codeViewContent === sourceOnServer && answer.success && !answer.cached) {
        // Others have changed the ontology meanwhile, and the server has let go of it.
        request.set({ sourceOnServer: null })
        return get().replaceSourceSafely(() => void get().fetchCodeViewContent(format, true))
      }
      const own = answer.success && answer.cached ? await read("true") : undefined
      if (!answer.success) {
        const reason = `// Error loading ${format} content: ${answer.error || "Unknown error"}`
        request.set({ codeViewLoadFailure: [reason, otherFormat] })
        return
      }
      const { text, preview } = previewOf(answer.content ?? "", maxCodeViewBytes(format))
      show(
        request,
        text,
        {
          codeViewFormat: format,
          codeViewPreview: preview,
          codeViewSourceVersion: versionOf(answer),
          codeViewLosesComments: answer.losesComments === true,
        },
        answer.cached
          ? own?.success && own.sourceVersion === answer.sourceVersion
            ? own.content
            : text
          : undefined,
      )
    }

    async function checkJson(source: SourceText): Promise<void> {
      const request = get().startRequest({ name: "codeViewJson" })
      if (source.length > longText && !(await request.pause(typingPause))) return
      request.set({ codeViewSyntaxError: describeJsonError(source.text) })
    }

    return {
      async fetchCodeViewContent(format, reload = false, background = false) {
        const { currentProjectId, codeViewContent, codeViewFormat } = get()
        if (!currentProjectId) return
        if (!background)
          set({ codeViewSyntaxError: null, preSaveIssues: [], reportedUnsatisfiable: new Set() })
        if (format === codeViewFormat && !reload && codeViewContent) {
          get().cancelRequest("codeView")
          set(idle)
          return
        }
        const request = startLoad(background)
        try {
          if (isDesktopApp()) await request.answer(ensureDesktopFusekiSync(request.projectId))
          if (request.isCurrent() && !(await showFirstPage(request, format)))
            await showWholeText(request, format)
        } catch (error) {
          console.error(`[Dashboard] Could not load the ${format} source:`, error)
          const message = (error instanceof Error ? error.message : String(error)) || "Unknown error"
          request.set({
            codeViewLoadFailure: [
              `// Error loading ${format} content: ${message}`,
              "// The backend may not support this format for this ontology.",
              otherFormat,
            ],
          })
        }
        request.set(idle)
      },

      async loadCodeViewPage(startLine, background = false) {
        const { currentProjectId, codeViewPage, codeViewFormat } = get()
        if (!currentProjectId || !codeViewPage) return
        const start = Math.max(0, Math.min(startLine, codeViewPage.totalLines - 1))
        const request = startLoad(background)
        try {
          const answer = await request.answer(
            fetchContentPage(request.copy, codeViewFormat, start, request.signal),
          )
          if (answer && !answer.success) throw new Error(answer.error)
          if (answer)
            request.set(({ codeViewChangedAt }) => ({
              codeViewContent: new SourceText(answer.content ?? ""),
              codeViewPage: toContentPageInfo(answer, start),
              codeViewStale: codeViewChangedAt > request.startedAt,
            }))
        } catch (error) {
          console.error("[Dashboard] Could not load a page of the source:", error)
          const reason = error instanceof Error ? error.message : ""
          notificationService.error("Load Failed", reason || "Could not load this section of the file.")
          // The user knows, and decides about another try.
          request.set({ codeViewStale: false })
        }
        request.set(idle)
      },

      handleCodeViewEdit(codeViewContent) {
        const { codeViewBase, codeViewStale, codeViewHistory } = get()
        // Undo may have led back to what is saved. A newer text would take its place, and end what can be redone.
        const isHeld = codeViewStale && codeViewHistory.canRedo
        set({
          codeViewContent,
          hasUnsavedCodeViewChanges: isHeld || !codeViewBase || !codeViewContent.equals(codeViewBase),
          codeViewSyntaxError: null,
        })
        if (get().codeViewFormat === "jsonld") void checkJson(codeViewContent)
      },

      changeWholeSource(text, onTravel) {
        const { codeViewContent: source, codeViewHistory } = get()
        if (!source) return new SourceText(text)
        const edit = editBetween(source.text, text)
        if (edit.removed === "" && edit.inserted === "") return source
        codeViewHistory.add({ ...edit, onTravel })
        return source.replace(edit.start, edit.start + edit.removed.length, edit.inserted)
      },

      replaceSourceSafely(onReplace) {
        const { hasUnsavedCodeViewChanges, codeViewContent, sourceOnServer } = get()
        // What the server keeps comes back with the text.
        if (!hasUnsavedCodeViewChanges || codeViewContent === sourceOnServer) {
          onReplace()
          return
        }
        get().openDialog("confirm", {
          title: "Discard your edits of the source?",
          message: "The text that you have edited is not saved. It would be replaced.",
          confirmLabel: "Discard Edits",
          cancelLabel: "Keep Editing",
          onConfirm: onReplace,
        })
      },
    }
  },
  effects: [
    ...keptSourceEffects,
    {
      reads: model => [model.currentProjectId],
      run({ currentProjectId }, store) {
        const onChange = ({ projectId }: { readonly projectId?: string }) => {
          if (projectId === currentProjectId)
            store.setState({ codeViewStale: true, codeViewChangedAt: Date.now() })
        }
        const endings = [
          subscribeCommittedChanges(onChange),
          onPageEvent("ontologyRollback", onChange),
          onPageEvent("ontologyChangesSaved", onChange),
        ]
        return () => {
          for (const end of endings) end()
        }
      },
    },
    {
      // Another version of the ontology: the text is not its source.
      reads: model => [model.copy],
      run(model, store) {
        if (!model.codeViewContent) store.setState({ isKeptSourceRead: false })
        else if (model.isCodeViewDraft !== model.copy.isDraft) {
          model.cancelRequest("codeView")
          // What they ask about would be written into the other version.
          for (const name of ["confirm", "sourceNotSaved", "compareSources"] as const) model.closeDialog(name)
          if (model.copy.isDraft && model.hasUnsavedCodeViewChanges)
            // It looks itself for what the draft has kept.
            store.setState({ codeViewArrival: takeIntoDraft(model, store), isKeptSourceRead: true })
          else store.setState({ ...noText(), preSaveIssues: [] })
        }
      },
    },
    {
      reads: model => [
        model.currentProjectId,
        model.copy,
        model.isKeptSourceRead,
        isFileOpenInProgress(model),
      ],
      run(model, store) {
        if (!isCopyKnown(model) || model.isKeptSourceRead || isFileOpenInProgress(model)) return
        const request = model.startRequest({ name: "keptSource" })
        void readKeptSource(model).then(kept => {
          if (!request.set({ isKeptSourceRead: true }) || !kept || store.getState().hasUnsavedCodeViewChanges)
            return
          model.cancelRequest("codeView")
          request.set({ ...kept, codeViewLoading: false, codeViewRefreshing: false })
        })
      },
    },
    {
      reads: model => [
        model.activeEditorTab,
        model.currentProjectId,
        model.isKeptSourceRead,
        model.codeViewContent === null,
        model.codeViewStale,
        model.isCodeViewAsTyped,
        model.hasUnsavedCodeViewChanges,
        isBusy(model),
      ],
      run(model, store) {
        const { currentProjectId, codeViewContent, codeViewFormat, codeViewPage } = model
        if (model.activeEditorTab !== "CodeView") {
          // Whoever comes back has it tried again.
          if (model.codeViewLoadFailure) store.setState({ codeViewLoadFailure: null })
          return
        }
        if (!currentProjectId || !model.isKeptSourceRead || isBusy(model) || model.codeViewLoadFailure) return
        if (!codeViewContent) void model.fetchCodeViewContent(codeViewFormat)
        else if (!model.isCodeViewAsTyped && (!model.codeViewStale || model.hasUnsavedCodeViewChanges)) return
        else if (codeViewPage) void model.loadCodeViewPage(codeViewPage.startLine, true)
        else void model.fetchCodeViewContent(codeViewFormat, true, true)
      },
    },
  ],
}

/** Text typed for everybody goes with its author into the draft, unless other text is typed there already. */
async function takeIntoDraft(model: EditorScreenModel, store: EditorScreenStore): Promise<void> {
  const request = model.startRequest({ name: "keptSource" })
  const kept = await readKeptSource(model)
  if (!request.isCurrent() || !store.getState().copy.isDraft) return
  if (kept) {
    request.set({ ...noText(), preSaveIssues: [] })
    notificationService.info(
      "Unsaved Source Kept",
      "Your draft has unsaved text of its own. What you typed in Public is there again when you switch back.",
    )
    return
  }
  request.set({ isCodeViewDraft: true })
  // Where the draft says something else, the hint above the text offers to compare.
  const isLatest = await store.getState().isCodeViewBaseLatest()
  request.set({ codeViewStale: !isLatest })
}

/** What was found after a save stands on other lines now; what was found before one is settled. */
function warningsIn(source: SourceText, model: EditorScreenModel): EditorScreenModel["preSaveIssues"] {
  if (!model.issuesAreSaveWarnings) return []
  return model.preSaveIssues.map(issue => ({ ...issue, line: lineNaming(source, issue.iri) }))
}

function isBusy(model: EditorScreenModel): boolean {
  return model.codeViewLoading || model.codeViewRefreshing || isFileOpenInProgress(model)
}

function versionOf({ sourceVersion }: { readonly sourceVersion?: unknown }): number | null {
  return sourceVersion == null ? null : Number(sourceVersion)
}
