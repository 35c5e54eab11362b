/*
 * Passes what a page sends to the application's code and hands back an Answer with either a value
 * or an error text. answer() waits for the one handler of a channel; deliver() runs the channel's
 * listeners as ordinary events and is finished when they return. Neither throws to its caller when
 * that code fails.
 */
import type * as Electron from "electron"
import { PartOfElectron, PreventableEvent } from "./PartOfElectron.ts"
import type { WebContents } from "./WebContents.ts"

type Handler = Parameters<Electron.IpcMain["handle"]>[1]

interface Answer {
  readonly value?: unknown
  readonly error?: string
}

class ChannelEvent extends PreventableEvent {
  returnValue: unknown
  readonly sender: WebContents
  readonly senderFrame: WebContents["mainFrame"]
  constructor(sender: WebContents) {
    super()
    this.sender = sender
    this.senderFrame = sender.mainFrame
  }
}

class IpcMain extends PartOfElectron implements Pick<Electron.IpcMain, "handle" | "removeHandler"> {
  private readonly handlers = new Map<string, Handler>()

  handle(channel: string, handler: Handler): void {
    if (this.handlers.has(channel)) throw new Error(`Attempted to register a second handler for '${channel}'`)
    this.handlers.set(channel, handler)
  }

  removeHandler(channel: string): void {
    this.handlers.delete(channel)
  }

  /** The answer to a page's request; a failure reads as Electron words it. */
  async answer(sender: WebContents, channel: string, args: readonly unknown[]): Promise<Answer> {
    const handler = this.handlers.get(channel)
    try {
      // Thrown inside the try so that the page gets it like a handler's own failure. On "save",
      // new Error("full") reads "Error invoking remote method 'save': Error: full".
      if (!handler) throw new Error(`No handler registered for '${channel}'`)
      const event = new ChannelEvent(sender) as unknown as Electron.IpcMainInvokeEvent
      return { value: await handler(event, ...args) }
    } catch (error) {
      return { error: `Error invoking remote method '${channel}': ${error}` }
    }
  }

  /** A message to the listeners of its channel; the sender of a synchronous one waits for the value. */
  deliver(sender: WebContents, channel: string, args: readonly unknown[]): Answer {
    const event = new ChannelEvent(sender)
    try {
      // emit() runs the listeners before it returns, so a returnValue set after an await comes too
      // late. One that throws keeps the later ones from running.
      this.emit(channel, event, ...args)
      return { value: event.returnValue }
    } catch (error) {
      return { error: String(error) }
    }
  }
}

export const ipcMain = new IpcMain()
