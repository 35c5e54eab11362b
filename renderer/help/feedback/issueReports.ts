import { bearer } from "../../../protocol/bearer.ts"
import type { FeedbackContext, FeedbackKind } from "../../../protocol/pageEvents.ts"
import { routeAddress } from "../../../protocol/routes/routeAddress.ts"
import { getCloudGatewayUrl, resolveGatewayUrl } from "../../core/apiAddress.ts"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import { readField, readText } from "../../core/readField.ts"

export interface IssueReportInput extends FeedbackContext {
  readonly kind: FeedbackKind
  readonly title: string
  readonly description: string
  readonly stepsToReproduce: string
  readonly priority: string
  /** Null for somebody who is signed in. */
  readonly email: string | null
  readonly attachments: readonly File[]
  readonly token?: string | undefined
}

export interface IssueReportResult {
  readonly success: boolean
  readonly message: string
  /** The report is stored, but its copy into the outside issue tracker failed. */
  readonly trackerFailureReason?: string
}

export const priorityOptions = [
  ["Highest", "🔴 Highest"],
  ["High", "🟠 High"],
  ["Medium", "🟡 Medium"],
  ["Low", "🔵 Low"],
  ["Lowest", "⚪ Lowest"],
] as const

const texts = {
  bug: { done: "Bug reported successfully!", failed: "Failed to submit issue report" },
  feature: { done: "Feature request submitted successfully!", failed: "Failed to submit feature request" },
} as const

/** Reports go to the maker's service, never to the backend on this computer. */
export function issueReportBaseUrl(): string {
  return isDesktopApp() ? getCloudGatewayUrl() : resolveGatewayUrl()
}

/** Whether anybody takes reports there. A desktop that nobody has told an address knows only an example or itself. */
export function canReportsArrive(): boolean {
  if (!isDesktopApp()) return true
  const { origin, hostname } = new URL(issueReportBaseUrl())
  const own = window.__DESKTOP_API_URL__
  return !hostname.endsWith(".example") && !(own && new URL(own).origin === origin)
}

export function collectSystemInfo() {
  const { userAgent, platform } = navigator
  const systems = [
    ["Win", "Windows"],
    ["Mac", "macOS"],
    ["Linux", "Linux"],
  ] as const
  const [, osName] = systems.find(([mark]) => userAgent.includes(mark)) ?? []
  const [, codeVersion] = /Code\/([\d.]+)/.exec(userAgent) ?? []
  return {
    osName: osName ?? platform,
    osVersion: platform,
    vsCodeVersion: codeVersion ?? readText(window, "vscodeVersion") ?? "Unknown",
    extensionVersion: readText(window, "extensionVersion") ?? "Unknown",
  }
}

/**
 * Never fails: whatever goes wrong is said in the result. An abort by `signal` is one of those. It goes past the page's
 * client, because a refusal by the maker's service says nothing of the session here.
 */
export async function submitIssueReport(
  input: IssueReportInput,
  signal?: AbortSignal,
): Promise<IssueReportResult> {
  const words = texts[input.kind]
  try {
    const answer = await fetch(issueReportBaseUrl() + routeAddress("POST /api/v1/issues/report", {}), {
      method: "POST",
      body: formOf(input),
      headers: bearer(input.token),
      ...(signal && { signal }),
    })
    const body: unknown = await answer.json()
    if (readField(body, "success") !== true)
      return { success: false, message: readText(body, "message") ?? words.failed }
    const trackerFailureReason = readText(body, "trackerFailureReason")
    return { success: true, message: words.done, ...(trackerFailureReason && { trackerFailureReason }) }
  } catch (error) {
    console.error("Failed to submit issue report:", error)
    return { success: false, message: "Network error: Failed to submit issue report. Please try again." }
  }
}

function formOf(input: IssueReportInput): FormData {
  const isBug = input.kind === "bug"
  const { title, description, projectId, projectName, ontologyFilePath } = input
  const steps = input.stepsToReproduce.trim() === "" ? "" : input.stepsToReproduce
  const form = new FormData()
  form.append("title", title)
  form.append("description", description)
  form.append("issueType", isBug ? "Bug" : "Task")
  const optional = {
    priority: isBug && input.priority,
    stepsToReproduce: isBug && steps,
    userEmail: input.email,
    projectId,
    projectName,
    ontologyFilePath,
  }
  for (const [name, value] of Object.entries(optional)) if (value) form.append(name, value)
  for (const [name, value] of Object.entries(collectSystemInfo())) form.append(name, value)
  for (const file of input.attachments) form.append("attachments", file, file.name)
  return form
}
