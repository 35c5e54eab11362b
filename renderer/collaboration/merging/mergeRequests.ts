/*
 * Talks to the server for the wizard: it analyzes a file against a destination, executes the
 * merge, downloads the result and stores it in the project. Analyzing and executing each send the
 * whole file along with the same target query, so both have to be called with the same file and
 * destination for the choices to fit. The helpers for file names are shared with the dialog, which
 * shows a new file under the name that storedFileName gives.
 */
import type { MergeAnalysis, MergeResult, MergeStrategy } from "../../../protocol/routes/merging.ts"
import { routeAddress } from "../../../protocol/routes/routeAddress.ts"
import { apiClient, getBaseUrl } from "../../core/apiClient.ts"
import { authenticatedFetch } from "../../core/hostEnvironment.ts"
import { copyParams, type OntologyCopy } from "../../core/ontologyCopy.ts"
import { storeProjectFile } from "../../files/storeProjectFile.ts"
import { buildConflictResolutions, type ChosenActions } from "./mergeConflicts.ts"

/** Where the merged ontology goes. */
export type MergeDestination =
  | { readonly kind: "current" }
  | { readonly kind: "existingFile"; readonly fileName: string }
  | { readonly kind: "newFile"; readonly fileName: string }

export function destinationName(destination: MergeDestination, projectTitle: string): string {
  if (destination.kind === "current") return projectTitle
  return destination.kind === "newFile" ? storedFileName(destination.fileName) : destination.fileName
}

interface MergeChoices {
  readonly strategy: MergeStrategy
  readonly suffix: string
  readonly chosen: ChosenActions
  /** What the user has chosen by. */
  readonly targetVersion: number | undefined
}

/**
 * In milliseconds, so five minutes.
 */
const downloadTimeout = 300_000

/**
 * Only an existing file has to be named as the target. For the other two kinds the query stays
 * empty here.
 */
function targetQuery(projectId: string, destination: MergeDestination) {
  return destination.kind === "existingFile"
    ? { targetProjectId: projectId, targetFileName: destination.fileName }
    : {}
}

/** In it stand only conflicts about which people can choose. */
export interface ReadAnalysis extends MergeAnalysis {
  /** Merging the file would add nothing. */
  readonly isRepeated: boolean
}

export async function analyzeMerge(
  copy: OntologyCopy,
  file: File,
  destination: MergeDestination,
): Promise<ReadAnalysis> {
  const body = new FormData()
  body.append("file", file)
  const query = { ...targetQuery(copy.projectId, destination), ...copyParams(copy) }
  const analysis = await apiClient.request("POST /api/projects/{id}/merge/analyze", {
    params: { id: copy.projectId },
    query,
    body,
  })
  // The marker for an identical file arrives among the conflicts, but nobody can resolve it. It is
  // taken out and turned into isRepeated: with 3 reported and 2 left, 2 < 3 makes it true.
  const conflicts = analysis.conflicts.filter(({ conflictType }) => conflictType !== "IDENTICAL_FILE_UPLOAD")
  return { ...analysis, conflicts, isRepeated: conflicts.length < analysis.conflicts.length }
}

export function executeMerge(
  copy: OntologyCopy,
  file: File,
  destination: MergeDestination,
  { strategy, suffix, chosen, targetVersion }: MergeChoices,
): Promise<MergeResult> {
  const body = new FormData()
  body.append("file", file)
  body.append("strategy", strategy)
  // Here the parameters of the copy travel as form fields, whereas analyzeMerge puts them in the
  // query.
  for (const [name, value] of Object.entries(copyParams(copy))) body.append(name, value)
  // The suffix is sent only for the strategy that applies it to all entities. For manual
  // resolution it is part of the single resolutions instead.
  if (strategy === "KEEP_BOTH" && suffix) body.append("renameSuffix", suffix)
  if (strategy === "MANUAL_RESOLUTION")
    body.append("conflictResolutions", JSON.stringify(buildConflictResolutions(chosen, suffix)))
  // Left out when undefined, as String would otherwise send the text "undefined".
  if (targetVersion) body.append("targetVersion", String(targetVersion))
  // Empty for the other kinds of destination and for a blank name. Spreading an empty string adds
  // no field, so outputFileName is then absent.
  const output = destination.kind === "newFile" ? destination.fileName.trim() : ""
  const query = { ...targetQuery(copy.projectId, destination), ...(output && { outputFileName: output }) }
  return apiClient.request("POST /api/projects/{id}/merge/execute", {
    params: { id: copy.projectId },
    query,
    body,
  })
}

/** The merged text with the name that the server gives it. */
export async function downloadMerged(
  copy: OntologyCopy,
  failure: string,
): Promise<{ readonly content: Blob; readonly fileName: string | undefined }> {
  const address = routeAddress("GET /api/ontology/files/{id}/download", {
    params: { id: copy.projectId },
    query: copyParams(copy),
  })
  const answer = await fetchDownloadWithTimeout(getBaseUrl() + address)
  // The caller supplies the message, since the status alone would tell the user little.
  if (!answer.ok) throw new Error(failure)
  // Takes the name with or without quotes, up to a quote or semicolon: filename="pets.owl" gives
  // "pets.owl". If the header or the name is missing, the match is null and fileName becomes
  // undefined.
  const [, fileName] = /filename="?([^";]+)/.exec(answer.headers.get("Content-Disposition") ?? "") ?? []
  return { content: await answer.blob(), fileName }
}

async function fetchDownloadWithTimeout(url: string, timeout = downloadTimeout): Promise<Response> {
  const controller = new AbortController()
  const timer = setTimeout(() => controller.abort(), timeout)
  try {
    return await authenticatedFetch(url, { signal: controller.signal })
  } catch (error) {
    // An aborted request fails with a general abort error. The signal tells that case apart, so
    // the user reads "Download timed out after 300s", while other errors pass through unchanged.
    throw controller.signal.aborted
      ? new Error(`Download timed out after ${Math.round(timeout / 1000)}s`)
      : error
  } finally {
    // Runs on success and failure alike, so no timer is left behind to abort a request that has
    // already settled.
    clearTimeout(timer)
  }
}

/** Other endings would be refused, or read as another format. */
export function storedFileName(typed: string): string {
  // A blank name falls back to "merged-output.owl". "pets" becomes "pets.owl", "pets.TTL" stays
  // because case is ignored, and "pets.v2" becomes "pets.v2.owl" because ".v2" is not among the
  // accepted endings.
  const name = typed.trim() || "merged-output.owl"
  return /\.(owl|rdf|ttl|n3)$/i.test(name) ? name : `${name}.owl`
}

/**
 * The name is used as given, so a caller with typed text has to pass it through storedFileName
 * first.
 */
export async function uploadMerged(projectId: string, content: Blob, fileName: string): Promise<void> {
  await storeProjectFile(projectId, new File([content], fileName))
}
