import { constants } from "node:buffer"
import { escapeRegExp } from "../../protocol/searchWords.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { isDeclared, prefixesAmong } from "./isDeclared.ts"
import type { TextDifference } from "./TextBlock.ts"
import type { TextEdit } from "./TextEdit.ts"

type Pattern = (prefixes: string) => string

const textsIrisAndComments = String.raw`"""[^]*?(?<!\\)"""|'''[^]*?(?<!\\)'''|"(?:[^"\\]|\\[^])*"|'(?:[^'\\\n]|\\.)*'|<[^<>\s]*>|#.*`
const inWords: Pattern = prefixes =>
  String.raw`${textsIrisAndComments}|(?<![\w.:%\\\x80-\xff-])(?<prefix>${prefixes})(?=:)`

/** Where texts use prefixes, with a letter for each byte. Reading the text proves it. */
const patterns: Readonly<Partial<Record<OntologyFormat, Pattern>>> = {
  turtle: inWords,
  functional: inWords,
  manchester: inWords,
  rdfxml: prefixes =>
    String.raw`<!--[^]*?-->|(?<=</?|\sxmlns:|\s(?=[^\s<>"'=]+\s*=\s*["']))(?<prefix>${prefixes})(?=:|\s*=)`,
}

/** The edits that call a namespace by its new prefix, wherever a text uses the one that is gone. */
export function renamePrefixes(
  bytes: Buffer,
  format: OntologyFormat,
  ontology: Ontology,
  { surplus, missing }: TextDifference,
): TextEdit[] {
  const pattern = patterns[format]
  const present = new Map(
    prefixesAmong(missing, ontology).map(({ prefix, namespace }) => [namespace, prefix]),
  )
  const inBytes = (text: string) => Buffer.from(text).toString("latin1")
  const renamed = new Map<string, { readonly removed: string; readonly added: string }>()
  for (const { prefix: removed, namespace } of prefixesAmong(surplus, ontology)) {
    const added = present.get(namespace)
    if (added === undefined || isDeclared(removed, ontology)) continue
    renamed.set(inBytes(removed), { removed, added })
    // It may have had two.
    present.delete(namespace)
  }
  if (!pattern || renamed.size === 0 || bytes.length > constants.MAX_STRING_LENGTH) return []
  const taken = [...renamed.values()].map(({ added }) => inBytes(added))
  const places = new RegExp(pattern([...renamed.keys(), ...taken].map(escapeRegExp).join("|")), "g")
  const edits: TextEdit[] = []
  for (const { groups, index } of bytes.toString("latin1").matchAll(places)) {
    if (groups?.prefix === undefined) continue
    const name = renamed.get(groups.prefix)
    // The text uses the new one already.
    if (!name || taken.includes(groups.prefix)) return []
    edits.push({ at: index, ...name })
  }
  return edits
}
