/*
 * Walks through a whole visit on a phone-sized page: a password reset by mail, signing in,
 * correcting a label and signing out. Nearly every press goes through one helper that first checks
 * that the target is in view and the page no wider than the screen, so the layout is tested along
 * the way. The visit is one chain, in which the new password is needed for the sign-in and the
 * sign-in for all that follows.
 */
import type { Locator } from "@playwright/test"
import { expect, test } from "./team.ts"

/**
 * The label is misspelt on purpose while the class's address is not; the test corrects it to
 * "Painting".
 */
const museum = `@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
<http://example.org/museum> a owl:Ontology .
<http://example.org/museum#Painting> a owl:Class ; rdfs:label "Panting"@en .
`

test.use({ people: { olga: "OWNER" } })

test("on a phone one signs in, corrects a label and signs out again", async ({ team }) => {
  await team.shareFile("olga", "Museum of Fine Arts", "paintings.ttl", museum)
  // No user is given, because the test signs in through the form itself.
  const page = await team.openPage("/", undefined, {
    viewport: { width: 390, height: 844 },
    isMobile: true,
    hasTouch: true,
  })
  const button = (name: string) => page.getByRole("button", { name, exact: true })
  /** Only what stands on the screen can be tapped, and nothing makes the page wider than that. */
  const tap = async (target: Locator) => {
    // This has to come before the tap, since Playwright would scroll a hidden target into view by
    // itself and so cover up that a user could not see it.
    await expect(target).toBeInViewport({ ratio: 1 })
    // The width equals that of the viewport; an element reaching to 420 pixels would typically
    // raise it to 420.
    expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(390)
    await target.tap()
  }

  await tap(button("Forgot Password?"))
  await page.getByLabel("Email Address").fill("olga@x.org")
  await tap(button("Send Reset Link"))
  await page.goto(await team.linkMailedTo("olga@x.org"))
  await page.getByLabel("New Password", { exact: true }).fill("New=Passw0rd")
  await page.getByLabel("Confirm New Password").fill("New=Passw0rd")
  await tap(button("Reset Password"))
  await tap(button("Sign In Now"))
  await page.getByPlaceholder("Enter your username").fill("olga")
  await page.getByPlaceholder("Enter your password").fill("New=Passw0rd")
  await tap(button("Sign In"))
  await tap(button("Lab"))

  for (const name of ["User Guide", "Settings"]) {
    await tap(button(name))
    await tap(page.getByRole("dialog").getByRole("button", { name: "Close" }))
  }
  await tap(button("Museum of Fine Arts"))
  for (const name of ["New File", "Upload File"]) await expect(button(name)).toBeInViewport({ ratio: 1 })
  await tap(button("paintings.ttl"))

  await tap(page.getByRole("treeitem", { name: "Panting" }))
  const editor = page.getByRole("region", { name: "Class editor" })
  await tap(editor.getByRole("tab", { name: /^Annotations/ }))
  const edit = editor.getByRole("button", { name: "Edit rdfs:label" })
  // There is no hovering on a phone, so the button's container must be opaque from the start.
  await expect(edit.locator("..")).toHaveCSS("opacity", "1")
  await tap(edit)
  await expect(page.getByRole("combobox", { name: "Datatype" })).toBeInViewport({ ratio: 1 })
  await page.getByRole("textbox", { name: "Value" }).fill("Painting")
  await tap(button("OK"))
  // The old label "Panting" does not contain "Painting", so this row can only match after the
  // correction.
  await expect(page.getByRole("treeitem", { name: "Painting" })).toBeVisible()

  await tap(button("Help"))
  await expect(page.getByRole("menuitem", { name: "User Guide" })).toBeInViewport({ ratio: 1 })
  // A second tap closes the menu again, so that it does not lie over Logout.
  await tap(button("Help"))
  await tap(button("Logout"))
  await expect(button("Sign In")).toBeVisible()
})
