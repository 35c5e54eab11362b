export type ColorMode = "light" | "dark"

/** The colours that carry a meaning, as CSS texts. */
export interface ThemeColors {
  readonly accent: string
  readonly success: string
  readonly warning: string
  readonly error: string
  readonly info: string
}

export const defaultLightThemeColors: ThemeColors = {
  accent: "#3b82f6",
  success: "#10b981",
  warning: "#f59e0b",
  error: "#ef4444",
  info: "#3b82f6",
}

export const defaultDarkThemeColors: ThemeColors = {
  accent: "#60a5fa",
  success: "#34d399",
  warning: "#fbbf24",
  error: "#f87171",
  info: "#60a5fa",
}

type Rgb = readonly [red: number, green: number, blue: number]

/** WCAG AA for text, with a little to spare for tinted backgrounds. */
const readableContrast = 4.8
/** The least favourable surface on which coloured text stands in each mode. */
const surfaces: Readonly<Record<ColorMode, Rgb>> = { light: [241, 243, 246], dark: [35, 39, 47] }
const inks = { light: "#ffffff", dark: "#0b1220" } as const

/** The colour itself where it can be read in that mode, else the nearest darker or lighter one that can. */
export function adjustColorForMode(color: string, mode: ColorMode): string {
  const towards: Rgb = mode === "light" ? [0, 0, 0] : [255, 255, 255]
  const original = colorComponents(color)
  for (let share = 0; share < 1; share += 0.02) {
    const candidate = mix(original, towards, share)
    if (contrast(candidate, surfaces[mode]) >= readableContrast) return toHex(candidate)
  }
  return toHex(towards)
}

/** The ink that reads better on a colour. */
export function textColorOn(color: string): string {
  const background = colorComponents(color)
  const lightContrast = contrast(colorComponents(inks.light), background)
  return lightContrast >= contrast(colorComponents(inks.dark), background) ? inks.light : inks.dark
}

/** Red, green and blue from 0 to 255; a text that is no such colour gives a middle grey. */
export function colorComponents(color: string): Rgb {
  const hex = /^#([\da-f]{3,8})$/i.exec(color.trim())?.[1]
  if (hex) {
    const digits = hex.length < 6 ? [...hex].map(digit => digit + digit).join("") : hex
    const part = (start: number) => Number.parseInt(digits.slice(start, start + 2), 16)
    return [part(0), part(2), part(4)]
  }
  const [red, green, blue] = (/^rgba?\((.*)\)$/i.exec(color.trim())?.[1] ?? "").match(/[\d.]+/g) ?? []
  return red && green && blue ? [Number(red), Number(green), Number(blue)] : [128, 128, 128]
}

/** The style variables of the five colours and of what goes with them. */
export function themeVariables(colors: ThemeColors, mode: ColorMode): Readonly<Record<string, string>> {
  const accent = adjustColorForMode(colors.accent, mode)
  const tint = (opacity: string) => `rgba(${colorComponents(accent).join(", ")}, ${opacity})`
  const variables: Record<string, string> = {
    "--accent-tint": tint(mode === "dark" ? "0.12" : "0.08"),
    "--accent-hover": tint(mode === "dark" ? "0.12" : "0.08"),
    "--accent-pressed": tint(mode === "dark" ? "0.20" : "0.16"),
  }
  for (const [name, color] of Object.entries(colors)) {
    const adjusted = adjustColorForMode(color, mode)
    variables[`--${name}`] = adjusted
    variables[`--on-${name}`] = textColorOn(adjusted)
  }
  return variables
}

function mix(one: Rgb, other: Rgb, share: number): Rgb {
  const part = (index: 0 | 1 | 2) => Math.round(one[index] * (1 - share) + other[index] * share)
  return [part(0), part(1), part(2)]
}

export function toHex(color: Rgb): string {
  return `#${color.map(component => component.toString(16).padStart(2, "0")).join("")}`
}

function contrast(one: Rgb, other: Rgb): number {
  const [darker = 0, lighter = 0] = [luminance(one), luminance(other)].sort((a, b) => a - b)
  return (lighter + 0.05) / (darker + 0.05)
}

function luminance(color: Rgb): number {
  const [red = 0, green = 0, blue = 0] = color.map(component => {
    const share = component / 255
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}
