/*
 * Checks which window, page and frame may use which channel, with plain objects in place of
 * Electron's windows and events.
 */
import type { BrowserWindow } from "electron"
import { expect, test } from "vitest"
import { mayAsk } from "./mayAsk.ts"

/**
 * Senders are compared by identity, so each window gets a webContents object of its own.
 */
const windowOf = (name: string) =>
  ({ isDestroyed: () => false, webContents: { name } }) as unknown as BrowserWindow
const main = windowOf("main")
const splash = windowOf("splash")
const askers = {
  mainWindow: () => main,
  splashWindow: () => splash,
  isOwnPage: (address: string) => address.startsWith("app://kelvarin/"),
}

test.each([
  ["the page", "auth:get", main, "app://kelvarin/", true],
  ["a foreign page in its place", "auth:get", main, "https://example.org/", false],
  ["a frame inside it", "auth:get", main, "app://kelvarin/", false, { url: "app://kelvarin/" }],
  ["the splash", "auth:get", splash, "app://kelvarin/", false],
  ["the splash", "splash:quit", splash, "file:///splash.html", true],
  ["the page", "splash:quit", main, "app://kelvarin/", false],
])("%s asks %s", (_, channel, window, url, allowed, parent: object | null = null) => {
  // A row without a parent gets null, the mark of a top-level frame. The row that has one is
  // refused although its address is the page's own.
  const event = { sender: window.webContents, senderFrame: { url, parent } }
  expect(mayAsk(event as Parameters<typeof mayAsk>[0], channel, askers)).toBe(allowed)
})
