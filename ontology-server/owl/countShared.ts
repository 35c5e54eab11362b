/** So much may lie about unused before it is looked for. */
const enough = 100_000_000

let passed = 0

/**
 * Tells the engine of shared memory that has gone from thread to thread, because it does not count any: hundreds of megabytes that
 * nobody needs any more would wait until the rest of the heap has grown. Ordinary memory that is never written to costs nothing, and
 * makes it look in time.
 */
export function countShared(sent: object): void {
  passed += sharedSize(sent)
  if (passed < enough) return
  // By then whoever has asked keeps only what is needed.
  setTimeout(reserve, 3000, passed).unref()
  passed = 0
}

function reserve(size: number): void {
  try {
    void new ArrayBuffer(size)
  } catch {
    // Where there is no room for it, the engine has looked already.
  }
}

/** Bytes of shared memory in a message. */
export function sharedSize(value: unknown): number {
  if (ArrayBuffer.isView(value)) return value.buffer instanceof SharedArrayBuffer ? value.byteLength : 0
  // What is large stands in no list.
  if (typeof value !== "object" || value === null || Array.isArray(value)) return 0
  return Object.values(value).reduce((total: number, part) => total + sharedSize(part), 0)
}
