import type { ProjectRole } from "../roles.ts"
import type { Done } from "./answers.ts"
import type { ProjectMember } from "./projects.ts"

/** Stored ontology files: those of projects, and those that people without a workspace keep by themselves. */
export interface FileRoutes {
  "GET /api/projects/{projectId}/files": {
    /** `unreadable` are files whose records are damaged. */
    answer: {
      files: readonly ProjectFile[]
      unreadable?: number
      userProjectRole?: ProjectRole | undefined
    }
  }
  "GET /api/projects/{projectId}/files/check": {
    query: { fileName: string }
    answer: { exists: false } | { exists: true; existingFile: { fileId: string; fileName: string } }
  }
  "POST /api/projects/{projectId}/files": {
    body: FormData | FileAsText
    /** `notice` is for the user: which one of several in an archive was taken. */
    answer: { fileId: string; filename: string; notice?: string }
  }
  "PATCH /api/projects/{projectId}/files/{fileId}/rename": {
    body: { fileName: string }
    answer: { fileName: string }
  }
  "DELETE /api/projects/{projectId}/files/{fileId}": { answer: Done }
  "GET /api/projects/storage-usage": { query: { workspaceId?: string | undefined }; answer: StorageUsage }

  "GET /api/projects": { answer: OntologyLists }
  "GET /api/ontology/projects": { answer: OntologyLists }
  "DELETE /api/ontology/projects/{id}": { answer: Done }

  "POST /api/ontology/upload/{id}": {
    query: {
      workspaceId?: string | undefined
      importMode?: string | undefined
      partition?: string | undefined
      action?: string | undefined
    }
    body: FormData | FileAsText
    answer: StoredOntology
  }
  /** All but the last piece are answered with "done". */
  "POST /api/ontology/upload-chunk/{id}": { body: FormData; answer: StoredOntology | Done }
  "GET /api/ontology/check-duplicate": {
    query: { filename: string }
    answer:
      | { isDuplicate: false }
      | { isDuplicate: true; projectId: string | undefined; existingFile: { fileName: string } }
  }
}

/** A file stored in a project. */
export interface ProjectFile {
  readonly id: string
  readonly name: string
  readonly size: number
  readonly type?: string
  readonly uploadedAt: string
  readonly uploadedBy: string
  readonly uploadedByUserId?: string
  /** Why the file could not be read, until it can. */
  readonly importFailure?: string
}

/** For senders that have no forms with files. */
interface FileAsText {
  readonly fileName: string
  /** A data address in base64. */
  readonly fileData: string
  readonly fileSize?: number
  readonly fileType?: string
}

export interface StorageUsage {
  readonly usedMB: number
  /** -1 means no limit. */
  readonly limitGB: number
  readonly usagePercent: number
}

/** The ontologies that somebody can open, whatever project they belong to. */
export interface OntologyLists extends Done {
  readonly myFiles: readonly OntologyEntry[]
  readonly sharedFiles: readonly OntologyEntry[]
}

interface OntologyEntry {
  readonly id: string
  readonly projectId: string
  readonly filename: string
  readonly name: string
  readonly status: "PROCESSING" | "COMPLETED" | "ERROR"
  readonly updatedAt: string
  readonly ownerEmail: string
  readonly sharedWith: readonly string[]
  readonly memberCount: number
  readonly members: readonly ProjectMember[]
  readonly metadata: {
    readonly classCount: number
    readonly objectPropertyCount: number
    readonly individualCount: number
    readonly tripleCount: number
  }
}

export interface StoredOntology extends Done {
  readonly projectId: string
  readonly filename: string
  readonly notice?: string
}
