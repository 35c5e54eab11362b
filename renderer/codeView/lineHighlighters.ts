/*
 * Turns one line of ontology source into escaped HTML with coloured tokens and links for DOIs. The
 * table at the end picks a function by format, and all but the JSON-LD one hand `highlightLine`
 * the line with a list of rules. The rules run in order over the text; what one paints or links is
 * stored and leaves a single private-use character behind, so later rules cannot match inside it.
 * At the end the remaining text is escaped and the stored markup put back. A rule's place in its
 * list therefore matters. No state passes from one line to the next.
 */
import { doiUrl } from "../citations/doi.ts"
import type { CodeFormat } from "./codeFormats.ts"
import { escapeHtml } from "./escapeHtml.ts"

/** What a token is; `codeView.css` gives each its colour. */
type Token =
  | "comment"
  | "keyword"
  | "directive"
  | "name"
  | "string"
  | "language"
  | "prefix"
  | "local"
  | "punctuation"
  | "bracket"
  | "doi-property"

/**
 * Both methods return the one character that stands for the stored markup, not the markup itself.
 * A rule must build its result from these and plain text, since any tag it wrote itself would be
 * escaped at the end.
 */
interface Brush {
  /** Colours a part of the line, which later rules then see as one unknown character. */
  paint(token: Token, text: string): string
  /** A link to the DOI's page; `text` makes what it reads from its address. */
  link(doi: string, text?: (address: string) => string): string
}

/** What to look for, and how a match is shown; what the rule does not paint stays open to the rules after it. */
type Rule = readonly [pattern: RegExp, show: (brush: Brush, ...match: string[]) => string]

interface Highlighting {
  /** What a line that is nothing but a comment begins with. */
  readonly comment?: string
  /**
   * Applied in this order, each to the text that the one before has left. The patterns need the
   * `g` flag, or just the first match on a line would be shown.
   */
  readonly rules: readonly Rule[]
}

/** One character for each painted part; those that stand in the text itself are painted first. */
const firstPart = 0xf0000
const partCharacters = /[\u{F0000}-\u{10FFFF}]/gu

/** Beyond this no reader looks for colours, and the patterns would take long. */
const longestLine = 10_000

/**
 * A blank or overlong line is escaped and gets no colours. A line that begins with the comment
 * sign, after any indentation, becomes one comment span without running the rules.
 */
function highlightLine(line: string, { comment, rules }: Highlighting): string {
  if (line.trim() === "" || line.length > longestLine) return escapeHtml(line)
  if (comment !== undefined && line.trimStart().startsWith(comment)) return span("comment", escapeHtml(line))
  const parts: string[] = []
  // `push` returns the new length, so the first part gets U+F0000, the second U+F0001, and the
  // distance from `firstPart` is the index in `parts`.
  const setAside = (html: string) => String.fromCodePoint(firstPart + parts.push(html) - 1)
  // Makes a single pass and does not look into what it inserts. That is why `paint` restores its
  // text before storing it: in Turtle, "see <b>" in quotes already holds a painted IRI when the
  // string rule takes the whole.
  const restore = (html: string) =>
    html.replace(partCharacters, part => parts[part.codePointAt(0)! - firstPart]!)
  const brush: Brush = {
    paint: (token, text) => setAside(span(token, restore(escapeHtml(text)))),
    link(doi, text = address => address) {
      const address = doiUrl(doi)
      const shown = escapeHtml(address)
      return setAside(
        `<a class="doi-link" href="${shown}" target="_blank" rel="noopener noreferrer" title="Click to open DOI: ${shown}">${escapeHtml(text(address))}</a>`,
      )
    },
  }
  // The initial value sets aside private-use characters of the line itself; otherwise `restore`
  // would take them for indexes into `parts`. `show` receives the whole match first, then the
  // groups, then the offset and the text that `replace` adds.
  const open = rules.reduce(
    (text, [pattern, show]) => text.replace(pattern, (...match) => show(brush, ...match)),
    line.replace(partCharacters, setAside),
  )
  // Escaping comes first, so that it reaches the open text but not the stored markup.
  return restore(escapeHtml(open))
}

/**
 * `html` must be escaped already; nothing is escaped here.
 */
