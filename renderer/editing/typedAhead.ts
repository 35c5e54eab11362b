import { isLastDone, noteConfirmed, noteTyped } from "../ui/unfinishedWork.ts"
import { isDialogOpen, isTextField } from "./textFields.ts"

/**
 * People type faster than a server answers. A command that is pressed while a dialog saves begins as soon as that has
 * closed, and what is typed behind it belongs to the command, never to the page below.
 */

interface Waiting {
  readonly command: KeyboardEvent
  /** Takes what is typed, with whatever input method. */
  readonly field: HTMLInputElement
  isConfirmed: boolean
}

/** In the order of the keys; a function only wants to know when all before it are done. */
const waiting: (Waiting | (() => void))[] = []
const closings = new MutationObserver(goOn)
/** What dialogs save, and whether each of them is still there: people close one that takes too long. */
const savings = new Map<Promise<unknown>, () => boolean>()
let isComposing = false
let isGoingOn = false
/** While a kept command is given to whoever runs it, who must not keep it once more. */
let isPressingKey = false
/** Where the dialog that has closed gave the focus back to; React then returns it to the field that had it before. */
let home: HTMLElement | undefined
let rest: ReturnType<typeof setTimeout> | undefined
let failedAt = Number.NEGATIVE_INFINITY

/** After so long nobody types on without having seen why a dialog has not closed. */
const typingPause = 500
/** So long it takes to see it. */
const reactionTime = 1000

function isDialogSaving(): boolean {
  return [...savings.values()].some(isShown => isShown())
}

/** Whether keys are for a dialog alone. One that only saves leaves undo to the ontology. */
export function isDialogAsking(): boolean {
  return isDialogOpen() && !isDialogSaving()
}

/** For the fields of a dialog that saves a key comes too late, and so it does for what was confirmed ahead. */
export function isPastTyping(): boolean {
  return isDialogSaving() && (!isTypingAhead() || (document.activeElement as HTMLInputElement).readOnly)
}

export function areDialogsSaved(): boolean {
  return waiting.length + savings.size === 0
}

/** Also those that have yet to open for commands pressed before. Tells whether the last could save. */
export async function dialogsSaved(): Promise<boolean> {
  if (waiting.length > 0) await new Promise<void>(resolve => waiting.push(resolve))
  return isLastDone(savings.keys())
}

/** For a dialog that stays until something is saved, unless it is closed before. */
export function noteSaving(result: Promise<unknown>, isShown: () => boolean): void {
  noteConfirmed(result)
  savings.set(result, isShown)
  const end = () => {
    savings.delete(result)
    awaitRest()
  }
  result.then(end, () => {
    if (isShown()) failedAt = performance.now()
    end()
  })
}

/** Keeps a command for later while a dialog saves; otherwise it is the caller's to run. */
export function typeAhead(command: KeyboardEvent): boolean {
  if (isPressingKey) return false
  const hasJustFailed = isDialogOpen() && performance.now() - failedAt < reactionTime
  if (!isDialogSaving() && !isTypingAhead() && !hasJustFailed) return false
  command.preventDefault()
  if (command.repeat) return true
  const field = document.createElement("input")
  field.className = "sr-only"
  field.ariaLabel = "Saving…"
  const entry: Waiting = { command, field, isConfirmed: false }
  field.addEventListener("keydown", event => onKeyDown(event, entry))
  field.addEventListener("focusout", ({ relatedTarget }) => {
    if (relatedTarget instanceof HTMLElement) home = relatedTarget
  })
  field.addEventListener("compositionstart", () => {
    isComposing = true
  })
  field.addEventListener("compositionend", () => {
    isComposing = false
    goOn()
  })
  waiting.push(entry)
  closings.observe(document.body, { childList: true })
  document.body.append(field)
  noteTyped(field, true)
  field.focus()
  awaitRest()
  return true
}

function isTypingAhead(): boolean {
  return waiting.some(entry => "field" in entry && entry.field === document.activeElement)
}

function onKeyDown(event: KeyboardEvent, entry: Waiting): void {
  awaitRest()
  if (!["Enter", "Tab", "Escape"].includes(event.key)) return
  event.preventDefault()
  event.stopPropagation()
  // What follows is meant for another field.
  entry.field.readOnly = true
  entry.isConfirmed = event.key === "Enter"
  if (event.key !== "Escape") return
  waiting.splice(waiting.indexOf(entry), 1)
  forget(entry.field)
  focusDialog()
}

function forget(field: HTMLInputElement): void {
  field.remove()
  noteTyped(field, false)
}

/** A dialog that could not save gets the keyboard back. */
function awaitRest(): void {
  clearTimeout(rest)
  rest = setTimeout(() => {
    if (!isDialogSaving() && isTypingAhead()) focusDialog()
  }, typingPause)
}

function focusDialog(): void {
  const dialog = [...document.querySelectorAll<HTMLElement>("[aria-modal=true]")].at(-1)
  const field = dialog?.querySelector<HTMLElement>("input, textarea") ?? dialog
  field?.focus()
}

async function goOn(): Promise<void> {
  if (isGoingOn || isComposing || isDialogOpen()) return
  if (isTypingAhead()) home?.focus()
  const next = waiting.shift()
  if (!next) return closings.disconnect()
  if (typeof next === "function") {
    next()
    return goOn()
  }
  isGoingOn = true
  const { command, field, isConfirmed } = next
  forget(field)
  pressKey(command)
  // The dialog is drawn by then, and no key has come in between.
  await null
  const asked = document.activeElement
  if (isTextField(asked)) {
    // Nothing would take the place of what is selected there, such as the name that is to be changed.
    if (field.value) document.execCommand("insertText", false, field.value)
    if (isConfirmed && pressKey({ key: "Enter", bubbles: true, cancelable: true }))
      asked.closest("form")?.querySelector<HTMLElement>("[type=submit]")?.click()
  }
  const last = waiting.at(-1)
  if (last && "field" in last) last.field.focus()
  isGoingOn = false
  await goOn()
}

/** False when somebody has taken the key. */
function pressKey(key: KeyboardEventInit): boolean {
  isPressingKey = true
  try {
    return (document.activeElement ?? document.body).dispatchEvent(new KeyboardEvent("keydown", key))
  } finally {
    isPressingKey = false
  }
}
