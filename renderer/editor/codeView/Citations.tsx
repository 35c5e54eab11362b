/*
 * Holds the controls for citations in the source: the buttons above it, the banner that explains
 * the current mode, and the two dialogs. They share no state of their own but work through the
 * store. A dialog hands over a citation, the store actions change the mode, and the banner follows
 * until the mode ends or is cancelled. The press on a line itself is handled by whoever shows the
 * source, with the mode derived here.
 */
import { BookMarked, BookX, Quote } from "lucide-react"
import { CitationPicker } from "../../citations/CitationPicker.tsx"
import { ManualCitationDialog } from "../../citations/ManualCitationDialog.tsx"
import type { CitationMode } from "../../codeView/SourceLine.tsx"
import { Button } from "../../ui/Button.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { Tooltip } from "../../ui/Tooltip.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import type { EditorScreenModel } from "../model/types.ts"

/**
 * Folds two flags of the store into one mode, so that callers need not deal with both being set:
 * insertion wins then. With neither set the result is null, which callers read as no mode at all.
 */
export function citationModeOf(model: EditorScreenModel): CitationMode {
  if (model.citationInsertionMode) return "insert"
  return model.citationRemovalMode ? "remove" : null
}

/** In a narrow pane only the icons are in sight: else the buttons would take the room of the source. */
const words = "@max-[1340px]:sr-only"

/** Above the source: what can be done with citations. */
export function CitationButtons() {
  // The actions are taken from the store without subscribing; only the removal flag below makes
  // the buttons render again.
  const { openCitationPicker, openManualCitation, toggleCitationRemoval } = useEditorScreenStore().getState()
  const isRemoving = useEditorScreen(model => model.citationRemovalMode)
  return (
    <div className="flex flex-wrap gap-1">
      <Tooltip text="Insert citation via Tessaly">
        <Button size="small" icon={<BookMarked size={13} />} onClick={openCitationPicker}>
          <span className={words}>Citation (Tessaly)</span>
        </Button>
      </Tooltip>
      <Tooltip text="Add citation manually">
        <Button size="small" icon={<Quote size={13} />} onClick={openManualCitation}>
          <span className={words}>Manual Citation</span>
        </Button>
      </Tooltip>
      <Tooltip text="Click to enter removal mode, then click on a citation to remove it">
        <Button
          size="small"
          icon={<BookX size={13} />}
          aria-pressed={isRemoving}
          className={isRemoving ? "border-error! text-error!" : undefined}
          onClick={toggleCitationRemoval}
        >
          <span className={words}>Remove Citation</span>
        </Button>
      </Tooltip>
    </div>
  )
}

/** Says what a press on a line does now. */
export function CitationBanner() {
  const { endCitationMode } = useEditorScreenStore().getState()
  // The mode is derived inside the selector, so the banner depends on the outcome and not on the
  // two flags behind it.
  const { mode, citation } = useEditorScreen(model => ({
    mode: citationModeOf(model),
    citation: model.pendingCitation,
  }))
  // Without this the conditions below would take null for removal, since they only ask whether the
  // mode is "insert".
  if (!mode) return null
  // An empty title is passed over like a missing one, so the sentence in the banner always has
  // something to name.
  const title = citation?.data?.title || citation?.title || "Citation"
  return (
    <Notice
      tone={mode === "insert" ? "info" : "warning"}
      className="m-2 shrink-0"
      title={mode === "insert" ? "Citation Insertion Mode Active" : "Citation Removal Mode Active"}
      actions={
        <Button size="small" onClick={endCitationMode}>
          Cancel
        </Button>
      }
    >
      {mode === "insert" ? (
        <>
          Search for the location in your ontology where you want to insert the citation "{title}", then click{" "}
          <strong>Insert Here</strong> on the matching line.
        </>
      ) : (
        <>
          Citation lines are highlighted in <span className="text-error">red</span>. Click on any citation
          line to remove it. Search for "Citation" or "urn:citation" to find citations.
        </>
      )}
    </Notice>
  )
}

/**
 * Both dialogs are always rendered and told by a flag whether they are open. Closing writes that
 * flag back to the store, since neither is closed from here in any other way.
 */
export function CitationDialogs() {
  const store = useEditorScreenStore()
  const { isPicking, isTyping, format } = useEditorScreen(model => ({
    isPicking: model.citationPickerOpen,
    isTyping: model.manualCitationOpen,
    format: model.codeViewFormat,
  }))
  // The picker is given only "turtle", "jsonld" or "rdfxml": any other format of the view,
  // N-Triples for example, is passed to it as "rdfxml".
  const { startCitationInsertion, createManualCitation } = store.getState()
  return (
    <>
      <CitationPicker
        isOpen={isPicking}
        format={format === "turtle" || format === "jsonld" ? format : "rdfxml"}
        onSelectCitation={startCitationInsertion}
        onClose={() => store.setState({ citationPickerOpen: false })}
      />
      <ManualCitationDialog
        isOpen={isTyping}
        onSubmit={createManualCitation}
        onClose={() => store.setState({ manualCitationOpen: false })}
      />
    </>
  )
}
