/** Some lines of an ontology's text that are about one thing, such as a class, with the blank lines above them. */
export interface SourceBlock {
  readonly start: number
  readonly lines: readonly string[]
}

/** Where texts without blank lines tell of the next entity; in what is said of one there may be others, further to the right. */
const namingLine = /^(\s*)(?:<[\w:.-]+\s[^>]*\brdf:(?:about|ID)=|"@id":)/

/** Each statement on a line of its own. */
const statement = /^(<[^>]*>|_:\S+) <[^>]*> .*\.$/

/** In the formats that people edit as text, blank lines stand between entities; inside them only before indented lines. */
export function blocksOf(lines: readonly string[]): readonly SourceBlock[] {
  let outermost = Number.POSITIVE_INFINITY
  const indents = lines.map(line => {
    const indent = namingLine.exec(line)?.[1]?.length ?? -1
    if (indent >= 0) outermost = Math.min(outermost, indent)
    return indent
  })
  const starts: number[] = []
  const firstLine = lines.find(line => line.trim() !== "") ?? ""
  const beginning = /^\s*<(?:[?!]|rdf:RDF|Ontology)/.test(firstLine) ? /^\s*<[!\w]/ : /^\S/
  /** The first of the blank lines above. */
  let gap = 0
  let subject: string | undefined
  /** Between the quotes of a text of several lines. */
  let isInText = false
  for (const [index, line] of lines.entries()) {
    if (line.trim() === "") continue
    const wasInText = isInText
    if (line.includes('"""') && line.split('"""').length % 2 === 0) isInText = !isInText
    const isNext = gap < index && beginning.test(line)
    // The end of the whole text stays behind what is added there.
    const isEnd = outermost !== 0 && /^(?:<\/|\))/.test(line)
    const former = subject
    subject = statement.exec(line)?.[1]
    const isStart = indents[index] === outermost || isNext || isEnd || subject !== former
    if (starts.length === 0 || (isStart && !wasInText)) starts.push(gap)
    gap = index + 1
  }
  if (gap < lines.length) starts.push(gap)
  return starts.map((start, index) => ({ start, lines: lines.slice(start, starts[index + 1]) }))
}

const names = [
  // What is noted on an axiom stands apart from it.
  /\bannotatedSource(?:\s+rdf:resource="|\s+<?)([^\s<>";]+)/,
  /\b(?:rdf:about|rdf:ID|rdf:nodeID|IRI|abbreviatedIRI)="([^"]+)"/,
  /"@id": *"([^"]+)"/,
  /^(?:id|(?!Prefix)[A-Z][A-Za-z]+): *(\S+)/m,
  /^Declaration\(\w+\((\S+?)\)/m,
  /^\w+Assertion\(\S+ ([^\s()]+)/m,
  /^\w+\(([^\s()]+)[\s)]/m,
  /^([^\s#@[<{]\S*[^\s:]|<[^>\s]+>)\s/m,
]

/** What a block is about, as the text calls it; empty when it does not say. */
export function nameIn({ lines }: SourceBlock): string {
  const text = lines.join("\n")
  for (const name of names) {
    const found = name.exec(text)?.[1]
    if (found) return found
  }
  return ""
}

const label =
  /(?:<rdfs:label[^>]*|#label"\/>[\s\S]*?<Literal[^>]*)>([^<]+)|^name: (.+)|\b(?:rdfs:|#)label[">]?[^"]*"([^"]+)"/m

/** What people know it by: its label, else the end of its name. */
export function titleIn(block: SourceBlock): string {
  const [, ...found] = label.exec(block.lines.join("\n")) ?? []
  return found.find(text => text !== undefined) ?? nameIn(block).replace(/^(?:.*[#/:](?=.)|<)|>$/g, "")
}
