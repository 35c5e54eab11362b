/*
 * Puts citations into the ontology source shown in the code view and takes them out again. A
 * chosen or hand-written citation waits as pending until a line is pressed; the text is then
 * rebuilt, as a node for JSON-LD and as lines for the other formats, and goes in as a single edit.
 * Insertion leaves that edit unsaved and tells the server of it in the background, whereas removal
 * asks first and then saves at once. A finished citation text can also be appended at the end, for
 * which the last page is loaded if need be.
 */
import type { CachedSource } from "../../../../protocol/routes/source.ts"
import { citationTurtle } from "../../../citations/citationBlocks.ts"
import {
  type CitationToInsert,
  type ManualCitationInput,
  manualCitation,
  toCitationFields,
} from "../../../citations/citationFields.ts"
import { citationJsonLdContext } from "../../../citations/citationJsonLdContext.ts"
import { citationBlockLines, withCitationAt, withoutCitation } from "../../../citations/citationLines.ts"
import {
  citationToJsonLd,
  insertJsonLdNode,
  jsonLdNodeIndexAtLine,
  removeJsonLdCitation,
  toNodeFields,
} from "../../../citations/citationNodes.ts"
import type { CodeFormat } from "../../../codeView/codeFormats.ts"
import { codeViewFormats } from "../../../codeView/codeFormats.ts"
import type { SourceText } from "../../../codeView/SourceText.ts"
import { apiClient } from "../../../core/apiClient.ts"
import { countOf } from "../../../core/countOf.ts"
import { notificationService } from "../../../core/notificationService.ts"
import { isViewOnly } from "../access.ts"
import type { ScreenGroup } from "../screenGroup.ts"

/** The way of a citation into the source and out of it. */
interface CodeViewCitationGroup {
  readonly ofOntology: {
    /** Waits for the user to choose its place. */
    readonly pendingCitation: CitationToInsert | null
    /**
     * Goes on together with pendingCitation and is cleared together with it.
     */
    readonly citationInsertionMode: boolean
    readonly citationRemovalMode: boolean
    readonly citationPickerOpen: boolean
    readonly manualCitationOpen: boolean
    /** The server keeps this unsaved text for the user, and what is cited in it stands in all other formats. */
    readonly sourceOnServer: SourceText | null
  }
  readonly operations: {
    /** What the buttons above the source do, unless the text cannot be edited. */
    openCitationPicker(): void
    openManualCitation(): void
    toggleCitationRemoval(): void
    endCitationMode(): void
    startCitationInsertion(citation: CitationToInsert): void
    createManualCitation(form: ManualCitationInput): void
    /** Puts the waiting citation behind the statement in which a line lies, counted from 0. */
    insertCitationAtLine(line: number): Promise<void>
    /** Asks whether the citation near a line shall go. */
    removeCitationAtLine(line: number): void
    /** Puts a formatted citation at the end of the source, as an unsaved edit; false when that cannot be had. */
    appendCitation(citation: string): Promise<boolean>
  }
}

/**
 * Spread before a single flag is set, so that starting one mode ends the others. sourceOnServer is
 * left out on purpose: closing a picker must not forget what the server keeps.
 */
const nothingOpen = {
  pendingCitation: null,
  citationInsertionMode: false,
  citationRemovalMode: false,
  citationPickerOpen: false,
  manualCitationOpen: false,
}

/**
 * Has no global flag, so exec keeps no position between calls and finds the first citation of a
 * line only. The key ends at the first character that is neither letter nor digit:
 * "urn:citation:ab12>" gives "ab12".
 */
const citedNear = /urn:citation:([A-Za-z0-9]+)/i
/** How far from the pressed line a citation is looked for. */
const reach = 20

