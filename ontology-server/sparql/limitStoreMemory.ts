const pageSize = 64 * 1024
const mostPages = 65_536
const memorySection = 5

const { Module } = WebAssembly

/**
 * Gives WebAssembly that is loaded in this thread from now on so many bytes of memory at most. It may take 4 GB otherwise, and a query
 * with a forgotten join does. Whatever passes the limit ends with a `WebAssembly.RuntimeError`.
 */
export function limitStoreMemory(most: number): void {
  const pages = Math.min(Math.ceil(most / pageSize), mostPages)
  WebAssembly.Module = class extends Module {
    constructor(program: AllowSharedBufferSource) {
      super(withLimit(program as Uint8Array, pages))
    }
  }
}

/** The sections of a program follow eight bytes, each with its kind and its length before it. */
function withLimit(program: Uint8Array, pages: number): Buffer<ArrayBuffer> {
  let place = 8
  const number = () => {
    let value = 0
    for (let factor = 1; ; factor *= 128) {
      const byte = program[place++]!
      value += (byte % 128) * factor
      if (byte < 128) return value
    }
  }
  for (;;) {
    const start = place
    const kind = program[place++]
    const length = number()
    const end = place + length
    if (kind === memorySection) {
      place += 2 // One memory, without a limit so far.
      const section = [1, 1, ...written(number()), ...written(pages)]
      const limited = Uint8Array.of(memorySection, section.length, ...section)
      return Buffer.concat([program.subarray(0, start), limited, program.subarray(end)])
    }
    place = end
  }
}

function written(value: number): number[] {
  return value < 128 ? [value] : [(value % 128) + 128, ...written(Math.floor(value / 128))]
}
