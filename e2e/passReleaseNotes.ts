import { readFileSync } from "node:fs"
import type { Page } from "@playwright/test"

const { version } = JSON.parse(readFileSync(new URL("../package.json", import.meta.url), "utf8"))

/** The editor opens with the notes of a new version; whoever tries something else has read them. */
export async function passReleaseNotes(page: Page): Promise<void> {
  const markAsSeen = (seen: string) => localStorage.setItem("kelvarin_release_notes_seen", seen)
  await page.addInitScript(markAsSeen, version)
  // A page that is just being loaded has it from that script.
  if (page.url().startsWith("http")) await page.evaluate(markAsSeen, version).catch(() => {})
}
