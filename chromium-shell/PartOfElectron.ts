import { EventEmitter } from "node:events"

/**
 * The base of the shell's stand-ins for Electron's objects. Each implements only what the desktop process uses;
 * touching anything else throws with its name, so that a gap shows at once.
 */
export class PartOfElectron extends EventEmitter {}

/** Asked for by the language itself when an object is awaited or written as JSON. */
const askedByTheLanguage = new Set(["then", "toJSON"])

Object.setPrototypeOf(
  PartOfElectron.prototype,
  new Proxy(EventEmitter.prototype, {
    get(emitter, name, receiver) {
      if (typeof name === "symbol" || name in emitter || askedByTheLanguage.has(name)) {
        return Reflect.get(emitter, name, receiver)
      }
      throw new Error(`chromium-shell does not implement ${receiver.constructor.name}.${name}`)
    },
  }),
)

/** An event that a listener may hold back. */
export class PreventableEvent {
  defaultPrevented = false
  preventDefault(): void {
    this.defaultPrevented = true
  }
}
