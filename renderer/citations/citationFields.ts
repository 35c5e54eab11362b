import type { ZoteroCreator, ZoteroItem } from "../../protocol/records.ts"
import { readField, readList, readText } from "../core/readField.ts"

/** A citation that waits for its place in the source: a library's item, or one by hand in the same shape. */
export type CitationToInsert = Omit<ZoteroItem, "data"> & { readonly data?: ZoteroItem["data"] }

/** What of a citation is written into the ontology. Whatever is not known is an empty text. */
export interface CitationFields {
  readonly title: string
  readonly creators: string
  readonly year: string
  readonly doi: string
  readonly url: string
  readonly abstract: string
  readonly publicationTitle: string
  readonly volume: string
  readonly issue: string
  readonly pages: string
  readonly publisher: string
  readonly language: string
  readonly rights: string
  readonly isbn: string
  readonly issn: string
  readonly itemType: string
  readonly tags: readonly string[]
  readonly citationIri: string
}

/** Of an organisation only one name is known, which counts as the last. */
export function creatorName({ firstName, lastName, name }: ZoteroCreator): string {
  return `${firstName ?? ""} ${lastName ?? name ?? ""}`.trim()
}

export function yearIn(date: unknown): string {
  return /\d{4}/.exec(typeof date === "string" ? date : "")?.[0] ?? ""
}

export function citationIri(key: string): string {
  return `urn:citation:${key.replace(/[^A-Za-z0-9]/g, "")}`
}

export function toCitationFields(citation: CitationToInsert): CitationFields {
  const data: unknown = citation.data ?? citation
  const text = (...names: readonly string[]) =>
    names.map(name => readText(data, name)).find(value => value !== undefined) ?? ""
  const creators = readList(data, "creators").map(creator => creatorName(creator as ZoteroCreator))
  return {
    title: text("title") || "Untitled",
    creators: creators.join(", ") || "Unknown",
    year: yearIn(readField(data, "date")),
    doi: text("DOI", "doi"),
    url: text("url"),
    abstract: text("abstractNote"),
    publicationTitle: text("publicationTitle"),
    volume: text("volume"),
    issue: text("issue"),
    pages: text("pages"),
    publisher: text("publisher"),
    language: text("language"),
    rights: text("rights"),
    isbn: text("ISBN"),
    issn: text("ISSN"),
    itemType: text("itemType") || "document",
    tags: readList(data, "tags")
      .map(tag => (typeof tag === "string" ? tag : (readText(tag, "tag") ?? "")))
      .filter(tag => tag !== ""),
    citationIri: citationIri(citation.key || `citation_${Date.now()}`),
  }
}

/** What the form for a citation by hand holds. */
export interface ManualCitationInput {
  readonly title: string
  /** Names separated by commas. */
  readonly authors: string
  readonly year: string
  readonly doi?: string
  readonly url?: string
  readonly itemType?: string
  readonly publicationTitle?: string
}

export function manualCitation(form: ManualCitationInput): CitationToInsert {
  const { title, authors, year, doi = "", url = "", itemType = "", publicationTitle = "" } = form
  return {
    key: `manual_${Date.now()}`,
    title,
    data: { title, creators: creatorsIn(authors), date: year, doi, url, itemType, publicationTitle },
  }
}

export function creatorsIn(authors: string): readonly ZoteroCreator[] {
  return authors.split(",").map(author => {
    const names = author.trim().split(/\s+/)
    return { firstName: names.slice(0, -1).join(" "), lastName: names.at(-1) ?? "", creatorType: "author" }
  })
}
