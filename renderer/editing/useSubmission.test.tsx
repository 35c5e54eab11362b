/*
 * Tests `useSubmission` through a small form inside an `Activity`, which can hide the form without
 * losing its state. The first try fails while the form is hidden; the reason and the typed text
 * must be there when it is shown again, and a second try must succeed.
 */
import { fireEvent, render, screen } from "@testing-library/react"
import { Activity, useState } from "react"
import { expect, test, vi } from "vitest"
import { lateAnswer } from "../core/testAnswer.ts"
import { useSubmission } from "./useSubmission.ts"

function Form({ confirm, onDone }: { readonly confirm: () => unknown; readonly onDone: () => void }) {
  const { isRunning, failure, submit } = useSubmission(onDone)
  const [text, setText] = useState("")
  return (
    <>
      <input aria-label="Name" value={text} onChange={({ target }) => setText(target.value)} />
      <button type="button" disabled={isRunning} onClick={() => submit(confirm)}>
        OK
      </button>
      {failure}
    </>
  )
}

test("what failed while another page covered the dialog says why, keeps its text and can be confirmed again", async () => {
  const answers = [lateAnswer(), lateAnswer()]
  // The mock has already recorded the current call when this runs, so the first click gets
  // `answers[0]`.
  const confirm = vi.fn(() => answers[confirm.mock.calls.length - 1]?.promise)
  const onDone = vi.fn()
  const page = (mode: "visible" | "hidden") => (
    <Activity mode={mode}>
      <Form confirm={confirm} onDone={onDone} />
    </Activity>
  )
  const { rerender } = render(page("visible"))
  fireEvent.change(screen.getByLabelText("Name"), { target: { value: "Dog" } })
  fireEvent.click(screen.getByRole("button", { name: "OK" }))
  rerender(page("hidden"))
  answers[0]?.reject(new Error("Your session has ended"))
  // Lets the handlers of the rejection run while the form is still hidden.
  await new Promise(resolve => setTimeout(resolve))
  rerender(page("visible"))
  await screen.findByText("Your session has ended")
  expect(screen.getByLabelText<HTMLInputElement>("Name").value).toBe("Dog")
  // The button is disabled during a try, so this click submits only if the failure has ended the
  // first one.
  fireEvent.click(screen.getByRole("button", { name: "OK" }))
  answers[1]?.resolve()
  await expect.poll(() => onDone.mock.calls.length).toBe(1)
})
