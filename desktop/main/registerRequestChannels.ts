import { type BrowserWindow, type IpcMainEvent, type IpcMainInvokeEvent, ipcMain } from "electron"
import type {
  ChannelAnswer,
  OneWayChannels,
  RequestChannel,
  RequestChannels,
  SynchronousChannels,
} from "../../protocol/requestChannels.ts"

type Handlers<Channels> = {
  readonly [Channel in keyof Channels]: Channels[Channel] extends (...args: infer Arguments) => infer Answer
    ? (...args: Arguments) => Answer | Promise<Answer>
    : never
}

export type RequestHandlers = Handlers<RequestChannels> &
  Handlers<SynchronousChannels> &
  Handlers<OneWayChannels>

/** The windows whose own pages may ask; every other sender is refused. */
export interface Askers {
  mainWindow(): BrowserWindow | undefined
  splashWindow(): BrowserWindow | undefined
  isOwnPage(address: string): boolean
}

type Sender = Pick<IpcMainInvokeEvent | IpcMainEvent, "sender" | "senderFrame">

/** Registers every channel, before any window exists. */
export function registerRequestChannels(handlers: RequestHandlers, askers: Askers): void {
  const { "config:get-sync": readConfig, "devtools:toggle": toggleDevTools, ...requests } = handlers

  for (const [channel, handler] of Object.entries(requests) as [RequestChannel, AnyHandler][]) {
    ipcMain.handle(channel, (event, ...args) => {
      if (!mayAsk(event, channel, askers)) throw new Error("This page may not ask the desktop application.")
      return handler(...args)
    })
  }
  ipcMain.on("config:get-sync", event => {
    // A synchronous sender waits until there is a value.
    event.returnValue = mayAsk(event, "config:get-sync", askers) ? readConfig() : null
  })
  ipcMain.on("devtools:toggle", event => {
    if (mayAsk(event, "devtools:toggle", askers)) void toggleDevTools()
  })
}

type AnyHandler = (
  ...args: unknown[]
) => ChannelAnswer<RequestChannel> | Promise<ChannelAnswer<RequestChannel>>

export function mayAsk({ sender, senderFrame }: Sender, channel: string, askers: Askers): boolean {
  const isSplash = channel === "splash:quit"
  const window = isSplash ? askers.splashWindow() : askers.mainWindow()
  // A frame inside the page is somebody else's page.
  if (!window || window.isDestroyed() || sender !== window.webContents || !senderFrame) return false
  return senderFrame.parent === null && (isSplash || askers.isOwnPage(senderFrame.url))
}
