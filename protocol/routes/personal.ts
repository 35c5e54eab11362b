import type { Done } from "./answers.ts"

/** The project and file that somebody had open last. */
export interface LastOpenedRecord {
  readonly projectId: string | null
  readonly projectName: string | null
  readonly fileId: string | null
  readonly fileName: string | null
}

/** A user's way of editing a project: live in the shared ontology, or in a private draft. */
export type SyncMode = "public" | "private"

/** What is kept for the person who asks. */
export interface PersonalRoutes {
  "GET /api/auth/last-opened": { answer: LastOpenedRecord }
  "PUT /api/auth/last-opened": { body: LastOpenedRecord; answer: Done }
  "GET /api/preferences/{id}": { answer: { syncMode: SyncMode | null } }
  "PUT /api/preferences/{id}": { body: { syncMode: SyncMode }; answer: Done }
  "PATCH /api/users/profile": { answer: { displayName: string; email: string } }
  "PATCH /api/users/preferences": {
    body: { notifications?: boolean; emailNotifications?: boolean; theme?: string; language?: string }
    answer: Done
  }
}
