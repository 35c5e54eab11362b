/*
 * Checks which rows of the two file lists can be opened, and which id a click reports. Both tests
 * click rows that must stay silent as well as one that must answer, then compare the complete list
 * of calls, so an extra call fails as surely as a lacking one.
 */
import { render, screen } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { expect, test, vi } from "vitest"
import { OpenFileDialog } from "./OpenFileDialog.tsx"
import { ProjectLibraryDialog } from "./ProjectLibraryDialog.tsx"

test("of two files with the same name the other one opens, the open one does not", async () => {
  const onSwitchFile = vi.fn()
  // The names are equal on purpose: only the id can tell the open file from the other.
  const file = (id: string) => ({ id, filename: "my-ontology.owl" })
  const draw = () => (
    <OpenFileDialog
      isOpen
      search=""
      myFiles={[file("p--1")]}
      sharedFiles={[file("q--1")]}
      projectFiles={[]}
      parentProjectId={null}
      currentProjectId="p--1"
      currentFileId={null}
      currentFileName="my-ontology.owl"
      importMode="full"
      partitionStrategy="none"
      onSearchChange={() => {}}
      onLoadProjectFile={() => {}}
      onSwitchFile={onSwitchFile}
      onOpenLocalFile={() => {}}
      onClose={() => {}}
    />
  )
  render(draw())
  // Buttons come in document order, the user's own file before the shared one. "p--1" counts as
  // open through `currentProjectId`, since `currentFileId` is null.
  const [open, other] = screen.getAllByRole("button", { name: /my-ontology/ })
  expect(open?.textContent).toContain("ACTIVE")
  await userEvent.click(open!)
  await userEvent.click(other!)
  expect(onSwitchFile.mock.calls).toEqual([["q--1"]])
})

test("an import's last word counts more than the list, and nothing that still comes can be opened", async () => {
  const onSelectProject = vi.fn()
  const entry = (id: string, status: string, metadata?: object) => ({ id, name: id, status, metadata })
  // The list still says PROCESSING for "done", but this record says COMPLETED, and the row has to
  // show "Ready".
  const record = { status: "COMPLETED", projectId: "done" } as const
  render(
    <ProjectLibraryDialog
      projects={[
        entry("done", "PROCESSING"),
        entry("waiting", "UPLOADED"),
        entry("broken", "FAILED"),
        entry("flat", "COMPLETED", { classCount: 0 }),
        entry("nested", "COMPLETED", { counts: { classes: 1200 } }),
      ]}
      importStatus={{ done: { ...record, type: "IMPORT_COMPLETED" } }}
      onSelectProject={onSelectProject}
      onClose={() => {}}
    />,
  )
  // A count of 0 is shown, not treated as unknown, and 1200 is found under `counts.classes` and
  // written as "1,200".
  const texts = screen.getAllByRole("listitem").map(({ textContent }) => textContent)
  expect(texts).toEqual([
    expect.stringMatching(/Ready.*Open$/),
    expect.stringContaining("Processing"),
    expect.stringContaining("Failed"),
    expect.stringMatching(/0 classes$/),
    expect.stringMatching(/1,200 classes$/),
  ])
  await userEvent.click(screen.getByRole("button", { name: "Open" }))
  for (const name of [/^waiting/, /^broken/]) await userEvent.click(screen.getByRole("button", { name }))
  expect(onSelectProject.mock.calls).toEqual([["done"]])
})
