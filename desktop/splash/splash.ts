/*
 * Drives the splash page. Each log line passes through appendLog, which shows it, lets the shared
 * steps learn from it and redraws the page from their state. The elapsed time, the tips, the
 * details and the quit button run on their own timers and clicks; of these only the clock reads
 * the steps, to decide whether a slow start needs a note.
 */
import type { ServiceLogLevel } from "../../protocol/records.ts"
import type { SplashBridge } from "./SplashBridge.ts"
import { ORDER, SplashSteps, type StepKey } from "./SplashSteps.ts"

const SLOW_AFTER_SECS = 150
const slowNote =
  "This is taking longer than usual. The first start after installing can take a few minutes while antivirus scans the new files. If nothing moves for a long time, quit and try again."

const labels: Readonly<Record<StepKey, string>> = {
  java: "Checking system",
  database: "Preparing workspace",
  backend: "Loading editor",
  ready: "Ready",
}

const tips = [
  "Your ontologies are stored on this computer; the editor runs its own private backend.",
  "Code View lets you edit the ontology source (Turtle, RDF/XML) directly and syncs your changes back.",
  "Ask AI proposes edits you review before they are applied, and each AI change set can be undone.",
  "Every change is recorded in History, so you can review it or undo it later.",
] as const

// Without its bridge the page was opened elsewhere, and only its first line shows.
const bridge: SplashBridge | undefined = Reflect.get(window, "splashBridge")
const steps = new SplashSteps()
/**
 * Adds the rows to the page in the order of the steps and keeps them for render. The labels must
 * be set by then.
 */
const rows = new Map(ORDER.map(key => [key, addStep(key)]))

countSeconds()
rotateTips()
armDetails()
armQuitButton(byId("quit"))
bridge?.onLog(appendLog)
// Takes the same way as a line from the bridge, and so also draws the first state.
appendLog("info", "Starting Kelvarin Studio…")

function appendLog(level: ServiceLogLevel, message: string): void {
  const line = document.createElement("div")
  const badge = document.createElement("b")
  line.dataset.level = level
  badge.textContent = level.toUpperCase()
  // A string is appended as a text node, so markup in a message shows as it is written.
  line.append(badge, message)
  const log = byId("log")
  log.append(line)
  log.scrollTop = log.scrollHeight
  steps.route(message)
  render()
}

function render(): void {
  for (const [key, { row, detail }] of rows) {
    row.dataset.state = steps.states[key]
    // The other steps have no detail, and theirs stays empty.
    if (key === "backend") detail.textContent = steps.backendDetail
  }
  const bar = byId("bar")
  bar.ariaValueNow = String(steps.percent)
  bar.querySelector("div")?.style.setProperty("width", `${steps.percent}%`)
  byId("phase").textContent = steps.phase
}

function addStep(key: StepKey): { readonly row: HTMLElement; readonly detail: HTMLElement } {
  const row = document.createElement("li")
  const detail = document.createElement("small")
  row.dataset.step = key
  row.append(labels[key], detail)
  byId("steps").append(row)
  return { row, detail }
}

function countSeconds(): void {
  const start = performance.now()
  setInterval(() => {
    // Measured from the start instead of counted up, so late timer calls do not add up to an
    // error.
    const seconds = Math.round((performance.now() - start) / 1000)
    const rest = String(seconds % 60).padStart(2, "0")
    byId("elapsed").textContent = `Elapsed ${Math.floor(seconds / 60)}:${rest}`
    const note = byId("note")
    // The note comes once at most: when it is visible, or the start is done, nothing more happens.
    if (seconds < SLOW_AFTER_SECS || steps.states.ready === "done" || !note.hidden) return
    note.hidden = false
    note.textContent = slowNote
  }, 1000)
}

function rotateTips(): void {
  const tip = byId("tip")
  let shown = Math.floor(Math.random() * tips.length)
  let pausedUntil = 0
  tip.textContent = tips[shown] ?? ""

  const turn = (by: number) => {
    // Adding the length keeps the index from going negative: back from the first of four tips is
    // (0 - 1 + 4) % 4 = 3.
    shown = (shown + by + tips.length) % tips.length
    tip.style.opacity = "0"
    // The text is exchanged only after the tip has been made transparent.
    setTimeout(() => {
      tip.textContent = tips[shown] ?? ""
      tip.style.opacity = "1"
    }, 200)
  }
  const turnByHand = (by: number) => () => {
    // The interval keeps running and merely skips its turns, so the next automatic one comes 20 to
    // 28 seconds after the click.
    pausedUntil = performance.now() + 20_000
    turn(by)
  }
  byId("previous-tip").addEventListener("click", turnByHand(-1))
  byId("next-tip").addEventListener("click", turnByHand(1))
  setInterval(() => performance.now() >= pausedUntil && turn(1), 8000)
}

function armDetails(): void {
  const toggle = byId("toggle")
  toggle.addEventListener("click", () => {
    const log = byId("log")
    log.hidden = !log.hidden
    toggle.ariaExpanded = String(!log.hidden)
    toggle.textContent = log.hidden ? "Show details" : "Hide details"
    // A hidden log cannot be scrolled, so it is brought to its newest line when it opens.
    log.scrollTop = log.scrollHeight
  })
}

/** One click could be an accident, and a start takes long. */
function armQuitButton(button: HTMLElement): void {
  // Set while a second click would quit; undefined means that the next click only arms the button.
  let disarm: ReturnType<typeof setTimeout> | undefined
  button.addEventListener("click", () => {
    if (disarm === undefined) {
      button.textContent = "Click again to quit"
      disarm = setTimeout(() => {
        disarm = undefined
        button.textContent = "Quit"
      }, 3000)
      return
    }
    // Otherwise the timer would write "Quit" over "Quitting…".
    clearTimeout(disarm)
    button.setAttribute("disabled", "")
    button.textContent = "Quitting…"
    void bridge?.quit()
  })
}

function byId(id: string): HTMLElement {
  const element = document.getElementById(id)
  // Names the missing element at once. As the page is set up while this script loads, such a gap
  // may stop the rest of it.
  if (!element) throw new Error(`The splash page has no "${id}"`)
  return element
}
