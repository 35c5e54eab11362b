/** One place where a text changes. It leads back as well. */
export interface TextEdit {
  /** In bytes of the text before any of the edits that belong together. */
  readonly at: number
  readonly removed: string
  readonly added: string
}

/** Leaves out what both texts begin and end with. */
export function textEdit(at: number, removed: string, added: string): TextEdit {
  const most = Math.min(removed.length, added.length)
  let start = 0
  while (start < most && removed[start] === added[start]) start++
  let end = 0
  while (end < most - start && removed.at(-1 - end) === added.at(-1 - end)) end++
  // Some letters are two for JavaScript.
  if (start > 0 && isFirstHalf(removed, start - 1)) start--
  if (end > 0 && isFirstHalf(removed, removed.length - end - 1)) end--
  return {
    at: at + Buffer.byteLength(removed.slice(0, start)),
    removed: removed.slice(start, removed.length - end),
    added: added.slice(start, added.length - end),
  }
}

function isFirstHalf(text: string, place: number): boolean {
  return (text.charCodeAt(place) & 0xfc00) === 0xd800
}

/** The edits come in the order of the text. */
export function applyEdits(text: Buffer, edits: readonly TextEdit[]): Buffer {
  return Buffer.concat(editPieces([text], edits))
}

/** The same for a text in pieces, of which none is copied. */
export function editPieces(text: readonly Buffer[], edits: readonly TextEdit[]): Buffer[] {
  const pieces: Buffer[] = []
  let next = 0
  /** Where the next piece begins. */
  let start = 0
  let place = 0
  const goTo = (end: number, isKept: boolean) => {
    while (place < end && next < text.length) {
      const piece = text[next]!
      const pieceEnd = start + piece.length
      if (isKept) pieces.push(piece.subarray(place - start, end - start))
      place = Math.min(end, pieceEnd)
      if (place < pieceEnd) return
      start = pieceEnd
      next++
    }
  }
  for (const { at, removed, added } of edits) {
    goTo(at, true)
    pieces.push(Buffer.from(added))
    goTo(at + Buffer.byteLength(removed), false)
  }
  goTo(Number.POSITIVE_INFINITY, true)
  return pieces
}

/** Neighbours that are cut out may both want to take along the space between them. */
export function withoutOverlaps(edits: readonly TextEdit[]): TextEdit[] {
  let end = 0
  return edits.map(({ at, removed, added }) => {
    const bytes = Buffer.from(removed)
    const taken = Math.min(Math.max(end - at, 0), bytes.length)
    end = Math.max(end, at + bytes.length)
    return taken === 0
      ? { at, removed, added }
      : { at: at + taken, removed: bytes.toString("utf8", taken), added }
  })
}

/** The edits that lead from the new text to the old one. */
export function opposite(edits: readonly TextEdit[]): TextEdit[] {
  let shift = 0
  return edits.map(({ at, removed, added }) => {
    const edit = { at: at + shift, removed: added, added: removed }
    shift += Buffer.byteLength(added) - Buffer.byteLength(removed)
    return edit
  })
}

interface EditedRange {
  readonly start: number
  readonly end: number
  /** Counted from its start. */
  readonly inside: readonly TextEdit[]
}

/** Ranges of a text, in order and joined where an edit leads from one to the next, with the edits inside. */
export function rangesWith(
  edits: readonly TextEdit[],
  ranges: readonly { readonly start: number; readonly end: number }[],
): EditedRange[] {
  const edited = edits.map(edit => ({ start: edit.at, end: edit.at + Buffer.byteLength(edit.removed), edit }))
  const all = [...ranges.map(range => ({ ...range, edit: undefined })), ...edited]
  all.sort((one, other) => one.start - other.start || one.end - other.end)
  const joined: { start: number; end: number; inside: TextEdit[] }[] = []
  for (const { start, end, edit } of all) {
    let last = joined.at(-1)
    if (last && start <= last.end) last.end = Math.max(last.end, end)
    else {
      last = { start, end, inside: [] }
      joined.push(last)
    }
    if (edit) last.inside.push({ ...edit, at: edit.at - last.start })
  }
  return joined
}
