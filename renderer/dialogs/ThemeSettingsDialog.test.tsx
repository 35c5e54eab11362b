/*
 * Tests the theme settings through the real ThemeProvider, looking at what reaches the document
 * element and localStorage. The first test walks through choosing and resetting colours in both
 * modes, the second changes a faked system preference, and the third checks the colour functions
 * without rendering anything.
 */
import { act, fireEvent, render, screen, within } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { afterEach, expect, test, vi } from "vitest"
import { ThemeProvider } from "../core/theme/ThemeProvider.tsx"
import { adjustColorForMode, colorComponents, textColorOn } from "../core/theme/themeColors.ts"
import { ThemeSettingsDialog } from "./ThemeSettingsDialog.tsx"

// The faked matchMedia must not reach later tests.
afterEach(() => vi.unstubAllGlobals())

/**
 * The dialog stays on screen even after it asks to close, because isOpen is fixed and close is a
 * mere mock.
 */
function openDialog() {
  const close = vi.fn()
  render(
    <ThemeProvider>
      <ThemeSettingsDialog isOpen onClose={close} />
    </ThemeProvider>,
  )
  return close
}

const isDark = () => document.documentElement.classList.contains("dark")
const accent = () => document.documentElement.style.getPropertyValue("--accent")
const accentPicker = () => screen.getByLabelText<HTMLInputElement>("Accent color")

test("a colour belongs to the mode that it was chosen in", async () => {
  localStorage.setItem("kelvarin-theme-colors", "{}")
  openDialog()
  expect(isDark()).toBe(true)
  // Rendering alone has removed the entry that holds colours without naming a mode.
  expect(localStorage.getItem("kelvarin-theme-colors")).toBeNull()
  // Kept for comparison: the dark accent before any customisation, which both returning to dark
  // and the full reset must bring back.
  const darkAccent = accent()

  await userEvent.click(screen.getByText("Light"))
  await userEvent.click(screen.getByRole("tab", { name: "Custom Colors" }))
  fireEvent.change(accentPicker(), { target: { value: "#7a1fa2" } })
  expect(accent()).toBe("#7a1fa2")
  expect(localStorage.getItem("kelvarin-theme-light-colors")).toBe('{"accent":"#7a1fa2"}')

  await userEvent.click(screen.getByRole("tab", { name: "Theme Mode" }))
  await userEvent.click(screen.getByText("Dark"))
  expect(accent()).toBe(darkAccent)
  await userEvent.click(screen.getByRole("tab", { name: "Custom Colors" }))
  await userEvent.click(screen.getByRole("button", { name: "Reset" }))
  // Reset was pressed in dark mode, so the colours stored for light have to survive it.
  expect(localStorage.getItem("kelvarin-theme-light-colors")).not.toBeNull()

  fireEvent.change(accentPicker(), { target: { value: "#ff8800" } })
  // The answer is looked up inside the alertdialog, so the settings dialog behind it cannot supply
  // the button.
  const resetAll = (answer: string) =>
    userEvent
      .click(screen.getByRole("button", { name: /^Reset All Customizations/ }))
      .then(() => userEvent.click(within(screen.getByRole("alertdialog")).getByText(answer)))
  await resetAll("Cancel")
  expect(accent()).toBe("#ff8800")
  await resetAll("Reset All")
  expect(accent()).toBe(darkAccent)
  expect(localStorage.getItem("kelvarin-theme-light-colors")).toBeNull()
})

test("auto follows the system at once", () => {
  let prefersDark = true
  const listeners = new Set<() => void>()
  vi.stubGlobal("matchMedia", () => ({
    // A getter, so that an object handed out earlier also reports the changed preference. The
    // listeners are shared by all objects that the fake returns.
    get matches() {
      return prefersDark
    },
    addEventListener: (_: string, listener: () => void) => listeners.add(listener),
    removeEventListener: (_: string, listener: () => void) => listeners.delete(listener),
  }))
  localStorage.setItem("kelvarin-theme-mode", "auto")
  openDialog()
  expect(isDark()).toBe(true)
  prefersDark = false
  // Calls the listeners as the browser would on a change; act lets React finish the update before
  // the class is read.
  act(() => {
    for (const listener of listeners) listener()
  })
  expect(isDark()).toBe(false)
})

test("every colour ends up readable", () => {
  // The list covers short hex, rgb notation and a string that is no colour at all; even that has
  // to give a usable result in both modes.
  for (const color of ["#3b82f6", "#f59e0b", "#ffffff", "#000", "rgb(250, 204, 21)", "nonsense"]) {
    expect(brightness(adjustColorForMode(color, "light"))).toBeLessThan(0.5)
    expect(brightness(adjustColorForMode(color, "dark"))).toBeGreaterThan(0.4)
  }
  expect([textColorOn("#ffe08a"), textColorOn("#1e3a8a")]).toEqual(["#0b1220", "#ffffff"])
})

/**
 * Weighted mean of the channels between 0 and 1. For "#f59e0b" it is (73.5 + 94.8 + 1.1) / 255,
 * about 0.66: bright enough for dark mode, but light mode has to darken it to get below 0.5.
 */
function brightness(color: string): number {
  const [red, green, blue] = colorComponents(color)
  return (0.3 * red + 0.6 * green + 0.1 * blue) / 255
}
