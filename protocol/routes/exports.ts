/** The ontology as a file in any format, unsaved edits included. */
export interface ExportRoutes {
  "POST /api/ontology/export-async/{pid}": { query: { format?: string }; answer: { jobId: string } }
  "GET /api/ontology/export-async/status/{jobId}": {
    answer: { status: "QUEUED" | "PROCESSING" | "COMPLETED" | "ERROR"; error?: string }
  }
  "GET /api/ontology/export-async/download/{jobId}": { answer: Blob }
  "GET /api/ontology/export/{pid}": { query: { format?: string }; answer: Blob }
  /** A warning when the format loses rules or other statements, or when not every program reads it. */
  "GET /api/ontology/{pid}/rules/export-check": {
    query: { format?: string }
    answer: { title?: string; warning?: string; hasRules?: boolean }
  }
}
