/** The format of a text by its beginning. N-Triples count as Turtle here, whose reader tells the two apart. */
export function recognizeFormat(text: string) {
  // A head comment may be long; what follows it decides.
  const start = text.slice(startOfContent(text)).slice(0, 100_000)
  if (oboStart.test(start) || (/^[\w-]+:\s/.test(start) && oboFrame.test(start))) return "obo"
  // A root element has attributes: without them it would be an IRI in brackets.
  if (/^<(?:[?!]|[\w-]+(?::[\w-]+)?(?:\s|\/>))/.test(start)) return isOwlXml(start) ? "owlxml" : "rdfxml"
  if (/^(?:\{\s*["}]|\[\s*(?:\{|$|\]\s*$))/.test(start)) return "jsonld"
  if (/^(?:Prefix|Ontology)\s*\(/.test(start)) return "functional"
  if (/^(?:Prefix|Ontology|[A-Z][A-Za-z]+):(?:\s|$)/.test(start)) return "manchester"
  return "turtle"
}

const oboStart =
  /^(?:![^\n]*\n\s*)*(?:(?:format-version|data-version|ontology|date|default-namespace|saved-by|auto-generated-by|subsetdef|synonymtypedef|idspace|import|remark|property_value|treat-xrefs-as-[\w-]+):|\[(?:Term|Typedef|Instance)\])/

/** Follows a header whose first line only some tools know. */
const oboFrame = /^\[(?:Term|Typedef|Instance)\]\s*$/m

function startOfContent(text: string): number {
  const space = /\s*(?:#[^\r\n]*\s*)*/y
  space.lastIndex = text.charCodeAt(0) === 0xfeff ? 1 : 0
  space.test(text)
  return space.lastIndex
}

function isOwlXml(start: string): boolean {
  const withoutProlog = start.replace(
    /<!--[\s\S]*?-->|<\?[\s\S]*?\?>|<!DOCTYPE[^[>]*(?:\[[\s\S]*?\]\s*)?>/g,
    "",
  )
  return /^\s*<(?:[\w-]+:)?Ontology[\s>]/.test(withoutProlog)
}
