import axios, { AxiosHeaders, type AxiosInstance, type AxiosRequestConfig } from "axios"
import { type RouteAddress, routeAddress, routePath } from "../../protocol/routes/routeAddress.ts"
import type {
  CopyRoute,
  ParameterName,
  RouteAnswer,
  RouteName,
  RouteRequest,
} from "../../protocol/routes/routes.ts"
import { editsHeld, noteEditUnderWay } from "../ui/unfinishedWork.ts"
import { ApiError } from "./ApiError.ts"
import { type DeploymentType, resolveGatewayUrl } from "./apiAddress.ts"
import {
  announceAnswer,
  announceUnknownChanges,
  type EditName,
  markDraftRequired,
  needsDraft,
} from "./committedChanges.ts"
import { HostRelay, type RelayedFailure } from "./HostRelay.ts"
import { getAuthHeaders, isVSCodeWebview, postToPage, resolveUserId } from "./hostEnvironment.ts"
import { copyParams, type OntologyCopy } from "./ontologyCopy.ts"
import { readField } from "./readField.ts"
import {
  defaultRequestTimeoutMs,
  isLongOperationUrl,
  isUploadUrl,
  requestTimeoutFor,
} from "./requestTimeouts.ts"

export { ApiError } from "./ApiError.ts"
export {
  type DeploymentType,
  getCloudGatewayUrl,
  getGatewayUrl,
  resolveDeploymentType,
  resolveGatewayUrl,
} from "./apiAddress.ts"
export { isLongOperationUrl, isUploadUrl, requestTimeoutFor } from "./requestTimeouts.ts"

export interface UploadProgress {
  readonly loaded: number
  readonly total?: number | undefined
}

type QueryParameters = Readonly<Record<string, unknown>>

interface RequestOptions {
  readonly headers?: Readonly<Record<string, string>>
  /** In milliseconds. */
  readonly timeout?: number
  readonly signal?: AbortSignal
  readonly onUploadProgress?: (progress: UploadProgress) => void
}

interface BodyRequestOptions extends RequestOptions {
  readonly params?: QueryParameters | undefined
}

/** What a request carries. One about the ontology itself says which copy it means, in place of the id in its path. */
type PageRequest<Name extends RouteName> = Name extends CopyRoute
  ? Omit<RouteRequest<Name>, "params"> & { readonly copy: OntologyCopy } & OtherParameters<
        Exclude<ParameterName<Name>, "pid">
      >
  : RouteRequest<Name>

type OtherParameters<Name extends string> = [Name] extends [never]
  ? Record<never, never>
  : { readonly params: Readonly<Record<Name, string>> }

type RequestArguments<Name extends RouteName> =
  Record<never, never> extends PageRequest<Name>
    ? [request?: PageRequest<Name> & RouteOptions]
    : [request: PageRequest<Name> & RouteOptions]

interface RouteOptions extends RequestOptions {
  /** In place of the server that the page uses. */
  readonly baseUrl?: string
  /** What an edit is called where it is announced. */
  readonly edit?: readonly EditName[]
}

interface AnyRequest extends RouteOptions {
  readonly copy?: OntologyCopy
  readonly params?: Readonly<Record<string, string>>
  readonly query?: QueryParameters
  readonly body?: unknown
}

type Content<Answer> = Answer extends { readonly data: infer Inner } ? Inner : Answer

interface HttpRequest extends BodyRequestOptions {
  readonly method: "GET" | "POST" | "PUT" | "PATCH" | "DELETE"
  readonly url: string
  readonly data?: unknown
}

/** Where the server gives no reason. */
export const maintenanceText = "System is under maintenance."

const notDuringMaintenance = "Maintenance had begun, so this was not done. Please try again."
const notTheServer = "The server could not be reached. Check your connection and try again."

let currentBaseUrl = ""

/** The one way to the ontology server: every method gives the body of the answer or throws an `ApiError`. */
export class ApiClient {
  static #instance: ApiClient | undefined

