import type { Done, Edited } from "./answers.ts"

/** The ontology as text: to read, to edit, and with what others put into it. */
export interface SourceRoutes {
  "GET /api/ontology/{pid}/content": {
    /**
     * The format "own" is that of the ontology's file. `forceRefresh` is "true" for the ontology's own text, whatever the server keeps
     * for the user in its place.
     */
    query: { format?: string; forceRefresh?: "false" | "true" }
    answer: (Done & SourceVersion & { content: string; format: string }) | Unwritable
  }
  "GET /api/ontology/{pid}/content-page": {
    query: { format?: string; startLine?: number; lineCount?: number }
    answer:
      | (Done &
          SourceVersion & { content: string; lineCount: number; totalLines: number; totalBytes: number })
      | Unwritable
  }
  "POST /api/ontology/{pid}/content": {
    body: CodeViewSaveRequest
    answer: Edited & { sourceVersion: number }
  }
  "POST /api/ontology/{pid}/code-view-save": {
    query: { username?: string }
    body: CodeViewSaveRequest
    answer: Edited & { sourceVersion: number }
  }
  /** Makes the ontology say what a file says, in one step. The body is a form with the file. */
  "POST /api/ontology/{pid}/replace": {
    body: FormData
    answer: Edited & { sourceVersion: number; notice?: string }
  }
  "POST /api/ontology/{pid}/code-view-cache": { body: CachedSource; answer: Done }
  "GET /api/ontology/{pid}/unsatisfiable-classes-quick": { answer: UnsatisfiableQuickReply }
}

interface SourceVersion {
  readonly sourceVersion: number
  /** The text is one that was stored for the time until the next change. */
  readonly cached: boolean
  /** Comments that are typed into the text do not go to the file, which has another format. */
  readonly losesComments?: true
}

/** What a refused save tells besides its text. */
export interface CodeViewSaveFailure {
  readonly errorType?: "SYNTAX_ERROR" | "SUSPICIOUS_SIZE_REDUCTION" | "INCONSISTENT_ONTOLOGY"
  readonly error?: string
  readonly oldAxiomCount?: number
  readonly newAxiomCount?: number
  /** Others have changed the ontology since the text was read. */
  readonly conflictBlocked?: boolean
}

/** Some ontologies do not fit into every format. */
export interface Unwritable {
  readonly success: false
  readonly error: string
}

/** What can be found without a reasoner; a large ontology is not looked at. */
export interface UnsatisfiableQuickReply {
  readonly unsatisfiableClasses: readonly string[]
  readonly skipped: boolean
}

interface CodeViewSaveRequest {
  readonly content: string
  readonly format?: string
  /** Refuses the edit when the ontology has changed since then. */
  readonly expectedSourceVersion?: number
  readonly confirmLargeReduction?: boolean
}

/**
 * A source text that the server shall give its user as the ontology's text in this format until the next change. Without
 * text and citation it forgets what it keeps.
 */
export interface CachedSource {
  /** Left out when the text has other edits too: the server then writes the citation into its own. */
  readonly content?: string
  readonly format: string
  readonly citationUrn?: string
  /** In Turtle: what the text says beyond the ontology. The texts in all other formats say it too from now on. */
  readonly citation?: string
  readonly referencedEntity?: string
}
