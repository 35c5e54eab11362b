/*
 * Lets three people work on the same ontology, each in a page of their own, and checks what each
 * sees of the others: presence, edits, locks, requests, undo, rollback and loss of access. Some
 * edits are made through the pages, others are sent straight to the server in a person's name, so
 * that a change arrives while somebody is busy in a dialog or a scrolled tree. The steps share the
 * three pages and build on the classes made earlier, so they cannot be reordered. A second,
 * shorter test does the same for the list of projects.
 */
import type { Page } from "@playwright/test"
import { barriersOn } from "./barriers.ts"
import { expect, test } from "./team.ts"

test.use({ people: { ann: "OWNER", ben: "ADMIN", cleo: "MEMBER" } })

/**
 * The 300 dishes make the tree long enough to scroll, and the class with the long label leaves
 * little room for anything beside its name.
 */
const food = `@prefix : <http://example.org/food#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
<http://example.org/food> a owl:Ontology .
:Soup a owl:Class ; rdfs:label "Soup" .
:Bread a owl:Class ; rdfs:label "Bread" .
:Zakuski a owl:Class ; rdfs:label "Zakuski" .
:Cold a owl:Class ; rdfs:label "Whatever is eaten cold in summer" .
${Array.from({ length: 300 }, (_, number) => `:Dish${number} a owl:Class ; rdfs:subClassOf :Zakuski .\n`).join("")}`

const iri = (name: string) => `http://example.org/food#${name}`
const panelOf = (page: Page) => page.getByRole("region", { name: "Collaboration" })
const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true })
const classNamed = (page: Page, name: string) => page.getByRole("treeitem", { name, exact: true })

