/*
 * Opens an OWL/XML text so that single axioms in it can be read, written and edited where they
 * stand. openOwlXml finds the top elements, sets prefixes and header apart from the rest, and
 * hands the places to RowText together with a format. The functions of that format share the base,
 * the prefixes and the entities of the file, and write names in the way that the first part of the
 * text shows. Names are searched in strings with one letter for each byte, so that their places
 * are places in the bytes.
 */
import type { Iri } from "../owl/axioms.ts"
import { readOwlXml } from "../owl/readOwlXml.ts"
import { resolveInOwlXml } from "../owl/resolveIri.ts"
import { axiomElement } from "../owl/writeOwlXml.ts"
import { attributeText, elementText } from "../owl/xmlText.ts"
import { xmlSigns } from "./commentSigns.ts"
import type { TextRange } from "./comments.ts"
import { editTags } from "./editWords.ts"
import { lineEndOf } from "./lineEndOf.ts"
import { NameScope } from "./NameScope.ts"
import { type NamePlace, type RowFormat, type Rows, RowText } from "./RowText.ts"
import type { TextPatcher } from "./TextBlock.ts"
import { XmlEntities } from "./XmlEntities.ts"
import { findElements, topOfXml, xmlComments } from "./xmlElements.ts"

/** Tags with their attributes, and the texts that are names. */
const tag = /<!--[\s\S]*?-->|<((?:\w+:)?(?:Abbreviated)?IRI)\s*>([^<]*)<\/\1\s*>|<[^<>]*>/g
const nameAttribute = /\b(IRI|abbreviatedIRI|datatypeIRI|facet)\s*=\s*(?:"([^"]*)"|'([^']*)')/g
/**
 * Finds an IRI attribute without a scheme, as one with the value #Food; a value that begins with
 * an entity counts as well.
 */
const isRelative = /\bIRI="(?![A-Za-z][\w+.-]*:)/
/** So much of a text shows how its names are written. */
const exampleLength = 20_000

export const openOwlXml: TextPatcher = function* (bytes) {
  const { root, starts, ends, end } = yield* findElements(bytes)
  const entities = new XmlEntities(bytes.toString("utf8", 0, root.start))
  const rootTag = bytes.toString("utf8", root.start, root.end)
  const prefixes: (TextRange & { readonly prefix: string })[] = []
  const declared = new Map<string, string>()
  const isHeader = (start: number) =>
    /^<(?:\w+:)?(?:Import|Annotation)[\s>]/.test(bytes.toString("latin1", start, start + 40))
  const header: TextRange[] = []
  // Counts up to the first element that is neither header nor prefix; from there on everything is
  // an ordinary row.
  let first = 0
  // Prefixes should come first, and some programs do not see to that.
  for (; first < starts.length; first++) {
    const range = { start: starts[first]!, end: ends[first]! }
    const element = bytes.toString("utf8", range.start, range.end)
    if (isHeader(range.start)) header.push(range)
    else if (/^<(?:\w+:)?Prefix\s/.test(element)) {
      const [prefix, namespace] = ["name", "IRI"].map(name => entities.attribute(element, name) ?? "")
      prefixes.push({ ...range, prefix: prefix! })
      declared.set(prefix!, namespace!)
    } else break
  }
  // xml:base goes before the name of the ontology, and resolve is told whether the base came from
  // there.
  const toldBase = entities.attribute(rootTag, "xml:base")
  const base = toldBase ?? entities.attribute(rootTag, "ontologyIRI") ?? ""
  const resolve = (reference: string) => resolveInOwlXml(reference, base, Boolean(toldBase))
  const scope = new NameScope(() => bytes.includes('"file:///'), 0, base, declared)
  const rows: Rows = {
    starts: [...header.map(({ start }) => start), ...starts.slice(first)],
    ends: [...header.map(({ end }) => end), ...ends.slice(first)],
    headerCount: header.length,
    prefixes,
    head: root,
    end,
  }
  return new RowText(bytes, owlXmlFormat(bytes, rows, scope, entities, resolve))
}

