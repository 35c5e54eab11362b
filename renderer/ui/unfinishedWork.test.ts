/*
 * Checks when leaving the page has to be asked about, by sending the events that a browser would
 * send. The tests share the state of one module, so each must end with nothing unfinished, or the
 * next would be asked about too early.
 */
import { expect, onTestFinished, test, vi } from "vitest"
import { lateAnswer } from "../core/testAnswer.ts"
import {
  isTyped,
  isTypedIn,
  isUnanswered,
  noteConfirmed,
  noteEditUnderWay,
  noteTyped,
} from "./unfinishedWork.ts"

/**
 * `dispatchEvent` gives false once a listener has prevented the default, which is how the page
 * makes the browser ask.
 */
const asksOnReload = () => !window.dispatchEvent(new Event("beforeunload", { cancelable: true }))

test("whoever reloads is asked while something that was confirmed has no answer", async () => {
  for (const note of [noteEditUnderWay, noteConfirmed]) {
    for (const isMade of [true, false]) {
      const answer = lateAnswer()
      note(answer.promise)
      expect([isUnanswered(), asksOnReload()]).toEqual([true, true])
      if (isMade) answer.resolve()
      else answer.reject(new Error("Refused"))
      // The promise is taken off the list in a callback that runs after it settles, so the change
      // can't be seen at once. A refusal ends the waiting just as a success does.
      await expect.poll(asksOnReload).toBe(false)
    }
  }
})

/** A dialog with a field, which says what it is given. */
function openDialog(markup: string, said = "") {
  // It has to be modal for its fields to be watched, and a direct child of the body, because only
  // those are observed for closing.
  const dialog = document.createElement("div")
  dialog.ariaModal = "true"
  dialog.innerHTML = markup
  document.body.append(dialog)
  onTestFinished(() => dialog.remove())
  const field = dialog.querySelector<HTMLInputElement>("input, textarea")!
  field.value = said
  const type = (text: string) => {
    // This comes before the new value is set: the first such event records what the field said
    // before, here "Dog", and later text is compared with that.
    field.dispatchEvent(new InputEvent("beforeinput", { bubbles: true }))
    field.value = text
    field.dispatchEvent(new InputEvent("input", { bubbles: true }))
  }
  return { dialog, type }
}

test("text that was typed in a dialog is asked about until it is taken back or the dialog has closed", async () => {
  const { dialog, type } = openDialog("<textarea></textarea>", "Dog")
  expect(asksOnReload()).toBe(false)
  type("Dogs")
  expect([isTyped(), asksOnReload()]).toEqual([true, true])
  type("Dog")
  expect(asksOnReload()).toBe(false)
  type("Hounds")
  dialog.remove()
  await expect.poll(asksOnReload).toBe(false)
})

test("text that a dialog holds is asked about, also behind another of its tabs, until it has closed", async () => {
  const { dialog } = openDialog("<input>")
  // The field itself stays empty, so only the note about the dialog can make the page ask.
  noteTyped(dialog, true)
  expect([isTypedIn(dialog), asksOnReload()]).toEqual([true, true])
  dialog.remove()
  await expect.poll(asksOnReload).toBe(false)
})

test("what only searches is no text that could be lost", () => {
  openDialog('<input type="search">').type("Dog")
  expect(asksOnReload()).toBe(false)
})

test("the desktop application hears of it, and asks when its window closes", async () => {
  const setUnsavedSource = vi.fn(async () => {})
  vi.stubGlobal("desktopBridge", { setUnsavedSource })
  onTestFinished(() => void vi.unstubAllGlobals())
  const { dialog, type } = openDialog("<input>")
  type("D")
  type("Do")
  dialog.remove()
  // "Do" sends nothing, since work was already unfinished after "D": the bridge hears only of
  // changes.
  await expect.poll(() => setUnsavedSource.mock.calls).toEqual([[true], [false]])
})
