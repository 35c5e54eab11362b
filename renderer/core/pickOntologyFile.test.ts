import { fireEvent } from "@testing-library/react"
import { expect, test } from "vitest"
import { pickOntologyFile, readPickedFile } from "./pickOntologyFile.ts"

const bytes = (...values: readonly number[]) => new Uint8Array(values)

test.each([
  ["wine.owl", bytes(0xc3, 0xa9), { fileContent: "é" }],
  // é in ISO-8859-1, which is no UTF-8.
  ["wine.owl", bytes(0xe9, 0x20), { fileContent: "6SA=", isBase64: true }],
  ["WINE.ZIP", bytes(0x50, 0x4b), { fileContent: "UEs=", isBase64: true }],
])("%s keeps every letter", async (name, content, expected) => {
  const file = new File([content], name)
  expect(await readPickedFile(file)).toEqual({ fileName: name, fileSize: 2, ...expected })
})

test("closing the browser's dialog picks nothing", async () => {
  const picked = pickOntologyFile()
  const input = document.querySelector("input") ?? document.body
  expect(input.getAttribute("accept")).toContain(".ofn")
  fireEvent(input, new Event("cancel"))
  expect(await picked).toBeNull()
  expect(document.querySelector("input")).toBeNull()
})
