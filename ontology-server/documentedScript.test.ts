/*
 * Runs the shell script of the documentation against a running server, so that the page and the
 * API cannot drift apart unnoticed. What the script works on is made over HTTP first: a workspace,
 * a project in it and an uploaded ontology.
 */
import { execFile } from "node:child_process"
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { fileURLToPath } from "node:url"
import { promisify } from "node:util"
import { expect, test } from "vitest"
import { temporaryFolder, uploadForm } from "./testServer.ts"
import { webServer } from "./testWebServer.ts"

test("the script in the documentation adds a class and exports the ontology, as it stands there", async () => {
  const page = await readFile(fileURLToPath(new URL("../docs/ontology-server.md", import.meta.url)), "utf8")
  // Takes the first shell block that begins with the server's variable, up to the nearest closing
  // fence.
  const script = /```sh\n(server=.*?)```/s.exec(page)?.[1] ?? ""
  const password = "Correct=Horse1"
  const server = await webServer({}, { administratorPassword: password })
  const { body } = await server.ask("POST", "/api/auth/login", { username: "admin", password })
  const signedIn = { Authorization: `Bearer ${body.jwt}` }
  const { workspace } = (await server.ask("POST", "/api/workspaces", { name: "Lab" }, signedIn)).body
  const wanted = { name: "Menu", workspaceId: workspace.workspaceId }
  const { project } = (await server.ask("POST", "/api/projects", wanted, signedIn)).body
  const file = uploadForm("menu.ttl", "<http://example.org/> a <http://www.w3.org/2002/07/owl#Ontology> .")
  await server.ask("POST", `/api/projects/${project.projectId}/files`, file, signedIn)

  const cwd = await temporaryFolder()
  const serverAddress = `http://127.0.0.1:${server.port}`
  // The rest of the environment stays, as the shell finds its commands by it.
  const env = { ...process.env, SERVER: serverAddress, NAME: "admin", PASSWORD: password }
  // A script that exits with an error rejects here; otherwise all that it prints must be one JSON
  // text.
  const { stdout } = await promisify(execFile)("sh", ["-c", script], { cwd, env })
  expect(JSON.parse(stdout)).toMatchObject({ success: true })
  expect(await readFile(join(cwd, "ontology.ttl"), "utf8")).toContain('"Gelato"')
})
