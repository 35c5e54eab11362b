/*
 * Checks the helpers around project files with tables of cases: what an upload is refused for, how
 * its failure is worded, how sizes and dates read, who may manage a file and what a new ontology
 * holds. The helpers are called directly, with no request to a server. The RDF/XML cases parse the
 * result with DOMParser, so they need a test environment with a DOM.
 */
import { expect, test } from "vitest"
import { ApiError } from "../core/apiClient.ts"
import { localDate } from "../core/localDate.ts"
import { refuseFile, uploadFailureText } from "./fileUploads.ts"
import { newOntologyBaseIri, newOntologyTemplate } from "./newOntologyTemplate.ts"
import { canManageFile, formatFileDate, formatFileSize } from "./projectFiles.ts"

const gibibyte = 1024 ** 3

// Exactly one gibibyte still passes, and the ending may be in capitals. One mebibyte more makes
// 1025 MiB, which the message gives as 1025.0MB. JSON-LD is refused at half a gibibyte already,
// with advice of its own.
test.each([
  ["wine.OWL", gibibyte, undefined],
  ["wine.owl", gibibyte + 1024 ** 2, "File too large. Maximum size is 1GB. Your file is 1025.0MB"],
  ["wine.jsonld", gibibyte / 2, /^JSON-LD of this size cannot be read. Save it as Turtle/],
  ["wine.zip", 1, undefined],
  ["wine.owl.bak", 1, /^Invalid file type/],
  ["owl", 1, /^Invalid file type/],
])("the file %s of %d bytes", (name, size, refusal) => {
  if (refusal) expect(refuseFile({ name, size })).toMatch(refusal)
  else expect(refuseFile({ name, size })).toBeUndefined()
})

test("one byte more than the largest file is refused", () => {
  expect(refuseFile({ name: "a.owl", size: gibibyte + 1 })).toMatch(/^File too large/)
})

// The server's own words win over the status: a 413 with an error text shows that text, one
// without it the message about storage.
test.each([
  [new ApiError("timed out", undefined, undefined, "ECONNABORTED"), /^Upload timeout/],
  [new ApiError("x", 413, { error: "The workspace is full." }), "The workspace is full."],
  [new ApiError("Request failed with status code 413", 413), /not enough storage/],
  [new ApiError("x", 409, { error: "The name is taken." }), "The name is taken."],
  [new ApiError("Network error."), "Failed to upload file: Network error."],
  [undefined, "Failed to upload file"],
])("a failed upload says why (%#)", (failure, text) => expect(uploadFailureText(failure)).toMatch(text))

// GB is the largest unit, so 2048 GiB stay 2048.0 GB.
test.each([
  [1023, "1023 B"],
  [1024, "1.0 KB"],
  [1.5 * 1024 ** 2, "1.5 MB"],
  [gibibyte, "1.0 GB"],
  [2048 * gibibyte, "2048.0 GB"],
])("%d bytes read %s", (bytes, text) => expect(formatFileSize(bytes)).toBe(text))

// Now is noon UTC on 10 March: 25 hours back floor to 1 day, 6 days and an hour to 6, and an hour
// ahead to -1, which still reads as Today.
test.each([
  ["2026-03-10T13:00:00Z", "Today"],
  ["2026-03-09T11:00:00Z", "Yesterday"],
  ["2026-03-04T11:00:00Z", "6 days ago"],
  ["2026-03-03T11:00:00Z", localDate("2026-03-03T11:00:00Z")],
])("a file of %s is from %s", (time, text) => {
  expect(formatFileDate(time, Date.parse("2026-03-10T12:00:00Z"))).toBe(text)
})

test.each([
  ["OWNER", "bob", true],
  ["ADMIN", "bob", true],
  ["EDITOR", "ana", true],
  ["EDITOR", "bob", false],
  ["DRAFT_EDITOR", "ana", false],
  ["VIEWER", "ana", false],
] as const)("%s and a file of %s: %s", (role, uploadedByUserId, allowed) => {
  expect(canManageFile({ uploadedByUserId }, role, "ana")).toBe(allowed)
})

test.each([
  ["wine.owl", "wine"],
  ["a&b.owl", "a%26b"],
  ['q"<>.rdf', "q%22%3C%3E"],
  ["Käse und Wein.v2.owl", "Käse%20und%20Wein.v2"],
])("a new file %s holds an ontology that can be read", (fileName, ending) => {
  // DOMParser does not throw for XML that is not well-formed but returns a document about the
  // error, so the checks below are what notices it.
  const root = new DOMParser().parseFromString(
    newOntologyTemplate(fileName),
    "application/xml",
  ).documentElement
  const about = "http://www.w3.org/1999/02/22-rdf-syntax-ns#"
  const ontology = root.getElementsByTagNameNS("http://www.w3.org/2002/07/owl#", "Ontology")[0]
  expect(root.localName).toBe("RDF")
  expect(ontology?.getAttributeNS(about, "about")).toBe(newOntologyBaseIri + ending)
})

test.each([
  ["tea.ttl", /^<http:\S+\/tea> a owl:Ontology \.$/m],
  ["tea.NT", /^<http:\S+\/tea> <http\S+#type> <http\S+#Ontology> \.\n$/],
  ["tea.jsonld", /^\[\s+\{\s+"@id": "http:\S+\/tea"/],
  ["tea.owx", /^<Ontology .* ontologyIRI="http:\S+\/tea">$/m],
  ["tea.ofn", /^Ontology\(<http:\S+\/tea>$/m],
  ["tea.omn", /^Ontology: <http:\S+\/tea>$/m],
  ["tea.obo", /^ontology: http:\S+\/tea$/m],
])("%s begins in the format that its name promises", (fileName, statement) => {
  expect(newOntologyTemplate(fileName)).toMatch(statement)
})
