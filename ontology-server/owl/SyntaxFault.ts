import { Refusal } from "../Refusal.ts"

/** A text that cannot be read as an ontology or expression: says what is wrong and where, for the person who wrote it. */
export class SyntaxFault extends Refusal {
  readonly reason: string
  readonly line: number
  readonly column: number

  /** Line and column count from 1. */
  constructor(reason: string, line: number, column: number) {
    super("invalid", `${shortened(reason)} (line ${line}, column ${column})`)
    this.reason = reason
    this.line = line
    this.column = column
  }

  /** The place in a text that has been read. */
  positionIn(text: string): number {
    const before = text.split("\n", this.line - 1).map(line => line.length + 1)
    return before.reduce((sum, length) => sum + length, this.column - 1)
  }

  static at(text: string, position: number, reason: string): SyntaxFault {
    const { line, lineStart } = lineAt(text, "\n", position)
    return new SyntaxFault(reason, line, position - lineStart + 1)
  }

  /** The same for a text in UTF-8. */
  static inBytes(bytes: Buffer, position: number, reason: string): SyntaxFault {
    const { line, lineStart } = lineAt(bytes, 10, position)
    return new SyntaxFault(reason, line, bytes.toString("utf8", lineStart, position).length + 1)
  }
}

function lineAt<Sign>(
  text: { indexOf(sign: Sign, from?: number): number },
  lineFeed: Sign,
  position: number,
): { readonly line: number; readonly lineStart: number } {
  let line = 1
  let lineStart = 0
  for (let end = text.indexOf(lineFeed); end >= 0 && end < position; end = text.indexOf(lineFeed, end + 1)) {
    line++
    lineStart = end + 1
  }
  return { line, lineStart }
}

/** A piece of somebody's text for use in a message. */
export function quoted(text: string, longest = 40): string {
  const line = text.replace(/\s+/g, " ")
  return `“${line.length > longest ? `${line.slice(0, longest - 1)}…` : line}”`
}

/** The same for a name, which may have stood between single quotes. */
export function quotedName(text: string): string {
  const [, name] = /^'(.*)'$/s.exec(text) ?? []
  return name === undefined ? quoted(text) : quoted(name.replace(/\\(.)/g, "$1"), 100)
}

function shortened(reason: string): string {
  return reason.length > 140 ? `${reason.slice(0, 139)}…` : reason
}
