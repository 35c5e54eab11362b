/*
 * Draws a source text as a window of highlighted rows and, while it is edited, lays a text field
 * over those same rows. `limit` caps how many rows take part, `visible` leaves out folded lines,
 * and `first` and `end` choose what is drawn. The text belongs to the parent: an edit leaves
 * through `onContentChange` and comes back as a new `source`, which also clears the folds. Folds
 * and the field exclude each other, so the paths that bring the field back empty `foldedRegions`,
 * and an effect focuses it once it has appeared.
 */
import {
  type ClipboardEvent,
  type CSSProperties,
  type MouseEvent,
  type Ref,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useMemo,
  useRef,
  useState,
} from "react"
import { searchPattern } from "../../protocol/searchWords.ts"
import { citationBlockLines } from "../citations/citationLines.ts"
import { copyDoiLink, copyText } from "../citations/copyDoiLink.ts"
import { hasOntologyFocus, isDialogOpen } from "../editing/textFields.ts"
import { Button } from "../ui/Button.tsx"
import { isPressed } from "../ui/command.ts"
import { CodeToolbar } from "./CodeToolbar.tsx"
import type { CodeFormat } from "./codeFormats.ts"
import { downloadSource } from "./downloadSource.ts"
import type { EditHistory } from "./EditHistory.ts"
import { parseErrorLines } from "./errorLines.ts"
import { type FoldRegions, visibleLines } from "./folding.ts"
import type { ChangedLineMark } from "./lineMarks.ts"
import { SearchBox } from "./SearchBox.tsx"
import { SearchResults } from "./SearchResults.tsx"
import { type CaretPosition, SourceField, type SourceFieldHandle } from "./SourceField.tsx"
import { type CitationMode, SourceLine } from "./SourceLine.tsx"
import type { SourceText } from "./SourceText.ts"
import { SyntaxErrorDialog, SyntaxErrorStrip } from "./SyntaxErrorStrip.tsx"
import { type CodeViewSelection, shownText, useCodeViewSelection } from "./selection.ts"
import { useCodeSearch } from "./useCodeSearch.ts"
import { useFoldRegions } from "./useFoldRegions.ts"
import { useLineKeys } from "./useLineKeys.ts"
import { useRowWindow } from "./useRowWindow.ts"
import "./codeView.css"

/**
 * Of a text with 1800 rows that is only viewed, 500 take part at first; the button below them then
 * reads 500 / 1800, and pressing it makes 700.
 */
const INITIAL_RENDER_LINES = 500
const LOAD_MORE_LINES = 200
/**
 * A jump, a refresh and the switch out of editing keep this many rows beyond the place in
 * question, so that the reader does not land at the cut end of the text.
 */
const GOTO_RENDER_AHEAD_LINES = 500
/** A line that is shown comes with some of those below it. */
const linesBelow = 8

/**
 * One shared empty map: setting it again when nothing is folded leaves the state identical, so the
 * lines in sight are not worked out anew. It must stay empty, which is why `toggleFold` changes a
 * copy.
 */
const nothingFolded: FoldRegions = new Map()

/**
 * Keyed by citation mode; `none` is looked up when the mode is null.
 */
const resultTitles = {
  insert: "📍 Search Results - Click Line to Insert",
  remove: "🗑️ Search Results - Click Citation Line to Remove",
  none: "Search Results",
}

/**
 * Both methods count within `source` alone. Lines that come before a page are not part of these
 * numbers; the toolbar's numbers have `linesBefore` taken off before they get to `goToLine`.
 */
export interface CodeHighlighterHandle {
  /** Counted from 1. */
  goToLine(line: number): void
  /** Only brings it into sight, if it is not there. */
  showLine(line: number): void
}

interface CodeHighlighterProps {
  readonly ref?: Ref<CodeHighlighterHandle>
  readonly source: SourceText
  /** What was done to the source. */
  readonly history: EditHistory
  readonly format: CodeFormat
  readonly readOnly: boolean
  /** The content is only a page or the beginning of a larger text. */
  readonly isPartial: boolean
  /** How many lines of the whole text come before a page. They count in every number that the user sees. */
  readonly linesBefore?: number
  /**
   * Besides offering Save, this decides whether the view opens in editing and whether editing goes
   * on after a citation mode.
   */
  readonly hasUnsavedChanges: boolean
  /**
   * Line numbers are read out of this message to mark lines and to hold back a save.
   */
  readonly syntaxError: string | null
  readonly searchScopeNote: string | null
  /** By line, counted from 1. */
  readonly highlightedLineNumbers: ReadonlyMap<number, ChangedLineMark> | null
  /**
   * No copy of the text is kept here, so the highlighted lines change only when the parent passes
   * the new source back.
   */
  readonly onContentChange: (source: SourceText) => void
  readonly onSaveContent: () => void
  readonly onSelectionChange: (selection: CodeViewSelection | null) => void
  readonly citationMode?: CitationMode
  /** Called with the line, counted from 0, that was chosen in a citation mode. */
  readonly onCitationLine?: (line: number) => void
}

