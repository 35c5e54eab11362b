import type { Page } from "@playwright/test"
import axe, { type AxeResults } from "axe-core"

/**
 * What keeps somebody from reading the page as it stands or from reaching a part of it, in either colour mode. Follows
 * the system's mode, so the page must do so too: see `followSystemMode`. With touch, what is tapped must be large enough.
 */
export async function barriersOn(page: Page): Promise<readonly string[]> {
  const barriers: string[] = []
  for (const colorScheme of ["light", "dark"] as const) {
    await page.emulateMedia({ colorScheme, reducedMotion: "reduce" })
    await page.evaluate(everythingDrawn)
    await page.evaluate(axe.source)
    const { violations } = await page.evaluate<AxeResults>(
      "axe.run({ resultTypes: ['violations'], rules: { 'target-size': { enabled: navigator.maxTouchPoints > 0 } } })",
    )
    for (const { id, impact, nodes } of violations) {
      if (impact !== "serious" && impact !== "critical") continue
      barriers.push(
        ...nodes.map(({ html, failureSummary }) => `${colorScheme} ${id}: ${html}\n${failureSummary}`),
      )
    }
  }
  return barriers
}

/** Until then colours are still on their way from those of the mode before. */
async function everythingDrawn(): Promise<void> {
  await new Promise(requestAnimationFrame)
  const passing = document
    .getAnimations()
    // Those that follow scrolling never end.
    .filter(({ timeline }) => timeline === document.timeline)
    .filter(({ effect }) => effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY)
  // One that is cut short is over, too.
  await Promise.allSettled(passing.map(({ finished }) => finished))
}

export async function followSystemMode(page: Page): Promise<void> {
  await page.evaluate(() => localStorage.setItem("kelvarin-theme-mode", "auto"))
  await page.reload()
}
