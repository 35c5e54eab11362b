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
  operations: set => ({
    startCitationInsertion: choice =>
      set(
        choice === "manual"
          ? { ...nothingOpen, manualCitationDialogOpen: true }
          : { ...nothingOpen, pendingCitation: choice, citationInsertionMode: true },
      ),
    createManualCitation: form =>
      set({ ...nothingOpen, pendingCitation: citationOf(form, Date.now()), citationInsertionMode: true }),
  }),
}

function citationOf({ authors, year: date, ...rest }: ManualCitation, now: number): CitationToInsert {
  const creators = authors.split(",").map(author => {
    const names = author.trim().split(/\s+/)
    return { firstName: names.slice(0, -1).join(" "), lastName: names.at(-1) ?? "", creatorType: "author" }
  })
  return { key: `manual_${now}`, title: rest.title, data: { ...rest, creators, date } }
}