/** A source text as highlighted lines, with a text field over them while it is edited. */
export function CodeHighlighter({
  ref,
  source,
  history,
  format,
  readOnly,
  isPartial,
  linesBefore = 0,
  hasUnsavedChanges,
  syntaxError,
  searchScopeNote,
  highlightedLineNumbers,
  onContentChange,
  onSaveContent,
  onSelectionChange,
  citationMode = null,
  onCitationLine,
}: CodeHighlighterProps) {
  // Who comes back to unsaved text goes on with it.
  const [wantsEdit, setWantsEdit] = useState(hasUnsavedChanges)
  // Has no effect while editing, but is remembered for the return to viewing.
  const [wraps, setWraps] = useState(false)
  // Line and column count from 1 as they are displayed, the row from 0 as the row window counts.
  const [caret, setCaret] = useState<CaretPosition>({ line: 1, column: 1, row: 0 })
  // Counts for viewing only, and may exceed the number of rows, since `limit` takes the smaller of
  // the two.
  const [renderLimit, setRenderLimit] = useState(INITIAL_RENDER_LINES)
  const [isLoadingMore, setLoadingMore] = useState(false)
  const [showsErrors, setShowsErrors] = useState(false)
  // The wish to edit is kept apart from the permission: while the text is read-only the wish
  // stays, and editing resumes when that ends.
  const isEditing = wantsEdit && !readOnly && citationMode === null
  // Rows are lines, unless a line is too long for one.
  const limit = isEditing ? source.rowCount : Math.min(renderLimit, source.rowCount)

  // Folds are kept by line, the drawing goes by row. The two agree only when no line is split into
  // several rows, so a source with long lines gets no regions to fold.
  const foundRegions = useFoldRegions(source, format)
  const regions = source.hasLongLines ? nothingFolded : foundRegions
  const [foldedRegions, setFoldedRegions] = useState(nothingFolded)
  const visible = useMemo(
    () => (foldedRegions.size === 0 ? null : visibleLines(limit, foldedRegions)),
    [limit, foldedRegions],
  )
  const view = useRowWindow(visible?.length ?? limit, isEditing)
  const { first, end } = view
  const lines = useMemo(
    () => visible?.slice(first, end).map(line => source.line(line)) ?? source.rows(first, end),
    [visible, source, first, end],
  )
  const keys = useLineKeys(lines, first, source.rowCount)
  /** Nothing can be typed while lines are hidden: what the field holds must be the text. */
  const hasField = isEditing && visible === null
  // Null while no field is drawn, so calls through it do nothing in viewing or while lines are
  // folded.
  const field = useRef<SourceFieldHandle>(null)
  /** Escape has led out of the text, where Tab writes blanks. */
  const [hasLeftField, setLeftField] = useState(false)
  /** Where the user has pressed while the field was away. */
  const pressedLine = useRef<number>(null)

  const search = useCodeSearch(source, format, hasUnsavedChanges)
  const { matches, current } = search
  // Counted from 1 and in ascending order, whatever order the message names them in.
  const errorLines = useMemo(() => parseErrorLines(syntaxError).toSorted((a, b) => a - b), [syntaxError])
  // Null outside the remove mode, where no line is then marked as part of a citation.
  const citedLines = useMemo(
    () => (citationMode === "remove" ? citationBlockLines(source.text, format) : null),
    [citationMode, source, format],
  )
  useCodeViewSelection(view.block, field, source, onSelectionChange)

  // biome-ignore lint/correctness/useExhaustiveDependencies: only another text puts these back
  useEffect(() => {
    // Folds are stored by line number, and in another text the same numbers may stand for other
    // lines.
    setFoldedRegions(nothingFolded)
    // Each edit brings a new source too, but while editing all rows take part and the limit has no
    // say.
    if (isEditing) return
    // A text that was refreshed stays where the user reads it.
    const top = view.topRow()
    // Who reads at row 800 gets a limit of 1300; who is still at the top goes back to 500.
    setRenderLimit(top === 0 ? INITIAL_RENDER_LINES : top + GOTO_RENDER_AHEAD_LINES)
  }, [source, format])

  // Counts the line from 0. The column matters for a line split into rows: it picks the row that
  // holds that character.
  const scrollToLine = (line: number, column = 0) => {
    const row = source.rowAt(source.startOf(line) + column)
    // Only ever raises the limit. For row 1200 of 3000 it becomes at least 1701, or the number of
    // rows if the text ends sooner.
    setRenderLimit(known => Math.max(known, Math.min(source.rowCount, row + 1 + GOTO_RENDER_AHEAD_LINES)))
    const above = foldedRegions.size === 0 ? null : visibleLines(line + 1, foldedRegions)
    if (!above || above.at(-1) === line) view.showRow(above ? above.length - 1 : row)
  }

  // Numbers below 1 are ignored, and those past the end lead to the last line: 400 in a text of
  // 120 lines selects index 119.
  const goToLine = (number: number) => {
    if (number < 1) return
    // The error dialog jumps through here as well and would cover the line it leads to.
    setShowsErrors(false)
    const line = Math.min(number, source.lineCount) - 1
    if (!isEditing) return scrollToLine(line)
    setFoldedRegions(nothingFolded)
    // The field may have to come back first.
    setTimeout(() => field.current?.selectLine(line))
  }
  // With row 100 at the top and 30 rows in sight, numbers 101 to 123 leave the view alone. From
  // 124 on, fewer than eight rows would follow the line, so it is scrolled to.
  const showLine = (number: number) => {
    const below = number - 1 - view.topRow()
    if (below < 0 || below > view.inSight - linesBelow) scrollToLine(number - 1)
  }
  // Without a dependency list the handle is renewed on every render, so its functions work with
  // the current source, folds and limit.
  useImperativeHandle(ref, () => ({ goToLine, showLine }))

  // biome-ignore lint/correctness/useExhaustiveDependencies: only when another match is asked for
  useEffect(() => {
    // Undefined when there are no matches, or none at this index.
    const line = matches[current]
    if (line === undefined) return
    // A match is only a line index, so the pattern runs again to find where in the line the word
    // stands. Without a find, the start of the line is used and nothing is selected.
    const found = searchPattern(search.term, search.isCaseSensitive).exec(source.line(line))
    const column = found?.index ?? 0
    scrollToLine(line, column)
    field.current?.selectInLine(line, column, found?.[0].length ?? 0)
  }, [search.shown])

  const { setListOpen } = search
  // biome-ignore lint/correctness/useExhaustiveDependencies: when a mode begins or ends
  useEffect(() => {
    // The result list is where a citation line can be chosen by button, so a mode opens it. It
    // only comes into sight when there are matches.
    if (citationMode) setListOpen(true)
    // What has just been inserted can be taken back there.
    setWantsEdit(citationMode === null && hasUnsavedChanges)
  }, [citationMode])

  // biome-ignore lint/correctness/useExhaustiveDependencies: when the field appears
  useEffect(() => {
    // The pressed row is handed over once and then cleared; otherwise the next appearance of the
    // field, by the Edit button for instance, would put the caret at an old press.
    if (hasField) field.current?.focus(view.topRow(), pressedLine.current)
    pressedLine.current = null
  }, [hasField])

  // Errors that open above the text, or issues below it, do not hide the line that is being typed.
  const rowsBefore = useRef(view.inSight)
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever there is less room
  useEffect(() => {
    // If the top row is 100 and the room shrinks from 30 rows to 22, a caret in row 125 was in
    // sight and now is not, so it is brought back. A caret that had already been scrolled away is
    // left alone.
    const { row } = caret
    const top = view.topRow()
    const wasInSight = row >= top && row < top + rowsBefore.current
    if (hasField && wasInSight && view.inSight < rowsBefore.current) view.showRow(row, "inSight")
    // Comes last, because the test above needs the room there was before.
    rowsBefore.current = view.inSight
  }, [view.inSight])

  // Without a field the scrolling area takes the focus, so the keyboard still moves the text.
  const enterText = () => {
    if (hasField) field.current?.focus(view.topRow(), null)
    else view.scroller.current?.focus()
  }

  // Another text may take away the button that brought it. Ctrl+Z would then undo an edit of the ontology.
  const goOnTyping = useEffectEvent(() => {
    // The browser gives the focus to the body when the focused element disappears. Focus anywhere
    // else, such as in the search box, is not taken away.
    if (hasField && document.activeElement === document.body) enterText()
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever there is another text
  useEffect(() => goOnTyping(), [source])

  const searchField = useRef<HTMLInputElement>(null)
  const lineBlock = view.block
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      // Ctrl+A is narrowed to the lines when the focus is not in a text field of its own kind, as
      // `hasOntologyFocus` decides. Other keys, and Ctrl+F while a dialog is open, return before
      // `preventDefault` and stay with the browser.
      if (isPressed("Ctrl+F", event) && !isDialogOpen()) searchField.current?.select()
      else if (isPressed("Ctrl+A", event) && hasOntologyFocus() && lineBlock.current)
        getSelection()?.selectAllChildren(lineBlock.current)
      else return
      event.preventDefault()
    }
    window.addEventListener("keydown", onKeyDown)
    return () => window.removeEventListener("keydown", onKeyDown)
  }, [lineBlock])

  const copyLines = (event: ClipboardEvent) => {
    const selection = getSelection()
    // The text field copies its own selection, and an empty one has nothing to replace the
    // clipboard with.
    if (event.target instanceof HTMLTextAreaElement || !selection || selection.isCollapsed) return
    // Data set on a copy event reaches the clipboard only when the browser's own copying is
    // prevented.
    event.preventDefault()
    // Only "Select all" begins at the block itself. Most lines may not be drawn.
    const isEverything = selection.anchorNode === lineBlock.current
    // `selectAllChildren` anchors the selection at the block, which is how Ctrl+A is recognised
    // here and copies the whole source instead of the drawn rows.
    const text = isEverything ? source.text : shownText(selection)
    event.clipboardData.setData("text/plain", text)
  }

  const toggleEdit = () => {
    // The lines in sight stay there.
    const top = view.topRow()
    view.drawAround(top)
    // Editing shows all rows, viewing only up to the limit. Who leaves the field at row 4000 needs
    // a limit of 4500, or the rows in sight would be cut off.
    setRenderLimit(known => Math.max(known, top + GOTO_RENDER_AHEAD_LINES))
    setWantsEdit(!isEditing)
    setFoldedRegions(nothingFolded)
  }

  const pressSave = () => {
    // A refused save leaves the button there, and Ctrl+Z would undo an edit of the ontology.
    enterText()
    save()
  }

  // The field calls this too, whether or not the Save button is there, so it checks for changes
  // itself.
  const save = () => {
    if (!hasUnsavedChanges) return
    // Known error lines open the dialog instead of saving. A message from which no line could be
    // read does not hold the save back.
    if (errorLines.length > 0) setShowsErrors(true)
    else onSaveContent()
  }

  const loadMore = () => {
    setLoadingMore(true)
    // The timeout lets the disabled button with its new label be drawn before the longer render
    // begins.
    setTimeout(() => {
      setRenderLimit(limit + LOAD_MORE_LINES)
      setLoadingMore(false)
    })
  }

  const toggleFold = (line: number) => {
    const end = regions.get(line)
    const next = new Map(foldedRegions)
    // `delete` tells whether the line was folded and unfolds it in the same step. Only a line that
    // was not, and that begins a region, is folded.
    if (!next.delete(line) && end !== undefined) next.set(line, end)
    setFoldedRegions(next)
  }

  // The order decides: links stay with the browser, a fold mark wins over the line it stands in, a
  // citation mode takes any other press on a line, and last a press on the folded text brings the
  // field back.
  const onPress = (event: MouseEvent) => {
    const target = event.target
    if (!(target instanceof Element) || target.closest("a")) return
    const fold = target.closest("[data-fold-line]")?.getAttribute("data-fold-line")
    const line = target.closest("[data-line-idx]")?.getAttribute("data-line-idx")
    if (fold) toggleFold(Number(fold))
    else if (citationMode && line) onCitationLine?.(Number(line))
    else if (isEditing && !hasField) {
      // Null when the press was beside the lines; the field then gets only the top row to go by.
      pressedLine.current = line ? source.rowOfLine(Number(line)) : null
      setFoldedRegions(nothingFolded)
    } else return
    // Reached only when the press was used. The browser would otherwise also move the focus or
    // begin a selection.
    event.preventDefault()
  }

  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <CodeToolbar
        firstLine={linesBefore + 1}
        lastLine={linesBefore + source.lineCount}
        wraps={wraps}
        onToggleWrap={() => setWraps(!wraps)}
        onGoToLine={line => goToLine(line - linesBefore)}
        onCopy={() => copyText(source.text)}
        onDownload={isPartial ? undefined : () => downloadSource(source.text, format)}
        isEditing={isEditing}
        onToggleEdit={readOnly || citationMode ? undefined : toggleEdit}
        onSave={hasUnsavedChanges ? pressSave : undefined}
      >
        <SearchBox field={searchField} search={search} scopeNote={searchScopeNote} onLeave={enterText} />
      </CodeToolbar>
      {search.isListOpen && matches.length > 0 && (
        <SearchResults
          search={search}
          source={source}
          linesBefore={linesBefore}
          title={resultTitles[citationMode ?? "none"]}
          action={
            citationMode && onCitationLine
              ? { name: citationMode === "insert" ? "Insert Here" : "Remove", run: onCitationLine }
              : undefined
          }
          onGoToLine={scrollToLine}
        />
      )}
      {syntaxError && <SyntaxErrorStrip lines={errorLines} onShowErrors={() => setShowsErrors(true)} />}
      <div className="code-frame relative flex min-h-40 flex-1 flex-col">
        <div
          ref={view.scroller}
          role="region"
          aria-label="Source"
          data-focus-home={!hasField || undefined}
          tabIndex={hasField && !hasLeftField ? -1 : 0}
          className="code-area"
          data-wraps={wraps && !isEditing}
          data-citation-mode={citationMode ?? undefined}
          style={{ "--digits": String(linesBefore + source.lineCount).length } as CSSProperties}
          onScroll={() => {
            // Other lines in the field would put the caret back.
            field.current?.readSelection()
            view.followScroll()
          }}
          onMouseDown={onPress}
          onFocus={({ target, currentTarget }) => {
            // React passes on focus events from elements inside, so the comparison limits this to
            // the area itself. Reaching it while editing unfolds the text, and the field returns.
            if (isEditing && target === currentTarget) setFoldedRegions(nothingFolded)
          }}
          onKeyDown={event => {
            // Enter leads back into the text after Escape has led out. The same key typed inside
            // the field has another target and is left to it.
            if (event.key !== "Enter" || event.target !== event.currentTarget || !hasField) return
            event.preventDefault()
            enterText()
          }}
          onContextMenu={event => copyDoiLink(event, format)}
          onCopy={copyLines}
        >
          <div style={{ height: view.roomAbove }} />
          <div className="code-lines">
            <div ref={view.block} aria-hidden={hasField || undefined}>
              {lines.map((text, index) => {
                // With folds the list names the line directly. Without, several rows may belong to
                // one line, so the source is asked; they then share a number.
                const line = visible?.[first + index] ?? source.lineOfRow(first + index)
                return (
                  <SourceLine
                    key={keys[index]}
                    line={line}
                    number={linesBefore + line + 1}
                    isContinued={visible === null && source.isContinued(first + index)}
                    isPart={source.isContinued(first + index) || source.isContinued(first + index + 1)}
                    text={text}
                    format={format}
                    term={search.term}
                    isCaseSensitive={search.isCaseSensitive}
                    isCurrentMatch={line === matches[current]}
                    mark={highlightedLineNumbers?.get(line + 1)}
                    isError={errorLines.includes(line + 1)}
                    foldEnd={regions.get(line)}
                    isFolded={foldedRegions.has(line)}
                    citationMode={citationMode}
                    isInCitation={citedLines?.has(line) ?? false}
                    isEdited={hasField}
                  />
                )
              })}
            </div>
            {hasField && (
              <SourceField
                handle={field}
                source={source}
                history={history}
                isUnsaved={hasUnsavedChanges}
                isLeft={hasLeftField}
                first={first}
                end={end}
                rowsInSight={view.inSight}
                isHeld={view.isHeld}
                onEdit={onContentChange}
                onSave={save}
                onCaretMove={setCaret}
                onReveal={view.showRow}
                onEnter={() => setLeftField(false)}
                onLeave={() => {
                  // This makes the area a stop for Tab again. It can take the focus at once, since
                  // an element with a `tabIndex` of -1 still accepts focus from code.
                  setLeftField(true)
                  view.scroller.current?.focus()
                }}
                onRelease={view.followScroll}
              />
            )}
          </div>
          <div style={{ height: view.roomBelow }} />
          {limit < source.rowCount && (
            <div className="sticky left-0 flex justify-center py-3">
              <Button disabled={isLoadingMore} onClick={loadMore}>
                {isLoadingMore ? "Loading..." : `Load More (${limit} / ${source.rowCount} lines)`}
              </Button>
            </div>
          )}
        </div>
        {isEditing && (
          <output className="pointer-events-none absolute right-4 bottom-3 rounded bg-raised/90 px-2 text-sm text-muted tabular-nums">
            Ln {caret.line}, Col {caret.column}
          </output>
        )}
      </div>
      {showsErrors && syntaxError && (
        <SyntaxErrorDialog
          error={syntaxError}
          lines={errorLines}
          source={source}
          onGoToLine={goToLine}
          onClose={() => setShowsErrors(false)}
        />
      )}
    </div>
  )
}
