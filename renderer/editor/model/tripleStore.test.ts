/*
 * Checks that a newly opened project waits for the triple store exactly when the desktop bridge
 * reports one.
 */
import { expect, onTestFinished, test, vi } from "vitest"
import { createEditorScreenStore } from "./createEditorScreenStore.ts"
import { isTripleStorePreparing } from "./tripleStore.ts"

test.each([true, false])(
  "tabs wait for the triple store where the installation has one (%s)",
  hasTripleStore => {
    vi.stubGlobal("desktopBridge", { hasTripleStore })
    onTestFinished(() => void vi.unstubAllGlobals())
    // No preparation is started: the status "idle" already counts as waiting.
    const store = createEditorScreenStore()
    store.getState().setCurrentProjectId("p")
    expect(isTripleStorePreparing(store.getState())).toBe(hasTripleStore)
  },
)
