const [ZERO, NINE, LAST_OF_ASCII, BEFORE_LETTERS] = [48, 57, 127, 96] as const
/** No two names differ only behind that. */
const longestKey = 1_000

/** Letters that are no other letter with an accent, and stand where people look for them all the same. */
const plainLetters = new Map(
  Object.entries({ ß: "ss", æ: "ae", œ: "oe", ø: "o", ł: "l", đ: "d" }).map(([letter, plain]) => [
    letter.charCodeAt(0),
    codesOf(plain),
  ]),
)

/**
 * Texts stand in the order in which people read when these keys are compared letter by letter: without regard to case and accents,
 * and "Race 2" before "Race 10". So tens of thousands are in order as fast as plain texts.
 */
export function sortKeyOf(text: string): string {
  const key = text.slice(0, longestKey).toLowerCase()
  let at = 0
  while (at < key.length && isPlain(key.charCodeAt(at))) at++
  if (at === key.length) return key
  // A text that is put together of parts takes much longer to compare.
  const codes: number[] = []
  for (let index = 0; index < at; index++) codes.push(key.charCodeAt(index))
  while (at < key.length) {
    const code = key.charCodeAt(at)
    if (isDigit(code)) {
      while (key.charCodeAt(at) === ZERO && isDigit(key.charCodeAt(at + 1))) at++
      let end = at + 1
      while (isDigit(key.charCodeAt(end))) end++
      // The longer number is the larger one.
      codes.push(Math.min(ZERO + end - at, BEFORE_LETTERS))
      for (; at < end; at++) codes.push(key.charCodeAt(at))
    } else {
      if (isPlain(code)) codes.push(code)
      else for (const plain of withoutAccent(code)) codes.push(plain)
      at++
    }
  }
  return String.fromCharCode(...codes)
}

function isDigit(code: number): boolean {
  return code >= ZERO && code <= NINE
}

function isPlain(code: number): boolean {
  return code <= LAST_OF_ASCII && !isDigit(code)
}

function withoutAccent(code: number): readonly number[] {
  const known = plainLetters.get(code)
  if (known) return known
  const plain = codesOf(
    String.fromCharCode(code)
      .normalize("NFD")
      .replace(/[\u0300-\u036f]+/g, ""),
  )
  plainLetters.set(code, plain)
  return plain
}

function codesOf(text: string): readonly number[] {
  return Array.from({ length: text.length }, (_, place) => text.charCodeAt(place))
}

/** For short lists. */
export function compareAsRead(one: string, other: string): number {
  const [first, second] = [sortKeyOf(one), sortKeyOf(other)]
  return first < second ? -1 : first > second ? 1 : 0
}
