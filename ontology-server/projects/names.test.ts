/*
 * Checks which names and e-mail addresses are accepted, matching refusals by part of their
 * message, so rewording one can fail a test.
 */
import { expect, test } from "vitest"
import { sameName } from "../../protocol/ontologyFiles.ts"
import { emailAddress, usableName } from "./names.ts"

test("letters that nobody sees make no other name, and no name alone", () => {
  for (const invisible of ["\u200B", "\u00AD", "\u034F", "\u3164", "\uFE0F"]) {
    expect(sameName("ann", `an${invisible}n`)).toBe(true)
    expect(() => usableName(invisible, "user")).toThrow("Please give the user a name.")
  }
})

test("a name does not turn the direction of what is read", () => {
  expect(() => usableName("invoice\u202Egpj.exe", "project")).toThrow("cannot be shown")
  // Persian spelling needs this zero-width non-joiner, so it is kept.
  expect(usableName("می\u200Cروم", "project")).toBe("می\u200Cروم")
})

// Domains may contain combining marks, as Hindi needs; `x..org` fails because each dot needs a
// label after it.
test.each([
  ["ann@x.org", true],
  ["ann.o'neil+owl@mail.x-y.org", true],
  ["अन@उदाहरण.भारत", true],
  ["admin@localhost", true],
  ["ann@x.org>", false],
  ["ann@x..org", false],
  ["ann@.", false],
  ["ann@x.org,eve@y.org", false],
])("whether %s is an address: %s", (address, isOne) => {
  // Deferred, because `toThrow` has to make the call itself.
  const read = () => emailAddress(address)
  if (isOne) expect(read()).toBe(address)
  else expect(read).toThrow("no e-mail address")
})
