import type { NamedEntity, TextNames } from "../../protocol/entities.ts"
import { manchesterKeywords } from "../../protocol/expressionNames.ts"
import { isEntityId, isIriText, shortIriName } from "../core/iriNames.ts"
import { type AxiomEntry, isTrueFlag, relatedIri } from "../ontology/classItem.ts"
import type { PropertyItem } from "../ontology/propertyItem.ts"

/** The entity to which a name leads. */
type LinkedEntity = Pick<NamedEntity, "iri" | "type">

/** A stretch of an expression in Manchester syntax: each name and value is one, with its own reading direction. */
export interface ManchesterPiece {
  readonly text: string
  readonly isKeyword?: boolean
  /** Where a name leads. */
  readonly entity?: LinkedEntity
  /** Stands for the entity's IRI where the pointer rests. */
  readonly tooltip?: string
}

export interface KnownProperties {
  readonly properties: readonly PropertyItem[]
  readonly dataProperties: readonly PropertyItem[]
}

const keywords: ReadonlySet<string> = new Set(manchesterKeywords.map(word => word.toLowerCase()))
const highlighted: ReadonlySet<string> = new Set(
  [...keywords].filter(word => !["self", "that"].includes(word)),
)

/** A quoted name, a literal, an IRI or a word. */
const tokens = /'(?:[^'\\]|\\.)+'|"(?:[^"\\]|\\.)*"|<[^<>\s]*>|[\p{L}\p{N}_:.-][\p{L}\p{N}_:.'’-]*/gu

/** A text with its keywords told apart and its names as links. */
export function highlightManchesterKeywords(text: string, names: TextNames = {}): readonly ManchesterPiece[] {
  return scan(text, highlighted, name => (Object.hasOwn(names, name) ? names[name] : undefined))
}

/** What a row shows of an axiom: keywords, names that lead to their entities, and the text between them. */
export function manchesterPieces(axiom: AxiomEntry, known: KnownProperties): readonly ManchesterPiece[] {
  const definition = axiom.definition ?? ""
  const restriction = restrictionPieces(definition, axiom, known)
  if (restriction) return restriction
  if (isIriText(definition)) {
    return [{ text: shortIriName(definition), entity: { iri: definition, type: "class" } }]
  }
  const entity = entityOfRow(axiom) ?? resolveName(definition, axiom, known)
  if (entity) return [{ text: definition, entity }]
  return scan(definition, keywords, name => resolveName(name, axiom, known))
}

/** Property, keyword and filler of a single restriction. */
function restrictionPieces(
  definition: string,
  axiom: AxiomEntry,
  known: KnownProperties,
): readonly ManchesterPiece[] | undefined {
  if (!isTrueFlag(axiom.isRestriction) || !axiom.propertyIri) return undefined
  const words = definition.match(/'(?:[^'\\]|\\.)+'|\S+/g) ?? []
  const place = words.findIndex(word => manchesterKeywords.some(keyword => keyword === word.toLowerCase()))
  if (words.length < 3 || place < 1) return undefined

  const isData = known.dataProperties.some(({ id }) => id === axiom.propertyIri)
  const rest = words.slice(place + 1)
  const number = /^\d+$/.test(rest[0] ?? "") ? ` ${rest.shift()}` : ""
  const filler = rest.join(" ")
  return [
    {
      text: words.slice(0, place).join(" "),
      entity: { iri: axiom.propertyIri, type: isData ? "dataProperty" : "objectProperty" },
    },
    { text: " " },
    { text: words[place] ?? "", isKeyword: true },
    { text: filler ? `${number} ` : number },
    ...(filler ? [{ text: filler, ...linkTo(fillerOf(filler, axiom, known)) }] : []),
  ]
}

function fillerOf(text: string, axiom: AxiomEntry, known: KnownProperties): LinkedEntity | undefined {
  const { names, fillerIri, restrictionType } = axiom
  if (names?.[text]) return names[text]
  if (!fillerIri || !isEntityId(fillerIri)) return resolveName(text, axiom, known)
  const isData = known.dataProperties.some(({ id }) => id === axiom.propertyIri)
  return { iri: fillerIri, type: restrictionType === "value" ? "individual" : isData ? "datatype" : "class" }
}

/** The entity of a row that stands for one. */
function entityOfRow({ id, type, isRestriction, isComplex }: AxiomEntry): LinkedEntity | undefined {
  const iri = relatedIri(id)
  const isExpression = isTrueFlag(isRestriction) || isTrueFlag(isComplex)
  return isEntityId(iri) && !isExpression
    ? { iri, type: type === "Instance" ? "individual" : "class" }
    : undefined
}

/** What the server says that a name stands for, else the property or filler that goes by it. */
function resolveName(
  name: string,
  { names, fillerIri }: AxiomEntry,
  { properties, dataProperties }: KnownProperties,
): LinkedEntity | undefined {
  if (names && Object.hasOwn(names, name)) return names[name]
  const bare = name.replace(/^['"]|['"]$/g, "")
  const goesByIt = ({ id, label }: PropertyItem) => label === bare || shortIriName(id) === bare
  const dataProperty = dataProperties.find(goesByIt)
  if (dataProperty) return { iri: dataProperty.id, type: "dataProperty" }
  const objectProperty = properties.find(goesByIt)
  if (objectProperty) return { iri: objectProperty.id, type: "objectProperty" }
  return fillerIri && shortIriName(fillerIri) === bare ? { iri: fillerIri, type: "class" } : undefined
}

function scan(
  text: string,
  words: ReadonlySet<string>,
  resolve: (name: string) => LinkedEntity | undefined,
): readonly ManchesterPiece[] {
  const pieces: ManchesterPiece[] = []
  let end = 0
  for (const { 0: token, index } of text.matchAll(tokens)) {
    if (index > end) pieces.push({ text: text.slice(end, index) })
    end = index + token.length
    const isKeyword = words.has(token.toLowerCase())
    const entity = isKeyword || token.startsWith('"') ? undefined : resolve(token)
    pieces.push({ text: token, ...(isKeyword && { isKeyword }), ...linkTo(entity) })
  }
  return end < text.length ? [...pieces, { text: text.slice(end) }] : pieces
}

function linkTo(entity: LinkedEntity | undefined) {
  return entity ? { entity } : {}
}
