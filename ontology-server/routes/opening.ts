/*
 * Answers how far the reading of a stored file is and sets it off where needed. The routes check
 * the right to read through fileFor and then look at two places: imports holds the lasting record
 * of a reading with state, figures or reason, and ontologies holds what is open in memory now. A
 * finished record therefore does not mean that the ontology is open. Most routes answer at once
 * and leave the reading to itself; only warm waits for it, up to a limit.
 */
import { setTimeout as wait } from "node:timers/promises"
import type { Router } from "../http/Router.ts"
import type { ImportRecord } from "../imports/ImportQueue.ts"
import { importWords, messageFor, progressOf, queueWords } from "../imports/importWords.ts"
import { OntologyHeader } from "../indexes/OntologyHeader.ts"
import type { StoredFile } from "../projects/StoredFile.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"

/** The longest wait for an ontology when the asker names none. */
const patience = 300_000

/** Reading stored files in: how far it is, who waits, and whether an ontology is ready. */
export function openingRoutes(router: Router, services: Services): void {
  const { projects, access, imports, ontologies } = services

  // An unknown id is refused as missing before rights are looked at; after that the asker must be
  // allowed to read the project.
  const fileFor = (id: string, user: User): StoredFile => {
    const file = projects.find(id)
    if (!file) throw new Refusal("missing", "This ontology does not exist any more.")
    access.require(projects.projectOf(id), user, "read")
    return file
  }

  /** The record exists when this resolves; the reading goes on by itself, and the record tells how it ends. */
  const startReading = async (file: StoredFile) => {
    // Awaited so that a status request sent right after the answer finds a record and gets no 404.
    await imports.announce(file)
    // Not awaited, so a failure would be an unhandled rejection without this catch. The reason is
    // not lost: it is read from the import record.
    ontologies.open(file.ontologyId).catch(() => {})
  }

  router.on("GET /api/ontology/{id}/graphdb/check", ({ params, user }) => {
    const { ontologyId } = fileFor(params.id, user)
    const record = imports.get(ontologyId)
    // An ontology without any triples still exists, so its size is reported as 1 and not as 0.
    if (record?.state === "done") return { exists: true, graphSize: Math.max(1, record.figures.tripleCount) }
    // Holds the reason only if the queue has given up and the record says failed. Otherwise it is
    // falsy, and spreading it below adds no property.
    const givenUp = imports.isGivenUp(ontologyId) && record?.state === "failed" && record.reason
    return { exists: false, graphSize: 0, ...(givenUp && { givenUp }) }
  })

  router.on("POST /api/ontology/upload-by-file-ref/{id}", async ({ params, user }) => {
    const file = fileFor(params.id, user)
    // Reading it anew would say nothing new: the stored file changes only by a save.
    if (imports.get(file.ontologyId)?.state === "done") return { success: true, status: "ALREADY_LOADED" }
    await startReading(file)
    return { success: true, status: "PROCESSING" }
  })

  router.on("POST /api/ontology/reload/{id}", async ({ params, user }) =>
    startReading(fileFor(params.id, user)),
  )

  router.on("POST /api/ontology/warm/{id}", async ({ params, query, user }) => {
    const file = fileFor(params.id, user)
    const ended = new AbortController()
    // Both a failed opening and an elapsed wait give undefined. The wait ending first does not
    // stop the opening, which goes on for later requests.
    const open = await Promise.race([
      ontologies.open(file.ontologyId).catch(() => undefined),
      wait(query.number("timeoutMs", patience), undefined, { signal: ended.signal }),
    ])
    // Clears the timer, which could otherwise run on for minutes after the ontology is open. The
    // aborted wait rejects, but the race already handles its promise, so nothing is left
    // unhandled.
    ended.abort()
    const ready = open !== undefined
    return {
      ready,
      owlapiReady: ready,
      pending: !ready,
      sparqlFallback: false,
      ...(open && OntologyHeader.of(open).counts),
    }
  })

  router.on("GET /api/ontology/cache-status/{id}", async ({ params, user }) => {
    const file = fileFor(params.id, user)
    const open = ontologies.get(file.ontologyId)
    // Clients may ask this again and again. A failed reading is not started anew here, or each
    // question would read the same faulty file once more; reload and warm are there for that.
    if (!open && imports.get(file.ontologyId)?.state !== "failed") await startReading(file)
    // Goes by what was open when the request came, so the request that sets off the reading is
    // itself answered with not ready.
    const ready = open !== undefined
    return { owlapiReady: ready, hierarchyReady: ready, ...(open && OntologyHeader.of(open).counts) }
  })

  router.on("GET /api/ontology/status/{id}", ({ params, user }) => {
    const file = fileFor(params.id, user)
    const record = imports.get(file.ontologyId)
    if (!record) throw new Refusal("missing", "Nobody has asked to read this file yet.")
    // Present only for a finished import, so the ready flags below follow from it and the sizes
    // fall back to 0.
    const figures = record.state === "done" ? record.figures : undefined
    const reason = record.state === "failed" ? record.reason : undefined
    return {
      status: importWords[record.state],
      progress: progressOf(record),
      stage: figures ? "computing-metadata" : "parsing",
      statusMessage: messageFor(record),
      hierarchyReady: figures !== undefined,
      graphReady: figures !== undefined,
      graphSize: figures?.tripleCount ?? 0,
      topLevelClasses: figures?.topLevelClasses ?? 0,
      filename: file.name,
      fileId: file.fileId,
      error: reason,
      errorMessage: reason,
    }
  })

  router.on("GET /api/import-queue/status/{id}", ({ params, user }) => {
    const record = recordFor(params.id, user)
    if (!record) return { status: "NOT_IN_QUEUE", progress: 0, statusMessage: "Not in the import queue" }
    return {
      status: queueWords[record.state],
      progress: progressOf(record),
      statusMessage: messageFor(record),
    }
  })

  router.on("GET /api/import-queue/position/{id}", ({ params, user }) => {
    const record = recordFor(params.id, user)
    // Counted from 1, so the first in the queue has position 1. A running, finished or unknown one
    // has 0.
    const position = record?.state === "waiting" ? imports.waiting.indexOf(params.id) + 1 : 0
    return {
      inQueue: record?.state === "waiting" || record?.state === "running",
      status: record ? queueWords[record.state] : "NOT_IN_QUEUE",
      position,
      totalInQueue: imports.waiting.length,
      estimatedWaitMs: imports.estimatedWait(position),
      message: record ? messageFor(record) : "Not in the import queue",
    }
  })

  router.on("GET /api/import-queue/stats", ({ user }) => {
    const isReadable = (id: string) => {
      const project = projects.projectOf(id)
      return project !== undefined && access.may(project, user, "read")
    }
    // The totals count everybody's imports, but ids are listed only for projects the asker may
    // read. Positions are given before filtering, so they include the hidden ones: if only the
    // second of three waiting ontologies is readable, it is listed alone with position 2.
    return {
      activeImports: imports.running.length,
      queuedImports: imports.waiting.length,
      averageProcessingTimeMs: imports.averageTime,
      activeProjectIds: imports.running.filter(isReadable),
      queue: imports.waiting
        .map((projectId, index) => ({
          projectId,
          position: index + 1,
          estimatedWaitTimeMs: imports.estimatedWait(index + 1),
        }))
        .filter(({ projectId }) => isReadable(projectId)),
    }
  })

  /** An id that nobody has is in no queue either. */
  function recordFor(id: string, user: User): ImportRecord | undefined {
    // Looked up first because fileFor would throw for an unknown id. An id that exists but is
    // closed to the asker is still refused.
    return projects.find(id) && imports.get(fileFor(id, user).ontologyId)
  }
}