export const codeViewCitationGroup: ScreenGroup<CodeViewCitationGroup> = {
  ofOntology: { ...nothingOpen, sourceOnServer: null },
  operations: (set, get) => {
    /** The user is told why not. */
    function canCite(): boolean {
      const model = get()
      if (isViewOnly(model)) {
        model.showViewOnlyNotice()
        return false
      }
      // A page or a preview holds only part of the source, so an edit of it could not stand for
      // the whole.
      if (!model.codeViewPage && !model.codeViewPreview) return true
      notificationService.error(
        "Unavailable for Large Files",
        "Citations can't be edited in the large-file preview. Export the file to edit it.",
      )
      return false
    }

    /** Replaces the shown text in one step that can be taken back. */
    function edit(text: string, onTravel?: () => void): SourceText {
      // The returned object also serves as an identity: callers save exactly this text, or compare
      // it later to see whether the user has typed on.
      const source = get().changeWholeSource(text, onTravel)
      get().handleCodeViewEdit(source)
      return source
    }

    // Runs once the user has confirmed. It takes the key rather than a finished text, so that the
    // removal is worked out on what is shown now, in the format shown now.
    async function remove(key: string): Promise<void> {
      const request = get().startRequest()
      // Since the question was asked, others may have changed the text.
      const { codeViewContent, codeViewFormat: format } = get()
      if (!codeViewContent) return
      const { text } = codeViewContent
      const source = edit(
        format === "jsonld" ? removeJsonLdCitation(text, key).content : withoutCitation(text, format, key),
      )
      // What is wrong with the text is shown there.
      if (!(await get().saveCodeView(source))) return
      // Sent only after a successful save, so the graph never loses a citation that the saved
      // source still has. Without a host window nothing is sent.
      window.vscode?.postMessage({
        type: "removeCitationFromGraphDB",
        citationUri: `urn:citation:${key}`,
        projectId: request.projectId,
        draft: request.copy.isDraft,
      })
      notificationService.success("Citation Removed", "Successfully removed citation from all formats")
      request.set({ citationRemovalMode: false })
    }

    return {
      openCitationPicker: () => canCite() && set({ ...nothingOpen, citationPickerOpen: true }),
      openManualCitation: () => canCite() && set({ ...nothingOpen, manualCitationOpen: true }),
      // The spread drops a waiting citation too, and the old flag is read from the model before it
      // is replaced.
      toggleCitationRemoval: () =>
        canCite() && set(model => ({ ...nothingOpen, citationRemovalMode: !model.citationRemovalMode })),
      // Asks no permission, so that a mode can be left even where editing has become impossible.
      endCitationMode: () => set(nothingOpen),
      startCitationInsertion: pendingCitation =>
        set({ ...nothingOpen, pendingCitation, citationInsertionMode: true }),
      createManualCitation: form => get().startCitationInsertion(manualCitation(form)),

      async insertCitationAtLine(line) {
        const { pendingCitation, codeViewContent, codeViewFormat: format, codeViewLosesComments } = get()
        if (!pendingCitation || !codeViewContent) return
        // Other edits are in this format's text only: whoever leaves that is asked.
        const isAllCited = !get().hasUnsavedCodeViewChanges || codeViewContent === get().sourceOnServer
        const request = get().startRequest()
        const fields = toCitationFields(pendingCitation)
        let content: string
        try {
          // Works on a string only. If it throws, neither the shown text nor the server has been
          // touched, and the mode simply ends.
          content = withCitation(codeViewContent.text, format, pendingCitation, line, codeViewLosesComments)
        } catch (error) {
          console.error("[Dashboard] Failed to insert a citation:", error)
          notificationService.error("Citation Error", "Failed to insert citation at location")
          return set(nothingOpen)
        }
        // Cleared before anything is awaited: a second press meanwhile finds no pending citation
        // and returns above, so the same one is not inserted twice.
        set(nothingOpen)
        const others = codeViewFormats.filter(({ id }) => id !== format).map(({ id }) => id)
        // Resolves to true or false and does not reject, so a server that cannot be reached costs
        // the user only the sync, not the insertion.
        const tellServer = (body: Omit<CachedSource, "format">) =>
          apiClient
            .request("POST /api/ontology/{pid}/code-view-cache", {
              copy: request.copy,
              body: { ...body, format },
            })
            .then(
              () => true,
              error => {
                console.error("[Dashboard] The server does not keep the cited text:", error)
                return false
              },
            )
        // The full text goes along only if it holds no edits beyond what the server knows;
        // otherwise the server gets the citation alone.
        const kept = tellServer({
          ...(isAllCited && { content }),
          citationUrn: fields.citationIri,
          citation: citationDocument(pendingCitation),
        })
        // When the edit is travelled over in the history, the server's copy no longer matches. The
        // empty message waits for the first one to be answered, so that the two cannot arrive in
        // the wrong order.
        const source = edit(content, () => {
          request.set({ sourceOnServer: null })
          void kept.then(() => tellServer({}))
        })
        const cited = citationBlockLines(content, format, fields.citationIri.replace("urn:citation:", ""))
        void get().highlightChangedLines(new Map([...cited].map(line => [line + 1, "full"])))
        const isKept = await kept
        // The user may have typed while the answer was awaited, hence the comparison by identity.
        // Once set, it lets the next insertion send its full text although the source is still
        // unsaved.
        if (isKept && isAllCited && get().codeViewContent === source) request.set({ sourceOnServer: source })
        const added = `Added "${fields.title}" - synced to`
        notificationService.success(
          "Citation Inserted",
          isKept
            ? `${added} all formats (${[format, ...others].join(", ")})`
            : `${added} ${format}. Could not sync: ${others.join(", ")} (will sync when the source is saved)`,
        )
      },

      removeCitationAtLine(line) {
        const { codeViewContent: source, codeViewFormat: format } = get()
        if (!source) return
        const near = source.lines(Math.max(0, line - reach), Math.min(source.lineCount, line + reach))
        // A set keeps the order of first appearance, so the first key is the topmost one nearby.
        // The key whose block contains the pressed line is preferred, and the topmost is only the
        // fallback.
        const keys = new Set(near.flatMap(text => citedNear.exec(text)?.[1] ?? []))
        // Another one may stand right above.
        const key =
          [...keys].find(each => citationBlockLines(source.text, format, each).has(line)) ?? [...keys][0]
        const warn = (text: string) => notificationService.warning("Remove Citation", text)
        if (!key)
          return warn(
            `Could not identify a citation near line ${line + 1}. Please click on a line that is part of a citation block (highlighted in red when in removal mode).`,
          )
        const ask = (message: string) =>
          get().openDialog("confirm", {
            title: "Remove Citation",
            message,
            confirmLabel: "Delete",
            cancelLabel: "Cancel",
            onConfirm: () => void remove(key),
          })
        if (format === "jsonld") {
          // A trial run whose text is thrown away; it only tells whether there is a node to remove
          // before the user is asked.
          if (!removeJsonLdCitation(source.text, key).removed)
            return warn("Could not find the citation node in the JSON-LD document.")
          return ask("Are you sure you want to remove this citation from the JSON-LD document?")
        }
        // A key can be mentioned nearby without a block of its own being found, which gives size
        // 0. Otherwise the size is the number of lines named in the question.
        const { size } = citationBlockLines(source.text, format, key)
        if (size === 0) return warn("Could not find the citation in the content.")
        ask(`Are you sure you want to remove this citation? ${countOf(size, "line")} will be deleted.`)
      },

      async appendCitation(citation) {
        const request = get().startRequest()
        // A function, because it must look at the state afresh after each load. Without a page the
        // text is whole. With one, a start at 900 and 100 lines reach a total of 1000, while a
        // start at 800 does not.
        const isAtEnd = () => {
          const { codeViewContent, codeViewPage: page } = get()
          return (
            codeViewContent !== null &&
            (!page || page.startLine + codeViewContent.lineCount >= page.totalLines)
          )
        }
        if (!get().codeViewContent) await get().fetchCodeViewContent(get().codeViewFormat)
        // Read only after the fetch above, which may have decided whether the source comes in
        // pages.
        const { codeViewPage, hasUnsavedCodeViewChanges } = get()
        // With unsaved changes no other page is loaded, since that would replace the edited text;
        // the notice below then asks the user to save first.
        if (codeViewPage && !isAtEnd() && !hasUnsavedCodeViewChanges)
          await get().loadCodeViewPage(codeViewPage.totalLines - 1)
        // Whoever has left meanwhile gets neither the edit nor a notice.
        if (!request.isCurrent()) return false
        const { codeViewContent } = get()
        if (codeViewContent && isAtEnd()) {
          edit(withCitationAtEnd(codeViewContent.text, citation))
          return true
        }
        notificationService.error(
          "Citation Not Inserted",
          "The end of the source could not be loaded. Save your edits in the Code View and try again.",
        )
        return false
      },
    }
  },
}

