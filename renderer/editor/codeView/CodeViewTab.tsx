/*
 * Shows the open ontology as text and connects the highlighter with the store. One selector
 * gathers what the view needs, the actions of the store do the loading, saving and citing, and
 * their results come back as new state. Anything that would replace the text by another goes
 * through replaceSourceSafely, because there may be unsaved edits. Notices above the source tell
 * of partial, failed or outdated text, and the issues below it can move the highlighter to a line.
 */
import { RefreshCw } from "lucide-react"
import { useEffect, useRef } from "react"
import { RecoveryBanner } from "../../assistant/panel/RecoveryBanner.tsx"
import { CodeHighlighter, type CodeHighlighterHandle } from "../../codeView/CodeHighlighter.tsx"
import { codeViewFormats } from "../../codeView/codeFormats.ts"
import { buildSearchScopeNote } from "../../codeView/contentPages.ts"
import { PreSaveIssuesPanel } from "../../codeView/PreSaveIssuesPanel.tsx"
import { localStore } from "../../core/browserStorage.ts"
import { Button } from "../../ui/Button.tsx"
import { keepFocusInside } from "../../ui/keepFocusInside.ts"
import { Notice } from "../../ui/Notice.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { Tooltip } from "../../ui/Tooltip.tsx"
import { isViewOnly } from "../model/access.ts"
import { isFollowingAssistant } from "../model/codeView/codeViewAssistant.ts"
import { chosenFormat } from "../model/codeView/codeViewText.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import type { EditorScreenModel } from "../model/types.ts"
import { AskAiSidePanel, AskAiToggleButton } from "./AskAiSidePanel.tsx"
import { CitationBanner, CitationButtons, CitationDialogs, citationModeOf } from "./Citations.tsx"
import { PartialSourceNotice } from "./PartialSourceNotice.tsx"

/** The open ontology as text. */
export function CodeViewTab() {
  const store = useEditorScreenStore()
  // The highlighter is steered through this handle, since scrolling to a line is a single act and
  // not a state. It is null while the spinner or the empty text is shown, hence the optional
  // calls.
  const highlighter = useRef<CodeHighlighterHandle>(null)
  // Derived values are worked out inside the selector, so the component depends on their outcome.
  // An outdated text is reported only along with unsaved changes, as only then is there something
  // to compare or to lose.
  const view = useEditorScreen(model => ({
    source: model.codeViewContent,
    history: model.codeViewHistory,
    format: model.codeViewFormat,
    page: model.codeViewPage,
    preview: model.codeViewPreview,
    isLoading: model.codeViewLoading,
    isAwaited: isSourceAwaited(model),
    failure: model.codeViewLoadFailure,
    isOutdated: model.codeViewStale && model.hasUnsavedCodeViewChanges,
    hasUnsavedChanges: model.hasUnsavedCodeViewChanges,
    syntaxError: model.codeViewSyntaxError,
    highlightedLineNumbers: model.highlightedLineNumbers,
    // What an earlier visit has left unsaved would make way for what is typed before it is found.
    isReadOnly: isViewOnly(model) || !model.isKeptSourceRead,
    citationMode: citationModeOf(model),
    isFollowingAssistant: isFollowingAssistant(model),
    whatIsLost: whatIsLost(model),
  }))
  // A page and a preview both hold only a part of the text. Either one makes the highlighter
  // read-only further down, whatever the user's role, because saving a part would put it in place
  // of the whole.
  const { source, format, page, preview, highlightedLineNumbers } = view
  // Serves for calling actions only. What is displayed has to come from the selector above, since
  // reading this snapshot does not subscribe to changes.
  const model = store.getState()

  useEffect(() => {
    // Goes to the topmost highlighted line: with the keys 12, 7 and 30 that is 7. The map needs at
    // least one key, because Math.min of nothing is Infinity.
    if (highlightedLineNumbers) highlighter.current?.showLine(Math.min(...highlightedLineNumbers.keys()))
  }, [highlightedLineNumbers])

  // The fetch is handed over as a callback, so that replaceSourceSafely has the say over when the
  // present text may go. Both Refresh and the Reload of the outdated notice come through here.
  const reload = () => model.replaceSourceSafely(() => void model.fetchCodeViewContent(format, true))

  return (
    <>
      <div
        tabIndex={-1}
        ref={keepFocusInside}
        className="@container flex min-h-0 min-w-0 flex-1 flex-col bg-surface outline-none max-md:min-h-[60vh]"
      >
        <header className="flex shrink-0 flex-wrap items-center gap-x-4 gap-y-1 border-b border-line px-3 py-1.5 @max-[1060px]:gap-x-2">
          <div className="min-w-0 flex-1 basis-34 @max-[1000px]:sr-only">
            <h2 className="font-semibold">OWL/RDF Code View</h2>
            <p className="text-sm text-muted @max-[1500px]:hidden">
              View the ontology in different serialization formats
            </p>
          </div>
          <fieldset
            aria-label="Format"
            className="flex flex-wrap @min-[840px]:ml-auto gap-0.5 rounded bg-hover p-0.5"
          >
            {codeViewFormats.map(({ id, label }) => (
              <button
                key={id}
                type="button"
                aria-pressed={id === format}
                className={`h-[22px] rounded-sm px-2 text-sm ${id === format ? "bg-raised font-medium text-ink" : "text-muted hover:text-ink"}`}
                onClick={() => {
                  // The choice is stored in the same step as the fetch, so a switch that is not
                  // carried out leaves the remembered format as it was.
                  const show = () => {
                    localStore.set(chosenFormat, id)
                    void model.fetchCodeViewContent(id)
                  }
                  // A press on the current format asks for no other text and goes straight to the
                  // fetch. Another format would replace the source, edits included, and has to
                  // pass the guard first.
                  if (id === format) show()
                  else model.replaceSourceSafely(show)
                }}
              >
                {label}
              </button>
            ))}
          </fieldset>
          <Tooltip text="Reload content (preserves inserted citations)">
            <Button size="small" icon={<RefreshCw size={13} />} busy={view.isLoading} onClick={reload}>
              {view.isLoading ? "Refreshing..." : "Refresh"}
            </Button>
          </Tooltip>
          <CitationButtons />
          <AskAiToggleButton />
          {view.isFollowingAssistant && (
            // Where there is no room for it, it would move the source down for a moment.
            <p role="status" className="text-sm text-muted @max-[1400px]:sr-only">
              Updating after Ask AI change...
            </p>
          )}
          {view.whatIsLost && !view.isLoading && (
            <p className="basis-full text-sm text-muted">{view.whatIsLost}</p>
          )}
        </header>
        <RecoveryBanner onProjectRestored={() => model.refreshAfterBulkWrite("projectRestored")} />
        {(page || (preview && !view.isLoading)) && (
          <PartialSourceNotice page={page} preview={preview} format={format} />
        )}
        <CitationBanner />
        {view.failure && (
          <Notice tone="error" className="m-2 shrink-0">
            <pre className="font-mono text-sm whitespace-pre-wrap">{view.failure.join("\n")}</pre>
          </Notice>
        )}
        {view.isOutdated && (
          <Notice
            tone="warning"
            className="m-2 shrink-0"
            actions={
              <>
                <Button size="small" onClick={() => void model.compareWithLatest()}>
                  Compare
                </Button>
                <Button size="small" onClick={reload}>
                  Reload
                </Button>
              </>
            }
          >
            The ontology has changed since this text was loaded. Your edits are kept.
          </Notice>
        )}
        {view.isLoading || !source ? (
          <div className="flex flex-1 items-center justify-center gap-2 text-muted" role="status">
            {view.isAwaited && <Spinner />}
            {view.isAwaited ? "Loading ontology content..." : "// No content available"}
          </div>
        ) : (
          <CodeHighlighter
            ref={highlighter}
            source={source}
            history={view.history}
            format={format}
            readOnly={view.isReadOnly || page !== null || preview !== null}
            isPartial={page !== null || preview !== null}
            linesBefore={page?.startLine ?? 0}
            hasUnsavedChanges={view.hasUnsavedChanges}
            syntaxError={view.syntaxError}
            searchScopeNote={buildSearchScopeNote(page, preview)}
            highlightedLineNumbers={highlightedLineNumbers}
            citationMode={view.citationMode}
            onCitationLine={line =>
              view.citationMode === "insert"
                ? void model.insertCitationAtLine(line)
                : model.removeCitationAtLine(line)
            }
            onContentChange={model.handleCodeViewEdit}
            onSaveContent={() => void model.saveWork()}
            onSelectionChange={codeViewSelection => store.setState({ codeViewSelection })}
          />
        )}
        <Issues onJumpToLine={line => highlighter.current?.goToLine(line)} />
      </div>
      <CitationDialogs />
      <AskAiSidePanel />
    </>
  )
}

