/*
 * Checks the first screen: with no project stored beforehand, the dashboard offers to create one.
 */
import { expect, test } from "./application.ts"

test("a new user finds the project dashboard and what to do first", async ({ window }) => {
  await expect(window.getByRole("heading", { name: "My projects" })).toBeVisible()
  await expect(window.getByRole("button", { name: "Create Your First Project" })).toBeVisible()
})
