/*
 * Checks that each setting reaches its callback as soon as it is changed, without a confirming
 * step.
 */
import { render, screen } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { expect, test, vi } from "vitest"
import { ReasonerSettingsDialog } from "./ReasonerSettingsDialog.tsx"

test("the settings take effect at once, and the dialog stays", async () => {
  const onSelectReasoner = vi.fn()
  const onToggleSync = vi.fn()
  // `onClose` stays reachable through this object, so the end of the test can prove that neither
  // change closed the dialog.
  const handlers = { onSelectReasoner, onToggleSync, onClose: vi.fn() }
  render(<ReasonerSettingsDialog isOpen selectedReasoner="HermiT" isSynced={false} {...handlers} />)
  await userEvent.selectOptions(screen.getByLabelText("Active reasoner"), "JFact (FaCT++ port)")
  await userEvent.click(screen.getByLabelText("Synchronize reasoner after edits"))
  expect(onSelectReasoner).toHaveBeenCalledExactlyOnceWith("JFact (FaCT++ port)")
  expect(onToggleSync).toHaveBeenCalledOnce()
  expect(handlers.onClose).not.toHaveBeenCalled()
})
