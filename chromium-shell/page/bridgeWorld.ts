import type * as Electron from "electron"
import type { FromPage, ToPage } from "../pageMessages.ts"
import { connectWorlds } from "./connectWorlds.ts"
import { drawDialog, drawNotification, removeDialog, showFolder } from "./drawDialog.ts"
import { putBack, takeOut } from "./takeOut.ts"

declare global {
  /** The shell's way from the bridge's world to its process; the page's world has none. */
  var chromiumShellSend: (message: string) => void
  var chromiumShellReceive: (message: ToPage | string, longTexts?: ArrayLike<Blob>) => Promise<void>
  var chromiumShellTake: (text: number) => Blob | undefined
  /** The next file of which the shell is to find out where it lies; then it calls the other. */
  var chromiumShellNextFile: () => File | undefined
  var chromiumShellFound: (file: File, path: string) => void
}

type Listener = (event: Electron.IpcRendererEvent, ...args: unknown[]) => void

/**
 * Runs in the bridge's world before the bridge script: gives it what it may import from "electron", and does for
 * the window what Electron's own program does.
 */
export function startBridgeWorld(secret: string, holdsWindow: boolean): (name: string) => unknown {
  const longTexts = new Map<number, Blob>()
  let lastText = 0
  globalThis.chromiumShellTake = id => {
    const text = longTexts.get(id)
    longTexts.delete(id)
    return text
  }
  const send = (message: FromPage) =>
    chromiumShellSend(
      takeOut(message, text => {
        longTexts.set(++lastText, new Blob([text]))
        return lastText
      }),
    )
  const worlds = connectWorlds(`${secret}-bridge`, `${secret}-page`)
  const listeners = new Map<string, Set<Listener>>()
  const requests = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>()
  let lastId = 0

  globalThis.chromiumShellReceive = async (message, files = []) => {
    if (typeof message !== "string") return receive(message)
    const texts = await Promise.all(Array.from(files, file => file.text()))
    receive(putBack(message, index => texts[index] ?? ""))
  }

  function receive(message: ToPage): void {
    switch (message.kind) {
      case "event":
        for (const listener of [...(listeners.get(message.channel) ?? [])]) {
          listener({} as Electron.IpcRendererEvent, ...message.args)
        }
        break
      case "answer": {
        const request = requests.get(message.id)
        requests.delete(message.id)
        if (message.error === undefined) request?.resolve(message.value)
        else request?.reject(new Error(message.error))
        break
      }
      case "dialog":
        drawDialog(message, {
          answer: answer => send({ kind: "dialog", id: message.id, answer }),
          openFolder: path => send({ kind: "folder", id: message.id, path }),
        })
        break
      case "folder":
        showFolder(message.id, message.content)
        break
      case "dialogEnded":
        removeDialog(message.id)
        break
      case "notification":
        drawNotification(message.title, message.body)
    }
  }

  /** The window waits for the answer, as Electron's does; the request never reaches a network. */
  function ask(question: unknown): string {
    const request = new XMLHttpRequest()
    request.open("POST", `http://chromium-shell.localhost/${secret}`, false)
    request.send(JSON.stringify(question))
    return request.responseText
  }

  window.addEventListener(
    "keydown",
    event => {
      // Only keys that can be a shortcut are worth the wait.
      if (!event.isTrusted || !(event.ctrlKey || event.metaKey || event.altKey || /^F\d/.test(event.key)))
        return
      const answer = ask({
        key: {
          type: "keyDown",
          key: event.key,
          code: event.code,
          isAutoRepeat: event.repeat,
          isComposing: event.isComposing,
          shift: event.shiftKey,
          control: event.ctrlKey,
          alt: event.altKey,
          meta: event.metaKey,
          location: event.location,
          modifiers: [],
        } satisfies Electron.Input,
      })
      if (answer !== "held back") return
      event.preventDefault()
      event.stopImmediatePropagation()
    },
    { capture: true },
  )

  // Chromium then asks before it closes the window, and the shell asks the application.
  if (holdsWindow) window.addEventListener("beforeunload", event => event.preventDefault())

  // Chromium hands addresses of other programs to the system by itself, without asking the shell.
  window.addEventListener("click", event => {
    const link = event.composedPath().find(element => element instanceof HTMLAnchorElement)
    if (event.defaultPrevented || !link?.href) return
    if (["http:", "https:", "blob:", "data:", "javascript:"].includes(link.protocol)) return
    event.preventDefault()
    send({ kind: "otherProgram", url: link.href, newWindow: link.target === "_blank" })
  })

  // Chromium tells only the shell where a file lies, and a page that asks cannot wait for that.
  const chosen: File[] = []
  const paths = new Map<string, string>()
  const signOf = ({ name, size, lastModified }: File) => `${lastModified} ${size} ${name}`
  globalThis.chromiumShellNextFile = () => chosen.shift()
  globalThis.chromiumShellFound = (file, path) => void paths.set(signOf(file), path)
  const findPaths = (files: FileList | null | undefined) => {
    if (!files?.length) return
    chosen.push(...files)
    send({ kind: "files" })
  }
  window.addEventListener("drop", event => findPaths(event.dataTransfer?.files), { capture: true })
  window.addEventListener(
    "change",
    ({ target }) => target instanceof HTMLInputElement && findPaths(target.files),
    { capture: true },
  )

  const ipcRenderer = {
    invoke: (channel: string, ...args: unknown[]) =>
      new Promise<unknown>((resolve, reject) => {
        const id = ++lastId
        requests.set(id, { resolve, reject })
        send({ kind: "request", id, channel, args })
      }),
    send: (channel: string, ...args: unknown[]) => send({ kind: "message", channel, args }),
    sendSync: (channel: string, ...args: unknown[]) => {
      const { value, error } = JSON.parse(ask({ channel, args }))
      if (error !== undefined) throw new Error(error)
      return value
    },
    on(channel: string, listener: Listener) {
      listeners.set(channel, (listeners.get(channel) ?? new Set()).add(listener))
      return ipcRenderer
    },
    removeListener(channel: string, listener: Listener) {
      listeners.get(channel)?.delete(listener)
      return ipcRenderer
    },
  }

  const electron = {
    contextBridge: { exposeInMainWorld: worlds.expose } satisfies Pick<
      Electron.ContextBridge,
      "exposeInMainWorld"
    >,
    ipcRenderer: ipcRenderer satisfies Pick<Electron.IpcRenderer, "invoke" | "send" | "sendSync">,
    webUtils: { getPathForFile: file => paths.get(signOf(file)) ?? "" } satisfies Pick<
      Electron.WebUtils,
      "getPathForFile"
    >,
  }

  return name => {
    if (name !== "electron") throw new Error(`A bridge script cannot load "${name}"`)
    return new Proxy(electron, {
      get(parts, part) {
        if (typeof part === "symbol" || part in parts || part === "__esModule")
          return Reflect.get(parts, part)
        throw new Error(`chromium-shell does not implement ${part} for bridge scripts`)
      },
    })
  }
}
