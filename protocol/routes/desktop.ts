import type { Done } from "./answers.ts"

/** What only the desktop application asks, which has one working copy of each ontology. */
export interface DesktopRoutes {
  "GET /api/desktop/draft-status/{id}": { answer: { hasDraft: boolean } }
  /** `isLaidOut` when the file has another layout now, `isRecoded` when it was in another encoding before. */
  "POST /api/desktop/save/{id}": { answer: { saved: boolean; isLaidOut?: true; isRecoded?: true } }
  "POST /api/desktop/sync-fuseki/{id}": { answer: { synced: boolean; error?: string } }
  "GET /api/desktop/fuseki-status/{id}": { answer: { fusekiSyncPending: boolean } }
  "POST /api/desktop/schedule-fuseki-sync/{id}": { answer: Done }
}
