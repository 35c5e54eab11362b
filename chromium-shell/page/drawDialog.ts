/*
 * Draws dialogs, folder lists and notifications over the page, each in a shadow tree under its own
 * host element. A dialog is kept under its id from drawing until removal, and a path dialog also
 * registers a function that fills its list once the folder's content arrives. The user's choices
 * leave through the callbacks alone. Answering does not close a dialog: it stays until
 * removeDialog is called with its id.
 */
import type { DialogAnswer, DialogQuestion, FolderContent } from "../dialogQuestions.ts"

/** The colours follow the page's own choice of light or dark. */
const style = `
  dialog { font: 14px/1.45 "Inter Variable", system-ui, sans-serif; padding: 20px; width: min(520px, 90vw);
    color: light-dark(#1a1f27, #e3e6eb); background: light-dark(#fff, #23272f);
    border: 1px solid light-dark(#c3cad4, #3d4451); border-radius: 10px; box-shadow: 0 16px 40px #0006; }
  dialog::backdrop { background: #0008; }
  h2 { font-size: 15px; margin: 0 0 8px; }
  p { margin: 0 0 8px; white-space: pre-wrap; overflow-wrap: anywhere; }
  input { font: inherit; width: 100%; box-sizing: border-box; padding: 6px 8px; margin: 4px 0 8px; }
  ul { list-style: none; margin: 0; padding: 4px; height: 220px; overflow: auto; border: 1px solid #8886; border-radius: 6px; }
  li button { display: block; white-space: normal; width: 100%; border: 0; text-align: left; padding: 3px 8px; }
  footer { display: flex; flex-wrap: wrap; gap: 8px; justify-content: flex-end; margin-top: 16px; }
  button { font: inherit; color: inherit; background: transparent; padding: 5px 14px; cursor: pointer; white-space: nowrap;
    border: 1px solid light-dark(#858f9e, #697384); border-radius: 6px; }
  button:hover { background: #8883; }
  aside { position: fixed; bottom: 8px; left: 8px; z-index: 2147483647; max-width: 320px; padding: 8px 16px;
    font: 13px/1.45 system-ui, sans-serif; color: #fff; background: #222; border-radius: 8px; pointer-events: none; }`

const drawn = new Map<number, HTMLElement>()
/**
 * Only path dialogs have an entry. Content that arrives for a dialog already removed finds none
 * and is dropped.
 */
const folderLists = new Map<number, (content: FolderContent) => void>()

/**
 * `answer` gets a button's index from a message dialog, and a path or null from a path dialog.
 */
interface DialogActions {
  answer(answer: DialogAnswer): void
  /** Asks what is in a folder; `showFolder` then shows it. */
  openFolder(path: string): void
}

/** Draws a system dialog over the page, in a tree of its own that the page's styles do not reach. */
export function drawDialog(
  { id, question }: { readonly id: number; readonly question: DialogQuestion },
  { answer, openFolder }: DialogActions,
): void {
  // Drawing an id again replaces its earlier dialog; otherwise the old host would stay on the page
  // with nothing left to find it by.
  removeDialog(id)
  const { host, root } = addHost()
  drawn.set(id, host)
  const dialog = element("dialog", {})
  dialog.setAttribute("aria-label", question.title || "Kelvarin Studio")
  if (question.title) dialog.append(element("h2", { textContent: question.title }))
  const footer = element("footer", {})

  if (question.type === "message") {
    dialog.append(element("p", { textContent: question.message }))
    if (question.detail) dialog.append(element("p", { textContent: question.detail }))
    question.buttons.forEach((label, index) => {
      // showModal focuses the button marked here; an index outside the list marks none.
      const button = element("button", { textContent: label, autofocus: index === question.defaultButton })
      button.addEventListener("click", () => answer(index))
      footer.append(button)
    })
  } else {
    const path = element("input", { value: question.proposal, autofocus: true })
    const hint = question.extensions.length > 0 ? ` (${question.extensions.join(", ")})` : ""
    const label = element("label", {
      textContent: question.type === "folder" ? "Path of the folder" : `Path of the file${hint}`,
    })
    label.append(path)
    const cancel = element("button", { textContent: "Cancel" })
    const choose = element("button", { textContent: question.type === "save" ? "Save" : "Open" })
    cancel.addEventListener("click", () => answer(null))
    // A path of nothing but spaces is trimmed to nothing and counts as a dismissal.
    choose.addEventListener("click", () => answer(path.value.trim() || null))
    path.addEventListener("keydown", event => event.key === "Enter" && choose.click())
    const list = element("ul", {})
    folderLists.set(id, ({ folder, parent, folders, files }) => {
      // Saving keeps the typed file name while the user moves through folders: "/home/a/plan.txt"
      // becomes "/home/b/plan.txt" when "/home/b/" is shown. The other types start again from the
      // bare folder.
      const chosenName = question.type === "save" ? path.value.split(/[/\\]/).at(-1) : ""
      path.value = folder + chosenName
      const open = (name: string, target: string) => listButton(name, () => openFolder(target))
      const pick = (name: string) =>
        listButton(name, () => {
          path.value = folder + name
        })
      // The whole list is replaced on each answer. A folder that is its own parent is the top, so
      // it gets no row for going up. Joining without a separator relies on `folder` ending with
      // one.
      list.replaceChildren(
        ...(parent === folder ? [] : [open("‹ Up", parent)]),
        ...folders.map(name => open(`${name}/`, folder + name)),
        ...files.map(pick),
      )
    })
    dialog.append(label, list)
    footer.append(cancel, choose)
    // Asks for the first list only after its receiver is registered above, so the answer has
    // somewhere to go.
    openFolder(question.proposal)
  }

  dialog.append(footer)
  // Escape arrives here. The default closing is held back so that the dialog goes the same way as
  // after a button: answer first, removal later.
  dialog.addEventListener("cancel", event => {
    event.preventDefault()
    answer(question.type === "message" ? question.cancelButton : null)
  })
  // showModal throws for an element outside the document, so the dialog must be appended first;
  // addHost has already attached the host.
  root.append(dialog)
  dialog.showModal()
}

