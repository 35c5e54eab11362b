/*
 * Checks what closes a dialog and where the focus goes while dialogs are open, stacked and closed.
 * `openDialog` draws a dialog whose `onClose` is a mock, so it stays on the page however often it
 * is asked to close, and one test can count several attempts. `Screen` and `FirstEntry` hold real
 * state instead, because the focus is given back only when a dialog is unmounted.
 */
import { fireEvent, render, screen, waitFor } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { useState } from "react"
import { expect, test, vi } from "vitest"
import { Button } from "./Button.tsx"
import { DialogFrame, type DialogFrameProps } from "./DialogFrame.tsx"
import { TextInput } from "./TextInput.tsx"

function openDialog(switches: Partial<DialogFrameProps> = {}) {
  const onClose = vi.fn()
  render(
    <DialogFrame title="Rename" onClose={onClose} footer={<Button>Save</Button>} {...switches}>
      <TextInput aria-label="Name" />
    </DialogFrame>,
  )
  // The name tells the dialogs apart when a test has opened two, such as "Rename" and "Strict".
  const panel = screen.getByRole("dialog", { name: String(switches.title ?? "Rename") })
  // The panel is a direct child of the backdrop, which is the element that listens for the press.
  return { onClose, panel, backdrop: panel.parentElement as HTMLElement }
}

test("closes by a left press on the backdrop, the cross and Escape", async () => {
  const { onClose, backdrop } = openDialog()
  fireEvent.mouseDown(backdrop, { button: 0 })
  expect(onClose).toHaveBeenCalledTimes(1)
  await userEvent.click(screen.getByRole("button", { name: "Close" }))
  expect(onClose).toHaveBeenCalledTimes(2)
  await userEvent.keyboard("{Escape}")
  expect(onClose).toHaveBeenCalledTimes(3)
})

test("stays open for a right press, for a press that begins inside, and where a switch is off", async () => {
  const { onClose, panel, backdrop } = openDialog()
  fireEvent.mouseDown(backdrop, { button: 2 })
  // Like selecting text in a field and letting go outside: the press has the panel as its target,
  // and the release and click on the backdrop are not listened to.
  fireEvent.mouseDown(panel, { button: 0 })
  fireEvent.mouseUp(backdrop, { button: 0 })
  fireEvent.click(backdrop)
  expect(onClose).not.toHaveBeenCalled()

  // The first dialog is still open below this one. Escape finds "Strict" on top, where the switch
  // is off.
  const strict = openDialog({
    closesOnBackdrop: false,
    closesOnEscape: false,
    hasCross: false,
    title: "Strict",
  })
  fireEvent.mouseDown(strict.backdrop, { button: 0 })
  await userEvent.keyboard("{Escape}")
  expect(strict.onClose).not.toHaveBeenCalled()
})

test("keeps the focus inside, lets only the topmost dialog read Escape, and gives the focus back", async () => {
  render(<Screen />)
  const opener = screen.getByRole("button", { name: "Open" })
  await userEvent.click(opener)
  // The cross comes earlier in the panel, but a field is preferred for the first focus.
  expect(document.activeElement).toBe(screen.getByLabelText("first name"))
  // There are four stops: cross, field, list and "More". From the field, the third press goes
  // round from "More" to the cross, so five presses cover the whole circle.
  for (let presses = 0; presses < 5; presses++) {
    await userEvent.tab()
    expect(screen.getByRole("dialog").contains(document.activeElement)).toBe(true)
  }
  // As when the field with the focus goes.
  screen.getByLabelText("first name").focus()
  // The blur leaves the focus on no element of the dialog. It is expected on the list, the next
  // stop after the field, and `waitFor` allows for its coming a little later.
  screen.getByLabelText("first name").blur()
  await waitFor(() => expect(screen.getByRole("listbox")).toBe(document.activeElement))
  await userEvent.click(screen.getByRole("button", { name: "More" }))
  // The first Escape takes the open titles from "first" and "second" to "first" alone, the next
  // one to none.
  await userEvent.keyboard("{Escape}")
  expect(screen.getAllByRole("dialog")).toHaveLength(1)
  await userEvent.keyboard("{Escape}")
  expect(screen.queryByRole("dialog")).toBeNull()
  expect(document.activeElement).toBe(opener)
})

test("the keyboard goes round past what is hidden at the end", async () => {
  openDialog({
    footer: (
      <div hidden>
        <Button>Save</Button>
      </div>
    ),
  })
  const [cross, field] = [screen.getByRole("button", { name: "Close" }), screen.getByLabelText("Name")]
  // The focus starts in the field. Shift+Tab goes back to the cross, then round to the last
  // visible stop, which is the field again since the hidden "Save" does not count, and then to the
  // cross.
  for (const next of [cross, field, cross]) {
    await userEvent.tab({ shift: true })
    expect(document.activeElement).toBe(next)
  }
})

test("the list that took the place of what opened the dialog gets the focus", async () => {
  render(<FirstEntry />)
  await userEvent.click(screen.getByRole("button", { name: "Create the first" }))
  // This removes the button that had the focus before the dialog opened, while the dialog is still
  // open. On Escape there is no such button to go back to.
  await userEvent.click(screen.getByRole("button", { name: "Create" }))
  await userEvent.keyboard("{Escape}")
  expect(document.activeElement).toBe(screen.getByRole("listbox"))
})

/**
 * Button and list take turns inside the same div, which stays on the page throughout.
 */
function FirstEntry() {
  const [isOpen, setOpen] = useState(false)
  const [isMade, setMade] = useState(false)
  return (
    <section>
      <div>
        {isMade ? (
          <div role="listbox" tabIndex={0} />
        ) : (
          <Button onClick={() => setOpen(true)}>Create the first</Button>
        )}
      </div>
      {isOpen && (
        <DialogFrame title="Entry" onClose={() => setOpen(false)}>
          <Button onClick={() => setMade(true)}>Create</Button>
        </DialogFrame>
      )}
    </section>
  )
}

/**
 * Draws a dialog for each title in `open`, the last one on top; closing takes the last title off.
 */
function Screen() {
  const [open, setOpen] = useState<readonly string[]>([])
  return (
    <>
      <Button onClick={() => setOpen(["first"])}>Open</Button>
      {open.map(title => (
        <DialogFrame key={title} title={title} onClose={() => setOpen(open.slice(0, -1))}>
          <TextInput aria-label={`${title} name`} />
          <div role="listbox" tabIndex={0} aria-label={`${title} names`} />
          <Button onClick={() => setOpen(["first", "second"])}>More</Button>
        </DialogFrame>
      ))}
    </>
  )
}
