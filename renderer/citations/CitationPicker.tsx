/*
 * Shows a dialog in which the user browses or searches a citation library and picks one item. A
 * CitationLibrary holds the items and the loading state, and the component renders from its
 * snapshots. Typed text takes two paths: to the library, which asks the host anew after a pause,
 * and to a delayed filter that narrows the items already here. A picked row goes through the DOI
 * prompt, whose callback hands the item to the caller and closes the dialog.
 */
import { BookMarked, Settings } from "lucide-react"
import { useEffect, useMemo, useState, useSyncExternalStore } from "react"
import type { ZoteroItem } from "../../protocol/records.ts"
import { hasWords } from "../../protocol/searchWords.ts"
import { sessionStore } from "../core/browserStorage.ts"
import { countOf } from "../core/countOf.ts"
import { readText } from "../core/readField.ts"
import { Badge } from "../ui/Badge.tsx"
import { Button } from "../ui/Button.tsx"
import { DialogFrame } from "../ui/DialogFrame.tsx"
import { EmptyState } from "../ui/EmptyState.tsx"
import { IconButton } from "../ui/IconButton.tsx"
import { Notice } from "../ui/Notice.tsx"
import { SearchInput } from "../ui/SearchInput.tsx"
import { Spinner } from "../ui/Spinner.tsx"
import { VirtualList } from "../ui/VirtualList.tsx"
import { whileOpen } from "../ui/whileOpen.tsx"
import { CitationLibrary } from "./CitationLibrary.ts"
import { creatorName, yearIn } from "./citationFields.ts"
import { DoiPromptDialog } from "./DoiPromptDialog.tsx"
import { doiUrl, extractItemDoi } from "./doi.ts"
import { itemKey } from "./libraryCache.ts"
import { useDoiPrompt } from "./useDoiPrompt.ts"
import { ZoteroSettingsDialog } from "./ZoteroSettingsDialog.tsx"

interface CitationPickerProps {
  readonly onClose: () => void
  /**
   * Called with the item that the DOI prompt hands back, just before onClose.
   */
  readonly onSelectCitation: (item: ZoteroItem) => void
  /** Of the source view. */
  readonly format: "turtle" | "jsonld" | "rdfxml"
}

/**
 * Holds the typed text in session storage, from which the next opening takes its first search.
 */
const searchKey = "citationPicker.searchQuery"
/**
 * Milliseconds. Shorter than the library's own typing pause of 420, so the items at hand are
 * narrowed before a new request goes out.
 */
const filterPause = 300

export const CitationPicker = whileOpen(OpenPicker)

