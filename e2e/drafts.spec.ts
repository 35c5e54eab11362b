/*
 * Plays through the life of a draft with several people at once, each in a page of their own. The
 * first test is one long journey whose steps build on each other: drafts become required, an
 * editor works in one, pulls, raises a request, and a reviewer merges and reverts it. Changes by
 * others go straight to the server, and the public state is compared as sorted lines of an export.
 * Two shorter tests follow, one on unsaved source and discarded drafts, one on the layout of the
 * header.
 */
import type { Page } from "@playwright/test"
import { barriersOn } from "./barriers.ts"
import { expect, test } from "./team.ts"

test.use({ people: { olga: "OWNER", eve: "MEMBER", dora: "MEMBER" } })

/**
 * Soup lies below Food, while Bread stands alone at the top, where it is deleted in the last step.
 */
const kitchen = `@prefix : <http://example.org/kitchen#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
<http://example.org/kitchen> a owl:Ontology .
:Food a owl:Class ; rdfs:label "Food" .
:Soup a owl:Class ; rdfs:label "Soup" ; rdfs:subClassOf :Food .
:Bread a owl:Class ; rdfs:label "Bread" .
`
const iri = (name: string) => `http://example.org/kitchen#${name}`
const label = (name: string, text: string) => ({ type: "updateClassLabel", iri: iri(name), label: text })

/** What the pull request of the journey brings. */
const published = [
  "<http://example.org/kitchen/2>",
  'AnnotationAssertion(rdfs:label :Salad "Salad")',
  `AnnotationAssertion(rdfs:label :Soup "Dora's soup")`,
  "ClassAssertion(:Borscht :lunch)",
  "Declaration(Class(:Borscht))",
  "Declaration(Class(:Salad))",
  "Declaration(ObjectProperty(:eats))",
  "SubClassOf(:Borscht :Soup)",
  "SubClassOf(:Salad :Food)",
]

/**
 * `exact` applies to strings only; a regular expression serves for names that go on after the part
 * that is known, such as a count after "PRs".
 */
const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true })
/**
 * Exact, so that "Soup" does not also find "Dora's soup".
 */
const row = (page: Page, name: string) => page.getByRole("treeitem", { name, exact: true })
const dialogOf = (page: Page) => page.getByRole("dialog")

