/*
 * Checks that web and mail addresses are kept, trimmed, while scripts, data and relative paths
 * become "#".
 */
import { expect, test } from "vitest"
import { safeHref } from "./safeHref.ts"

test.each([
  [" https://x.org/a ", "https://x.org/a"],
  ["mailto:a@x.org", "mailto:a@x.org"],
  ["javascript:alert(1)", "#"],
  ["data:text/html,x", "#"],
  ["/relative", "#"],
  [undefined, "#"],
])("a link to %s leads to %s", (value, href) => expect(safeHref(value)).toBe(href))