function span(token: Token, html: string): string {
  return `<span class="token-${token}">${html}</span>`
}

const all =
  (token: Token): Rule[1] =>
  (brush, match) =>
    brush.paint(token, match)
/**
 * The quotes become part of the link's text, while its target stays the bare address.
 */
const quoted = (address: string) => `"${address}"`
const quotedWithScheme = (address: string) => `"doi:${address}"`

/** A DOI that is empty once its decoration is gone has no address: the text stays as it is. */
const ifDoi =
  (group: number, show: Rule[1]): Rule[1] =>
  (brush, ...match) =>
    doiUrl(match[group] ?? "") === "" ? match[0]! : show(brush, ...match)

/**
 * Pieces of pattern source for `new RegExp`, hence the doubled backslashes.
 */
const name = "[A-Za-z_][\\w-]*"
/**
 * A backslash takes the next character with it, so an escaped quote does not end the string.
 */
const string = '"(?:[^"\\\\]|\\\\.)*"'

const xmlDeclaration: Rule = [/<\?xml[^?]*\?>/g, all("keyword")]
/**
 * Matches a comment that opens and closes on the same line; the lazy `.*?` keeps two comments on a
 * line apart.
 */
const xmlComment: Rule = [/<!--.*?-->/g, all("comment")]
/**
 * The equals sign stays open because `attributeName`, which runs later, recognises a name by it.
 */
const attributeValue: Rule = [
  /(=)("[^"]*")/g,
  (brush, _, equals, value) => equals + brush.paint("string", value),
]
/**
 * Has to run before `plainTag`, which would take the prefix for the tag's name. Afterwards a
 * painted character follows the "<", so `plainTag` passes over it: `<owl:Class` keeps "owl" as
 * keyword and "Class" as name.
 */
const prefixedTag: Rule = [
  new RegExp(`(</?)(${name}):(${name})`, "g"),
  (brush, _, opening, prefix, local) =>
    `${opening}${brush.paint("keyword", prefix)}:${brush.paint("name", local)}`,
]
const plainTag: Rule = [
  new RegExp(`(</?)(${name})`, "g"),
  (brush, _, opening, tag) => opening + brush.paint("name", tag),
]
const attributeName: Rule = [
  new RegExp(`(\\s)(${name}(?::${name})?)(?==)`, "g"),
  (brush, _, blank, attribute) => blank + brush.paint("prefix", attribute),
]
const tagEnd: Rule = [/\/?>/g, all("bracket")]

const iri: Rule = [/<[^>]+>/g, all("name")]
/**
 * Has to run before `plainString`, which would paint the quotes and leave the language tag without
 * a colour.
 */
const taggedString: Rule = [
  new RegExp(`(${string})(@[a-z]{2}(?:-[A-Z]{2})?)\\b`, "gs"),
  (brush, _, text, language) => brush.paint("string", text) + brush.paint("language", language),
]
const plainString: Rule = [new RegExp(string, "gs"), all("string")]
/** Behind something else on the line. */
const lastComment = (sign: string): Rule => [new RegExp(`\\s${sign}.*$`, "g"), all("comment")]
const datatypeMark: Rule = [/\^\^/g, all("punctuation")]

const prefixedName = (brush: Brush, prefix: string, local: string) =>
  `${brush.paint("prefix", prefix)}:${brush.paint("local", local)}`
const turtleDoi: Rule = [
  /bibo:doi\s+"([^"]+)"/gi,
  ifDoi(1, (brush, _, doi) => `${prefixedName(brush, "bibo", "doi")} ${brush.link(doi, quoted)}`),
]
const turtleIdentifier = (text: (address: string) => string): Rule => [
  /dc:identifier\s+"doi:([^"]+)"/gi,
  ifDoi(1, (brush, _, doi) => `${prefixedName(brush, "dc", "identifier")} ${brush.link(doi, text)}`),
]

/**
 * Strings are painted before `lastComment`, so " #" inside a literal starts no comment. Prefixed
 * names come before the keywords, so the "a" in `ex:a` is not taken for the keyword, and
 * punctuation comes last, when dots within IRIs and strings are already hidden.
 */