function OpenPicker({ onClose, onSelectCitation, format }: CitationPickerProps) {
  // The initializer function runs on the first render only, so one library, with its timers and
  // items, serves the component until it unmounts.
  const [library] = useState(() => new CitationLibrary())
  // This works because the library replaces its state object on a change and otherwise returns the
  // same one; a fresh object on each read would make React render endlessly. Its subscribe is an
  // arrow function, so it can be passed without binding.
  const { items, total, isLoading, error, isFetchingMore, hasMore, isComplete } = useSyncExternalStore(
    library.subscribe,
    () => library.state,
  )
  const [search, setSearch] = useState(() => sessionStore.get(searchKey) ?? "")
  // Starts equal to the search, so that restored text narrows the list from the first render on.
  const [filter, setFilter] = useState(search)
  const [isSettingUp, setSettingUp] = useState(false)
  const doi = useDoiPrompt(item => {
    // Selecting calls onClose directly and not close, so the stored search survives an insertion
    // and is there at the next opening.
    onSelectCitation(item)
    onClose()
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: it begins with the search of the last time
  useEffect(() => library.open(search), [library])
  // Each change of the text cancels the timer of the one before; the filter follows once typing
  // has rested for 300 ms.
  useEffect(() => {
    const timer = setTimeout(() => setFilter(search), filterPause)
    return () => clearTimeout(timer)
  }, [search])
  // Uses the delayed filter, not the search, so a long list is not gone through at every
  // keystroke.
  const shown = useMemo(() => items.filter(item => isFound(item, filter)), [items, filter])

  // The input shows the text at once, the session store keeps it for the next opening, and the
  // library delays its request by itself.
  const type = (text: string) => {
    setSearch(text)
    sessionStore.set(searchKey, text)
    library.search(text)
  }
  // Dismissing the dialog forgets the search, unlike choosing a citation.
  const close = () => {
    sessionStore.remove(searchKey)
    onClose()
  }
  // Reloads whether or not anything was changed in the settings. The library keeps its search
  // text, so the new request is for the same search.
  const endSettings = () => {
    setSettingUp(false)
    library.reloadLibrary()
  }

  const isSearch = search !== ""
  // An error ends the progress display even if hasMore is still set, so the badge and the hints do
  // not contradict the error notice.
  const isGoingOn = error === null && (hasMore || isFetchingMore)
  // This error is a code and not a message for the user: it puts the settings form in place of the
  // list and suppresses the error notice.
  const isNotConfigured = error === "ZOTERO_NOT_CONFIGURED"
  // Gives the total only when it exceeds what has been loaded: 200 items of 950 give " of about
  // 950", while 200 of 200 give an empty string.
  const ofTotal = (words: string) => (total > items.length ? ` ${words} ${total}` : "")
  return (
    <DialogFrame
      flush
      width="large"
      className="h-[80vh]"
      title={
        <span className="flex items-center gap-2">
          Insert Citation
          {isGoingOn && (
            <Badge tone="info">
              {isFetchingMore && <Spinner size={11} />}
              {isSearch ? "Searching library" : "Syncing library"}
            </Badge>
          )}
        </span>
      }
      label="Insert Citation"
      subtitle="Powered by Tessaly"
      icon={<BookMarked size={18} />}
      actions={
        <IconButton
          label="Citation library settings"
          icon={<Settings size={16} />}
          onClick={() => setSettingUp(true)}
        />
      }
      closesOnBackdrop={false}
      onClose={close}
      footer={
        <div className="flex w-full flex-wrap items-center gap-x-4 text-sm text-muted">
          {isGoingOn && (
            <span className="w-full">
              {isSearch
                ? "Library search in progress — not every matching item is downloaded yet."
                : "Library sync in progress — results are not complete until this finishes."}
            </span>
          )}
          <span>
            {countOf(shown.length, "citation")}
            {!isSearch && isComplete && items.length > 0 && ` of ${items.length.toLocaleString()}`}
            {!isComplete &&
              items.length > 0 &&
              (isSearch ? " (partial matches — paging)" : " (partial list)")}
          </span>
          <span className="ml-auto">Format: {format === "jsonld" ? "JSON-LD" : format.toUpperCase()}</span>
          {shown.length > 0 && <span>Click a citation to select and insert it</span>}
        </div>
      }
    >
      <div className="flex flex-col gap-2 border-b border-line px-4 pb-2">
        <SearchInput
          autoFocus
          label="Search citations"
          placeholder="Search local cache and library. Empty = browse whole library."
          value={search}
          onChange={type}
        />
        {filter !== "" && !isNotConfigured && (
          <p className="text-sm text-muted">
            Found {shown.length} {shown.length === 1 ? "match" : "matches"} for "{filter}"
            {isGoingOn &&
              (isSearch
                ? " (Still paging through every item that matches this query)"
                : " (only among items downloaded so far — more may appear when syncing finishes)")}
          </p>
        )}
        {isGoingOn && (
          <div role="status" className="rounded bg-sunken px-3 py-1.5 text-sm text-muted">
            <div className="font-medium text-ink">
              {isSearch
                ? "Still working — loading every matching hit for your search"
                : "Still working — your full citation library is not loaded yet"}
            </div>
            {isSearch
              ? `The library receives this text as a remote quick search. We then page through every matching item and apply your local filters (authors, year, DOI, etc.). ${items.length}${ofTotal("loaded of about")}.`
              : `${isFetchingMore ? "Fetching the next batch from the library right now." : "Waiting to fetch the next batch (this happens in the background)."} You can keep browsing; the list shows what is downloaded so far (${items.length}${ofTotal("of about")}).`}
          </div>
        )}
        {error !== null && !isNotConfigured && (
          <Notice tone="error" actions={<Button onClick={() => library.reloadLibrary()}>Retry</Button>}>
            {error}
          </Notice>
        )}
        {doi.isChecking && (
          <p role="status" className="flex items-center gap-2 text-sm text-muted">
            <Spinner size={13} /> Checking the DOI of "{doi.selected?.data.title}"…
          </p>
        )}
      </div>
      {isNotConfigured ? (
        <div className="min-h-0 flex-1 overflow-y-auto px-4">
          <ZoteroSettingsDialog isOpen embedded onClose={() => library.reloadLibrary()} />
        </div>
      ) : isLoading ? (
        <p role="status" className="flex flex-1 items-center justify-center gap-2 text-muted">
          <Spinner /> Loading citation library...
        </p>
      ) : shown.length === 0 ? (
        <EmptyState
          className="flex-1"
          title={isSearch ? "No citations found matching your search" : "No citations available"}
        >
          {isSearch ? "Try different keywords" : "Make sure the citation library is configured and connected"}
          {isGoingOn && (
            <div>
              {isSearch
                ? "Your library is still syncing — matches can show up as more items finish loading."
                : "Items are still downloading from the library."}
            </div>
          )}
        </EmptyState>
      ) : (
        <VirtualList
          measured
          role="list"
          aria-label="Citations"
          className="min-h-0 flex-1 overflow-y-auto"
          items={shown}
          rowHeight={64}
          itemKey={itemKey}
          renderItem={item => <CitationRow item={item} onSelect={() => doi.selectCitationItem(item)} />}
          onScroll={({ currentTarget: { scrollHeight, scrollTop, clientHeight } }) => {
            // Asks for more when less than two visible heights remain below: with a list 600
            // pixels high, under 1200 pixels from the end. Scrolling calls this often; the library
            // ignores calls while a batch is on its way or nothing more is to come.
            if (scrollHeight - scrollTop - clientHeight < 2 * clientHeight) library.requestMoreItems()
          }}
        />
      )}
      {isGoingOn && shown.length > 0 && (
        <p className="border-t border-line py-1 text-center text-sm text-faint">
          {isFetchingMore
            ? "Adding more citations from the library…"
            : "Scroll toward the bottom to load another batch"}
        </p>
      )}
      <ZoteroSettingsDialog isOpen={isSettingUp} onClose={endSettings} />
      {doi.prompt && <DoiPromptDialog {...doi.prompt} />}
    </DialogFrame>
  )
}

/**
 * The DOI link stands beside the button and not inside it, so following the link does not select
 * the citation.
 */
function CitationRow({ item, onSelect }: { readonly item: ZoteroItem; readonly onSelect: () => void }) {
  const { title, creators = [], date, itemType } = item.data
  const doi = extractItemDoi(item.data)
  // Missing parts are dropped before joining, so no separator is left without a text next to it.
  const details = [yearIn(date), itemType, readText(item.data, "publicationTitle")].filter(Boolean)
  return (
    <div role="listitem" className="border-b border-line px-4 py-2 hover:bg-hover">
      <button type="button" className="block w-full text-left" onClick={onSelect}>
        <span className="block font-medium">{title || "Untitled"}</span>
        <span className="block text-muted">
          {creators.map(creatorName).filter(Boolean).join(", ") || "Unknown author"}
          {details.length > 0 && <span className="text-faint"> · {details.join(" · ")}</span>}
        </span>
      </button>
      {doi ? (
        <a
          href={doiUrl(doi)}
          target="_blank"
          rel="noopener noreferrer"
          title="Opens the DOI at doi.org. It is checked there when you choose the citation."
          className="text-sm text-accent hover:underline"
        >
          DOI: {doi}
        </a>
      ) : (
        <span className="text-sm text-faint">No DOI - will prompt to add</span>
      )}
    </div>
  )
}

/**
 * A blank filter lets every item through. Otherwise one matching field is enough, and each field
 * is tested by itself: words spread over title and date are not put together.
 */
function isFound({ data }: ZoteroItem, filter: string): boolean {
  if (filter.trim() === "") return true
  // All creators form one text, so they count as a single field in the test below.
  const names = (data.creators ?? []).map(creatorName).join(" ")
  return [data.title, names, data.date, data.DOI ?? data.doi].some(
    text => text && hasWords(text, filter.trim()),
  )
}
