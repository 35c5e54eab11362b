/*
 * Checks what Enter does in the search dialog, before and after the answer to the current settings
 * has come. drawSearch renders the dialog with an older hit, and its answer function renders it
 * again with the hit that belongs to the settings.
 */
import { createEvent, fireEvent, render, screen } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { expect, test, vi } from "vitest"
import { searchEntityTypes } from "../ontology/ontologySearch.ts"
import { EntitySearchDialog } from "./EntitySearchDialog.tsx"

/**
 * Builds both the hits fed in and those expected; the dialog adds the type to what it hands on.
 */
const hit = (label: string) => ({ id: `http://x.org/${label}`, label, matches: [] })

function drawSearch() {
  const onNavigate = vi.fn()
  const onSettingsChange = vi.fn()
  // Both renderings must share this one object, as the dialog compares answered with settings by
  // identity.
  const settings = { query: "beer", types: searchEntityTypes }
  const about = { success: true, truncated: false, warming: false, classAncestors: [], classWays: [] }
  const draw = (found: string, answered?: typeof settings) => (
    <EntitySearchDialog
      settings={settings}
      onSettingsChange={onSettingsChange}
      search={{
        status: "idle",
        error: "",
        result: { ...about, groups: { CLASS: [hit(found)] } },
        ...(answered && { answered }),
      }}
      isSeeded={false}
      collapsedTypes={[]}
      onCollapsedTypesChange={() => {}}
      allowClosure={false}
      onNavigate={onNavigate}
      onClose={() => {}}
    />
  )
  // "Ale" stands for a result left from before: answered is missing.
  const { rerender } = render(draw("Ale"))
  const answer = () => rerender(draw("Beer", settings))
  return { onNavigate, onSettingsChange, answer }
}

test("Enter opens the hit, unless it ends the writing of a letter or belongs to a button", async () => {
  const { onNavigate, onSettingsChange, answer } = drawSearch()
  answer()
  const query = screen.getByRole("combobox")
  fireEvent(query, createEvent.keyDown(query, { key: "Enter", isComposing: true }))
  // All types are on, so the button is found as pressed.
  screen.getByRole("button", { name: "Individuals", pressed: true }).focus()
  await userEvent.keyboard("{Enter}")
  // The click that Enter causes on the button switches the type, and no hit is opened.
  expect(onSettingsChange).toHaveBeenCalledOnce()
  expect(onNavigate).not.toHaveBeenCalled()
  query.focus()
  await userEvent.keyboard("{Enter}")
  expect(onNavigate).toHaveBeenCalledExactlyOnceWith({ ...hit("Beer"), type: "CLASS" })
})

test("Enter right after typing opens what is found then", async () => {
  const { onNavigate, answer } = drawSearch()
  // "Ale" is visible now but must not be opened.
  await userEvent.keyboard("{Enter}")
  expect(onNavigate).not.toHaveBeenCalled()
  answer()
  expect(onNavigate).toHaveBeenCalledExactlyOnceWith({ ...hit("Beer"), type: "CLASS" })
})