const turtle: Highlighting = {
  comment: "#",
  rules: [
    [/@(?:prefix|base)(?=\s)/g, all("directive")],
    iri,
    taggedString,
    turtleDoi,
    turtleIdentifier(quoted),
    plainString,
    lastComment("#"),
    datatypeMark,
    [
      new RegExp(`\\b(${name}):(${name})\\b`, "g"),
      (brush, _, prefix, local) => prefixedName(brush, prefix, local),
    ],
    [/\b(?:a|true|false)\b/g, all("keyword")],
    [/[;.,[\]()]/g, all("punctuation")],
  ],
}

/** A tag of the two elements that hold DOIs, written as it is shown. */
function doiTag(brush: Brush, opening: "<" | "</", prefix: string, local: string, attributes = ""): string {
  const tag = `${brush.paint("bracket", opening)}${brush.paint("keyword", prefix)}:${brush.paint("name", local)}`
  return tag + attributes + brush.paint("bracket", ">")
}

/**
 * Without a `comment` sign, tags behind a closed comment are still coloured. The attributes of a
 * `bibo:doi` element are handed back open for the attribute rules below. In `bibo:doi="…"` the
 * quotes stay open too, so `attributeValue` paints them as a string around the finished link.
 */
const rdfXml: Highlighting = {
  rules: [
    xmlDeclaration,
    xmlComment,
    [
      /<bibo:doi(\s[^>]*)?>([^<]+)<\/bibo:doi>/gi,
      ifDoi(
        2,
        (brush, _, attributes, doi) =>
          doiTag(brush, "<", "bibo", "doi", attributes) +
          brush.link(doi) +
          doiTag(brush, "</", "bibo", "doi"),
      ),
    ],
    [
      /<dc:identifier>doi:([^<]+)<\/dc:identifier>/gi,
      ifDoi(
        1,
        (brush, _, doi) =>
          doiTag(brush, "<", "dc", "identifier") +
          brush.paint("string", "doi:") +
          brush.link(doi) +
          doiTag(brush, "</", "dc", "identifier"),
      ),
    ],
    [
      /(bibo:doi)="([^"]+)"/gi,
      ifDoi(2, (brush, _, attribute, doi) => `${brush.paint("prefix", attribute)}="${brush.link(doi)}"`),
    ],
    attributeValue,
    prefixedTag,
    plainTag,
    attributeName,
    tagEnd,
  ],
}

/**
 * A literal's property is not part of the match, so its text must look like a DOI: "10.1000/182"
 * is linked, "Version 2" is not. The opening tag stays open for the later rules. The annotation
 * property rule needs the quoted IRI, so it stands before `attributeValue`.
 */
const owlXml: Highlighting = {
  comment: "<!--",
  rules: [
    [
      /(<Literal(?:\s[^>]*)?)>(doi:)?(\d+\.\d+\/[^<]*)(<\/Literal>)/gi,
      ifDoi(
        3,
        (brush, _, opening, scheme, doi, closing) =>
          opening +
          brush.paint("bracket", ">") +
          (scheme ? brush.paint("string", scheme) : "") +
          brush.link(doi) +
          brush.paint("bracket", closing),
      ),
    ],
    [/<AnnotationProperty\s+IRI="[^"]*(?:bibo\/doi|identifier)[^"]*"\s*\/>/gi, all("doi-property")],
    xmlDeclaration,
    xmlComment,
    attributeValue,
    [
      new RegExp(`(</?)(${name})`, "g"),
      (brush, _, opening, tag) => brush.paint("bracket", opening!) + brush.paint("name", tag),
    ],
    [
      new RegExp(`(\\s)(${name})(?==)`, "g"),
      (brush, _, blank, attribute) => blank + brush.paint("prefix", attribute),
    ],
    tagEnd,
  ],
}

/**
 * The DOI triples are matched by their angle brackets and quotes, so they must come before `iri`
 * and `plainString`, which would hide both.
 */
