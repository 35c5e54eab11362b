import { type TextEdit, textEdit } from "./TextEdit.ts"

/** How a format writes comments that have lines of their own. */
export interface CommentStyle {
  readonly isComment: (line: string) => boolean
  /** Whether a line holds nothing but this name. */
  readonly names: (line: string) => boolean
}

/**
 * Where in the space before a block its own comments begin: those right above it, and one that only names it. All other
 * comments belong to nobody and stay when it is deleted. The first line of the space ends what stands before.
 */
export function ownCommentStart(space: string, { isComment, names }: CommentStyle): number {
  const lines = space.split("\n")
  let first = lines.length - 1
  while (first > 1 && isComment(lines[first - 1]!)) first--
  let title = first
  while (title > 1 && lines[title - 1]!.trim() === "") title--
  if (title > 1 && names(lines[title - 1]!)) first = title - 1
  return lines.slice(0, first).reduce((length, line) => length + line.length + 1, 0)
}

/** For texts with a letter for each byte: what else looks like a blank there is the second half of a letter such as "à". */
export function withoutSpaceBehind(text: string): string {
  return text.replace(/(?<![ \t\r\n])[ \t\r\n]+$/, "")
}

/** A comment on the same line belongs to what stands before it. */
export function withTrail(bytes: Buffer, end: number, isComment: CommentStyle["isComment"]): number {
  const lineFeed = bytes.indexOf(10, end)
  const rest = bytes.toString("utf8", end, lineFeed < 0 ? bytes.length : lineFeed).trimEnd()
  return isComment(rest) ? end + Buffer.byteLength(rest) : end
}

export interface TextRange {
  readonly start: number
  readonly end: number
}

/**
 * What goes with a block that is cut out: its comments and the blank lines above, or those below when nothing stands above. So
 * the space between its neighbours stays as it is between others.
 */
export function rangeWithComments(
  bytes: Buffer,
  { start, end }: TextRange,
  space: string,
  style: CommentStyle,
): TextRange {
  const isFirst = Buffer.byteLength(space) === start
  // Something else stands on the same line.
  if (!space.includes("\n") && !isFirst)
    return { start: start - /(?<![ \t])[ \t]*$/.exec(space)![0].length, end }
  const above = withoutSpaceBehind(space.slice(0, ownCommentStart(space, style)))
  const lineFeed = bytes.indexOf(10, end)
  const rest = bytes.toString("latin1", end, lineFeed < 0 ? bytes.length : lineFeed)
  const next = rest.search(/[^ \t\r]/)
  const lineAbove = above.slice(above.lastIndexOf("\n") + 1)
  // What follows on the same line would end up behind the comment of another one.
  if (next >= 0 && !style.isComment(rest) && style.isComment(lineAbove)) return { start, end: end + next }
  const from = start - Buffer.byteLength(space.slice(above.length))
  let to = end
  if (from === 0) while (to < bytes.length && bytes[to]! <= 32) to++
  return { start: from, end: to }
}

/** The space in front of a new block that comes behind another one, with the same kind of title. */
export function spaceLike(space: string, style: CommentStyle, titleLike: (title: string) => string): string {
  const start = ownCommentStart(space, style)
  const above = space.slice(withoutSpaceBehind(space.slice(0, start)).length, start)
  const lines = space.slice(start).split("\n")
  const title = lines.findIndex(line => style.names(line))
  const gap = above === "" ? "\n" : above
  if (title < 0) return gap + /(?<![ \t])[ \t]*$/.exec(space)![0]
  return (
    gap +
    [titleLike(lines[title]!), ...lines.slice(title + 1).filter(line => !style.isComment(line))].join("\n")
  )
}

/** The edit of a comment that only names the block at `start`, or something in it, when that is renamed. */
export function renameTitle(
  start: number,
  space: string,
  names: CommentStyle["names"],
  renamed: (title: string) => string,
): TextEdit[] {
  const lines = space.split("\n")
  const place = lines.findIndex((line, index) => index > 0 && names(line))
  if (place < 0) return []
  const title = lines[place]!
  return [textEdit(start - Buffer.byteLength(lines.slice(place).join("\n")), title, renamed(title))]
}
