/*
 * Keeps the colour mode and the user's own colours and hands them to the components below through
 * a React context. State starts from local storage, and a change goes to both, so that a reload
 * finds it again. The colours in force are the defaults of the active mode with the user's
 * overrides on top. A layout effect writes them to the root element, where styles pick them up.
 */
import {
  createContext,
  type ReactNode,
  useContext,
  useLayoutEffect,
  useMemo,
  useState,
  useSyncExternalStore,
} from "react"
import { localStore } from "../browserStorage.ts"
import {
  type ColorMode,
  defaultDarkThemeColors,
  defaultLightThemeColors,
  type ThemeColors,
  themeVariables,
} from "./themeColors.ts"

const themeModes = ["light", "dark", "auto"] as const

export type ThemeMode = (typeof themeModes)[number]

interface ThemeContextValue {
  readonly theme: { readonly mode: ThemeMode; readonly colors: ThemeColors }
  /** The mode in force, which "auto" takes from the system. */
  readonly actualMode: ColorMode
  setThemeMode(mode: ThemeMode): void
  /** Changes colours of the mode in force only. */
  updateColors(colors: Partial<ThemeColors>): void
  /** Forgets the user's colours for the mode in force. */
  resetToDefault(): void
  /** Forgets them for both modes. */
  resetAllColors(): void
}

const modeKey = "kelvarin-theme-mode"
const colorKeys = { light: "kelvarin-theme-light-colors", dark: "kelvarin-theme-dark-colors" } as const
/** From a time when both modes shared their colours. */
const oldColorsKey = "kelvarin-theme-colors"
const defaults = { light: defaultLightThemeColors, dark: defaultDarkThemeColors }

/**
 * Null stands for a missing provider, which `useTheme` turns into an error.
 */
export const ThemeContext = createContext<ThemeContextValue | null>(null)

export function useTheme(): ThemeContextValue {
  const theme = useContext(ThemeContext)
  if (!theme) throw new Error("useTheme must be used within a ThemeProvider")
  return theme
}

export function ThemeProvider({ children }: { readonly children: ReactNode }) {
  const [mode, setMode] = useState(readMode)
  const [ownColors, setOwnColors] = useState(readOwnColors)
  const systemMode = useSyncExternalStore(subscribeSystemMode, readSystemMode)
  const actualMode = mode === "auto" ? systemMode : mode
  // Memoised because the effect and the context value depend on its identity; a fresh object on
  // each render would redo both.
  const colors = useMemo(
    () => ({ ...defaults[actualMode], ...ownColors[actualMode] }),
    [actualMode, ownColors],
  )

  // A layout effect runs before the browser paints, so no frame shows the old colours after a
  // change.
  useLayoutEffect(() => {
    const root = document.documentElement
    for (const [name, value] of Object.entries(themeVariables(colors, actualMode))) {
      root.style.setProperty(name, value)
    }
    root.classList.toggle("dark", actualMode === "dark")
  }, [colors, actualMode])

  const value = useMemo<ThemeContextValue>(
    () => ({
      theme: { mode, colors },
      actualMode,
      setThemeMode(chosen) {
        setMode(chosen)
        localStore.set(modeKey, chosen)
      },
      updateColors(changed) {
        // Merges into the colours of the latest render, so colours that change together belong in
        // one call. Only overrides are saved, never the defaults: one own colour plus one changed
        // colour stores two entries.
        const own = { ...ownColors[actualMode], ...changed }
        setOwnColors({ ...ownColors, [actualMode]: own })
        localStore.set(colorKeys[actualMode], JSON.stringify(own))
      },
      resetToDefault() {
        setOwnColors({ ...ownColors, [actualMode]: {} })
        localStore.remove(colorKeys[actualMode])
      },
      resetAllColors() {
        setOwnColors({ light: {}, dark: {} })
        localStore.remove(colorKeys.light, colorKeys.dark, oldColorsKey)
      },
    }),
    [mode, colors, actualMode, ownColors],
  )
  return <ThemeContext value={value}>{children}</ThemeContext>
}

function readMode(): ThemeMode {
  localStore.remove(oldColorsKey)
  const stored = localStore.get(modeKey)
  // A first visit shows dark, even on a system set to light; the system counts only once "auto" is
  // chosen.
  if (!stored) return "dark"
  // A mode of another version stays stored and shows as light.
  return themeModes.find(mode => mode === stored) ?? "light"
}

function readOwnColors(): Readonly<Record<ColorMode, Partial<ThemeColors>>> {
  return { light: readColors("light"), dark: readColors("dark") }
}

function readColors(mode: ColorMode): Partial<ThemeColors> {
  if (!localStore.get(colorKeys[mode])) return {}
  const stored = localStore.getJson(colorKeys[mode])
  // An array gets past this check, but its names, such as "0", match no colour, so the filter
  // below yields an empty object.
  if (typeof stored !== "object" || stored === null) {
    console.warn(`Failed to parse saved ${mode} theme colors:`, localStore.get(colorKeys[mode]))
    return {}
  }
  // The mode's defaults serve as the list of known names. A known name with the value 5 is
  // dropped, and its default shows instead.
  const names = Object.keys(defaults[mode])
  return Object.fromEntries(
    Object.entries(stored).filter(([name, color]) => names.includes(name) && typeof color === "string"),
  )
}

/**
 * Without `matchMedia` there is no preference: "auto" then means light, and nothing is subscribed
 * to.
 */
function systemPreference(): MediaQueryList | undefined {
  return window.matchMedia?.("(prefers-color-scheme: dark)")
}

function readSystemMode(): ColorMode {
  return systemPreference()?.matches ? "dark" : "light"
}

/**
 * Stands outside the component to keep one identity; a new function on each render would make
 * React subscribe again each time.
 */
function subscribeSystemMode(onChange: () => void): () => void {
  const preference = systemPreference()
  preference?.addEventListener("change", onChange)
  return () => preference?.removeEventListener("change", onChange)
}
