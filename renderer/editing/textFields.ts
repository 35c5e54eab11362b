/** Which undo a command means depends on where the user types; this keeps track of that for the whole page. */

const inputsWithoutText = [
  "button",
  "checkbox",
  "radio",
  "submit",
  "range",
  "color",
  "file",
  "image",
  "reset",
]

export function isTextField(element: unknown): element is HTMLElement {
  if (element instanceof HTMLInputElement) return !inputsWithoutText.includes(element.type)
  return (
    element instanceof HTMLTextAreaElement || (element instanceof HTMLElement && element.isContentEditable)
  )
}

/** The field that the user typed in last; opening the Edit menu does not count as leaving it. */
let lastTextField: HTMLElement | undefined

document.addEventListener("focusin", ({ target }) => {
  if (isTextField(target)) lastTextField = target
  else if (!isInMenuBar(target)) lastTextField = undefined
})

function isInMenuBar(target: EventTarget | null): boolean {
  return (
    target instanceof Element &&
    target.closest(".kelvarin-top-menu-button, .kelvarin-top-menu-dropdown") !== null
  )
}

export function activeTextField(): HTMLElement | undefined {
  if (isTextField(document.activeElement)) return document.activeElement
  return lastTextField?.isConnected ? lastTextField : undefined
}

/** Undoes the last typing in the active field; false without one. */
export function undoTextEdit(): boolean {
  const field = activeTextField()
  field?.focus()
  return field !== undefined && runTextCommand("undo")
}

export function runTextCommand(command: "undo" | "redo"): boolean {
  // A field that keeps a history of its own answers as it answers the browser's menu.
  const inputType = command === "undo" ? "historyUndo" : "historyRedo"
  const event = new InputEvent("beforeinput", { inputType, bubbles: true, cancelable: true })
  if (document.activeElement?.dispatchEvent(event) === false) return true
  // Deprecated, but the only way to a field's own history.
  return document.execCommand(command)
}

/** Puts a text in the place of another as if it had been typed, so that the field's own undo takes it back. */
export function typeOver(field: HTMLTextAreaElement, start: number, end: number, text: string): void {
  field.setSelectionRange(start, end)
  document.execCommand("insertText", false, text)
}

export function isDialogOpen(): boolean {
  const dialogs = document.querySelectorAll<HTMLElement>("[role=dialog], [aria-modal=true]")
  return [...dialogs].some(dialog => {
    const { display, visibility } = getComputedStyle(dialog)
    return !dialog.hidden && !dialog.closest("[inert]") && display !== "none" && visibility !== "hidden"
  })
}

/** Whether keys pressed now are meant for the ontology and not for a field or a dialog. */
export function hasOntologyFocus(): boolean {
  const isInField = document.activeElement?.closest("input, textarea, select, [contenteditable]")
  return document.hasFocus() && !isInField && !isDialogOpen()
}
