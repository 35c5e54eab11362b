import { once } from "node:events"
import { app } from "./App.ts"
import { BrowserWindow } from "./BrowserWindow.ts"
import { runningChromium } from "./Chromium.ts"
import { type OpenDialog, openDialogs } from "./Dialog.ts"
import type { DialogAnswer, DialogQuestion } from "./dialogQuestions.ts"
import { shownNotifications } from "./Notification.ts"
import { PreventableEvent } from "./PartOfElectron.ts"
import { openedOutside } from "./Shell.ts"
import { Tray } from "./Tray.ts"

/** What a test may do in place of the system and its user. */
const testControl = {
  /** Where a DevTools client can connect. */
  devToolsAddress: async (): Promise<string> => {
    if (!app.isReady()) await once(app, "ready")
    return runningChromium().address
  },
  windows: () =>
    BrowserWindow.getAllWindows().map(window => ({
      title: window.title,
      url: window.webContents.getURL(),
      visible: window.isVisible(),
      developerTools: window.webContents.isDevToolsOpened(),
    })),
  /** The oldest dialog that waits for an answer. */
  dialog: (): DialogQuestion | null => oldestDialog()?.question ?? null,
  /** Answers it: a button's label, a path, or null to dismiss it. */
  answerDialog: (answer: string | null): void => {
    const dialog = oldestDialog()
    if (!dialog) throw new Error("No dialog is open")
    dialog.answer(meant(dialog.question, answer))
  },
  notifications: () => shownNotifications,
  /** Addresses and folders that were handed to the system. */
  openedOutside: () => openedOutside,
  /** Presses the cross of the window with this title. */
  closeWindow: (title: string): void => {
    const window = BrowserWindow.getAllWindows().find(open => open.title === title)
    if (!window) throw new Error(`No window is titled "${title}"`)
    window.close()
  },
  /** The system asks the application to open a file (macOS). */
  openFile: (path: string): void => void app.emit("open-file", new PreventableEvent(), path),
  quit: (): void => app.quit(),
  /** Ends everything without asking anybody. */
  end: (): void => app.exit(0),
  pressTrayItem: (label: string): void => {
    const item = Tray.current?.menu?.items.find(candidate => candidate.label === label)
    if (!item?.click) throw new Error(`The tray has no item "${label}"`)
    Reflect.apply(item.click, undefined, [])
  },
}

export type TestControl = typeof testControl

function oldestDialog(): OpenDialog | undefined {
  return openDialogs.values().next().value
}

function meant(question: DialogQuestion, answer: string | null): DialogAnswer {
  if (question.type !== "message" || answer === null) return answer
  const button = question.buttons.indexOf(answer)
  if (button < 0) throw new Error(`"${answer}" is none of ${question.buttons.join(", ")}`)
  return button
}

export interface ControlRequest {
  readonly id: number
  readonly operation: keyof TestControl
  readonly args: readonly unknown[]
}

/** A test that started this process reaches the operations above over the processes' own channel. */
export function serveTestControl(): void {
  process.on("message", async ({ id, operation, args }: ControlRequest) => {
    try {
      const value = await Reflect.apply(testControl[operation], testControl, args)
      process.send?.({ id, value })
    } catch (error) {
      process.send?.({ id, error: error instanceof Error ? error.message : String(error) })
    }
  })
  process.once("disconnect", () => app.exit(0))
}
