import type { Page } from "@playwright/test"
import { tokenFor } from "../ontology-server/testPeople.ts"
import { expect, type Team, test } from "./team.ts"

test.use({ people: { ann: "OWNER", ben: "ADMIN", cleo: "MEMBER" } })

const food = `@prefix : <http://example.org/food#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
<http://example.org/food> a owl:Ontology .
:Soup a owl:Class ; rdfs:label "Soup" .
:Bread a owl:Class ; rdfs:label "Bread" .
`

/** Asks the server in somebody's name. */
async function ask(team: Team, person: string, method: string, path: string, body?: object) {
  const answer = await fetch(team.address + path, {
    method,
    headers: { "Content-Type": "application/json", Authorization: `Bearer ${tokenFor(person)}` },
    ...(body && { body: JSON.stringify(body) }),
  })
  if (!answer.ok) throw new Error(`${method} ${path}: ${await answer.text()}`)
  return answer.json()
}

const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true })
const classNamed = (page: Page, name: string) => page.getByRole("treeitem", { name, exact: true })

test("three people work on one ontology", async ({ team }) => {
  test.setTimeout(180_000)
  const created = await ask(team, "ann", "POST", "/api/projects", {
    workspaceId: "lab",
    name: "Food",
    shareWith: "all",
  })
  const { projectId } = created.project
  await ask(team, "ann", "POST", `/api/projects/${projectId}/files`, {
    fileName: "food.ttl",
    fileData: `data:text/turtle;base64,${Buffer.from(food).toString("base64")}`,
    fileSize: food.length,
    fileType: "owl",
  })
  const open = async (person: string) => {
    const page = await team.openPage("/projects/Food/files/food.ttl", person)
    await expect(classNamed(page, "Soup")).toBeVisible()
    return page
  }
  const ann = await open("ann")
  const ben = await open("ben")
  await classNamed(ann, "owl:Thing").click()
  await button(ann, "Add subclass").click()
  await ann.getByLabel("Class Name").fill("Borscht")
  await ann.keyboard.press("Enter")
  await expect(classNamed(ben, "Borscht")).toBeVisible({ timeout: 1500 })
})
