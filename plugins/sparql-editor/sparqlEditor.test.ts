import { expect, test } from "vitest"
import { csvOf } from "./csvOf.ts"
import { withPrefixes } from "./withPrefixes.ts"

const prefixes = [
  { prefix: "", namespace: "http://x.org/#" },
  { prefix: "dish", namespace: "http://x.org/dish#" },
]

test.each([
  ["SELECT * { ?a a dish:Soup }", ["dish"]],
  ["SELECT * { ?a a :Soup }", [""]],
  ["PREFIX dish: <http://other/> SELECT * { ?a a dish:Soup }", []],
  ["SELECT * { ?a ?b <http://dish:80/> ; ?c 'dish:Soup' } # dish:Soup", []],
  ["SELECT * { ?a rdfs:label ?b FILTER(?b = 1) }", ["rdfs"]],
])("%s gets the prefixes that it lacks", (query, added) => {
  const whole = withPrefixes(query, prefixes)
  expect(whole.endsWith(query)).toBe(true)
  const head = whole.slice(0, whole.length - query.length)
  expect(Array.from(head.matchAll(/PREFIX (\w*):/g), ([, prefix]) => prefix)).toEqual(added)
})

test("a table for spreadsheets holds no formula", () => {
  const cell = (value: string) => ({ a: { type: "literal", value } as const })
  expect(csvOf(["a"], [cell('say "hi", all'), cell("=1+1"), cell("-5")])).toBe(
    'a\r\n"say ""hi"", all"\r\n\'=1+1\r\n-5\r\n',
  )
})
