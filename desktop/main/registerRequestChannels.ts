/*
 * Connects each channel to its handler and checks the sender before the handler runs. Awaited
 * requests are registered in one loop with ipcMain.handle; the synchronous and the one-way channel
 * are taken out first, since they need ipcMain.on.
 */
import { ipcMain } from "electron"
import type {
  ChannelAnswer,
  OneWayChannels,
  RequestChannel,
  RequestChannels,
  SynchronousChannels,
} from "../../protocol/requestChannels.ts"
import { type Askers, mayAsk } from "./mayAsk.ts"

/**
 * A handler takes its channel's arguments and may answer at once or with a promise.
 */
type Handlers<Channels> = {
  readonly [Channel in keyof Channels]: Channels[Channel] extends (...args: infer Arguments) => infer Answer
    ? (...args: Arguments) => Answer | Promise<Answer>
    : never
}

export type RequestHandlers = Handlers<RequestChannels> &
  Handlers<SynchronousChannels> &
  Handlers<OneWayChannels>

/** Registers every channel, before any window exists. */
export function registerRequestChannels(handlers: RequestHandlers, askers: Askers): void {
  const { "config:get-sync": readConfig, "devtools:toggle": toggleDevTools, ...requests } = handlers

  for (const [channel, handler] of Object.entries(requests) as [RequestChannel, AnyHandler][]) {
    ipcMain.handle(channel, (event, ...args) => {
      // Thrown in here, the error rejects the promise of the page that asked.
      if (!mayAsk(event, channel, askers)) throw new Error("This page may not ask the desktop application.")
      return handler(...args)
    })
  }
  ipcMain.on("config:get-sync", event => {
    // A synchronous sender waits until there is a value.
    event.returnValue = mayAsk(event, "config:get-sync", askers) ? readConfig() : null
  })
  ipcMain.on("devtools:toggle", event => {
    // A one-way sender waits for no answer, so a refusal stays silent.
    if (mayAsk(event, "devtools:toggle", askers)) void toggleDevTools()
  })
}

type AnyHandler = (
  ...args: unknown[]
) => ChannelAnswer<RequestChannel> | Promise<ChannelAnswer<RequestChannel>>
