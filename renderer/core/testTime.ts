import { afterEach, beforeEach, vi } from "vitest"

/** For the tests of a file about repeated tries: time goes on only when they say so, and nothing warns of each try. */
export function holdTime(): void {
  beforeEach(() => {
    vi.useFakeTimers()
    vi.spyOn(console, "warn").mockImplementation(() => {})
  })
  afterEach(() => {
    vi.useRealTimers()
    vi.restoreAllMocks()
  })
}
