import type { Done, Edited } from "./answers.ts"

/** References to literature that an ontology holds, and the registry that knows their DOIs. */
export interface CitationRoutes {
  "GET /api/citations/validate-doi": {
    query: { doi: string; title?: string; publicationTitle?: string; year?: string }
    answer: DoiValidationResult
  }
  "POST /api/citations/{pid}/insert": {
    body: { citation: string; format?: string; metadata?: unknown; lineNumber?: number }
    answer: Edited
  }
  "DELETE /api/citations/{pid}/{citationUri}": { answer: Edited | Done }
}

export interface DoiValidationResult {
  /** It is registered. */
  readonly valid: boolean
  /** The registered work is the one that was asked about. */
  readonly relevant: boolean
  readonly normalizedDoi?: string
  readonly resolvedTitle?: string
  readonly resolvedPublicationTitle?: string
  readonly resolvedYear?: string | number
  /** Why it was refused or is the DOI of another work. */
  readonly error?: string
  readonly message?: string
}
