import type { Done } from "./answers.ts"

/** What only the desktop application asks, which has one working copy of each ontology. */
export interface DesktopRoutes {
  "GET /api/desktop/draft-status/{id}": { answer: { hasDraft: boolean } }
  /** `isLaidOut` when the file has another layout now, `isRecoded` when it was in another encoding before. */
  "POST /api/desktop/save/{id}": { answer: { saved: boolean; isLaidOut?: true; isRecoded?: true } }
  /** What tells the content of the saved file from any other, as with files of the computer. */
  "GET /api/desktop/file-sign/{id}": { answer: { sign: string } }
  "POST /api/desktop/sync-fuseki/{id}": { answer: { synced: boolean; error?: string } }
  "GET /api/desktop/fuseki-status/{id}": { answer: { fusekiSyncPending: boolean } }
  "POST /api/desktop/schedule-fuseki-sync/{id}": { answer: Done }
}
