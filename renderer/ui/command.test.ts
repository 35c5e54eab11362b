/*
 * Checks which command a key press finds, and how its key is written in a tooltip.
 */
import { afterEach, expect, test, vi } from "vitest"
import { type Command, commandOfKey, commandTooltip } from "./command.ts"

afterEach(() => vi.restoreAllMocks())

/**
 * The context is a bare boolean that `isEnabled` hands back, so `false` greys the command.
 */
const command = (name: string, ...keys: string[]): Command<boolean> => ({
  name,
  icon: () => null,
  keys,
  isEnabled: isPossible => isPossible,
  run: () => {},
})
const commands = [
  command("child", "Ctrl+E", "Ctrl+\\"),
  command("sibling", "Ctrl+Shift+E", "Ctrl+/"),
  command("rename", "F2"),
]

// Shift does not matter for "/", which is no word character, so "Ctrl+/" still matches with it. F2
// with Ctrl finds nothing, because its key names no Ctrl.
test.each<[key: string, held: KeyboardEventInit, expected: string | undefined]>([
  ["e", { ctrlKey: true }, "child"],
  ["e", { metaKey: true }, "child"],
  ["E", { ctrlKey: true, shiftKey: true }, "sibling"],
  ["e", {}, undefined],
  ["/", { ctrlKey: true, shiftKey: true }, "sibling"],
  ["\\", { ctrlKey: true, altKey: true }, "child"],
  ["F2", {}, "rename"],
  ["F2", { ctrlKey: true }, undefined],
])("%s with %o asks for %s", (key, held, expected) => {
  const event = new KeyboardEvent("keydown", { key, ...held })
  expect(commandOfKey(commands, event, true)?.name).toBe(expected)
  expect(commandOfKey(commands, event, false)).toBeUndefined()
})

test("keys are written as on the user's keyboard", () => {
  const [child] = commands
  expect(commandTooltip(child!, true)).toBe("child (Ctrl+E)")
  // The platform is read anew at each call, so the same command now gives another label.
  vi.spyOn(navigator, "platform", "get").mockReturnValue("MacIntel")
  expect(commandTooltip(child!, true)).toBe("child (Cmd+E)")
})
