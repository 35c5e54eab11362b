/*
 * Covers reading a picked file, as text or as base64, and cancelling the file dialog.
 */
import { fireEvent } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { pickOntologyFile, readPickedFile } from "./pickOntologyFile.ts"

const bytes = (...values: readonly number[]) => new Uint8Array(values)

// The zip row's bytes, "PK", are valid UTF-8 too; the file's ending, compared in lower case, is
// what sends them to base64.
test.each([
  ["wine.owl", bytes(0xc3, 0xa9), { fileContent: "é" }],
  // é in ISO-8859-1, which is no UTF-8.
  ["wine.owl", bytes(0xe9, 0x20), { fileContent: "6SA=", isBase64: true }],
  ["WINE.ZIP", bytes(0x50, 0x4b), { fileContent: "UEs=", isBase64: true }],
])("%s keeps every letter", async (name, content, expected) => {
  const file = new File([content], name)
  expect(await readPickedFile(file)).toEqual({ fileName: name, fileSize: 2, ...expected })
})

// Both rows end at the hidden input: without a picker at once, with a SecurityError after the
// rejection is caught.
test.each([
  ["the browser's dialog", undefined],
  [
    "the dialog of a page whose frame gets no picker of the system's",
    () => Promise.reject(new DOMException("Not here", "SecurityError")),
  ],
])("closing %s picks nothing", async (_, showOpenFilePicker) => {
  vi.stubGlobal("showOpenFilePicker", showOpenFilePicker)
  const picked = pickOntologyFile()
  // In the second row the input appears only after that rejection, hence the polling.
  await expect.poll(() => document.querySelector("input")).not.toBeNull()
  vi.unstubAllGlobals()
  const input = document.querySelector("input") ?? document.body
  expect(input.getAttribute("accept")).toContain(".ofn")
  fireEvent(input, new Event("cancel"))
  expect(await picked).toBeNull()
  expect(document.querySelector("input")).toBeNull()
})