/** What does not last of a text that the user may edit. */
function whatIsLost(model: EditorScreenModel): string | undefined {
  // Viewers cannot edit, so a warning about lost text would mean nothing to them, and for JSON-LD
  // none is given either.
  if (isViewOnly(model) || model.codeViewFormat === "jsonld") return undefined
  // Asked before the draft, since losing all comments is the graver loss: if both apply, only this
  // sentence is shown.
  if (model.codeViewLosesComments) return "Only the file’s own format keeps comments."
  return model.isCodeViewDraft
    ? "A draft keeps comments, but not blank lines, indentation and the order of the text."
    : undefined
}

/**
 * Lists what was found before a save and lets the user dismiss it, jump to a line or save all the
 * same. The last is offered only if the issues are not marked as save warnings; in that case the
 * panel gets no handler for it.
 */
function Issues({ onJumpToLine }: { readonly onJumpToLine: (line: number) => void }) {
  const store = useEditorScreenStore()
  const { issues, areSaveWarnings } = useEditorScreen(model => ({
    issues: model.preSaveIssues,
    areSaveWarnings: model.issuesAreSaveWarnings,
  }))
  // Emptying the list is all that dismissing does here; the pending text stays in the store.
  const dismiss = () => store.setState({ preSaveIssues: [] })
  const saveAnyway = () => {
    // Read at the moment of the press and not while rendering, so that the text is the one now
    // waiting to be saved.
    const { pendingSaveText, saveCodeView } = store.getState()
    dismiss()
    // Without skipLint the same check would run again and could bring back the issues that the
    // user has just chosen to pass over. With no pending text the press only closes the list.
    if (pendingSaveText) void saveCodeView(pendingSaveText, { skipLint: true })
  }
  return (
    <PreSaveIssuesPanel
      issues={issues}
      onJumpToLine={onJumpToLine}
      onDismiss={dismiss}
      onSaveAnyway={areSaveWarnings ? undefined : saveAnyway}
    />
  )
}

/** The text is read once the file is open. */
function isSourceAwaited(model: EditorScreenModel): boolean {
  // Loading comes first because an older text or failure may still be in the store while a new
  // fetch runs.
  if (model.codeViewLoading) return true
  // Text or a failure ends the wait: there is something to show, and a spinner would promise more
  // to come.
  if (model.codeViewContent || model.codeViewLoadFailure || model.loadFailure) return false
  // With a project open but neither text nor failure, the fetch has simply not begun yet. Only
  // without a project and without a file being opened does the view say that there is no content.
  return model.isOpeningFile || model.currentProjectId !== null
}
