import type { Steps } from "../timeSlices.ts"
import type { TextRange } from "./comments.ts"
import { NameScope } from "./NameScope.ts"

/** Where the statements of a Turtle text stand, and which prefixes hold there. */
export interface TurtleStatements {
  /** In bytes: from the subject up to behind the dot. Directives are none of them. */
  readonly starts: readonly number[]
  readonly ends: readonly number[]
  /** Each holds from its place on. */
  readonly scopes: readonly NameScope[]
  readonly directives: readonly TextRange[]
}

/** 1 = ends a name, 2 = begins something that may hold dots, 4 = opens brackets, 8 = closes them. */
const signs = new Uint8Array(256)
for (let code = 0; code <= 32; code++) signs[code] = 1
for (const sign of ",;{}>^!=@`|") signs[sign.charCodeAt(0)] = 1
for (const sign of "\"'<#") signs[sign.charCodeAt(0)] = 3
for (const sign of "[(") signs[sign.charCodeAt(0)] = 5
for (const sign of "])") signs[sign.charCodeAt(0)] = 9

/** What a search for the end of a statement has to look at. */
const stops = signs.map(sign => (sign > 1 ? 1 : 0))
for (const sign of ".\\") stops[sign.charCodeAt(0)] = 1

const [LINE, QUOTE, HASH, APOSTROPHE, DOT, COLON, LESS, GREATER, AT, BACKSLASH] = [
  10, 34, 35, 39, 46, 58, 60, 62, 64, 92,
] as const
const directive = /^(?:@(?:prefix|base)|(?:prefix|base)(?=[\s<]))/i
const statementsAtOnce = 2000

function endsWord(code: number | undefined): boolean {
  return code === undefined || (signs[code]! & 1) === 1
}

/** Finds the statements of a text that was read before, so that there is no fault in it. */
export function* findStatements(bytes: Buffer): Steps<TurtleStatements> {
  const starts: number[] = []
  const ends: number[] = []
  const scopes: NameScope[] = [new NameScope(() => bytes.includes("<file:///"))]
  const directives: TextRange[] = []
  let place = bytes[0] === 0xef ? 3 : 0
  for (;;) {
    place = skipSpace(bytes, place)
    if (place >= bytes.length) return { starts, ends, scopes, directives }
    if (mayBeDirective(bytes, place) && directive.test(bytes.toString("latin1", place, place + 8))) {
      const last = scopes.at(-1)!
      const scope = last.with(bytes, place)
      // Nearly all directives stand together.
      if (last.end > (ends.at(-1) ?? 0) || starts.length === 0) scopes.pop()
      scopes.push(scope)
      directives.push({ start: place, end: scope.end })
      place = scope.end
    } else {
      starts.push(place)
      place = endOfStatement(bytes, place)
      ends.push(place)
      if (starts.length % statementsAtOnce === 0) yield
    }
  }
}

function mayBeDirective(bytes: Buffer, place: number): boolean {
  if (bytes[place] === AT) return true
  const first = bytes[place]! | 32
  const second = bytes[place + 1]! | 32
  return (first === 98 && second === 97) || (first === 112 && second === 114)
}

/** Up to the next sign that is neither space nor comment. */
export function skipSpace(bytes: Buffer, start: number): number {
  let place = start
  for (; place < bytes.length; place++) {
    const code = bytes[place]!
    if (code === HASH) place = endOfLine(bytes, place)
    else if (code > 32) break
  }
  return Math.min(place, bytes.length)
}

function endOfLine(bytes: Buffer, start: number): number {
  const end = bytes.indexOf(LINE, start)
  return end < 0 ? bytes.length : end
}

function endOfStatement(bytes: Buffer, start: number): number {
  let depth = 0
  for (let place = start; ; ) {
    while (stops[bytes[place]!] === 0) place++
    const code = bytes[place]
    if (code === undefined) return bytes.length
    if (code === DOT) {
      if (depth === 0 && isEnd(bytes, place)) return place + 1
      place++
    } else if (code === BACKSLASH) place += 2
    else if (signs[code] === 3) place = endOfToken(bytes, place)
    else {
      depth += signs[code] === 5 ? 1 : -1
      place++
    }
  }
}

/** Dots also stand within names and numbers. */
function isEnd(bytes: Buffer, dot: number): boolean {
  let next = dot + 1
  while (bytes[next] === DOT) next++
  if (endsWord(bytes[next])) return true
  const isDigit = bytes[next]! >= 48 && bytes[next]! <= 57
  return !isDigit && endsWord(bytes[dot - 1])
}

/** Calls back with each name between two places, in brackets or with a prefix. */
export function eachName(
  bytes: Buffer,
  start: number,
  end: number,
  visit: (start: number, end: number) => void,
): void {
  for (let place = start; place < end; ) {
    const code = bytes[place]!
    if (signs[code] === 3) {
      const next = endOfToken(bytes, place)
      if (code === LESS) visit(place, next)
      place = next
    } else if (endsWord(code) || code === DOT) place++
    else {
      const next = endOfWord(bytes, place)
      if (bytes.subarray(place, next).includes(COLON)) visit(place, next)
      place = next
    }
  }
}

export function endOfWord(bytes: Buffer, start: number): number {
  let next = start
  while (!endsWord(bytes[next])) {
    if (bytes[next] === DOT && isEnd(bytes, next)) break
    next += bytes[next] === BACKSLASH ? 2 : 1
  }
  return Math.max(next, start + 1)
}

/** Passes a text in quotes, an IRI in brackets or a comment. */
export function endOfToken(bytes: Buffer, start: number): number {
  const code = bytes[start]!
  if (code === HASH) return endOfLine(bytes, start)
  if (code === LESS) {
    let end = start + 1
    while (end < bytes.length && bytes[end] !== GREATER) end++
    return end + 1
  }
  if (code !== QUOTE && code !== APOSTROPHE) return start + 1
  const isDouble = bytes[start + 1] === code
  const isLong = isDouble && bytes[start + 2] === code
  if (isDouble && !isLong) return start + 2
  let place = start + (isLong ? 3 : 1)
  for (;;) {
    while (place < bytes.length && bytes[place] !== code && bytes[place] !== BACKSLASH) place++
    if (place >= bytes.length) return bytes.length
    if (bytes[place] === BACKSLASH) place += 2
    else if (!isLong) return place + 1
    else if (bytes[place + 1] !== code || bytes[place + 2] !== code) place++
    else {
      // Up to two quotes may stand before the closing three.
      while (bytes[place + 3] === code) place++
      return place + 3
    }
  }
}
