/*
 * Tests the prompt, the plain confirmation and the deletion of a class by way of roles, visible
 * texts and keys. The helpers render a dialog that is held open and record its callbacks, so the
 * tests can check which calls came and in what order. Several tests hold a promise back and answer
 * it late, to show that an outdated answer has no effect.
 */
import { act, render, screen } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { describe, expect, test, vi } from "vitest"
import { type ClassDescendants, DeleteClassDialog } from "./DeleteClassDialog.tsx"
import { PromptDialog } from "./PromptDialog.tsx"
import { SimpleConfirmDialog } from "./SimpleConfirmDialog.tsx"

const press = (name: string | RegExp) => userEvent.click(screen.getByRole("button", { name }))

describe("SimpleConfirmDialog", () => {
  // Whether onCancel is passed decides the button labels. The function given here is never run
  // itself; a recorder takes its place.
  const open = (onCancel?: () => void) => {
    const calls: string[] = []
    render(
      <SimpleConfirmDialog
        isOpen
        title="Save changes?"
        message="The draft has changes."
        onClose={() => calls.push("close")}
        onConfirm={() => calls.push("confirm")}
        {...(onCancel && { onCancel: () => calls.push("cancel") })}
      />,
    )
    return calls
  }

  test("a plain question reads Cancel and Confirm", async () => {
    const calls = open()
    await press("Cancel")
    await press("Confirm")
    // Cancel only closes, as there is no onCancel. Confirm closes after onConfirm has run.
    expect(calls).toEqual(["close", "confirm", "close"])
  })

  test("with something to discard it reads Discard and Save, and the backdrop only closes", async () => {
    const calls = open(() => {})
    await press("Discard")
    await press("Save")
    expect(calls).toEqual(["cancel", "close", "confirm", "close"])
    // The backdrop is the parent element of the dialog. A click on it must not count as Discard,
    // so "cancel" may not appear among the calls after the first four.
    const backdrop = screen.getByRole("alertdialog").parentElement!
    await userEvent.pointer({ keys: "[MouseLeft]", target: backdrop })
    expect(calls.slice(4)).toEqual(["close"])
  })
})

describe("PromptDialog", () => {
  const open = (props: Partial<Parameters<typeof PromptDialog>[0]> = {}) => {
    const onConfirm = vi.fn()
    const onCancel = vi.fn()
    const view = render(
      <PromptDialog isOpen title="New file" onConfirm={onConfirm} onCancel={onCancel} {...props} />,
    )
    return { onConfirm, onCancel, view, field: screen.getByRole<HTMLInputElement>("textbox") }
  }

  test("hands over the trimmed text, and no empty one", async () => {
    const { onConfirm, field } = open()
    await userEvent.type(field, "  {Enter}")
    screen.getByText("This field is required.")
    expect(onConfirm).not.toHaveBeenCalled()
    // The two spaces from before are still in the field, so this submits "  wine.owl " and tests
    // trimming at both ends.
    await userEvent.type(field, "wine.owl {Enter}")
    expect(onConfirm).toHaveBeenCalledExactlyOnceWith("wine.owl")
  })

  test("shows why a text does not do until the next key", async () => {
    const { field, onConfirm, onCancel } = open({ validate: async text => `${text} is taken` })
    await userEvent.type(field, "a{Enter}")
    await screen.findByText("a is taken")
    await userEvent.type(field, "b")
    expect(screen.queryByText("a is taken")).toBeNull()
    expect(onConfirm).not.toHaveBeenCalled()
    await userEvent.keyboard("{Escape}")
    expect(onCancel).toHaveBeenCalledOnce()
  })

  test("typing over a preset file name keeps the ending", async () => {
    const { field } = open({ defaultValue: "my-ontology.owl" })
    // Typed without clicking the field, since a click would undo the selection. The dialog has
    // focused the field and selected "my-ontology", so the new letters replace that part and
    // ".owl" stays.
    await userEvent.keyboard("wine")
    expect(field.value).toBe("wine.owl")
  })

  test("confirms nothing once it was closed during the check", async () => {
    // Filled in when validate runs, which lets the test decide when the check ends.
    let answer: (refusal: null) => void = () => {}
    const { field, view, onConfirm } = open({ validate: () => new Promise(resolve => (answer = resolve)) })
    await userEvent.type(field, "a{Enter}")
    view.unmount()
    // Null accepts the text, so without the cleanup on unmount this answer would lead to
    // onConfirm.
    await act(async () => answer(null))
    expect(onConfirm).not.toHaveBeenCalled()
  })
})

