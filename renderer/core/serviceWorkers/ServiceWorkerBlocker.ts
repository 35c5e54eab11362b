import { disableServiceWorkers } from "./disableServiceWorkers.ts"

/**
 * Runs before the page's other code. Some web views refuse service workers with errors of their own, which would fill
 * the console and look like failures of the page.
 */
const workerTexts = ["service worker", "ServiceWorker", "Could not register", "InvalidStateError"]
const errorTexts = [...workerTexts, "Webview fatal error", "Failed to register"]

dropLines("error", text => containsAny(text, errorTexts))
dropLines("warn", text => containsAny(text, ["service worker", "ServiceWorker"]))
dropLines("log", text => text.includes("Webview fatal error") && text.includes("service worker"))

disableServiceWorkers()

window.addEventListener(
  "unhandledrejection",
  event => {
    if (containsAny(String(event.reason?.message ?? event.reason), workerTexts)) stop(event)
  },
  { capture: true },
)
window.addEventListener(
  "error",
  event => {
    if (containsAny(event.message ?? "", workerTexts)) stop(event)
  },
  { capture: true },
)

function dropLines(level: "error" | "warn" | "log", isNoise: (text: string) => boolean): void {
  const write = console[level].bind(console)
  console[level] = (...parts) => {
    if (!isNoise(String(parts[0]))) write(...parts)
  }
}

function containsAny(text: string, parts: readonly string[]): boolean {
  return parts.some(part => text.includes(part))
}

function stop(event: Event): void {
  event.preventDefault()
  event.stopImmediatePropagation()
}
