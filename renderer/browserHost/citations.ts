/*
 * Answers page requests about citations in two ways: it loads a Zotero library in pieces, and it
 * writes a single citation into an ontology through the server. Results go back as posted
 * messages; a failed load ends in a zoteroLibraryError message, a failed insertion in a
 * notification. Loads share one counter, whose newest value belongs to the load that may go on. An
 * insertion first settles the metadata, then the text, and tells the page once the server has
 * accepted both.
 */
import type { PageToHostMessage } from "../../protocol/hostMessages.ts"
import { zoteroPageSize } from "../../protocol/zotero.ts"
import { creatorsIn } from "../citations/citationFields.ts"
import { type CitationItem, zoteroService } from "../citations/zoteroService.ts"
import { apiClient } from "../core/apiClient.ts"
import { postToPage } from "../core/hostEnvironment.ts"
import { notificationService } from "../core/notificationService.ts"
import { copyIn } from "../core/ontologyCopy.ts"
import { readText } from "../core/readField.ts"

/**
 * Raised at the start of a load. A load that finds a higher number here than its own stops before
 * its next fetch.
 */
let zoteroRequestSeq = 0

/** Sends the whole library, or all that matches, one page after the other. */
export async function sendZoteroLibrary({
  searchQuery,
}: PageToHostMessage<"requestZoteroLibrary">): Promise<void> {
  const librarySessionId = ++zoteroRequestSeq
  try {
    await zoteroService.ready
    if (!zoteroService.isConfigured()) throw new Error("ZOTERO_NOT_CONFIGURED")
    let start = 0
    let hasMore = true
    while (hasMore) {
      // A newer request has taken the place of this one.
      if (librarySessionId !== zoteroRequestSeq) return
      const { items, totalResults } = await zoteroService.fetchLibraryPage(start, zoteroPageSize, {
        q: searchQuery?.trim() ?? "",
        // The page would give up waiting for the first ones.
        ...(start === 0 && {
          onPause: () =>
            postToPage({ type: "zoteroLibraryData", items: [], hasMore: true, librarySessionId }),
        }),
      })
      const type = start === 0 ? "zoteroLibraryData" : "zoteroLibraryDataAppend"
      start += items.length
      // A page shorter than zoteroPageSize ends the load, and so does reaching the total. Were the
      // size 100 and the total 250, start would go 100, 200, 250, and the third page would end it.
      // With a total of Infinity a short page has to end it.
      hasMore = items.length === zoteroPageSize && start < totalResults
      // Left out unless the total is a finite number. start already includes this page, so
      // loadedSoFar counts it too.
      const total = Number.isFinite(totalResults) ? { totalResults, loadedSoFar: start } : {}
      postToPage({ type, items, hasMore, librarySessionId, ...total })
    }
    postToPage({ type: "zoteroLibraryDataComplete", librarySessionId })
  } catch (error) {
    const reason = readText(error, "message") ?? "Zotero unavailable"
    postToPage({ type: "zoteroLibraryError", error: reason, librarySessionId })
  }
}

type CitationMessage = PageToHostMessage<
  "insertCitation" | "insertManualCitation" | "insertCitationToGraphDB"
>

/** Puts a citation into the ontology itself, and hands the page its text. */
export async function storeCitation(message: CitationMessage): Promise<void> {
  const { projectId, format = "rdfxml", lineNumber = 0 } = message
  try {
    const metadata =
      message.type === "insertCitation"
        ? await zoteroService.getCitationMetadata(message.citationKey)
        : message.type === "insertManualCitation"
          ? itemByHand(message)
          : message.metadata
    // Looking up a key can find nothing; metadata from the other two messages is not checked here.
    if (message.type === "insertCitation" && !metadata) throw new Error("Citation metadata not found")
    // A citation for the graph database arrives as finished text and is sent unchanged. The others
    // are written in the requested format, RDF/XML unless the message says otherwise.
    const citation =
      message.type === "insertCitationToGraphDB"
        ? message.citation
        : zoteroService.formatCitationForOntology(metadata as CitationItem, format)
    await apiClient.request("POST /api/citations/{pid}/insert", {
      copy: copyIn(message),
      body: { citation, format, metadata, lineNumber },
    })
    // Comes after the awaited insertion, so a refused one gives the page no text to use.
    postToPage({ type: "citationFormatted", citation, metadata, projectId })
    notificationService.success(
      "Citation Added",
      message.type === "insertCitationToGraphDB"
        ? "Citation inserted successfully"
        : `Inserted: ${readText(metadata, "title") ?? ""}`,
    )
  } catch (error) {
    notificationService.error("Citation Failed", readText(error, "message") ?? "Failed to insert citation")
  }
}

function itemByHand({ citation, metadata }: PageToHostMessage<"insertManualCitation">): CitationItem {
  // What was typed into the citation wins over the metadata that came with it.
  const text = (name: string) => readText(citation, name) ?? readText(metadata, name)
  const optional = (name: "doi" | "url" | "publicationTitle") => {
    const value = text(name)
    return value === undefined ? {} : { [name]: value }
  }
  const authors = readText(citation, "authors")
  // Object() turns missing metadata into an empty object, so reading its creators gives undefined
  // instead of throwing. Typed authors replace the metadata's creators altogether.
  const creators = authors === undefined ? Object(metadata).creators : creatorsIn(authors)
  return {
    key: `manual_${Date.now()}`,
    title: text("title") ?? "",
    creators: creators ?? [],
    date: readText(citation, "year") ?? readText(metadata, "date") ?? "",
    itemType: text("itemType") ?? "journalArticle",
    ...optional("doi"),
    ...optional("url"),
    ...optional("publicationTitle"),
  }
}
