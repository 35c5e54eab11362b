import type { SignedIn } from "../../../protocol/routes/accounts.ts"
import type { LastOpenedRecord } from "../../../protocol/routes/personal.ts"
import { apiClient, type DeploymentType, unwrapData } from "../apiClient.ts"
import { apiErrorText } from "../apiErrorText.ts"
import { readField, readText, readTexts } from "../readField.ts"

/** The server's answer to the selection of a workspace. */
export interface WorkspaceGrant {
  readonly jwt?: string | undefined
  readonly workspaceId?: string | undefined
  readonly workspaceName?: string | undefined
  readonly role?: string | undefined
  readonly username?: string | undefined
}

export interface SignInAnswer {
  readonly token?: string | undefined
  readonly username?: string | undefined
  readonly email?: string | undefined
  readonly roles?: readonly string[] | undefined
  readonly isAdmin: boolean
  readonly error?: string | undefined
  readonly message?: string | undefined
  /** False where somebody else has to pass on what servers mail otherwise. */
  readonly isMailed: boolean
}

/** By either name, as servers call it. */
const tokenNames = ["jwt", "token"] as const satisfies readonly (keyof SignedIn | "token")[]

/** The sign-in endpoints name their token differently and may wrap their answer. */
export function signInAnswer(answer: unknown): SignInAnswer {
  const data = unwrapData(answer)
  const tokens = [answer, data].flatMap(record => tokenNames.map(name => readText(record, name)))
  return {
    token: tokens.find(token => token !== undefined),
    username: readText(data, "username"),
    email: readText(data, "email"),
    roles: readTexts(data, "roles"),
    isAdmin: data.isAdmin === true,
    error: readText(answer, "error") ?? readText(data, "error"),
    message: readText(data, "message"),
    isMailed: readField(data, "isMailed") !== false,
  }
}

export async function requestRole(username: string, deploymentType: DeploymentType) {
  const {
    token,
    roles = [],
    isAdmin,
  } = signInAnswer(
    await apiClient.request("PUT /api/auth/update-role", { body: { username, deploymentType } }),
  )
  return token ? { token, roles, isAdmin } : undefined
}

export async function requestWorkspace(workspaceId: string): Promise<WorkspaceGrant> {
  return apiClient.request("POST /api/workspaces/{workspaceId}/select", { params: { workspaceId } })
}

/** Gives what to tell the user. */
export async function requestMessage(
  asked: Promise<unknown>,
  texts: { readonly success: string; readonly failure: string },
): Promise<string> {
  try {
    return readText(await asked, "message") ?? texts.success
  } catch (error) {
    throw new Error(apiErrorText(error, texts.failure))
  }
}

/** Undefined when the server cannot say. */
export async function requestMaintenanceStatus(): Promise<
  { readonly active?: boolean; readonly message?: string } | undefined
> {
  try {
    return await apiClient.request("GET /api/maintenance/status")
  } catch (error) {
    // The desktop's server has no maintenance and does not know the question.
    return readField(error, "status") === 404 ? {} : undefined
  }
}

/** Where the next sign-in opens; without a place, nowhere. */
export function rememberLastOpened(
  place: LastOpenedRecord = { projectId: null, projectName: null, fileId: null, fileName: null },
): void {
  // Only a convenience: the next sign-in opens the old place at worst.
  apiClient.request("PUT /api/auth/last-opened", { body: place }).catch(() => {})
}
