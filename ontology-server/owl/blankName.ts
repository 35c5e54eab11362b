import { hashOf } from "./TextTable.ts"

/** Below this depth two blank nodes count as the same; lists are as deep as they are long. */
export const deepestCompared = 40

/**
 * The name of a blank node that the text gives none. It comes from what the node says and where it stands, so an
 * unchanged text gives the same names again, and a node may be written without its name as long as this one fits.
 */
export function blankName(statements: readonly string[], parent: string): string {
  return `x${hashText(`${parent}\n${contentKey(statements)}`)}`
}

/** `_:x…` as made by `blankName`, with a number when several nodes are the same. */
export function isMadeName(name: string): boolean {
  return /^_:x[0-9a-f]{16}(?:-\d+)?$/.test(name)
}

/** Whether texts in all formats but XML, which knows no digit in front, can call a blank node so. */
export function isLabel(label: string): boolean {
  return /^[\p{L}\d_](?:[\p{L}\p{M}\d_.-]*[\p{L}\p{M}\d_-])?$/u.test(label)
}

/** The same label where that is so, else one made from it. */
export function writableLabel(label: string): string {
  return isLabel(label) ? label : `n${hashText(label)}`
}

export function contentKey(statements: readonly string[]): string {
  return hashText([...statements].sort().join("\n"))
}

/** 64 bits in hexadecimal digits. */
export function hashText(text: string): string {
  const half = (part: string) => (hashOf(part) >>> 0).toString(16).padStart(8, "0")
  return half(text) + half(`${text}\u0001${text.length}`)
}
