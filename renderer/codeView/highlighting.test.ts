/*
 * Tests the line highlighters together with the helpers around them: marks, citations, DOIs,
 * format names, page cuts and parser messages. Highlighted markup is put into a real DOM element
 * and read back, so the tests judge what a browser makes of it and not the raw string. The
 * function `shown` turns that DOM into a bracket notation for exact comparison, while the tests on
 * foreign markup look at the elements and attributes themselves.
 */
import { expect, test } from "vitest"
import { citationBlockLines } from "../citations/citationLines.ts"
import { doiUrl, extractItemDoi, isValidDoi, normalizeDoi } from "../citations/doi.ts"
import { codeViewFormats, maxCodeViewBytes, normalizeCodeFormat, sameCodeFormat } from "./codeFormats.ts"
import { previewOf, toContentPageInfo } from "./contentPages.ts"
import { describeJsonError } from "./describeJsonError.ts"
import { parseErrorLines } from "./errorLines.ts"
import { escapeHtml } from "./escapeHtml.ts"
import { xmlParserMessage } from "./findXmlError.ts"
import { lineHighlighters } from "./lineHighlighters.ts"
import { markChangedText, markTerm } from "./lineMarks.ts"

/** What the browser shows of some markup: "[class text]" for each coloured part. */
function shown(html: string): string {
  const box = document.createElement("div")
  box.innerHTML = html
  // Goes down the tree depth first, so a coloured part inside another appears as brackets within
  // brackets.
  const read = (node: Node): string => {
    const text = node.hasChildNodes() ? [...node.childNodes].map(read).join("") : (node.textContent ?? "")
    // The box is only the container and gets no brackets of its own.
    if (!(node instanceof HTMLElement) || node === box) return text
    // The attribute is read as it was written; the `href` property would give the address as the
    // browser normalises it.
    return node instanceof HTMLAnchorElement
      ? `[link ${text} -> ${node.getAttribute("href")}]`
      : `[${node.className.replace("token-", "")} ${text}]`
  }
  return read(box)
}

// Each row holds a format, a line and its exact notation, plain text included. A change in how
// parts are nested or where a blank belongs therefore fails too, even if the colours look the
// same.
test.each([
  [
    "turtle",
    "@prefix x: <http://x.org/p#> .",
    "[directive @prefix] x: [name <http://x.org/p#>] [punctuation .]",
  ],
  ["turtle", ":Cat a owl:Class ;", ":Cat [keyword a] [prefix owl]:[local Class] [punctuation ;]"],
  [
    "turtle",
    `x:l "a \\"b\\" c"@en-GB , 'it''s' .`,
    `[prefix x]:[local l] [string "a \\"b\\" c"][language @en-GB] [punctuation ,] 'it''s' [punctuation .]`,
  ],
  ["turtle", "  # a <b> comment", "[comment   # a <b> comment]"],
  [
    "turtle",
    `:x :b "#1" . # it's "a" b`,
    `:x :b [string "#1"] [punctuation .][comment  # it's [string "a"] b]`,
  ],
  [
    "turtle",
    'BIBO:doi  "10.1000/x#y" ;',
    '[prefix bibo]:[local doi] [link "https://doi.org/10.1000/x%23y" -> https://doi.org/10.1000/x%23y] [punctuation ;]',
  ],
  [
    "turtle",
    'dc:identifier "doi:10.1/a"',
    '[prefix dc]:[local identifier] [link "https://doi.org/10.1/a" -> https://doi.org/10.1/a]',
  ],
  ["turtle", 'bibo:doi "doi:"', '[prefix bibo]:[local doi] [string "doi:"]'],
  [
    "rdfxml",
    '<owl:Class rdf:about="#A"/>',
    '<[keyword owl]:[name Class] [prefix rdf:about]=[string "#A"][bracket />]',
  ],
  [
    "rdfxml",
    '<?xml version="1.0"?><!-- <a> --><a>',
    '[keyword <?xml version="1.0"?>][comment <!-- <a> -->]<[name a][bracket >]',
  ],
  [
    "rdfxml",
    '<bibo:doi x="1">10.1/a</bibo:doi>',
    '[bracket <][keyword bibo]:[name doi] [prefix x]=[string "1"][bracket >][link https://doi.org/10.1/a -> https://doi.org/10.1/a][bracket </][keyword bibo]:[name doi][bracket >]',
  ],
  [
    "rdfxml",
    '<a bibo:doi="10.1/a">',
    '<[name a] [prefix bibo:doi]=[string "[link https://doi.org/10.1/a -> https://doi.org/10.1/a]"][bracket >]',
  ],
  [
    "owlxml",
    "<Literal>doi:10.1000/a</Literal>",
    "[bracket <][name Literal][bracket >][string doi:][link https://doi.org/10.1000/a -> https://doi.org/10.1000/a][bracket </Literal>]",
  ],
  [
    "owlxml",
    '<AnnotationProperty IRI="http://x/bibo/doi"/>',
    '[doi-property <AnnotationProperty IRI="http://x/bibo/doi"/>]',
  ],
  [
    "ntriples",
    '<http://x/a> <http://x/bibo/doi> "https://doi.org/10.1/a" .',
    '[name <http://x/a>] [name <http://x/bibo/doi>] [link "https://doi.org/10.1/a" -> https://doi.org/10.1/a][punctuation  .]',
  ],
  [
    "ntriples",
    '_:b <http://x/l> "1"^^<http://x/int> .',
    '_:b [name <http://x/l>] [string "1"][punctuation ^^][name <http://x/int>][punctuation  .]',
  ],
  ["manchester", "Class: <http://x#A>", "Class: <[name http]://x#A[bracket >]"],
  [
    "functional",
    'AnnotationAssertion(<http://x/identifier> <http://x/a> "doi:10.1/a")',
    '[local AnnotationAssertion(][name <http://x/identifier>] [name <http://x/a>] [string "doi:][link https://doi.org/10.1/a -> https://doi.org/10.1/a][string "][local )]',
  ],
  [
    "functional",
    'AnnotationAssertion(bibo:doi :A "10.1/a")',
    '[local AnnotationAssertion(][name bibo:doi] [name :A] [link "https://doi.org/10.1/a" -> https://doi.org/10.1/a][local )]',
  ],
  ["jsonld", '{ "a": "<b>" }', '{ "a": "<b>" }'],
] as const)("%s: %s", (format, line, result) => expect(shown(lineHighlighters[format](line))).toBe(result))

