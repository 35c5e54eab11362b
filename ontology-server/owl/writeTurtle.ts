/*
 * Writes an ontology as Turtle in two portions: the statements go into the text builder that is
 * passed in, while head comments and prefix declarations come back as a string. Turtle wants a
 * prefix declared before its use, so the returned string belongs in front of the body. For each
 * resource, propertiesOf and textOf call each other down through lists and nested nodes, and
 * literals end in shortText or literalText.
 */
import type { Iri, Literal } from "./axioms.ts"
import { commentLines } from "./headComment.ts"
import { isList } from "./NestedNodes.ts"
import type { Ontology } from "./Ontology.ts"
import { Prefixes } from "./Prefixes.ts"
import type { RdfProperty, RdfValue } from "./rdfOfAxiom.ts"
import { rdfResources } from "./rdfResources.ts"
import type { TextBuilder } from "./TextBuilder.ts"
import { rdf, xsd } from "./vocabulary.ts"

export function writeTurtle(ontology: Ontology, body: TextBuilder): string {
  const prefixes = Prefixes.of(ontology)
  // A resource without a name becomes "[]", a blank node that no other statement can refer to.
  for (const { name, properties } of rdfResources(ontology, { nested: true }))
    body.add(`\n${name === "" ? "[]" : nameOf(name)} ${propertiesOf(properties, "    ")} .\n`)
  const comments = [...ontology.axioms("HeadComment")].map(({ text }) => `${commentLines(text)}\n`)
  const declarations = prefixes
    .entries()
    .map(([prefix, namespace]) => `@prefix ${prefix}: <${namespace}> .\n`)
  return [...comments, ...declarations].join("")

  function nameOf(iri: Iri): string {
    return iri.startsWith("_:") ? iri : (prefixes.shorten(iri) ?? `<${iri}>`)
  }

  function propertiesOf(properties: readonly RdfProperty[], indent: string): string {
    return properties
      .map(
        ([predicate, value]) =>
          `${predicate === rdf("type") ? "a" : nameOf(predicate)} ${textOf(value, indent)}`,
      )
      .join(` ;\n${indent}`)
  }

  function textOf(value: RdfValue, indent: string): string {
    if (typeof value === "string") return nameOf(value)
    const inner = `${indent}    `
    // A list of plain members stays on one line, as in "( ex:A ex:B )", and an empty one gives "(
    // )". One nested member is enough to put every member on its own line, four blanks further in.
    if (isList(value)) {
      if (value.every(isPlain)) return `(${value.map(member => ` ${textOf(member, indent)}`).join("")} )`
      return `(${value.map(member => `\n${inner}${textOf(member, inner)}`).join("")}\n${indent})`
    }
    if ("properties" in value && value.properties.length === 1 && isPlain(value.properties[0]![1]))
      return `[ ${propertiesOf(value.properties, inner)} ]`
    if ("properties" in value) return `[\n${inner}${propertiesOf(value.properties, inner)}\n${indent}]`
    return shortText(value) ?? literalText(value, nameOf)
  }
}

function isPlain(value: RdfValue): boolean {
  return typeof value === "string" || "value" in value
}

/** Numbers and truth values need no quotes. */
function shortText({ value, datatype }: Literal): string | undefined {
  // Bare forms are read back with a fixed datatype, so value and datatype must both fit: 5 as
  // xsd:decimal stays quoted, since a bare 5 would be read as an integer.
  const isShort =
    (datatype === xsd("integer") && /^[+-]?\d+$/.test(value)) ||
    (datatype === xsd("decimal") && /^[+-]?\d*\.\d+$/.test(value)) ||
    (datatype === xsd("boolean") && /^(?:true|false)$/.test(value))
  return isShort ? value : undefined
}

const escapes: Readonly<Record<string, string>> = {
  '"': '\\"',
  "\\": "\\\\",
  "\n": "\\n",
  "\r": "\\r",
  "\t": "\\t",
  "\b": "\\b",
  "\f": "\\f",
}

/** A literal on one line, as Turtle and N-Triples have it. */
export function literalText({ value, language, datatype }: Literal, nameOf: (iri: Iri) => string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these have to be escaped
  const text = `"${/["\\\u0000-\u001f]/.test(value) ? value.replace(/["\\\u0000-\u001f]/g, escaped) : value}"`
  return language ? `${text}@${language}` : datatype ? `${text}^^${nameOf(datatype)}` : text
}

function escaped(sign: string): string {
  return escapes[sign] ?? `\\u${sign.charCodeAt(0).toString(16).padStart(4, "0")}`
}
