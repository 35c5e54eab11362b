/*
 * Starts a test server on a temporary folder into which the given people are written first, and
 * adds `as`, which sends a request with the bearer token of the named user.
 */
import type { WorkspaceRole } from "../protocol/roles.ts"
import type { WebSettings } from "./accounts/WebServices.ts"
import { tokenFor, tokenSecret, writePeople } from "./testPeople.ts"
import { temporaryFolder, testServer } from "./testServer.ts"

/** A server where many people sign in: see `writePeople`. */
export async function webServer(
  people: Readonly<Record<string, WorkspaceRole | null>>,
  settings: Partial<WebSettings> = {},
) {
  const dataFolder = await temporaryFolder()
  await writePeople(dataFolder, people)
  const server = await testServer({ dataFolder, web: { tokenSecret, ...settings } })
  const ask = (userId: string, method: string, path: string, body?: unknown) =>
    server.ask(method, path, body, { Authorization: `Bearer ${tokenFor(userId)}` })
  // `ask` stays the server's own, without the token added here.
  return { ...server, as: ask }
}
