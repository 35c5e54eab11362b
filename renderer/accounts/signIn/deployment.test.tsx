/*
 * Checks the version lookups and the two controls for choosing a server. Desktop and browser
 * differ by `window.desktopBridge`, which `inDesktop` sets, and server answers come from
 * `testServer`.
 */
import { act, fireEvent, render, screen } from "@testing-library/react"
import { afterEach, expect, test, vi } from "vitest"
import { fetchLatestDesktopInstallerVersion, getAppVersion } from "../../core/appVersionModule.ts"
import { VersionBadge } from "../../core/VersionBadge.tsx"
import { inDesktop, testServer } from "../testServer.ts"
import { DeploymentChooser } from "./DeploymentChooser.tsx"
import { DeploymentSwitch } from "./DeploymentSwitch.tsx"

// The bridge sits on the global window, so without the delete the next test would still run as the
// desktop.
afterEach(() => {
  delete window.desktopBridge
  vi.useRealTimers()
  vi.restoreAllMocks()
})

// The stub replaces the bridge's own answer, so "1.2.9" in the first two rows is what
// `getAppVersion` falls back to, not something the bridge said.
test.each([
  ["an empty answer", async () => "", "1.2.9"],
  ["a failure", () => Promise.reject(new Error("gone")), "1.2.9"],
  ["an answer", async () => "2.0.0", "2.0.0"],
])("%s of the desktop gives a version", async (_, getVersion, version) => {
  inDesktop({ getAppVersion: getVersion })
  expect(await getAppVersion()).toBe(version)
  render(<VersionBadge variant="header" />)
  await screen.findByText(`Desktop v${version}`)
})

// Only the platform key differs in kind: an entry for "linux-x64" gives undefined, one for
// "windows-x64" gives its version.
test("without an installer for the platform there is no version, and no error", async () => {
  const server = testServer({ "GET /api/downloads/info": { latest: { "linux-x64": { version: "9" } } } })
  expect(await fetchLatestDesktopInstallerVersion()).toBeUndefined()
  server.answer({ "GET /api/downloads/info": { latest: { "windows-x64": { version: "1.3.0" } } } })
  expect(await fetchLatestDesktopInstallerVersion()).toBe("1.3.0")
})

// The choice changes to Self-Hosted and the button is pressed again during the wait. Nothing is
// reported at 299 ms; by 1299 ms there is one call, still with "cloud".
test("the choice that counts is the one that was made when Continue was pressed", () => {
  vi.useFakeTimers()
  const onSelect = vi.fn()
  render(<DeploymentChooser onSelect={onSelect} />)
  fireEvent.click(screen.getByRole("radio", { name: /^Cloud/ }))
  fireEvent.click(screen.getByRole("button", { name: "Continue with Cloud" }))
  fireEvent.click(screen.getByRole("radio", { name: /^Self-Hosted/ }))
  fireEvent.click(screen.getByRole("button", { name: "Connecting..." }))
  act(() => vi.advanceTimersByTime(299))
  expect(onSelect).not.toHaveBeenCalled()
  act(() => vi.advanceTimersByTime(1000))
  expect(onSelect).toHaveBeenCalledExactlyOnceWith("cloud")
})

test("the switch offers the other server, except in the desktop", () => {
  const onSwitch = vi.fn()
  const { rerender } = render(<DeploymentSwitch deploymentType="self-hosted" onSwitch={onSwitch} />)
  fireEvent.click(screen.getByRole("button", { name: "Switch to Cloud" }))
  expect(onSwitch).toHaveBeenCalledExactlyOnceWith("cloud")
  // Set between the two renders, so the same mounted switch has to drop its button.
  inDesktop()
  rerender(<DeploymentSwitch deploymentType="cloud" onSwitch={onSwitch} />)
  expect(screen.queryByRole("button")).toBeNull()
})