const nTriples: Highlighting = {
  comment: "#",
  rules: [
    [
      /(bibo:doi)\s+"([^"]+)"/gi,
      ifDoi(2, (brush, _, predicate, doi) => `${brush.paint("name", predicate)} ${brush.link(doi, quoted)}`),
    ],
    [
      /(dc:identifier)\s+"doi:([^"]+)"/gi,
      ifDoi(
        2,
        (brush, _, predicate, doi) =>
          `${brush.paint("name", predicate)} ${brush.link(doi, quotedWithScheme)}`,
      ),
    ],
    [/(<[^>]+>)\s+(<[^>]*bibo\/doi>)\s+"([^"]+)"/g, ifDoi(3, doiTriple(quoted))],
    [/(<[^>]+>)\s+(<[^>]*\/identifier>)\s+"doi:([^"]+)"/g, ifDoi(3, doiTriple(quotedWithScheme))],
    iri,
    taggedString,
    plainString,
    lastComment("#"),
    datatypeMark,
    [/\s+\.\s*$/g, all("punctuation")],
  ],
}

/**
 * Expects subject, predicate and DOI as groups 1 to 3. It must stay a hoisted function, because
 * the rules above call it while the module loads.
 */
function doiTriple(text: (address: string) => string): Rule[1] {
  return (brush, _, subject, predicate, doi) =>
    `${brush.paint("name", subject)} ${brush.paint("name", predicate)} ${brush.link(doi, text)}`
}

/**
 * In an `AnnotationAssertion` the subject stands between property and value, so it has rules of
 * its own; `turtleDoi` and `turtleIdentifier` match where the value follows the property directly.
 */
const owl: Highlighting = {
  rules: [
    xmlDeclaration,
    xmlComment,
    [/<!DOCTYPE[^>]*>/g, all("keyword")],
    [
      /AnnotationAssertion\((<[^>]*bibo\/doi>|bibo:doi)\s+(<[^>]+>|[^\s"<>]+)\s+"([^"]+)"\)/gi,
      ifDoi(
        3,
        doiAssertion((brush, doi) => brush.link(doi, quoted)),
      ),
    ],
    [
      /AnnotationAssertion\((<[^>]*\/identifier>|dc:identifier)\s+(<[^>]+>|[^\s"<>]+)\s+"doi:([^"]+)"\)/gi,
      ifDoi(
        3,
        doiAssertion(
          (brush, doi) => brush.paint("string", '"doi:') + brush.link(doi) + brush.paint("string", '"'),
        ),
      ),
    ],
    turtleDoi,
    turtleIdentifier(quotedWithScheme),
    attributeValue,
    prefixedTag,
    plainTag,
    attributeName,
    tagEnd,
  ],
}

/**
 * Expects the property in group 1, the subject in group 2 and the DOI in group 3; `value` decides
 * how much of the literal belongs to the link.
 */
function doiAssertion(value: (brush: Brush, doi: string) => string): Rule[1] {
  return (brush, _, predicate, subject, doi) =>
    `${brush.paint("local", "AnnotationAssertion(")}${brush.paint("name", predicate)} ${brush.paint("name", subject)} ${value(brush, doi)}${brush.paint("local", ")")}`
}

/**
 * Both `^` patterns hold at the start of the line alone: in `id: GO:0001` "id" is painted and "GO"
 * is not.
 */
const obo: Highlighting = {
  comment: "!",
  rules: [[/^\[\w+\]/g, all("keyword")], [/^[\w-]+(?=:)/g, all("name")], plainString, lastComment("!")],
}

export const highlightTurtleLine = (line: string) => highlightLine(line, turtle)
export const highlightRdfXmlLine = (line: string) => highlightLine(line, rdfXml)
export const highlightOWLXMLLine = (line: string) => highlightLine(line, owlXml)
export const highlightNTriplesLine = (line: string) => highlightLine(line, nTriples)
/** Manchester and functional syntax. */
export const highlightOWLLine = (line: string) => highlightLine(line, owl)

/** Each gives the markup of one line, which it looks at alone. */
export const lineHighlighters: Readonly<Record<CodeFormat, (line: string) => string>> = {
  turtle: highlightTurtleLine,
  rdfxml: highlightRdfXmlLine,
  ntriples: highlightNTriplesLine,
  owlxml: highlightOWLXMLLine,
  manchester: highlightOWLLine,
  functional: highlightOWLLine,
  jsonld: escapeHtml,
  obo: line => highlightLine(line, obo),
}