test("whatever stands in a line stays text, character by character", () => {
  // Chosen to collide when joined: quotes without a partner, halves of tags and comments, a
  // private-use character and a lone surrogate. The ready-made "&lt;" must come back as those four
  // characters and not as "<".
  const pieces = [
    '"',
    "'",
    "<",
    ">",
    "&",
    "&lt;",
    "<script>",
    "\\",
    "#",
    "@en",
    "a:b",
    " ",
    "=",
    "/>",
    "<!--",
    "-->",
    "^^",
    "\u{F0000}",
    "\uD800",
    "é",
    '="x"',
    "<a b=",
    ".",
  ]
  // A fixed seed makes the same 150 lines in every run, so a failure can be repeated. The products
  // stay far below 2^53 and are thus exact.
  let seed = 1
  const random = () => (seed = (seed * 48_271) % 2_147_483_647)
  for (let count = 0; count < 150; count++) {
    const line = Array.from({ length: 12 }, () => pieces[random() % pieces.length]).join("")
    for (const { id } of codeViewFormats) {
      const box = document.createElement("div")
      // The letter "t" also occurs in "&lt;" and in the tags and class names of the markup, where
      // a mark would break them.
      box.innerHTML = markTerm(lineHighlighters[id](line), "t", false)
      expect(box.textContent).toBe(line)
      // No piece holds a DOI, so not even a link is expected; any other element would have come
      // from the line's own text.
      expect(box.querySelector(":not(span, mark)")).toBeNull()
    }
  }
})

