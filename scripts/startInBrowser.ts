/*
 * Starts the web server for this machine alone, signs in with a stored password and prints how to
 * open the page. Login is tried first and signup second; if both fail, the session is null and the
 * message leaves the password out.
 */
import { hostname } from "node:os"
import { join } from "node:path"
import { askServer } from "./askServer.ts"
import { createExampleProject } from "./exampleProject.ts"

/** For machines without a display: the web application, for whoever sits at this machine, ready to use. */

// Nobody else reaches it, so nobody has to confirm an address.
process.argv.push("--server.address=127.0.0.1", "--app.email.enabled=false")
/**
 * Imported here and not at the top, because static imports run before the switches above are
 * added.
 */
const { address, folder, kept } = await import("./webServer.ts")

const username = "studio"
const password = await kept(join(folder, "first-password.txt"), "=aA1", 9)
const ask = askServer(address)
interface Session {
  readonly jwt: string
}
const session =
  (await ask<Session>("/api/auth/login", { username, password }).catch(() => null)) ??
  (await ask<Session>("/api/auth/signup", { username, password, email: "studio@example.org" }).catch(
    () => null,
  ))

console.log(`\nOpen ${address} in a browser.`)
if (session) {
  await createExamples(session.jwt)
  console.log(`Sign in as “${username}” with the password ${password}`)
} else console.log(`Sign in as “${username}” with your password.`)
const { port } = new URL(address)
console.log(`On another computer, run this first: ssh -L ${port}:localhost:${port} ${hostname()}`)

async function createExamples(token: string): Promise<void> {
  const askSignedIn = askServer(address, token)
  const { workspaces } = await askSignedIn<{ workspaces: readonly { workspaceId: string }[] }>(
    "/api/workspaces",
  )
  // An account that has a workspace is left as it is, so later starts add no second example.
  if (workspaces.length > 0) return
  const { workspace } = await askSignedIn<{ workspace: { workspaceId: string } }>("/api/workspaces", {
    name: "Studio",
  })
  const { workspaceId } = workspace
  // The selection answers with another token, and the example project is created with that one.
  const { jwt } = await askSignedIn<Session>(`/api/workspaces/${workspaceId}/select`, {})
  await createExampleProject(askServer(address, jwt), workspaceId)
}
