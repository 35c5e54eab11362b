import { createEvent, fireEvent, render, screen } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { expect, test, vi } from "vitest"
import { searchEntityTypes } from "../hierarchy/ontologySearch.ts"
import { EntitySearchDialog } from "./EntitySearchDialog.tsx"

test("Enter opens the hit, unless it ends the writing of a letter or belongs to a button", async () => {
  const onNavigate = vi.fn()
  const onSettingsChange = vi.fn()
  const beer = { id: "http://x.org/Beer", label: "Beer" }
  const result = { success: true, truncated: false, warming: false, classAncestors: [], classWays: [] }
  render(
    <EntitySearchDialog
      settings={{ query: "beer", types: searchEntityTypes }}
      onSettingsChange={onSettingsChange}
      search={{ status: "idle", error: "", result: { ...result, groups: { CLASS: [beer] } } }}
      isSeeded={false}
      collapsedTypes={[]}
      onCollapsedTypesChange={() => {}}
      allowClosure={false}
      onNavigate={onNavigate}
      onClose={() => {}}
    />,
  )
  const query = screen.getByRole("combobox")
  fireEvent(query, createEvent.keyDown(query, { key: "Enter", isComposing: true }))
  screen.getByRole("button", { name: "Individuals", pressed: true }).focus()
  await userEvent.keyboard("{Enter}")
  expect(onSettingsChange).toHaveBeenCalledOnce()
  expect(onNavigate).not.toHaveBeenCalled()
  query.focus()
  await userEvent.keyboard("{Enter}")
  expect(onNavigate).toHaveBeenCalledExactlyOnceWith({ ...beer, type: "CLASS" })
})
