import type { Iri, Literal } from "../axioms.ts"
import { headLines } from "../comments.ts"
import type { Ontology } from "../Ontology.ts"
import { Prefixes } from "../Prefixes.ts"
import type { TextBuilder } from "../TextBuilder.ts"
import { rdf, xsd } from "../vocabulary.ts"
import { isList } from "./NestedNodes.ts"
import type { RdfProperty, RdfValue } from "./rdfOfAxiom.ts"
import { rdfResources } from "./rdfResources.ts"

export function writeTurtle(ontology: Ontology, body: TextBuilder): string {
  const prefixes = Prefixes.of(ontology)
  const { addProperties } = statementWriter(body, nameOf)
  for (const { name, properties } of rdfResources(ontology, { nested: true })) {
    body.add("\n")
    body.add(name === "" ? "[]" : nameOf(name))
    body.add(" ")
    addProperties(properties, "    ")
    body.add(" .\n")
  }
  const declarations = prefixes
    .entries()
    .map(([prefix, namespace]) => `@prefix ${prefix}: <${namespace}> .\n`)
  return headLines(ontology) + declarations.join("")

  function nameOf(iri: Iri): string {
    if (iri.startsWith("_:")) return iri
    const short = prefixes.shorten(iri)
    // Prefixes may hold dots, which editors take for the end of a statement.
    return short === undefined || short.includes(".") ? iriText(iri) : short
  }
}

/** Writes what is said about a subject, with these names and line ends, from a line that begins with `indent`. */
export function statementWriter(
  body: Pick<TextBuilder, "add">,
  nameOf: (iri: Iri) => string,
  lineEnd = "\n",
) {
  return { addProperties, addValue }

  function addProperties(properties: readonly RdfProperty[], indent: string): void {
    let isFirst = true
    for (const [predicate, value] of properties) {
      if (!isFirst) {
        body.add(` ;${lineEnd}`)
        body.add(indent)
      }
      isFirst = false
      body.add(predicate === type ? "a" : nameOf(predicate))
      body.add(" ")
      addValue(value, indent)
    }
  }

  function addValue(value: RdfValue, indent: string): void {
    if (typeof value === "string") body.add(nameOf(value))
    else if (isList(value)) addList(value, indent)
    else if ("properties" in value) {
      const isShort = value.properties.length === 1 && isPlain(value.properties[0]![1])
      const inner = `${indent}    `
      body.add(isShort ? "[ " : `[${lineEnd}${inner}`)
      addProperties(value.properties, inner)
      body.add(isShort ? " ]" : `${lineEnd}${indent}]`)
    } else body.add(shortText(value) ?? literalText(value, nameOf))
  }

  function addList(members: readonly RdfValue[], indent: string): void {
    const isShort = members.every(isPlain)
    const inner = `${indent}    `
    body.add("(")
    for (const member of members) {
      body.add(isShort ? " " : `${lineEnd}${inner}`)
      addValue(member, isShort ? indent : inner)
    }
    body.add(isShort ? " )" : `${lineEnd}${indent})`)
  }
}

const type = rdf("type")

function isPlain(value: RdfValue): boolean {
  return typeof value === "string" || "value" in value
}

/** Numbers and truth values need no quotes. */
function shortText({ value, datatype }: Literal): string | undefined {
  const isShort =
    (datatype === xsd("integer") && /^[+-]?\d+$/.test(value)) ||
    (datatype === xsd("decimal") && /^[+-]?\d*\.\d+$/.test(value)) ||
    (datatype === xsd("boolean") && /^(?:true|false)$/.test(value))
  return isShort ? value : undefined
}

/** A full IRI. Those that come out of XML files may hold signs that have to be escaped. */
export function iriText(iri: Iri): string {
  return `<${iri.replace(/[\s<>"{}|^`\\]/g, codeEscape)}>`
}

/** A literal with its quotes, which `quote` puts around the text. */
export function literalText(
  { value, language, datatype }: Literal,
  nameOf: (iri: Iri) => string,
  quote = quotedText,
): string {
  const text = quote(value)
  return language ? `${text}@${language}` : datatype ? `${text}^^${nameOf(datatype)}` : text
}

/** Common readers of Turtle take "\n" for the letter n, so a text of several lines stands as it is. */
function quotedText(text: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these have to be escaped
  if (!/["\\\u0000-\u001f]/.test(text)) return `"${text}"`
  if (!/[\n\t]/.test(text)) return `"${withoutControls(text.replace(/["\\]/g, "\\$&"))}"`
  return `"""${withoutControls(text.replace(/\\|"(?="")|"$/g, "\\$&"))}"""`
}

function withoutControls(text: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: the others have to be escaped
  return text.replace(/[\u0000-\u0008\u000b-\u001f]/g, codeEscape)
}

export function codeEscape(sign: string): string {
  return `\\u${sign.charCodeAt(0).toString(16).padStart(4, "0").toUpperCase()}`
}
