import type { BrowserWindow } from "electron"
import type { DesktopEvents } from "../../protocol/requestChannels.ts"

/** Sends one of the desktop's events to a window; without a window nobody hears it. */
export function sendToPage<Event extends keyof DesktopEvents>(
  window: BrowserWindow | undefined,
  event: Event,
  data: DesktopEvents[Event],
): void {
  if (window && !window.isDestroyed()) window.webContents.send(event, data)
}