  static getInstance(): ApiClient {
    ApiClient.#instance ??= new ApiClient()
    return ApiClient.#instance
  }

  onUnauthorized: (() => void) | undefined
  onMaintenance: ((message: string) => void) | undefined
  readonly #relay: HostRelay | undefined
  readonly #http: AxiosInstance

  constructor() {
    this.#relay = isVSCodeWebview() ? new HostRelay(failure => this.#relayedError(failure)) : undefined
    this.#http = axios.create({ baseURL: currentBaseUrl, timeout: defaultRequestTimeoutMs })
    console.log(
      "[ApiClient]",
      this.#relay ? "Requests go through the code editor" : `Base URL: ${currentBaseUrl}`,
    )
  }

  /** For plugins, which get this client. */
  get isVSCode(): boolean {
    return this.#relay !== undefined
  }

  setUnauthorizedCallback(handler: (() => void) | undefined): void {
    this.onUnauthorized = handler
  }

  setMaintenanceCallback(handler: ((message: string) => void) | undefined): void {
    this.onMaintenance = handler
  }

  updateHttpBaseUrl(address: string): void {
    if (this.#relay) return
    this.#http.defaults.baseURL = address
    console.log("[ApiClient] HTTP base URL:", address)
  }

  /**
   * Asks the server what `protocol/routes/` lists, and gives the content of its answer:
   * `request("GET /api/preferences/{id}", { params: { id } })`. What is about an ontology itself says which copy of it
   * is meant: `request("GET /api/ontology/classes/all/{pid}", { copy })`.
   */
  async request<Name extends RouteName>(
    name: Name,
    ...[request]: RequestArguments<Name>
  ): Promise<Content<RouteAnswer<Name>>> {
    const asked = (request ?? {}) as AnyRequest
    const { baseUrl = "", copy, params: _params, query: _query, body, edit, ...options } = asked
    const { params, query } = partsOf(asked)
    const method = name.slice(0, name.indexOf(" ")).toLowerCase() as
      | "get"
      | "post"
      | "put"
      | "patch"
      | "delete"
    const url = baseUrl + routePath(name, params)
    const projectId = params.pid ?? params.shared
    const isDraft = copy?.isDraft ?? String(query.draft) === "true"
    const withFields = Object.keys(query).length > 0 ? { ...options, params: query } : options
    const send = () =>
      method === "get" || method === "delete"
        ? this[method](url, query, options)
        : this[method](url, body, withFields)
    const held = edit && editsHeld()
    const sent = (held ? held.then(send) : send()).catch(error => {
      if (projectId && readField(error.data, "outdated") === true) announceUnknownChanges(projectId, isDraft)
      throw error
    })
    if (edit) noteEditUnderWay(sent)
    const answer = contentOf(await sent)
    if (projectId && method !== "get") announceAnswer(projectId, answerAs(answer), edit, isDraft)
    return answer as Content<RouteAnswer<Name>>
  }

  async get<Answer = unknown>(
    url: RouteAddress<Answer>,
    params?: QueryParameters,
    options?: RequestOptions,
  ): Promise<Answer> {
    return this.#send({ ...options, method: "GET", url, params })
  }

  async post<Answer = unknown>(url: string, data?: unknown, options?: BodyRequestOptions): Promise<Answer> {
    return this.#send({ ...options, method: "POST", url, data })
  }

  async put<Answer = unknown>(url: string, data?: unknown, options?: BodyRequestOptions): Promise<Answer> {
    return this.#send({ ...options, method: "PUT", url, data })
  }

  async patch<Answer = unknown>(url: string, data?: unknown, options?: BodyRequestOptions): Promise<Answer> {
    return this.#send({ ...options, method: "PATCH", url, data })
  }

  async delete<Answer = unknown>(
    url: RouteAddress<Answer>,
    params?: QueryParameters,
    options?: RequestOptions,
  ): Promise<Answer> {
    return this.#send({ ...options, method: "DELETE", url, params })
  }

  async #send<Answer>(request: HttpRequest): Promise<Answer> {
    if (this.#relay) return answerAs(await this.#relay.postViaVSCode(request))
    const { status, data } = await this.#http
      .request<unknown>({ ...request, ...postOptions(request), ...this.#addressed(request) })
      .catch(error => Promise.reject(this.#directError(error)))
    // The server answers with records. A text comes from somebody in between, such as a network that asks to sign in.
    if (typeof data === "string" && data !== "") throw new ApiError(notTheServer, status, data)
    return answerAs(data)
  }

  /** Adds where the request goes and who asks. */
  #addressed(request: HttpRequest): AxiosRequestConfig {
    // The desktop shell may name its address after the page has loaded.
    const desktopUrl = window.__DESKTOP_API_URL__
    if (desktopUrl && desktopUrl !== currentBaseUrl) setCurrentBaseUrl(desktopUrl)

    const headers = new AxiosHeaders(request.headers)
    headers.set(getAuthHeaders())
    headers.set("X-Kelvarin-User-Id", resolveUserId())
    if (request.method === "GET") headers.set({ "Cache-Control": "no-cache, no-store", Pragma: "no-cache" })
    // The browser itself names a form's type, because only it knows the boundary between the parts.
    if (request.data instanceof FormData) headers.delete("Content-Type")
    else headers.setContentType("application/json", false)
    return { ...(desktopUrl ? { baseURL: desktopUrl } : {}), headers }
  }

  #directError(error: unknown): ApiError {
    const failure = axios.isAxiosError<unknown>(error) ? error : undefined
    const status = failure?.response?.status
    const data = failure?.response?.data
    const code = failure?.code
    const transportText = error instanceof Error ? error.message : ""
    const text =
      serverText(data) ||
      (typeof data === "string" && !isMarkup(data) ? data : "") ||
      (status === 401 ? "Unauthorized" : transportText) ||
      "Unexpected error"

    if (status === 503 && readField(data, "maintenance") === true) {
      this.#reportMaintenance(serverText(data))
      return new ApiError(notDuringMaintenance, status, data, code)
    }
    return this.#refused(new ApiError(plainText(status, code, transportText) ?? text, status, data, code))
  }

  #relayedError(failure: RelayedFailure): ApiError {
    const { status, data, message, code } = failure
    if (status === 503 && (failure.maintenance === true || readField(data, "maintenance") === true)) {
      this.#reportMaintenance(serverText(data) || message)
    }
    const text = message || serverText(data) || "API request failed via proxy"
    return this.#refused(new ApiError(text, status, data, code))
  }

  #reportMaintenance(message: string | undefined): void {
    if (!this.onMaintenance) return
    console.log("[ApiClient] 503 Maintenance mode - redirecting")
    this.onMaintenance(message || maintenanceText)
  }

  /** Tells the page what a refusal means for the session or for editing, and gives the error on. */
  #refused(error: ApiError): ApiError {
    if (error.status === 401 && this.onUnauthorized) {
      console.log("[ApiClient] 401 Unauthorized - Token expired")
      this.onUnauthorized()
    }
    if (needsDraft(error.status, error.data)) markDraftRequired(error)
    return error
  }
}