test("a draft is published through a review, taken back, restored and published again", async ({ team }) => {
  const pid = await team.shareFile("olga", "Kitchen", "kitchen.ttl", kitchen)
  // The joined id has the form project, two hyphens, file. The route for members wants the first
  // part alone.
  const [projectId] = pid.split("--")
  for (const person of ["eve", "dora"])
    await team.ask("olga", "PATCH", `/api/projects/${projectId}/members/${person}/role`, { role: "EDITOR" })
  // Changes the ontology past the page. The flag decides whether the operations land in the
  // person's draft or in what everybody sees.
  const edit = (person: string, draft: boolean, ...ops: object[]) =>
    team.ask(person, "POST", `/api/ontology/mutations/${pid}?draft=${draft}`, { ops })
  /** What everybody sees, line by line. */
  const shared = async () => {
    // Asked as eve, who reviews but edits nothing here, so no draft of her own colours the answer.
    // Sorting makes two exports comparable whatever order the server writes them in.
    const answer = await team.ask("eve", "GET", `/api/ontology/export/${pid}?format=functional`)
    return (await answer.text()).split("\n").filter(Boolean).sort()
  }
  const open = async (person: string) => {
    const page = await team.openPage("/projects/Kitchen/files/kitchen.ttl", person)
    await expect(row(page, "Food")).toBeVisible()
    return page
  }
  // The selected row becomes the parent. Waiting for the new row means that the next step starts
  // from a finished change.
  const addSubclass = async (page: Page, parent: string, name: string) => {
    await row(page, parent).click()
    await button(page, "Add subclass").click()
    await page.getByLabel("Class Name").fill(name)
    await page.keyboard.press("Enter")
    await expect(row(page, name)).toBeVisible()
  }
  /** The line above a class in everybody's source. */
  const noteOn = async (name: string) => {
    const answer = await team.ask("eve", "GET", `/api/ontology/${pid}/content?format=turtle`)
    // The dot does not match a line break, so the group holds just the line above the class. For
    // Borscht that is the comment typed with it; the result is undefined when the class is not
    // there.
    return new RegExp(`(.*)\n:${name} a `).exec((await answer.json()).content)?.[1]
  }
  const olga = await open("olga")
  const dora = await open("dora")
  const eve = await open("eve")
  const atFirst = await shared()
  // Food is opened in olga's tree so that its subclasses are on display. Otherwise the later check
  // that Salad is absent would pass merely because the branch is closed.
  await row(olga, "Food").click()
  await olga.keyboard.press("ArrowRight")
  await expect(row(olga, "Soup")).toBeVisible()

  await test.step("the owner requires drafts of the members, while one of them types", async () => {
    await row(dora, "Food").click()
    await button(dora, "Add subclass").click()
    await dora.getByLabel("Class Name").fill("Salad")
    await button(olga, "Allow public").click()
    await expect(button(olga, "Draft required")).toBeVisible()
    // The new rule has to reach dora's page before she presses Enter, or her class could still be
    // published directly.
    await expect(dora.getByText("Public (View Only)")).toBeVisible()
    await dora.keyboard.press("Enter")
    await expect(dora.getByText("Draft Mode Required")).toBeVisible()
    await dialogOf(dora).getByRole("button", { name: "Switch to Draft Mode" }).click()
  })

  await test.step("everything that a member does in a draft speaks of the draft", async () => {
    await dora.keyboard.press("Escape")
    // The refused class is entered once more, now into the draft.
    await addSubclass(dora, "Food", "Salad")
    await dora.getByRole("tab", { name: "Code View" }).click()
    await button(dora, "Turtle").click()
    await expect(dora.locator(".code-line", { hasText: "Salad" }).first()).toBeVisible()
    await dora.getByRole("main").getByRole("button", { name: "Edit" }).click()
    await dora.keyboard.press("Control+End")
    // Goes in as one piece without key presses, so the editor's reactions to typing cannot alter
    // it. The comment line matters too: it has to survive publishing.
    await dora.keyboard.insertText(
      `\n# With beetroot.\n:Borscht a owl:Class ; rdfs:subClassOf :Soup .\n:eats a owl:ObjectProperty .\n:lunch a :Borscht .\n`,
    )
    await dora.keyboard.press("Control+s")
    await dora.getByRole("tab", { name: "Active ontology" }).click()
    await button(dora, "Edit Ontology IRIs").click()
    await dialogOf(dora).getByLabel("Ontology Version IRI").fill("http://example.org/kitchen/2")
    await dora.keyboard.press("Enter")
    await expect(dora.getByText("http://example.org/kitchen/2")).toBeVisible()

    await dora.getByRole("tab", { name: "Entities" }).click()
    // Made and undone within the draft, so Mistake must not turn up among the published lines.
    await addSubclass(dora, "Food", "Mistake")
    await dora.keyboard.press("Control+z")
    await expect(row(dora, "Mistake")).toHaveCount(0)
    await expect(button(dora, /^Undone/)).toBeVisible()
    // A control that another one covers takes no clicks.
    for (const name of ["Pull", "Search ontology", /^Collaboration/])
      await button(dora, name).click({ trial: true })
    await dora.keyboard.press("Control+f")
    await dora.getByRole("combobox", { name: "Search query" }).fill("Borscht")
    await expect(dialogOf(dora).getByRole("option")).toHaveCount(1)
    await dora.keyboard.press("Enter")
    await expect(row(dora, "Borscht")).toBeVisible()

    await button(dora, "Reasoner").click()
    await dora.getByRole("menuitem", { name: "Start reasoner" }).click()
    await button(dora, "Inferred").click()
    // The inferred tree has to know the draft as well: Borscht was typed as source and is looked
    // for below Soup.
    await row(dora, "Soup").click()
    await dora.keyboard.press("ArrowRight")
    await expect(row(dora, "Borscht")).toBeVisible()
    expect(await exportOf(dora)).toContain("Borscht")

    // Nothing of this long list of edits may have reached the public state or olga's open page.
    expect(await shared()).toEqual(atFirst)
    await expect(row(olga, "Salad")).toHaveCount(0)
  })

  await test.step("what others do is pulled, with a choice for what both have changed", async () => {
    await button(dora, "Asserted").click()
    // Both sides rename Soup, which makes the conflict. Dessert is new on the public side alone,
    // so it has to arrive without a question.
    await edit("dora", true, label("Soup", "Dora's soup"))
    await edit("olga", false, label("Soup", "Olga's soup"), { type: "createClass", iri: iri("Dessert") })
    await expect(dora.getByRole("img", { name: "Pull pending" })).toBeVisible()
    await button(dora, "Pull").click()
    const conflict = dialogOf(dora).getByRole("region", { name: "Dora's soup" })
    await expect(conflict).toContainText("Olga's soup")
    // The choices cannot be applied while one is still open.
    await expect(button(dora, "Apply my choices")).toBeDisabled()
    expect(await barriersOn(dora)).toEqual([])
    await conflict.getByRole("button", { name: "Keep mine (your draft)" }).click()
    await button(dora, "Apply my choices").click()
    await expect(dialogOf(dora)).toHaveCount(0)
    await expect(row(dora, "Dessert")).toBeVisible()
    await expect(row(dora, "Dora's soup")).toBeVisible()
    await expect(dora.getByRole("img", { name: "Pull pending" })).toHaveCount(0)
  })

  const requestsOf = async (page: Page) => {
    const requests = page.getByRole("dialog", { name: "Pull Requests" })
    // Clicks only when the list is not open yet, so callers need not know in what state the
    // previous step left the page.
    if ((await requests.count()) === 0) await button(page, /^PRs/).click()
    return requests
  }
  // Leaves the page with the dialog closed, so the tree can be used right afterwards.
  const raise = async (title: string) => {
    await requestsOf(dora)
    await button(dora, /^Raise Pull Request/).click()
    await dora.keyboard.type(title)
    await dora.keyboard.press("Enter")
    await expect(dialogOf(dora)).toContainText(`You have an open pull request: ${title}`)
    await dora.keyboard.press("Escape")
  }
  // Does not wait for the merge to finish; callers poll the public state or wait for a row. It
  // also leaves the list open on eve's page.
  const approve = async (title: string) => {
    await (await requestsOf(eve)).getByRole("button", { name: new RegExp(`^${title}`) }).click()
    await button(eve, "Review").click()
    await button(eve, "Approve & Merge").click()
  }

  await test.step("the reviewer publishes exactly what was raised, and settles one more conflict", async () => {
    await raise("Soups")
    await expect(button(eve, /^PRs\s*1/)).toBeVisible()
    // Added after the request was raised, so it must stay out of this merge; it comes along with
    // the second request.
    await addSubclass(dora, "Food", "Afterthought")
    // A new public label for Soup after dora's pull makes a conflict that the reviewer has to
    // settle.
    await edit("olga", false, label("Soup", "Soup of the day"))
    const before = await shared()

    const requests = await requestsOf(eve)
    await requests.getByRole("button", { name: /^Soups/ }).click()
    await expect(requests).toContainText("1 merge conflict — same entities changed publicly")
    await requests.getByRole("button", { name: /^Classes/ }).click()
    await expect(requests).toContainText("Salad")
    expect(await barriersOn(eve)).toEqual([])
    await requests.getByRole("tab", { name: "Full changes · 1 conflict" }).click()
    await requests.getByRole("button", { name: /^Dora's soup/ }).click()
    await expect(requests).toContainText('"Soup of the day"')
    expect(await barriersOn(eve)).toEqual([])
    await button(eve, "Review").click()
    await eve.keyboard.type("Delicious")
    // The first attempt is made with the conflict unsettled. It must be refused as a whole, which
    // the unchanged export proves.
    await button(eve, "Approve & Merge").click()
    await expect(requests).toContainText("Choose Keep draft or Take Public's for each highlighted row")
    expect(await shared()).toEqual(before)
    await button(eve, "Keep draft").click()
    await button(eve, "Approve & Merge").click()
    await expect(eve.getByText("PR Approved")).toBeVisible()
    await expect(dora.getByText("eve has approved “Soups”: Delicious")).toBeVisible()
    const after = await shared()
    // The added lines are compared in order, so `published` has to be sorted as `shared` sorts.
    // The single line that goes is the label that "Keep draft" overrules.
    expect(after.filter(line => !before.includes(line))).toEqual(published)
    expect(before.filter(line => !after.includes(line))).toEqual([
      'AnnotationAssertion(rdfs:label :Soup "Soup of the day")',
    ])
    await expect(row(olga, "Salad")).toBeVisible()

    // The merge brought dora's own work to the public side, so there is nothing for her to pull
    // although Afterthought is still in her draft.
    await button(dora, "Pull").click()
    await expect(dialogOf(dora)).toContainText("Your draft is already up to date with public.")
    await dora.keyboard.press("Escape")

    await requests.getByRole("tab", { name: "Closed (1)" }).click()
    await button(eve, "Revert this pull request...").click()
    await eve.getByLabel("Reason (required)").fill("Too early")
    await button(eve, "Confirm revert").click()
    await expect(dora.getByText("eve has reverted “Soups”: Too early")).toBeVisible()
    await expect(requests).toContainText("Reverted because: Too early")
    // The revert gives back the exact earlier state, including the label "Soup of the day" that
    // the merge had replaced.
    expect(await shared()).toEqual(before)
    await eve.keyboard.press("Escape")
  })

  await test.step("the author takes it back, and it is published with what came later", async () => {
    const requests = await requestsOf(dora)
    await requests.getByRole("tab", { name: "Closed (1)" }).click()
    await requests.getByRole("button", { name: /^Soups/ }).click()
    // The revert took the changes from the public side, so they have to be put back into the draft
    // before they can be raised again.
    await button(dora, "Restore these changes to my draft").click()
    await expect(requests).toContainText("These changes were restored into your draft.")
    await raise("Soups again")
    await approve("Soups again")
    // More lines than these are public by now, hence the comparison by containment; Afterthought
    // shows that the second request took the whole draft.
    await expect
      .poll(shared)
      .toEqual(expect.arrayContaining([...published, "SubClassOf(:Afterthought :Food)"]))
    // The comment has come through merge, revert, restoring and a second merge.
    await expect.poll(() => noteOn("Borscht")).toBe("# With beetroot.")
    await eve.keyboard.press("Escape")
  })

  await test.step("whoever uses a class that others have deleted is asked, and it does not come back", async () => {
    // The draft hangs a new class below Bread, and then olga deletes Bread for everybody. Taking
    // the public side must drop Bread but keep Baguette.
    await addSubclass(dora, "Bread", "Baguette")
    await edit("olga", false, { type: "deleteClass", iri: iri("Bread") })
    await expect(dora.getByRole("img", { name: "Pull pending" })).toBeVisible()
    await button(dora, "Pull").click()
    const conflict = dialogOf(dora).getByRole("region", { name: "Bread" })
    await conflict.getByRole("button", { name: "Use Public's version" }).click()
    await button(dora, "Apply my choices").click()
    await expect(dialogOf(dora)).toHaveCount(0)
    await expect(row(dora, "Bread")).toHaveCount(0)
    await expect(row(dora, "Baguette")).toBeVisible()
    await raise("Baguettes")
    await approve("Baguettes")
    await expect(row(olga, "Baguette")).toBeVisible()
    // Looks at the whole export, so a leftover such as a subclass line that points to Bread would
    // be found too.
    expect((await shared()).join()).not.toContain("Bread")
  })
})

test("typed source goes along into the draft, and a discarded draft's request does not stay unnoticed", async ({
  team,
}) => {
  const [projectId] = (await team.shareFile("olga", "Kitchen", "kitchen.ttl", kitchen)).split("--")
  await team.ask("olga", "PATCH", `/api/projects/${projectId}/members/dora/role`, { role: "EDITOR" })
  // The pages open side by side; the check below also tells the compiler that both exist.
  const [olga, dora] = await Promise.all(
    ["olga", "dora"].map(person => team.openPage("/projects/Kitchen/files/kitchen.ttl", person)),
  )
  if (!olga || !dora) throw new Error("No pages")
  const requests = olga.getByRole("dialog", { name: "Pull Requests" })
  // A locator is looked up anew at each use, so this one serves for the text in the draft and for
  // its absence after the discard.
  const stew = dora.locator(".code-line", { hasText: ":Stew" })

  await test.step("the text of a refused save is still there in the draft", async () => {
    await dora.getByRole("tab", { name: "Code View" }).click()
    await button(dora, "Turtle").click()
    await dora.getByRole("main").getByRole("button", { name: "Edit" }).click()
    await dora.keyboard.press("Control+End")
    await dora.keyboard.insertText("\n:Stew a owl:Class ; rdfs:subClassOf :Soup .\n")
    // The rule changes while dora's source is typed but not saved, so her save meets it.
    await button(olga, "Allow public").click()
    await expect(dora.getByText("Public (View Only)")).toBeVisible()
    await dora.keyboard.press("Control+s")
    await expect(dialogOf(dora)).toHaveCount(1)
    await dialogOf(dora).getByRole("button", { name: "Switch to Draft Mode" }).click()
    await expect(dora.getByText("Draft Mode", { exact: true })).toBeVisible()
    // The text must outlast the switch without being typed again. The save after it goes into the
    // draft, and the mark for unsaved text disappears.
    await expect(stew).toBeVisible()
    await dora.keyboard.press("Control+s")
    await expect(dora.getByLabel("Source text")).not.toHaveAttribute("data-unsaved")
  })

  await test.step("a discarded draft leaves its request open with a word about it, or closes it", async () => {
    await button(dora, /^PRs/).click()
    await button(dora, /^Raise Pull Request/).click()
    await dora.keyboard.type("Stews")
    await dora.keyboard.press("Enter")
    await expect(dialogOf(dora)).toContainText("You have an open pull request: Stews")
    await dora.keyboard.press("Escape")

    // The question has to name the request and its size both times, even when the draft itself has
    // already been discarded. `first()` allows for a message from the earlier discard that is
    // still on display.
    const discard = async (choice: string) => {
      await button(dora, "Discard").click()
      await expect(dora.getByRole("alertdialog")).toContainText("Your pull request Stews holds 1 change.")
      await dora.getByRole("alertdialog").getByRole("button", { name: choice }).click()
      await expect(dora.getByText("Draft discarded").first()).toBeVisible()
    }
    await discard("Discard draft only")
    await expect(stew).toHaveCount(0)
    await button(olga, /^PRs/).click()
    await requests.getByRole("button", { name: /^Stews/ }).click()
    // The request holds its own copy of the changes: the draft is empty, yet the one change can
    // still be read and reviewed.
    await expect(requests).toContainText(
      "The author's draft has no changes any more, but this PR still has 1.",
    )
    await requests.getByRole("button", { name: /^Other/ }).click()
    await expect(requests).toContainText("Added: Stew SubClassOf Soup")
    await discard("Discard and close PR")
    await requests.getByRole("tab", { name: "Closed (1)" }).click()
    await expect(requests.getByText("Review note: Withdrawn by its author")).toBeVisible()
  })
})

async function exportOf(page: Page): Promise<string> {
  await button(page, "File").click()
  await page.getByRole("menuitem", { name: "Export As…" }).click()
  // The wait for the download begins before the click, so a fast one is not missed.
  const [download] = await Promise.all([
    page.waitForEvent("download"),
    page.getByRole("menuitem", { name: "Turtle (.ttl)" }).click(),
  ])
  const parts: Buffer[] = []
  // The pieces are joined before decoding, so a character that is split between two of them stays
  // whole.
  for await (const part of await download.createReadStream()) parts.push(part)
  return Buffer.concat(parts).toString()
}

test("the header's controls keep apart and in their places in every window, also in a draft with long names", async ({
  team,
}) => {
  // No classes are needed, as the long names of project and file are what crowds the header.
  const ontology = "<http://example.org/museum> a <http://www.w3.org/2002/07/owl#Ontology> ."
  await team.shareFile("olga", "Museum of Fine Arts", "paintings-and-drawings.ttl", ontology)
  const page = await team.openPage(
    "/projects/Museum%20of%20Fine%20Arts/files/paintings-and-drawings.ttl",
    "olga",
  )
  const toDraft = page.getByRole("button", { name: "Switch to Draft Mode" })
  const header = page.getByRole("banner").first()
  // Measures the buttons in one call, so the places belong to the same moment. The search button
  // is left out, and so are buttons without width, which take no room.
  const placesOfButtons = async () => {
    const places = await header.getByRole("button").evaluateAll(buttons =>
      buttons
        .filter(({ ariaLabel }) => ariaLabel !== "Search ontology")
        .map(button => button.getBoundingClientRect())
        .map(({ left, right }) => ({ left, right })),
    )
    return places.filter(({ left, right }) => right > left)
  }
  // Checks two things at each width: changing the tab moves no button, and no button reaches into
  // the next. One pixel is allowed for rounding, and the last button is held against the window's
  // edge: at 720 px its right side may lie at 721 at most.
  const expectFree = async () => {
    for (const width of [1920, 1440, 1280, 1100, 1024, 720]) {
      await page.setViewportSize({ width, height: 600 })
      const seen = await placesOfButtons()
      for (const tab of ["Code View", "Entities"]) {
        await page.getByRole("tab", { name: tab }).click()
        expect(await placesOfButtons(), `${tab} at ${width} px`).toEqual(seen)
      }
      for (const [index, { right }] of seen.entries())
        expect(right, `button ${index} at ${width} px`).toBeLessThanOrEqual(
          (seen[index + 1]?.left ?? width) + 1,
        )
    }
  }
  await expect(toDraft).toBeVisible()
  await expectFree()
  await toDraft.click()
  await expect(page.getByRole("button", { name: "Discard" })).toBeVisible()
  // Measured again, because the draft brings further controls such as Discard into the same
  // header.
  await expectFree()
})
