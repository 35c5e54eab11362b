import { escapeRegExp } from "../../protocol/searchWords.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { isDeclared } from "./isDeclared.ts"
import type { TextDifference } from "./TextBlock.ts"
import type { TextEdit } from "./TextEdit.ts"

/** They write names alike. */
const formats: readonly OntologyFormat[] = ["turtle", "functional", "manchester"]
const textsIrisAndComments = String.raw`"""[^]*?(?<!\\)"""|'''[^]*?(?<!\\)'''|"(?:[^"\\]|\\[^])*"|'(?:[^'\\\n]|\\.)*'|<[^<>\s]*>|#.*`
/** Longer texts are written anew, which takes no longer. */
const longestText = 50_000_000

/** The edits that give a namespace another prefix wherever the text uses it. Reading the text proves them. */
export function renamePrefix(
  bytes: Buffer,
  format: OntologyFormat,
  ontology: Ontology,
  { surplus, missing }: TextDifference,
): TextEdit[] {
  if (!formats.includes(format) || bytes.length > longestText) return []
  const prefixes = (axioms: readonly number[]) =>
    axioms.map(axiom => ontology.read(axiom)).filter(axiom => axiom.type === "Prefix")
  const now = prefixes(missing)
  const [former] = prefixes(surplus).filter(({ prefix }) => !isDeclared(prefix, ontology))
  const latter = now.find(({ namespace }) => namespace === former?.namespace)
  if (!former || !latter) return []
  const [removed, added] = [`${former.prefix}:`, `${latter.prefix}:`]
  // With a letter for each byte.
  const name = escapeRegExp(Buffer.from(removed).toString("latin1"))
  const places = new RegExp(`${textsIrisAndComments}|(?<![\\w.:%\\\\\\x80-\\xff-])(${name})`, "g")
  return [...bytes.toString("latin1").matchAll(places)].flatMap(({ 1: found, index }) =>
    found === undefined ? [] : [{ at: index, removed, added }],
  )
}
