/**
 * What the user would lose by going away: what was confirmed and is not answered yet, and text that was only typed. Whoever leaves waits
 * for the first and is asked about the second. Closing and reloading cannot wait, so there the browser or the desktop application asks
 * about both.
 */

const edits = new Set<Promise<unknown>>()
/** What else was confirmed, such as a request for a review. */
const others = new Set<Promise<unknown>>()

type TextField = HTMLInputElement | HTMLTextAreaElement

/** Fields of dialogs in which somebody has typed, with what they said before. */
const typedFields = new Map<TextField, string>()
/** Who else holds typed text. Dialogs do so until they close. */
const typedIn = new Set<object>()

const listeners = new Set<() => void>()
const closings = new MutationObserver(tell)
let isToldOf = false

let whatComesFirst: () => Promise<void> | undefined = () => undefined

/** Edits wait for what was pressed before them, such as an undo. */
export function holdEdits(until: () => Promise<void> | undefined): void {
  whatComesFirst = until
}

export function editsHeld(): Promise<void> | undefined {
  return whatComesFirst()
}

/**
 * For an edit that cannot be sent at once. It waits for what was pressed before it. What is pressed later waits for the edit, so the
 * request that `send` begins with must not wait for that in turn.
 */
export async function editInTurn<Ready, Answer>(
  ready: Promise<Ready>,
  send: (ready: Ready) => Promise<Answer>,
): Promise<Answer> {
  const [answer] = await Promise.all([ready, editsHeld()])
  const held = whatComesFirst
  whatComesFirst = () => undefined
  try {
    return send(answer)
  } finally {
    whatComesFirst = held
  }
}

export function noteEditUnderWay(answer: Promise<unknown>): void {
  noteIn(edits, answer)
}

export function noteConfirmed(result: Promise<unknown>): void {
  noteIn(others, result)
}

function noteIn(underWay: Set<Promise<unknown>>, answer: Promise<unknown>): void {
  underWay.add(answer)
  const end = () => {
    underWay.delete(answer)
    tell()
  }
  answer.then(end, end)
  tell()
}

/** Resolves when the page has an answer to each of its edits, or knows that none will come. Tells whether the last was made. */
export async function editsAnswered(): Promise<boolean> {
  return isLastDone(edits)
}

/** The same for all that was confirmed. */
export async function allAnswered(): Promise<boolean> {
  const areDone = await Promise.all([isLastDone(edits), isLastDone(others)])
  return !areDone.includes(false)
}

export async function isLastDone(underWay: Iterable<Promise<unknown>>): Promise<boolean> {
  const outcomes = await Promise.allSettled(underWay)
  return outcomes.at(-1)?.status !== "rejected"
}

/** Notes whether somebody holds text that would be lost. For the fields of dialogs nobody has to. */
export function noteTyped(holder: object, isTyped: boolean): void {
  if (isTyped) typedIn.add(holder)
  else typedIn.delete(holder)
  if (holder instanceof Element) watchClosings()
  tell()
}

export function isTypedIn(holder: object): boolean {
  return typedIn.has(holder)
}

export function isUnanswered(): boolean {
  return edits.size + others.size > 0
}

/** Whether there is typed text, with anybody but the one who asks. */
export function isTyped(asker?: object): boolean {
  return [...typedIn].some(holder => holder !== asker && !isGone(holder)) || [...typedFields].some(isChanged)
}

/** Nobody has to tell that a dialog has closed. */
function isGone(holder: object): boolean {
  return holder instanceof Element && !holder.isConnected
}

function isChanged([field, before]: readonly [TextField, string]): boolean {
  return !isGone(field) && field.value !== before && field.value.trim() !== ""
}

/** Calls back whenever there may be more unfinished work or less, until the returned function is called. */
export function watchUnfinishedWork(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

function tell(): void {
  for (const field of typedFields.keys()) if (isGone(field)) typedFields.delete(field)
  for (const holder of typedIn) if (isGone(holder)) typedIn.delete(holder)
  if (typedFields.size + typedIn.size === 0) closings.disconnect()
  const isUnfinished = isUnanswered() || isTyped()
  if (isUnfinished !== isToldOf) {
    isToldOf = isUnfinished
    // A page that always listens is never kept for the way back.
    if (window.desktopBridge) void window.desktopBridge.setUnsavedSource?.(isUnfinished)
    else if (isUnfinished) window.addEventListener("beforeunload", askBeforeUnload)
    else window.removeEventListener("beforeunload", askBeforeUnload)
  }
  for (const listener of [...listeners]) listener()
}

function watchClosings(): void {
  closings.observe(document.body, { childList: true })
}

function askBeforeUnload(event: BeforeUnloadEvent): void {
  event.preventDefault()
}

document.addEventListener(
  "beforeinput",
  ({ target }) => {
    const isField = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement
    if (!isField || target.type === "search" || typedFields.has(target)) return
    if (!target.closest("[aria-modal=true]")) return
    typedFields.set(target, target.value)
    watchClosings()
  },
  true,
)
document.addEventListener("input", () => typedFields.size > 0 && tell())
