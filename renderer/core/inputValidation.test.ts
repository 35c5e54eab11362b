/*
 * Runs the validators on texts at the edges of their rules and compares the exact messages. The
 * messages also show which check came first when a text breaks several rules.
 */
import { expect, test } from "vitest"
import {
  sanitizeInput,
  validateDescription,
  validateEmail,
  validateLength,
  validateProjectName,
  validateRole,
  validateWorkspaceName,
} from "./inputValidation.ts"

const markup = "Invalid characters detected. HTML tags and scripts are not allowed."
const path = "Invalid path characters detected."
const nullByte = "Invalid null byte detected."
const nameCharacters = 'Project name cannot contain: < > : " / \\ | ? *'

// "Configuration=beta" is refused because "onfiguration=" looks like an event attribute: "on",
// word characters, then "=". In "on = 1" a space follows "on", so it passes. Two dots count as a
// path only before a slash or backslash, which lets "1..2" through.
test.each([
  ["", "Input is required"],
  [" ", undefined],
  ["Configuration=beta", markup],
  ["on = 1", undefined],
  ["JavaScript:alert", markup],
  ["Update the glossary -- and drop what is old", undefined],
  ["../shared", path],
  ["%2E%2E", path],
  ["1..2", undefined],
  ["%00", nullByte],
  ["\\X00", nullByte],
  ["\\0", nullByte],
])("the text %j gives %j", (text, error) => expect(sanitizeInput(text).error).toBe(error))

test("refused markup comes back without its brackets, an accepted text trimmed", () => {
  expect(sanitizeInput("A <b>bold</b> idea").sanitized).toBe("A bbold/b idea")
  expect(sanitizeInput("  Wine ").sanitized).toBe("Wine")
})

// "A <test>" breaks the project name's own character rule too, but the markup check runs earlier.
// The name of 255 letters behind a space fails because the maximum counts untrimmed text, 256
// characters here.
test.each([
  [validateProjectName, "Q3: goals", nameCharacters],
  [validateWorkspaceName, "Q3: goals", undefined],
  [validateProjectName, "A <test>", markup],
  [validateProjectName, "   ", "Project name is required"],
  [validateWorkspaceName, " ", "Workspace name is required"],
  [validateWorkspaceName, "n".repeat(255), undefined],
  [validateWorkspaceName, ` ${"n".repeat(255)}`, "Workspace name cannot exceed 255 characters"],
  [validateDescription, "", undefined],
  [validateDescription, "d".repeat(1000), undefined],
  [validateDescription, "d".repeat(1001), "Description cannot exceed 1000 characters"],
  [validateEmail, "", "Email is required"],
  [validateEmail, "a@b.c", undefined],
  [validateEmail, "a@b.c ", "Invalid email format"],
  [validateEmail, "a@b", "Invalid email format"],
  [validateEmail, "a@.c", "Invalid email format"],
  [validateEmail, "a@@b.c", "Invalid email format"],
  [validateRole, "viewer", undefined],
  [validateRole, "EDITOR", "Invalid role. Allowed values: OWNER, ADMIN, MEMBER, VIEWER"],
])("%o refuses %j with %j", (validate, text, error) => {
  // For an accepted text `error` is undefined and spreads to nothing, so only `isValid` is
  // compared.
  expect(validate(text)).toMatchObject({ isValid: error === undefined, ...(error && { error }) })
})

// " ab " has four characters, but two after trimming, which is below three.
test("a length below the minimum counts the trimmed text", () => {
  expect(validateLength(" ab ", 3, 9).error).toBe("Field must be at least 3 characters")
})