test("a DOI that holds markup opens the resolver and nothing else", () => {
  const box = document.createElement("div")
  // The quote would end the `href` attribute if it got there unescaped, and `onclick` would then
  // appear in the list of attributes.
  box.innerHTML = lineHighlighters.rdfxml(`<bibo:doi>10.1/"onclick='alert(1)'&gt;</bibo:doi>`)
  expect([...box.querySelector("a")!.attributes].map(({ name }) => name)).toEqual([
    "class",
    "href",
    "target",
    "rel",
    "title",
  ])
  expect(box.querySelector("a")!.href).toMatch(/^https:\/\/doi\.org\/10\.1\//)
})

test("marks what is searched in the text that is shown, never in its markup", () => {
  const html = lineHighlighters.rdfxml("<a>result &amp; lt</a>")
  // The source has a literal "&amp;", which must be shown as it stands. The "<" behind the second
  // hit is "&lt;" in the markup, yet its letters are not marked.
  expect(shown(markTerm(html, "LT", false))).toContain("resu[search-mark lt] &amp; [search-mark lt]<")
  // With the last argument true, case counts and "LT" is found nowhere.
  expect(shown(markTerm(html, "LT", true))).toContain("result &amp; lt")
  // A hit that runs across three coloured parts gets a mark in each of them, as one element could
  // not span their borders.
  expect(shown(markTerm(lineHighlighters.turtle("a owl:Class ;"), "l:C", true))).toBe(
    "[keyword a] [prefix ow[search-mark l]][search-mark :][local [search-mark C]lass] [punctuation ;]",
  )
  // Columns count the characters of the source: 2 to 5 is "<b>", although the markup needs nine
  // characters for it.
  expect(shown(markChangedText(escapeHtml("a <b> c"), "a <b> c", { startCol: 2, endCol: 5 }))).toBe(
    "a [changed-mark <b>] c",
  )
})

test("a citation reaches from its heading to the blank line behind it", () => {
  const lines = [
    "x:A a x:B .",
    "",
    "### Zotero Citation",
    "",
    "<urn:citation:AB1>",
    '  x:t "T" ;',
    '  x:y "1" .',
    "",
    "x:C a x:B .",
  ]
  expect(citationBlockLines(lines.join("\n"), "turtle")).toEqual(new Set([1, 2, 3, 4, 5, 6, 7]))
})

// Several patterns can find the same number, which is listed once. Column numbers are left out,
// and so is the 0 in "[0, 5]", since lines begin at 1.
test.each([
  ["Syntax error at line 12, column 4; see also line: 30", [12, 30]],
  [
    "This page contains the following errors:error on line 2 at column 8: Opening and ending tag mismatch",
    [2],
  ],
  ["Expected a name instead of “Class” (line 31, column 9)", [31]],
  ["[0, 5] [7, 1] Row 9", [7, 9]],
  ["", []],
])("%s names the lines %j", (message, lines) => expect(parseErrorLines(message)).toEqual(lines))

// The last row has a percent sign that starts no valid escape; decoding must leave such a DOI
// whole.
test.each([
  ["<doi:10.1000/xyz123>.", "10.1000/xyz123"],
  ["https://dx.doi.org/10.1000/xyz123", "10.1000/xyz123"],
  ["info:doi/10.1000%2Fabc", "10.1000/abc"],
  ["10.1000/100%", "10.1000/100%"],
])("the DOI in %s is %s", (value, doi) => expect(normalizeDoi(value)).toBe(doi))

test("finds a DOI wherever an item keeps it, and its address", () => {
  // The DOI in the note is returned although the `DOI` field has a value too.
  expect(extractItemDoi({ DOI: "10.1/x", extra: "Note\nDOI: 10.5555/12345678" })).toBe("10.5555/12345678")
  expect(extractItemDoi({ url: "https://x.org/article?id=10.5555/ab" })).toBe("10.5555/ab")
  expect([isValidDoi("10.123/abc"), isValidDoi("10.1234/")]).toEqual([false, false])
  // A lone surrogate makes `encodeURIComponent` throw; here it is expected as the encoded
  // replacement character. A full address keeps its "#b".
  expect(["doi:10.1000/a b", "not a doi", "HTTPS://x.org/a#b", "10.1/\uD800?"].map(doiUrl)).toEqual([
    "https://doi.org/10.1000/a%20b",
    "https://doi.org/not%20a%20doi",
    "HTTPS://x.org/a#b",
    "https://doi.org/10.1/%EF%BF%BD%3F",
  ])
})

test("knows formats by their usual names and sizes", () => {
  // Only blanks at the ends are dropped, so the one inside "Manchester Syntax" prevents a match.
  expect([" TTL ", "owl", "Manchester Syntax"].map(normalizeCodeFormat)).toEqual(["turtle", "rdfxml", null])
  // "owl" is another name of rdfxml, hence the last pair differs.
  expect([
    sameCodeFormat("xml", "RDFXML"),
    sameCodeFormat("obo", " OBO"),
    sameCodeFormat("owl", "owlxml"),
  ]).toEqual([true, true, false])
  // 60 and 10 times 1,048,576.
  expect([maxCodeViewBytes("obo"), maxCodeViewBytes("functional")]).toEqual([62_914_560, 10_485_760])
})

test("cuts a text that is too large at the end of a line", () => {
  // Line feeds stand at 2 and 5, both below 8; the cut at 5 leaves the second one out.
  expect(previewOf("ab\ncd\nefgh", 8)).toEqual({
    text: "ab\ncd",
    preview: { totalChars: 10, previewLines: 2 },
  })
  // Without a line feed the limit itself is the cut, and the count is still 1.
  expect(previewOf("abcdef", 4)).toEqual({ text: "abcd", preview: { totalChars: 6, previewLines: 1 } })
  // The limit would admit 10,250 lines, so the cap on lines ends the preview first.
  expect(previewOf("x\n".repeat(10_500), 20_500)).toMatchObject({ preview: { previewLines: 10_000 } })
  // The start comes from the request; missing figures become 0.
  expect(toContentPageInfo({ totalLines: "12345" }, 7)).toEqual({
    startLine: 7,
    lineCount: 0,
    totalLines: 12_345,
    totalBytes: 0,
  })
})

test("says where a JSON text or an XML text is broken", () => {
  expect([describeJsonError(" "), describeJsonError("[1]")]).toEqual([null, null])
  // The parser stops at the 2, the fifth character of the third line.
  expect(describeJsonError('{\n"a": 1,\n"b" 2}')).toMatch(/\(line 3, column 5\)$/)
  // Parsers word this differently, so either a line or the general hint will do.
  expect(describeJsonError("[1")).toMatch(/line|bracket/)
  expect(xmlParserMessage("XML Parsing Error: not well-formed")).toBe("not well-formed")
  // The second "error" has no colon right behind it, so the line number survives for
  // parseErrorLines.
  expect(
    xmlParserMessage("This page contains the following errors:error on line 2 at column 8: Mismatch"),
  ).toBe("error on line 2 at column 8: Mismatch")
})
