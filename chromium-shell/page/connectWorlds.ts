/**
 * The bridge script and the page run in worlds of their own: they share the window's events but no objects. This
 * carries calls between them. Functions and promises travel as references; everything else is copied.
 */
interface OtherWorld {
  /** Puts a value into the other world under a name of its window. */
  expose(name: string, value: unknown): void
}

/**
 * In a call, `id` is the number that the owning world gave the function, and `answer` is the
 * number under which the caller picks up the result.
 */
type Travelling =
  | { readonly kind: "call"; readonly id: number; readonly args: unknown; readonly answer: number }
  | ({ readonly kind: "answer" } & Outcome)
  | ({ readonly kind: "settle" } & Outcome)
  | { readonly kind: "expose"; readonly name: string; readonly value: unknown }

interface Outcome {
  readonly id: number
  readonly value?: unknown
  readonly error?: string
}

type AnyFunction = (...args: readonly unknown[]) => unknown

/**
 * The key that tells a reference from a plain record: a packed function travels as {
 * $chromiumShellReference: "function", id: 3 }.
 */
const mark = "$chromiumShellReference"

export function connectWorlds(own: string, other: string): OtherWorld {
  // The page may replace these later.
  const dispatch = window.dispatchEvent.bind(window)
  const TravellingEvent = CustomEvent
  // Holds on to each function that was sent, so that the other world can call it by number later.
  const functions = new Map<number, AnyFunction>()
  const numbers = new WeakMap<AnyFunction, number>()
  const promises = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>()
  const answers = new Map<number, { value?: unknown; error?: string }>()
  let lastId = 0

  const send = (detail: Travelling) => dispatch(new TravellingEvent(other, { detail }))

  window.addEventListener(own, event => {
    // Listeners added to the window later under the same name do not get the message.
    event.stopImmediatePropagation()
    const message = (event as CustomEvent<Travelling>).detail
    if (message.kind === "call") {
      try {
        const args = unpack(message.args) as readonly unknown[]
        // If the function returns a promise, its "settle" leaves in a later microtask. By then the
        // caller has unpacked the answer and registered the promise, so the result finds it.
        send({ kind: "answer", id: message.answer, value: pack(functions.get(message.id)?.(...args)) })
      } catch (error) {
        send({ kind: "answer", id: message.answer, error: textOf(error) })
      }
    } else if (message.kind === "answer") {
      answers.set(message.id, message)
    } else if (message.kind === "settle") {
      const promise = promises.get(message.id)
      promises.delete(message.id)
      if (message.error === undefined) promise?.resolve(unpack(message.value))
      else promise?.reject(new Error(message.error))
    } else {
      const value = unpack(message.value)
      // Without `writable` or `configurable`, scripts can neither reassign nor delete the name.
      Object.defineProperty(window, message.name, { value: freeze(value), enumerable: true })
    }
  })

  function call(id: number, args: readonly unknown[]): unknown {
    const answer = ++lastId
    send({ kind: "call", id, args: pack(args), answer })
    // dispatchEvent runs the other world's listener before it returns, so the answer already lies
    // here. That is what lets a call between worlds return a value directly. With no listener
    // there, nothing was stored and the call throws.
    const result = answers.get(answer)
    answers.delete(answer)
    if (!result) throw new Error("The other side did not answer")
    if (result.error !== undefined) throw new Error(result.error)
    return unpack(result.value)
  }

  function pack(value: unknown): unknown {
    if (typeof value === "function") {
      const callable = value as AnyFunction
      // A function sent twice keeps its first number; numbers come from the counter shared with
      // promises and answers.
      const id = numbers.get(callable) ?? ++lastId
      numbers.set(callable, id)
      functions.set(id, callable)
      return { [mark]: "function", id }
    }
    if (value instanceof Promise) {
      const id = ++lastId
      value.then(
        result => send({ kind: "settle", id, value: pack(result) }),
        error => send({ kind: "settle", id, error: textOf(error) }),
      )
      return { [mark]: "promise", id }
    }
    return copyWith(value, pack)
  }

  function unpack(value: unknown): unknown {
    if (typeof value === "object" && value !== null && mark in value && "id" in value) {
      const id = Number(value.id)
      if (value[mark] === "function") return (...args: readonly unknown[]) => call(id, args)
      return new Promise((resolve, reject) => promises.set(id, { resolve, reject }))
    }
    return copyWith(value, unpack)
  }

  return { expose: (name, value) => send({ kind: "expose", name, value: pack(value) }) }
}

/** Lists and plain records part by part; a file, a date or a buffer as it is. */
function copyWith(value: unknown, change: (part: unknown) => unknown): unknown {
  if (Array.isArray(value)) return value.map(change)
  if (typeof value !== "object" || value === null) return value
  const prototype = Object.getPrototypeOf(value)
  // Only a record without a prototype, or with one directly at the end of the chain, is copied. A
  // Date has Date.prototype and then Object.prototype above it, so it is returned unchanged.
  if (prototype !== null && Object.getPrototypeOf(prototype) !== null) return value
  return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, change(part)]))
}

/**
 * Goes into objects and lists, parts first; a function is frozen itself, but its properties are
 * not visited.
 */
function freeze(value: unknown): unknown {
  if (typeof value === "object" && value !== null) for (const part of Object.values(value)) freeze(part)
  return Object.freeze(value)
}

/**
 * Only the message crosses over; the receiver builds a new Error from it, without the original
 * class or stack.
 */
function textOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}
