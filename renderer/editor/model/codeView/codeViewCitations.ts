import { SourceText } from "../../../codeview/SourceText.ts"
import { notificationService } from "../../../core/notificationService.ts"
import type { ScreenGroup } from "../screenGroup.ts"

/** A citation that waits for its place in the source. */
export interface CitationToInsert {
  readonly key: string
  readonly title: string
  readonly data: {
    readonly title: string
    readonly creators: readonly CitationCreator[]
    readonly date: string
    readonly doi: string
    readonly url: string
    readonly itemType: string
    readonly publicationTitle: string
  }
}

interface CitationCreator {
  readonly firstName: string
  readonly lastName: string
  readonly creatorType: string
}

/** What the form for a citation by hand holds. */
export interface ManualCitation {
  readonly title: string
  /** Names separated by commas. */
  readonly authors: string
  readonly year: string
  readonly doi: string
  readonly url: string
  readonly itemType: string
  readonly publicationTitle: string
}

/** The way from a chosen or typed citation to the source view, which lets the user choose its line. */
export interface CodeViewCitationGroup {
  readonly ofOntology: {
    readonly pendingCitation: CitationToInsert | null
    readonly citationInsertionMode: boolean
    readonly citationPickerOpen: boolean
    readonly manualCitationDialogOpen: boolean
  }
  readonly operations: {
    startCitationInsertion(choice: CitationToInsert | "manual"): void
    createManualCitation(form: ManualCitation): void
    /** Puts a formatted citation at the end of the source, as an unsaved edit; false when that cannot be had. */
    appendCitation(citation: string): Promise<boolean>
  }
}

const nothingOpen = {
  pendingCitation: null,
  citationInsertionMode: false,
  citationPickerOpen: false,
  manualCitationDialogOpen: false,
}

export const codeViewCitationGroup: ScreenGroup<CodeViewCitationGroup> = {
  ofOntology: nothingOpen,
  operations: (set, get) => ({
    startCitationInsertion: choice =>
      set(
        choice === "manual"
          ? { ...nothingOpen, manualCitationDialogOpen: true }
          : { ...nothingOpen, pendingCitation: choice, citationInsertionMode: true },
      ),
    createManualCitation: form =>
      set({ ...nothingOpen, pendingCitation: citationOf(form, Date.now()), citationInsertionMode: true }),

    async appendCitation(citation) {
      const request = get().startRequest()
      const isAtEnd = () => {
        const { codeViewContent, codeViewPage: page } = get()
        return (
          codeViewContent !== null && (!page || page.startLine + codeViewContent.lineCount >= page.totalLines)
        )
      }
      if (!get().codeViewContent) await get().fetchCodeViewContent(get().codeViewFormat)
      const { codeViewPage, hasUnsavedCodeViewChanges } = get()
      if (codeViewPage && !isAtEnd() && !hasUnsavedCodeViewChanges)
        await get().loadCodeViewPage(codeViewPage.totalLines - 1)
      if (!request.isCurrent()) return false
      const { codeViewContent } = get()
      if (codeViewContent && isAtEnd()) {
        get().handleCodeViewEdit(new SourceText(withCitation(codeViewContent.text, citation)))
        return true
      }
      notificationService.error(
        "Citation Not Inserted",
        "The end of the source could not be loaded. Save your edits in the Code View and try again.",
      )
      return false
    },
  }),
}

function citationOf({ authors, year: date, ...rest }: ManualCitation, now: number): CitationToInsert {
  const creators = authors.split(",").map(author => {
    const names = author.trim().split(/\s+/)
    return { firstName: names.slice(0, -1).join(" "), lastName: names.at(-1) ?? "", creatorType: "author" }
  })
  return { key: `manual_${now}`, title: rest.title, data: { ...rest, creators, date } }
}

/** The citation stands at the end, which in RDF/XML is before the closing tag. */
export function withCitation(source: string, citation: string): string {
  if (source.trim() === "") return citation
  const [closing] = /\s*<\/\s*rdf:RDF\s*>\s*$/i.exec(source) ?? []
  return closing === undefined
    ? `${source.trimEnd()}\n\n${citation}`
    : `${source.slice(0, -closing.length)}\n\n${citation}\n${closing.trimStart()}`
}
