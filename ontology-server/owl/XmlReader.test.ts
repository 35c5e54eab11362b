/*
 * Holds XmlReader against the saxes parser: both turn a text into a flat list of events, and the
 * lists must be equal. An opening element becomes `<name key=value`, a closing one `>`, and a run
 * of text starts with a double quote, so an element a around x gives `<a`, `"x` and `>`. Malformed
 * texts must be refused by both, and one test measures how time grows with the number of
 * attributes.
 */
import { SaxesParser } from "saxes"
import { expect, test } from "vitest"
import { growth } from "../testGrowth.ts"
import { XmlReader } from "./XmlReader.ts"

/** What a text says, as one line for each element and run of text. */
function readHere(text: string): string[] {
  const events: string[] = []
  const reader = new XmlReader(Buffer.from(text))
  reader.read({
    open: (name, attributes) =>
      events.push(`<${name}${attributes.map(each => ` ${each.name}=${reader.textOf(each)}`).join("")}`),
    close: () => events.push(">"),
    text: piece => events.push(`"${reader.textOf(piece)}`),
  })
  return joined(events)
}

function readElsewhere(text: string): string[] {
  const events: string[] = []
  const parser = new SaxesParser()
  // saxes does not take entities from a doctype, so `own` is set by hand, before the root element
  // opens. The value must match the declaration that counts in the samples below.
  parser.on("doctype", () => Object.assign(parser.ENTITIES, { own: "my own" }))
  parser.on("opentag", ({ name, attributes }) =>
    events.push(
      `<${name}${Object.entries(attributes)
        .map(([key, value]) => ` ${key}=${value}`)
        .join("")}`,
    ),
  )
  parser.on("closetag", () => events.push(">"))
  parser.on("text", part => events.push(`"${part}`))
  parser.on("cdata", part => events.push(`"${part}`))
  parser.write(text).close()
  // Line ends around the root element are no part of it.
  return joined(events).filter(
    (event, index, all) => !event.startsWith('"') || (index > 0 && index < all.length - 1),
  )
}

/** Where a run of text is cut does not matter. */
function joined(events: readonly string[]): string[] {
  // The quote in front marks a run of text and is cut off the later piece: `"one` and `"two`
  // become `"onetwo`.
  const result: string[] = []
  for (const event of events)
    if (event.startsWith('"') && result.at(-1)?.startsWith('"')) result.push(result.pop() + event.slice(1))
    else result.push(event)
  return result
}

test.each([
  "<a/>",
  '\uFEFF<?xml version="1.0" encoding="UTF-8"?>\n<!-- hello <b> -->\n<a b = "1"\n c=\'"2"\' />\n<!-- bye -->\n',
  "<a>one<b>two</b >three<!-- - --><?do it?><![CDATA[<x> & ]] ]]>&lt;four&gt;&#65;&#x1F600;</a>",
  "<ä:ö_1.2-x ß='é日本😀'>é日本😀</ä:ö_1.2-x>",
  "<a>line\r\nline\rline\n</a>",
  "<!DOCTYPE a [ <!-- ' ]> --> <!ENTITY own \"my own\"> <!ATTLIST a b CDATA '>' > ]>\n<a>&own;</a>",
  "<!DOCTYPE a [ <!-- <!ENTITY own 'old'> --> <? it's <!ENTITY own 'old'> ]> ?> <!ENTITY own \"my own\"> <!ENTITY own 'new'> ]>\n<a>&own;</a>",
])("reads %j as another parser does", text => {
  expect(readHere(text)).toEqual(readElsewhere(text))
})

test("an element with 200,000 attributes takes no longer than many with a few", () => {
  const read = (count: number) => {
    const names = Array.from({ length: count }, (_, index) => `a${index}`)
    const [element] = readHere(`<a ${names.map(name => `${name}=""`).join(" ")}/>`)
    expect(element).toBe(`<a ${names.map(name => `${name}=`).join(" ")}`)
    // The added a7 is a duplicate only when count is above 7, so smaller counts would not throw.
    expect(() => readHere(`<a ${names.join('="" ')}="" a7=""/>`)).toThrow("“a7” stands here twice")
  }
  expect(growth(read, 200_000)).toBeLessThan(10)
})

test.each([
  "",
  "text",
  "<a>",
  "<a></b>",
  "</a>",
  "<a/><b/>",
  "<a b/>",
  "<a b=c/>",
  "<a b='1' b='2'/>",
  "<a b='1'c='2'/>",
  "<a b='<'/>",
  "<a b='1/>",
  "<a>&nobody;</a>",
  "<a>& </a>",
  "<a><!-- </a>",
  "<a><![CDATA[ </a>",
  "<!DOCTYPE a [ <a/>",
  "<1/>",
  "< a/>",
  "<a>\u0001</a>",
  "<a/>text",
])("refuses %j as another parser does", text => {
  // Shows first that the sample really is malformed by the other parser's measure.
  expect(() => readElsewhere(text)).toThrow()
  expect(() => readHere(text)).toThrow(/\(line 1, column \d+\)$/)
})
