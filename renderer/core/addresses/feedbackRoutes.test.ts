/*
 * Checks the addresses of the feedback and download pages in path and hash form, and what opening,
 * switching and closing do to the browser history.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { onPageEvent } from "../../../protocol/pageEvents.ts"
import {
  clearRoute,
  closeFeedbackPage,
  feedbackRouteFromLocation,
  isDownloadRoute,
  openFeedbackPage,
  replaceFeedbackRoute,
} from "./feedbackRoutes.ts"

/**
 * Replacing the entry also sets its state to null, so the address looks typed rather than opened
 * by the application.
 */
const goTo = (address: string) => window.history.replaceState(null, "", address)
const address = () => window.location.href.replace(window.location.origin, "")

beforeEach(() => goTo("/projects"))

test.each(["/projects", "/#/projects"])("what the user was working on comes along, from %s", start => {
  goTo(start)
  const opened = vi.fn()
  onTestFinished(onPageEvent("navigate-feedback", opened))
  const context = { projectName: "Wine & food #1", ontologyFilePath: "C:\\a b.owl", projectId: "" }
  openFeedbackPage("bug", context)
  expect(address()).toMatch(/report-bug\?project=Wine\+%26\+food\+%231&file=/)
  // The empty project id is left out of the address, so it is missing when read back, while the
  // event below still carries it.
  const { projectId, ...given } = context
  expect(feedbackRouteFromLocation()).toEqual({ type: "bug", ...given })
  expect(opened).toHaveBeenCalledExactlyOnceWith({ type: "bug", ...context })

  // Switching the kind must add no history entry and fire no second event.
  const length = window.history.length
  replaceFeedbackRoute("feature", { projectId: "42" })
  expect(feedbackRouteFromLocation()).toEqual({ type: "feature", projectId: "42" })
  expect([window.history.length, opened.mock.calls.length]).toEqual([length, 1])
})

// Names match whole and in exact case; a bare "#/" leaves the path in charge.
test.each([
  ["/report-bug", "bug"],
  ["/#/request-feature", "feature"],
  ["/report-bug#/", "bug"],
  ["/report-bugs", undefined],
  ["/Report-Bug", undefined],
])("%s is the page for %s", (start, type) => {
  goTo(start)
  expect(feedbackRouteFromLocation()?.type).toBe(type)
})

test("closing leads back to where it was opened, or to the start after a typed address", async () => {
  openFeedbackPage("bug")
  closeFeedbackPage()
  // Going back takes effect asynchronously, so the address is polled.
  await expect.poll(() => address()).toBe("/projects")

  goTo("/report-bug")
  closeFeedbackPage()
  expect(address()).toBe("/")
})

test("the download page has its addresses in both forms", () => {
  for (const start of ["/download", "/desktop", "/#/download?x=1"]) {
    goTo(start)
    expect(isDownloadRoute()).toBe(true)
    clearRoute()
    expect(isDownloadRoute()).toBe(false)
  }
})
