/** A statement, frame, element or stanza of a source text, which may hold half-typed others. */
export interface SourceStatement {
  readonly start: number
  /** Behind its last character. */
  readonly end: number
  /** It belongs to the head, above which nothing else may stand. */
  readonly isHead: boolean
}

type FindStatements = (text: string) => readonly SourceStatement[]

const quoted = String.raw`"""[\s\S]*?"""|'''[\s\S]*?'''|"(?:[^"\\\n]|\\.)*"|'(?:[^'\\\n]|\\.)*'`
const iri = String.raw`<[^<>"{}|^${"`"}\\\s]*>`

/** A statement ends with a dot that is no part of a name or number. */
const inTurtle: FindStatements = text => {
  const tokens = new RegExp(String.raw`#.*|${iri}|${quoted}|\.(?=\s|$|#)|[^\s#<"'.]+|\S`, "g")
  const found: SourceStatement[] = []
  let start = -1
  let first = ""
  for (const { 0: token, index } of text.matchAll(tokens)) {
    if (token.startsWith("#")) continue
    if (start < 0) {
      start = index
      first = token
    }
    const isHead = /^(?:@prefix|@base|prefix|base)$/i.test(first)
    // The other way of writing a prefix has no dot.
    const isDone = token === "." || (isHead && !first.startsWith("@") && /^<.*>$/.test(token))
    if (!isDone) continue
    found.push({ start, end: index + token.length, isHead })
    start = -1
  }
  return found
}

/** The elements right below the root. */
const inXml: FindStatements = text => {
  const tokens =
    /<!--[\s\S]*?-->|<!\[CDATA\[[\s\S]*?\]\]>|<\?[\s\S]*?\?>|<!DOCTYPE[^[>]*(?:\[[\s\S]*?\]\s*)?>|<\/?[^\s/<>!?][^<>"']*(?:(?:"[^"]*"|'[^']*')[^<>"']*)*>/g
  const found: SourceStatement[] = []
  let depth = 0
  let start = 0
  for (const { 0: token, index } of text.matchAll(tokens)) {
    if (/^<[!?]/.test(token)) continue
    const isClosing = token.startsWith("</")
    const isWhole = token.endsWith("/>")
    if (!isClosing && depth === 1) start = index
    if (isClosing) depth--
    else if (!isWhole) depth++
    if (depth === 1 && (isClosing || isWhole)) {
      const isHead = /^<(?:Prefix|Import|Annotation)\b/.test(text.slice(start, start + 12))
      found.push({ start, end: index + token.length, isHead })
    }
  }
  return found
}

const frame =
  /^(?:Prefix|Ontology|Class|Individual|ObjectProperty|DataProperty|AnnotationProperty|Datatype|EquivalentClasses|DisjointClasses|EquivalentProperties|DisjointProperties|SameIndividual|DifferentIndividuals|Rule):/

/** A frame goes on until the next one begins. */
const inManchester: FindStatements = text => {
  const tokens = new RegExp(String.raw`#.*|${iri}|${quoted}|[A-Za-z]+:|[^\s#<"']+|\S`, "g")
  const found: { start: number; end: number; isHead: boolean }[] = []
  for (const { 0: token, index } of text.matchAll(tokens)) {
    if (token.startsWith("#")) continue
    const last = found.at(-1)
    const isAtLineStart = text.slice(text.lastIndexOf("\n", index) + 1, index).trim() === ""
    if (frame.test(token) && isAtLineStart)
      found.push({ start: index, end: index + token.length, isHead: /^(?:Prefix|Ontology):/.test(token) })
    else if (last) last.end = index + token.length
  }
  return found
}

/** What stands right inside "Ontology( … )", and the prefixes before it. */
const inFunctional: FindStatements = text => {
  const tokens = new RegExp(String.raw`#.*|${iri}|${quoted}|[()]|[^\s#<"'()]+|\S`, "g")
  const found: SourceStatement[] = []
  let depth = 0
  let start = -1
  let word = { text: "", index: 0 }
  let inOntology = 0
  for (const { 0: token, index } of text.matchAll(tokens)) {
    if (token.startsWith("#")) continue
    if (token === "(") {
      if (depth === 0 && word.text === "Ontology") inOntology = 1
      else if (depth === inOntology) start = word.index
      depth++
    } else if (token === ")") {
      depth--
      if (depth === inOntology && start >= 0) {
        const isHead = depth === 0 || /^(?:Import|Annotation)\(/.test(text.slice(start, start + 11))
        found.push({ start, end: index + 1, isHead })
        start = -1
      }
    } else {
      if (inOntology === 1 && depth === 1 && found.every(({ isHead }) => isHead) && token.startsWith("<"))
        found.push({ start: index, end: index + token.length, isHead: true })
      word = { text: token, index }
    }
  }
  return found
}

/** Stanzas are told apart by their headings; what stands above the first is the head. */
const inObo: FindStatements = text => {
  const starts = [...text.matchAll(/^\[\w+\]/gm)].map(({ index }) => index)
  const bounds = starts[0] === 0 ? starts : [0, ...starts]
  return bounds.map((start, index) => ({
    start,
    end: start + text.slice(start, bounds[index + 1]).trimEnd().length,
    isHead: start !== starts[0] && index === 0,
  }))
}

/** JSON-LD has nodes instead of lines. */
export const statementFinders = {
  turtle: inTurtle,
  ntriples: inTurtle,
  rdfxml: inXml,
  owlxml: inXml,
  manchester: inManchester,
  functional: inFunctional,
  obo: inObo,
} satisfies Record<string, FindStatements>

export type StatementFormat = keyof typeof statementFinders
