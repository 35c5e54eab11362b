/**
 * Lists the platforms of the download page and guesses from the browser which one suits the
 * visitor. detectClientOs names the system, and defaultDownloadPlatform turns that into a key of
 * downloadPlatforms. The key type is derived from this list, so a new entry widens it by itself.
 */
export type ClientOs = "android" | "ios" | "macos" | "windows" | "linux" | "unknown"

/** Their order decides which one comes first. */
export const downloadPlatforms = [
  { key: "windows-x64", label: "Windows", system: "Windows 10 or later (64-bit x64)" },
  {
    key: "linux-x64",
    label: "Linux",
    system: "Ubuntu 20.04+ or equivalent (AppImage — runs on most distros)",
  },
  { key: "mac-arm64", label: "Mac (Apple Silicon)", system: "Macs with an M1, M2, M3 or M4 chip" },
  {
    key: "mac-x64",
    label: "Mac (Intel)",
    system: "Macs with an Intel processor (sold before about 2021)",
  },
] as const

export type DownloadPlatform = (typeof downloadPlatforms)[number]["key"]

export const isMac = (key: DownloadPlatform) => key.startsWith("mac-")

export const furtherLinuxPackages = [
  ["linux-deb", "Prefer a .deb package? Download for Debian/Ubuntu"],
  ["linux-deb-arm64", "On ARM64 Debian/Ubuntu? Download the ARM64 .deb"],
  ["linux-flatpak", "Prefer Flatpak? Download the Flatpak package"],
  ["linux-arm64", "On ARM64 hardware? Download the ARM64 AppImage"],
] as const

export function detectClientOs(): ClientOs {
  const agent = navigator.userAgent.toLowerCase()
  // Object() turns a missing value into an empty object, so that reading platform cannot throw. An
  // empty hint falls back to navigator.platform.
  const hints = "userAgentData" in navigator ? Object(navigator.userAgentData).platform : undefined
  const platform = String(hints || navigator.platform).toLowerCase()
  const isNamed = (name: string) => agent.includes(name) || platform.includes(name)
  // The order matters: Android's agent also names Linux, an iPhone's also Mac OS, and “darwin”
  // contains “win”.
  if (agent.includes("android")) return "android"
  if (/iphone|ipad|ipod/.test(agent)) return "ios"
  if (isNamed("mac") || agent.includes("darwin")) return "macos"
  if (isNamed("win")) return "windows"
  return isNamed("linux") ? "linux" : "unknown"
}

export function defaultDownloadPlatform(): DownloadPlatform {
  const os = detectClientOs()
  // Phones and unknown systems get Windows too.
  return os === "linux" ? "linux-x64" : os === "macos" ? "mac-arm64" : "windows-x64"
}
