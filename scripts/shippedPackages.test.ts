/*
 * Compares the notice with the packages found in the sources. A package missing from the notice
 * fails like one with a changed license, because its lookup gives undefined.
 */
import { expect, test } from "vitest"
import { openSourceLibraries, usesOfPackages } from "../renderer/help/notice/openSourceLibraries.ts"
import { shippedPackages } from "./shippedPackages.ts"

test("the notice names every package that is passed on, and what it does here", () => {
  const named = new Map(openSourceLibraries.map(({ name, license }) => [name, license]))
  // `npm run list-libraries` brings them up to date.
  expect(shippedPackages().filter(({ name, license }) => named.get(name) !== license)).toEqual([])
  expect(shippedPackages().filter(({ name, neededBy }) => !neededBy && !usesOfPackages[name])).toEqual([])
})