/** Where the page's client would send a request, for what goes there by other ways, such as downloads. */
export function requestAddress<Name extends CopyRoute>(
  name: Name,
  request: Omit<PageRequest<Name>, "body">,
): RouteAddress<RouteAnswer<Name>> {
  return routeAddress(name, answerAs(partsOf(request as AnyRequest)))
}

/** The parameters and the query of a request, with what names the copy. */
function partsOf({ copy, params = {}, query = {} }: AnyRequest) {
  if (!copy) return { params, query }
  if (!copy.projectId)
    throw new ApiError("This ontology is still being opened. Please try again in a moment.")
  return { params: { ...params, pid: copy.projectId }, query: { ...query, ...copyParams(copy) } }
}

/**
 * Servers wrap answers in `data`, even twice. The fields of a record join those around it; a list stands for the
 * answer, unless there is more to the answer than that it succeeded.
 */
function contentOf(answer: unknown): unknown {
  if (typeof answer !== "object" || answer === null || !("data" in answer) || !answer.data)
    return answer ?? {}
  const { data, ...around } = answer
  if (!Array.isArray(data)) return contentOf(typeof data === "object" ? { ...around, ...data } : data)
  const isAll = Object.entries(around).every(([name, value]) => name === "success" && value !== false)
  return isAll ? data : answer
}