function withCitation(
  text: string,
  format: CodeFormat,
  citation: CitationToInsert,
  line: number,
  losesComments: boolean,
): string {
  const fields = toCitationFields(citation)
  if (format !== "jsonld") return withCitationAt(text, format, fields, line, losesComments)
  const node = citationToJsonLd(toNodeFields(citation.key, fields))
  // JSON-LD is placed by node and not by line, so the pressed line is first turned into the index
  // of a node.
  return insertJsonLdNode(text, node, jsonLdNodeIndexAtLine(text, line))
}

/** The citation by itself, in Turtle. */
function citationDocument(citation: CitationToInsert): string {
  // The prefixes make the text readable on its own, as it is sent without the source around it.
  const prefixes = Object.entries(citationJsonLdContext).map(
    ([prefix, iri]) => `@prefix ${prefix}: <${iri}> .`,
  )
  return [...prefixes, ...citationTurtle(toCitationFields(citation))].join("\n")
}

/** A formatted citation stands at the end, which in RDF/XML is before the closing tag. */
export function withCitationAtEnd(source: string, citation: string): string {
  // A blank source is replaced altogether, so no empty lines are left on top.
  if (source.trim() === "") return citation
  // The match takes in the white space around the tag, so cutting off its length also drops the
  // line break before it. "<a/>", a line break and the closing tag become "<a/>", an empty line,
  // the citation and the tag on a line of its own.
  const [closing] = /\s*<\/\s*rdf:RDF\s*>\s*$/i.exec(source) ?? []
  return closing === undefined
    ? `${source.trimEnd()}\n\n${citation}`
    : `${source.slice(0, -closing.length)}\n\n${citation}\n${closing.trimStart()}`
}
