import type { Done } from "./answers.ts"

export interface EntityCounts {
  readonly classCount: number
  readonly objectPropertyCount: number
  readonly dataPropertyCount: number
  readonly individualCount: number
  readonly annotationPropertyCount: number
  readonly gciCount: number
  readonly hiddenGciCount: number
}

/** Reading stored files in: how far it is, who waits, and whether an ontology is ready. */
export interface OpeningRoutes {
  "GET /api/ontology/{id}/graphdb/check": {
    query: { fileName?: string; fileId?: string }
    /** `givenUp` is why the file is only read when somebody says so: that has ended the server, for everybody. */
    answer: { exists: boolean; graphSize: number; givenUp?: string }
  }
  "POST /api/ontology/upload-by-file-ref/{id}": {
    query: {
      fileId?: string
      parentProjectId?: string
      workspaceId?: string
      importMode?: string
      partition?: string
      action?: string
    }
    answer: Done & { status: "ALREADY_LOADED" | "PROCESSING" }
  }
  "POST /api/ontology/reload/{id}": { answer: Done }
  "POST /api/ontology/warm/{id}": { query: { timeoutMs?: number }; answer: WarmAnswer }
  "GET /api/ontology/cache-status/{id}": { answer: CacheStatus }
  "GET /api/ontology/status/{id}": { answer: ReadingStatus }
  "GET /api/import-queue/status/{id}": {
    answer: { status: QueueWord; progress: number; statusMessage: string }
  }
  "GET /api/import-queue/position/{id}": { answer: QueuePosition }
  "GET /api/import-queue/stats": { answer: QueueFigures }
}

export interface WarmAnswer extends Partial<EntityCounts> {
  readonly ready: boolean
  readonly owlapiReady: boolean
  readonly pending: boolean
  /** The server answers through its triple store instead. */
  readonly sparqlFallback: boolean
}

interface CacheStatus extends Partial<EntityCounts> {
  readonly owlapiReady: boolean
  readonly hierarchyReady: boolean
}

interface ReadingStatus {
  readonly status: "PROCESSING" | "COMPLETED" | "ERROR"
  readonly progress: number
  readonly stage: string
  readonly statusMessage: string
  readonly hierarchyReady: boolean
  readonly graphReady: boolean
  readonly graphSize: number
  readonly topLevelClasses: number
  readonly filename: string
  readonly fileId: string
  readonly error?: string
  readonly errorMessage?: string
}

type QueueWord = "QUEUED" | "PROCESSING" | "COMPLETED" | "FAILED" | "NOT_IN_QUEUE"

interface QueuePosition {
  readonly inQueue: boolean
  readonly status: QueueWord
  /** 0 is being read now. */
  readonly position: number
  readonly totalInQueue: number
  readonly estimatedWaitMs: number
  readonly message: string
}

/** How busy the server is, for all users together; of the ontologies only those that the asker may read. */
export interface QueueFigures {
  readonly activeImports: number
  readonly queuedImports: number
  readonly averageProcessingTimeMs: number
  readonly activeProjectIds: readonly string[]
  readonly queue: readonly {
    readonly projectId: string
    readonly position: number
    readonly estimatedWaitTimeMs: number
  }[]
}
