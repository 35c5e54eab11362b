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
  const isFirst = space.length === start
  // Something else stands on the same line.
  if (!space.includes("\n") && !isFirst) return { start: start - /[ \t]*$/.exec(space)![0].length, end }
  const above = space.slice(0, ownCommentStart(space, style)).trimEnd()
  const from = start - space.length + above.length
  let to = end
  if (from === 0) while (to < bytes.length && bytes[to]! <= 32) to++
  return { start: from, end: to }
}

/** The space in front of a new block that comes behind another one, with the same kind of title. */
export function spaceLike(space: string, style: CommentStyle, titleLike: (title: string) => string): string {
  const start = ownCommentStart(space, style)
  const above = /\s*$/.exec(space.slice(0, start))![0]
  const lines = space.slice(start).split("\n")
  const title = lines.findIndex(line => style.names(line))
  const gap = above === "" ? "\n" : above
  if (title < 0) return gap + /[ \t]*$/.exec(space)![0]
  return (
    gap +
    [titleLike(lines[title]!), ...lines.slice(title + 1).filter(line => !style.isComment(line))].join("\n")
  )
}