test("Enter confirms what undo brings back, and nothing else", async () => {
  const onConfirm = vi.fn()
  // Both renders share these props and the same mock; the count of one at the end therefore covers
  // both Enter presses.
  const question = { isOpen: true, title: "Delete Item", message: "Sure?", onConfirm, onClose: () => {} }
  const { unmount } = render(<SimpleConfirmDialog {...question} danger />)
  await userEvent.keyboard("{Enter}")
  expect(onConfirm).not.toHaveBeenCalled()
  unmount()
  // With isUndoable the confirm button takes the focus, so Enter presses it even though the dialog
  // is marked as dangerous.
  render(<SimpleConfirmDialog {...question} danger isUndoable />)
  await userEvent.keyboard("{Enter}")
  expect(onConfirm).toHaveBeenCalledOnce()
})

describe("DeleteClassDialog", () => {
  const all = () => screen.getByRole<HTMLInputElement>("radio", { name: /descendant classes/ })
  // Returns the element without rendering it, so that a test can also hand it to rerender and
  // change the class within the same mounted dialog.
  const dialog = (label: string, fetchDescendants: () => Promise<ClassDescendants>, onConfirm = vi.fn()) => (
    <DeleteClassDialog
      isOpen
      label={label}
      fetchDescendants={fetchDescendants}
      onConfirm={onConfirm}
      onClose={() => {}}
    />
  )

  test("only the descendants of the class that is shown now are deleted with it", async () => {
    let answerWine: (found: ClassDescendants) => void = () => {}
    const onConfirm = vi.fn()
    const { rerender } = render(dialog("Wine", () => new Promise(resolve => (answerWine = resolve))))
    // The descendants cannot be chosen before their list has arrived.
    expect(all().disabled).toBe(true)
    rerender(dialog("Cheese", async () => ({ iris: ["#Brie"], truncated: false }), onConfirm))
    // The answer for Wine arrives after the switch to Cheese. If it were accepted, the dialog
    // would report two found and pass on "#Red" and "#White" for deletion.
    await act(async () => answerWine({ iris: ["#Red", "#White"], truncated: false }))
    screen.getByText(/\(1 found\)/)
    await userEvent.click(all())
    await userEvent.keyboard("{Enter}")
    expect(onConfirm).toHaveBeenCalledExactlyOnceWith(true, ["#Brie"])
  })

  // An incomplete list is treated like a failed request: the option stays disabled and a reason is
  // shown, and deleting passes false with no IRIs.
  test.each([
    ["too many of them", async () => ({ iris: ["#a"], truncated: true }), /too many descendants/],
    ["a failed request", () => Promise.reject(new Error("busy")), /could not be fetched/],
  ])("%s leaves only the class itself to delete", async (_, fetchDescendants, reason) => {
    const onConfirm = vi.fn()
    render(dialog("Wine", fetchDescendants, onConfirm))
    await screen.findByText(reason)
    expect(all().disabled).toBe(true)
    await press("Delete")
    expect(onConfirm).toHaveBeenCalledExactlyOnceWith(false, [])
  })

  test("a class without descendants leaves no choice, and Enter deletes it", async () => {
    const onConfirm = vi.fn()
    render(dialog("Wine", async () => ({ iris: [], truncated: false }), onConfirm))
    // The choice is there until the empty answer arrives, so its absence has to be polled for
    // before Enter is pressed.
    await expect.poll(() => screen.queryByRole("radio")).toBeNull()
    await userEvent.keyboard("{Enter}")
    expect(onConfirm).toHaveBeenCalledExactlyOnceWith(false, [])
  })
})