/** The content of an answer, which some endpoints wrap in `data`; an empty record for no answer. */
export function unwrapData<Content = Record<string, unknown>>(answer: unknown): Content {
  return answerAs(readField(answer, "data") ?? answer ?? {})
}

export function getBaseUrl(): string {
  return currentBaseUrl
}

export function updateBaseUrl(deploymentType?: DeploymentType): void {
  setCurrentBaseUrl(resolveGatewayUrl(deploymentType))
  apiClient.updateHttpBaseUrl(currentBaseUrl)
  console.log("[ApiClient] Base URL updated to:", currentBaseUrl)
}

/** Shows an upload's progress in the page; without a known total there is nothing to show. */
export function reportUploadProgress(
  projectId: string | undefined,
  { loaded, total }: UploadProgress,
  message?: string,
): void {
  if (!projectId || !total) return
  const percent = Math.round((loaded * 100) / total)
  const defaultMessage =
    percent >= 100 ? "Upload complete. Processing on server..." : `Uploading: ${percent}%`
  postToPage({
    type: "uploadProgress",
    projectId,
    percent,
    loaded,
    total,
    message: message ?? defaultMessage,
  })
}

function setCurrentBaseUrl(address: string): void {
  currentBaseUrl = address
  window.API_BASE_URL = address
}

/** Uploads and long operations take the time they need; others what the caller allows. */
function postOptions({ method, url, data, timeout, onUploadProgress }: HttpRequest): AxiosRequestConfig {
  if (method !== "POST") return {}
  const isUpload = isUploadUrl(url)
  const isUnhurried = isUpload || isLongOperationUrl(url) || data instanceof FormData
  return {
    timeout: isUnhurried ? requestTimeoutFor(url) : (timeout ?? defaultRequestTimeoutMs),
    ...(isUpload && {
      onUploadProgress(progress) {
        onUploadProgress?.(progress)
        reportUploadProgress(uploadProjectIdFromUrl(url), progress)
      },
    }),
  }
}

function uploadProjectIdFromUrl(url: string): string | undefined {
  const segment = /\/api\/(?:ontology\/upload|projects)\/([^/?#]+)/.exec(url)?.[1]
  return segment && decodeSegment(segment)
}

function decodeSegment(segment: string): string {
  try {
    return decodeURIComponent(segment)
  } catch {
    return segment
  }
}

/** What users read in place of the technical texts of busy servers, time-outs and broken connections. */
function plainText(status: number | undefined, code: string | undefined, text: string): string | undefined {
  if (status === 502 || status === 503 || status === 504) {
    return "The server is busy or this request took too long. Please wait a moment and try again."
  }
  if (status === 408 || code === "ECONNABORTED") {
    return "Request timed out. Large ontologies may need a retry — your data is still safe."
  }
  if (status === undefined && (code === "ERR_NETWORK" || text.includes("Network Error"))) {
    return "Network error. Check your connection and try again."
  }
  return undefined
}

function serverText(body: unknown): string {
  const texts = [readField(body, "message"), readField(body, "error")]
  return texts.find(text => typeof text === "string" && text !== "")?.toString() ?? ""
}

/** Error pages of servers in between are not written for this page's users. */
function isMarkup(body: string): boolean {
  return body.trimStart().startsWith("<")
}

/** What the server sends is taken to be what the caller asked for: its contract, not this page, decides. */
function answerAs<Answer>(answer: unknown): Answer {
  return answer as Answer
}

setCurrentBaseUrl(resolveGatewayUrl())

export const apiClient = ApiClient.getInstance()
