/** Questions in SPARQL to an open ontology and what it imports. */
export interface SparqlRoutes {
  "POST /api/ontology/{pid}/sparql": {
    /** A table has its first rows only, unless the query says how many it wants or the answer has to be `isComplete`. */
    body: { query: string; isComplete?: boolean }
    answer: SparqlAnswer
  }
}

export type SparqlAnswer = { readonly success: true; readonly executionTime: number } & SparqlResult

export type SparqlResult =
  | {
      readonly kind: "table"
      readonly columns: readonly string[]
      readonly rows: readonly Readonly<Record<string, SparqlTerm>>[]
      /** There were more rows than are sent. */
      readonly truncated: boolean
    }
  | { readonly kind: "yesNo"; readonly value: boolean }
  /** What a CONSTRUCT or DESCRIBE gives, in Turtle. */
  | { readonly kind: "graph"; readonly text: string }

export interface SparqlTerm {
  readonly type: "uri" | "literal" | "bnode"
  readonly value: string
  readonly "xml:lang"?: string
  readonly datatype?: string
}