test("three people work on one ontology", async ({ team }) => {
  const pid = await team.shareFile("ann", "Food", "food.ttl", food)
  // Sends the change without touching the person's page. Even the author's own page then has to
  // learn of it from the server.
  const edit = (person: string, ...ops: object[]) =>
    team.ask(person, "POST", `/api/ontology/mutations/${pid}`, { ops })
  // Returns once the tree is there, so that no step starts on a page that is still loading.
  const open = async (person: string) => {
    const page = await team.openPage("/projects/Food/files/food.ttl", person)
    await expect(classNamed(page, "Soup")).toBeVisible()
    return page
  }
  const ann = await open("ann")
  const ben = await open("ben")
  const cleo = await open("cleo")

  await test.step("they see each other, in the same colours", async () => {
    const looks: (string | null)[][] = []
    for (const page of [ann, ben]) {
      await button(page, /^Collaboration/).click()
      await panelOf(page).getByRole("button", { name: "Expand" }).click()
      const people = panelOf(page).getByRole("list", { name: "Active users" }).getByRole("listitem")
      await expect(people).toHaveCount(3)
      const look = (person: string) => people.filter({ hasText: person }).locator("span").first()
      // The styles are collected by person and not by position, so the comparison holds even if
      // the two pages list people in a different order.
      looks.push(await Promise.all(["ann", "ben", "cleo"].map(name => look(name).getAttribute("style"))))
    }
    expect(looks[0]).toEqual(looks[1])
    expect(await barriersOn(ben)).toEqual([])
    for (const page of [ann, ben]) await panelOf(page).getByRole("button", { name: "Collapse" }).click()
  })

  await test.step("a class keeps its name, whoever looks at it", async () => {
    const signs = async (name: string) => {
      for (const page of [ben, cleo]) await classNamed(page, name).click()
      // Either order will do, as it depends on whose selection arrives first. Waiting here makes
      // sure both are known before the signs are looked at.
      await expect(classNamed(ann, name)).toHaveAccessibleDescription(/^(ben, cleo|cleo, ben) are viewing/)
      return (text: string) => classNamed(ann, name).locator(`[data-drawn="${text}"]`)
    }
    // A ratio of 1 means that the whole sign is in view, not just an edge of it.
    await expect((await signs("Soup"))("cleo")).toBeInViewport({ ratio: 1 })
    const sign = await signs("Whatever is eaten cold in summer")
    // Beside a long name there is no room for the viewers' names, so their number, 2, stands in
    // for them.
    await expect(sign("2")).toBeInViewport({ ratio: 1 })
    await expect(sign("cleo")).not.toBeInViewport()
  })

  await test.step("a new class stands in the other's tree, who goes on typing", async () => {
    await classNamed(ben, "Soup").click()
    await button(ben, "Add subclass").click()
    await ben.getByLabel("Class Name").fill("Gazpacho")
    // Arrives while Ben has half finished a name. The tree must take in the new row without
    // emptying his field or moving the focus.
    await edit("ann", { type: "createClass", iri: iri("Antipasti"), label: "Antipasti" })
    await expect(ben.getByText('ann added "Antipasti"')).toBeVisible()
    await expect(classNamed(ben, "Antipasti")).toBeVisible()
    await expect(ben.getByLabel("Class Name")).toHaveValue("Gazpacho")
    await expect(ben.getByLabel("Class Name")).toBeFocused()
    await ben.keyboard.press("Enter")
    await expect(classNamed(ben, "Gazpacho")).toBeVisible()
  })

  await test.step("what the other selects and has scrolled to stays where it is", async () => {
    const tree = ben.getByRole("tree")
    const place = (name: string) => classNamed(ben, name).boundingBox()
    await classNamed(ben, "Zakuski").click()
    await ben.keyboard.press("ArrowRight")
    await expect(classNamed(ben, "Dish0")).toBeVisible()
    await tree.evaluate(view => view.scrollTo(0, 2400))
    await expect(classNamed(ben, "Dish100")).toBeVisible()
    // Both are measured before the edit: where the row is on the screen, and how tall the whole
    // tree is.
    const [before, height] = [await place("Dish100"), await tree.evaluate(({ scrollHeight }) => scrollHeight)]
    await edit("ann", { type: "createClass", iri: iri("Appetizer"), label: "Appetizer" })
    // Appetizer sorts above the scrolled part. The tree growing taller is the sign that the row
    // has arrived; comparing sooner would prove nothing.
    await expect.poll(() => tree.evaluate(({ scrollHeight }) => scrollHeight)).toBeGreaterThan(height)
    // The same place on the screen, although there is one more row above it.
    expect(await place("Dish100")).toEqual(before)
    await ben.keyboard.press("ArrowLeft")
    // Closing the class works because the selection has stayed on Zakuski all along.
    await expect(classNamed(ben, "Zakuski")).toHaveAttribute("aria-selected", "true")
    await expect(classNamed(ben, "Appetizer")).toBeVisible()
  })

  await test.step("both edit one class, and nothing is lost; an undo is seen by the other", async () => {
    await classNamed(ann, "Soup").click()
    await classNamed(ben, "Soup").click()
    await addComment(ben, "From Ben")
    await addComment(ann, "From Ann")
    for (const page of [ann, ben])
      for (const text of ["From Ann", "From Ben"])
        await expect(page.getByText(text, { exact: true })).toBeVisible()
    // Ann's comment is the later one and yet it stays, since an undo takes back the person's own
    // last edit and not the latest of all.
    await ben.keyboard.press("Control+z")
    await expect(ann.getByText("From Ben", { exact: true })).toBeHidden()
    await expect(ann.getByText("From Ann", { exact: true })).toBeVisible()
  })

  await test.step("others see who edits a class, and what is asked of a change reaches its author", async () => {
    // Opening the dialog is enough to lock the class for others, and leaving it with Escape frees
    // it again.
    await button(ben, "Add annotation").click()
    await expect(ann.getByText("Locked by ben")).toBeVisible()
    await ben.keyboard.press("Escape")
    await expect(ann.getByText("Locked by ben")).toHaveCount(0)

    // The newest entry about Soup by Ann. The same lookup serves both pages, so the request is
    // checked on the change it was made about.
    const changeByAnn = (page: Page) =>
      panelOf(page)
        .getByRole("list", { name: "Recent changes" })
        .getByRole("button", { name: /^Soup.*ann/ })
        .first()
    await panelOf(ben).getByRole("button", { name: "Expand" }).click()
    await changeByAnn(ben).click()
    await panelOf(ben).getByLabel("Request modification").fill("In Italian, please")
    await button(ben, "Send modification request").click()
    await expect(ann.getByText(/^About “.*In Italian, please$/)).toBeVisible()
    await panelOf(ann).getByRole("button", { name: "Expand" }).click()
    await expect(changeByAnn(ann).getByLabel("Comments")).toBeVisible()
    await changeByAnn(ann).click()
    await expect(panelOf(ann).getByRole("list", { name: "Comments" })).toContainText("In Italian, please")
    for (const page of [ann, ben]) await panelOf(page).getByRole("button", { name: "Collapse" }).click()
  })

  await test.step("the same person's other window follows, without a notice", async () => {
    // A page from the same context shares its cookies, so it is Ann again in a second window.
    const other = await ann.context().newPage()
    await other.goto(`${team.address}/projects/Food/files/food.ttl`)
    await expect(classNamed(other, "Soup")).toBeVisible()
    // With the root selected, the new class becomes a top-level one, with a row that needs no
    // opening.
    await classNamed(ann, "owl:Thing").click()
    await button(ann, "Add subclass").click()
    await ann.getByLabel("Class Name").fill("Dessert")
    await ann.keyboard.press("Enter")
    await expect(classNamed(other, "Dessert")).toBeVisible()
    // Checked after the class has shown up, when a notice would have had its occasion.
    await expect(other.getByText('ann added "Dessert"')).toHaveCount(0)
    await other.close()
  })

  await test.step("whoever undoes what others have built on is told of theirs", async () => {
    // Ben builds on Ann's last edit. Taking Dessert back would now pull the parent from under
    // Sorbet, so she has to be asked.
    await edit("ben", { type: "createClass", iri: iri("Sorbet"), label: "Sorbet", parent: iri("Dessert") })
    await ann.keyboard.press("Control+z")
    const question = ann.getByRole("dialog", { name: "Cannot undo" })
    await expect(question).toContainText("Create class Sorbet by ben")
    await question.getByRole("button", { name: "Undo their changes too" }).click()
    for (const page of [ann, ben]) await expect(classNamed(page, "Dessert")).toHaveCount(0)
    // Redo brings Dessert back on both pages, and the next step needs it there.
    await ann.keyboard.press("Control+y")
    for (const page of [ann, ben]) await expect(classNamed(page, "Dessert")).toBeVisible()
  })

  await test.step("nothing comes back by being named after it was deleted", async () => {
    await classNamed(ben, "Dessert").click()
    await button(ben, "Add subclass").click()
    await ben.getByLabel("Class Name").fill("Ice Cream")
    // The parent disappears while the dialog is still open. Creating the subclass must be refused
    // and must not bring Dessert back as a side effect.
    await edit("ann", { type: "deleteClass", iri: iri("Dessert") })
    await ben.keyboard.press("Enter")
    await expect(ben.getByText(/Dessert.* (?:no longer exists|does not exist|deleted)/).first()).toBeVisible()
    await ben.keyboard.press("Escape")
    await expect(classNamed(ben, "Dessert")).toHaveCount(0)
  })

  await test.step("a change is rolled back from the panel", async () => {
    await panelOf(ben).getByRole("button", { name: "Expand" }).click()
    // By now there are more changes than the list shows at first, and Antipasti was one of the
    // earliest.
    await panelOf(ben)
      .getByRole("button", { name: /^Show \d+ more/ })
      .click()
    await panelOf(ben)
      .getByRole("button", { name: /^Antipasti/ })
      .click()
    await panelOf(ben).getByRole("button", { name: "Rollback" }).first().click()
    await ben.getByRole("alertdialog").getByRole("button", { name: "Rollback" }).click()
    for (const page of [ann, ben, cleo]) await expect(classNamed(page, "Antipasti")).toHaveCount(0)
    await panelOf(ben).getByRole("button", { name: "Collapse" }).click()
  })

  await test.step("the server is killed; the pages come back and read only what they have missed", async () => {
    await team.server.stop("SIGKILL")
    // The button changes its name when the connection is lost, which tells that the page has
    // noticed.
    await expect(button(ben, "Offline")).toBeVisible()
    const requests: string[] = []
    // Listens before the server is back, so that no request made on reconnecting is missed.
    ben.on("request", request => requests.push(new URL(request.url()).pathname))
    await team.server.start()
    await edit("ann", { type: "createClass", iri: iri("Tapas"), label: "Tapas" })
    await expect(classNamed(ben, "Tapas")).toBeVisible()
    await expect(classNamed(ann, "Tapas")).toBeVisible()
    await expect(classNamed(cleo, "Tapas")).toBeVisible()
    await expect(button(ben, /^Collaboration/)).toBeVisible()
    // While there is no connection, the page asks for news itself, and may have them before it is back.
    const answers = requests.filter(path => path.includes(`/${pid}`) && !/\/(timestamp|missed)$/.test(path))
    // Exactly these two, once each. A page that read its whole tree again would ask for more. The
    // id differs from run to run and the order is not fixed, hence the placeholder and the
    // sorting.
    expect(answers.map(path => path.replace(pid, "{pid}")).sort()).toEqual([
      "/api/collab-graph/{pid}/active-users",
      "/api/ontology/classes/top-level/{pid}",
    ])
  })

  await test.step("whoever is removed hears nothing more", async () => {
    const heard: string[] = []
    cleo.on("websocket", socket => socket.on("framereceived", ({ payload }) => heard.push(String(payload))))
    // The notice goes by itself, on a busy machine before the others have seen the edit.
    const told = expect(cleo.getByText("You no longer have access to this ontology.")).toBeVisible()
    await team.ask("ann", "DELETE", "/api/workspaces/lab/members/cleo")
    await edit("ann", { type: "createClass", iri: iri("Secret"), label: "Secret" })
    // Once Ben has the class, the edit has gone out. Before that, its absence from Cleo's page
    // would mean nothing.
    await Promise.all([told, expect(classNamed(ben, "Secret")).toBeVisible()])
    await expect(classNamed(cleo, "Secret")).toHaveCount(0)
    expect(heard.join()).not.toContain("Secret")
  })
})

/**
 * Adds an annotation to the selected class, with the property the dialog offers by itself. It
 * returns after the click on OK, so callers wait for the text themselves.
 */
async function addComment(page: Page, text: string): Promise<void> {
  await page.getByRole("tab", { name: /^Annotations/ }).click()
  await page.getByRole("button", { name: "Add annotation" }).click()
  await page.getByRole("textbox", { name: "Value" }).fill(text)
  await page.getByRole("button", { name: "OK" }).click()
}

test("the list of projects follows what others do in the workspace", async ({ team }) => {
  const ben = await team.openPage("/", "ben")
  // The list has to be on screen before the project is made, or it could simply be loaded with it.
  await expect(ben.getByPlaceholder("Search projects...")).toBeVisible()
  const project = { workspaceId: "lab", name: "Wine", shareWith: "all" }
  const { projectId } = (await (await team.ask("ann", "POST", "/api/projects", project)).json()).project
  await expect(ben.getByText("Wine")).toBeVisible()
  // Ben does nothing in between: the entry has to go without a reload, just as it came.
  await team.ask("ann", "DELETE", `/api/projects/${projectId}`)
  await expect(ben.getByText("Wine")).toHaveCount(0)
})