/**
 * An unknown id does nothing, so removing twice is harmless.
 */
export function removeDialog(id: number): void {
  const host = drawn.get(id)
  // Closing gives the keyboard back to where it was, as a system does.
  host?.shadowRoot?.querySelector("dialog")?.close()
  host?.remove()
  drawn.delete(id)
  folderLists.delete(id)
}

export function showFolder(id: number, content: FolderContent): void {
  folderLists.get(id)?.(content)
}

function listButton(textContent: string, press: () => void): HTMLElement {
  const row = element("li", {})
  const button = element("button", { textContent })
  button.addEventListener("click", press)
  row.append(button)
  return row
}

let shownNotice: HTMLElement | undefined

/** A notification of the system, in a corner where the page has neither menus nor notices. A newer one takes its place. */
export async function drawNotification(title: string, body: string): Promise<void> {
  // The page tells failures itself, too: elsewhere the other notice stands outside of its window. It may still be drawing.
  await new Promise(resolve => setTimeout(resolve, 300))
  // This search does not enter shadow trees, so it finds the page's own live regions and not the
  // notices drawn here.
  const notices = [...document.querySelectorAll("[aria-live]")]
  if (notices.some(({ textContent }) => textContent?.includes(body))) return
  const { host, root } = addHost()
  const notice = element("aside", { textContent: `${title}\n${body}`, role: "status" })
  notice.style.whiteSpace = "pre-wrap"
  // It may cover what the user needs just now.
  notice.addEventListener("click", () => host.remove())
  root.append(notice)
  shownNotice?.remove()
  shownNotice = host
  // The timer holds its own host, so an older notice running out does not take away a newer one.
  // Removing a host that is already gone has no effect.
  setTimeout(() => host.remove(), 6000)
}

/**
 * Keys are stopped while bubbling, so capturing listeners on the window still see them first.
 */
function addHost(): { host: HTMLElement; root: ShadowRoot } {
  const host = document.createElement("chromium-shell")
  // The page's own shortcuts must not see what is typed into a dialog.
  for (const type of ["keydown", "keyup", "keypress"])
    host.addEventListener(type, event => event.stopPropagation())
  // It has to be open: removeDialog reaches the dialog through `shadowRoot`, which is null for a
  // closed tree.
  const root = host.attachShadow({ mode: "open" })
  root.append(element("style", { textContent: style }))
  document.documentElement.append(host)
  return { host, root }
}

/**
 * Sets properties, not attributes, which is why aria-label is set separately. Text given as
 * `textContent` is not parsed as HTML.
 */
function element<Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  properties: Partial<HTMLElementTagNameMap[Name]>,
): HTMLElementTagNameMap[Name] {
  return Object.assign(document.createElement(name), properties)
}