function owlXmlFormat(
  bytes: Buffer,
  rows: Rows,
  scope: NameScope,
  entities: XmlEntities,
  resolve: (reference: string) => Iri,
): RowFormat {
  const { base } = scope
  const example = bytes.toString("utf8", rows.head.end, rows.head.end + exampleLength)
  const usesRelative = isRelative.test(example)
  const usesPrefixes = example.includes("abbreviatedIRI=")
  const head = [{ start: 0, end: rows.head.end }, ...rows.prefixes].map(({ start, end }) =>
    bytes.subarray(start, end),
  )
  const rootName =
    /^<([^\s>]+)/.exec(bytes.toString("utf8", rows.head.start, rows.head.end))?.[1] ?? "Ontology"

  // An element that opens alone on its line shows the step: with two blanks before it and four
  // before its child, the step is two. Where none is found, it is four.
  const [, outer = "", inner = "    "] = /\n([ \t]*)<[\w:]+>\r?\n([ \t]*)</.exec(example) ?? []
  const step = inner.slice(outer.length) || "    "
  const lineEnd = lineEndOf(bytes)

  const attributeOf = (iri: Iri): string => {
    const relative = usesRelative && base !== "" && iri.startsWith(base) ? iri.slice(base.length) : ""
    // The relative form is taken only when it leads back to the same IRI; otherwise the name is
    // written with a prefix or in full.
    if (relative !== "" && resolve(relative) === iri) return `IRI="${attributeText(relative)}"`
    const short = usesPrefixes ? scope.shortNameOf(iri) : undefined
    return short === undefined ? `IRI="${attributeText(iri)}"` : `abbreviatedIRI="${short}"`
  }
  // Goes through attributeOf, so that a name is shortened alike in both places.
  const elementOf = (iri: Iri): string => {
    const [, name, value] = /^(\w+)="(.*)"$/.exec(attributeOf(iri))!
    return name === "IRI" ? `<IRI>${value}</IRI>` : `<AbbreviatedIRI>${value}</AbbreviatedIRI>`
  }

  const iriOf = (name: string, written: string) => {
    // The letters are single bytes here, so they become bytes again before they are read as UTF-8.
    const value = entities.resolve(Buffer.from(written, "latin1").toString().trim())
    return /^abb/i.test(name) ? scope.resolve(value) : resolve(value)
  }
  /** In a text with a letter for each byte, whose first one has this place. */
  const namesOf = (text: string, from = 0): NamePlace[] => {
    const names: NamePlace[] = []
    for (const { 0: whole, 1: element, 2: value = "", index } of text.matchAll(tag)) {
      const place = { start: from + index, end: from + index + whole.length }
      // A comment matches the pattern as a whole, so that names in it are passed over.
      if (element) names.push({ ...place, iri: iriOf(element, value) ?? "", rename: elementOf })
      else if (!whole.startsWith("<!"))
        for (const { 0: attribute, 1: name = "", 2: one, 3: other, index: at } of whole.matchAll(
          nameAttribute,
        ))
          names.push({
            start: place.start + at,
            end: place.start + at + attribute.length,
            iri: iriOf(name, one ?? other ?? "") ?? "",
            rename: iri =>
              /^(?:datatypeIRI|facet)$/.test(name) ? `${name}="${attributeText(iri)}"` : attributeOf(iri),
          })
    }
    return names
  }

  return {
    rows,
    shortened: [...scope.declared.values(), ...entities.values],
    firstPrefix: rows.head.end,
    declaration: "<Declaration>",
    // The root tag and the prefixes around some rows make a document that can be read by itself.
    document: text => Buffer.concat([...head, Buffer.from("\n"), text, Buffer.from(`</${rootName}>`)]),
    read: (text, ontology) => readOwlXml(text, "", ontology),
    namesIn: (start, end) => namesOf(bytes.toString("latin1", start, end), start),
    write: (axiom, indent) =>
      axiomElement(axiom)
        .map(line => line.replace(/^(?: {4})+/, spaces => step.repeat(spaces.length / 4)))
        .join(lineEnd + indent)
        .replace(
          /(?<=<\w+ )IRI="([^"]*)"|<IRI>([^<]*)<\/IRI>/g,
          (whole, attribute?: string, element?: string) => {
            // The IRI of a prefix is the namespace itself, and stays in full.
            if (axiom.type === "Prefix") return whole
            return attribute === undefined
              ? elementOf(entities.resolve(element!))
              : attributeOf(entities.resolve(attribute))
          },
        ),
    edit(old, now, lineEnd) {
      // A name that is the same may be written in another way.
      const [before, after] = [old, now].map(text => Buffer.from(text).toString("latin1")) as [string, string]
      // The keys are the names as this format writes them now, the values are how they stood. So a
      // name that was written as &x;#Pizza keeps its entity although the new text says #Pizza.
      const former = new Map(
        namesOf(before).map(({ iri, rename, start, end }) => [rename(iri), before.slice(start, end)]),
      )
      let same = ""
      let place = 0
      for (const { iri, rename, start, end } of namesOf(after)) {
        same += after.slice(place, start) + (former.get(rename(iri)) ?? after.slice(start, end))
        place = end
      }
      return editTags(old, Buffer.from(same + after.slice(place), "latin1").toString(), lineEnd)
    },
    writeHead(iri, version) {
      const tag = bytes.toString("utf8", rows.head.start, rows.head.end)
      const names = { ontologyIRI: iri, versionIRI: version }
      // An attribute that already says the same keeps its quotes, blanks and entities.
      return Object.entries(names).reduce(
        (done, [name, value]) =>
          entities.attribute(tag, name) === value ? done : withAttribute(done, name, value),
        tag,
      )
    },
    signs: xmlSigns,
    top: topOfXml(bytes),
    isComment: xmlComments.isComment,
    joinComments: xmlComments.joined,
    titleIn: comment => (xmlComments.isComment(comment) ? xmlComments.textOf(comment) : undefined),
    titleLike: titleFor,
    renamedTitle: titleFor,
  }
}

/**
 * A function in place of a string keeps a dollar sign in the IRI from being read as a pattern.
 */
function titleFor(comment: string, iri: Iri): string {
  return comment.replace(xmlComments.textOf(comment), () => elementText(iri))
}

/**
 * Sets, replaces or removes one attribute: an undefined value removes it with the blanks before
 * it, and a new one goes in front of the closing bracket.
 */
function withAttribute(tag: string, name: string, value: string | undefined): string {
  const known = new RegExp(`(?<!\\s)\\s+${name}\\s*=\\s*(?:"[^"]*"|'[^']*')`)
  const written = value === undefined ? "" : ` ${name}="${attributeText(value)}"`
  if (!known.test(tag)) return tag.replace(/(?<!\s)\s*\/?>$/, end => written + end)
  return tag.replace(known, found =>
    value === undefined ? "" : /^\s+/.exec(found)![0] + written.trimStart(),
  )
}
