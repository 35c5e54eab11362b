import type { EntityWord, NamedEntity, TextNames } from "../../protocol/entities.ts"
import { quotedWhereNeeded } from "../../protocol/expressionNames.ts"
import { entityShortName, isIriText } from "../core/iriNames.ts"
import { relatedIri } from "../ontology/classItem.ts"
import { highlightManchesterKeywords, type ManchesterPiece } from "./manchesterPieces.ts"

/**
 * The entries of a property's or individual's sections are texts: an IRI, `inverse(IRI)`, several of these joined by
 * " o ", or an expression in Manchester syntax. The record's `names` say what they stand for.
 */

const inverse = /^inverse\((.*)\)$/i

/** The entity that an entry leads to. */
export function targetIri(item: string): string {
  const related = relatedIri(item)
  return inverse.exec(related)?.[1] ?? related
}

/** The entity that an entry is; undefined for an expression or a chain. */
export function itemEntity(item: string, names: TextNames = {}, kind?: EntityWord): NamedEntity | undefined {
  const iri = targetIri(item)
  const known = Object.hasOwn(names, iri) ? names[iri] : undefined
  // A reasoner tells no more than the IRI.
  if (known?.iri !== iri && !(isIriText(iri) && !/\s/.test(iri))) return undefined
  return { iri, type: kind ?? known?.type ?? "class", label: known?.label ?? entityShortName(iri) }
}

/** What a row shows of an entry. */
export function itemPieces(item: string, names?: TextNames, kind?: EntityWord): readonly ManchesterPiece[] {
  const links = relatedIri(item)
    .split(" o ")
    .map(link => ({ entity: itemEntity(link, names, kind), isInverse: inverse.test(link) }))
  return links.every(({ entity }) => entity)
    ? links.flatMap(({ entity, isInverse }, index) => {
        const label = entity?.label ?? ""
        const isAlone = links.length === 1 && !isInverse
        const isPrefixed = /^[\w-]*:[^\s']+$/.test(label)
        const text = isAlone || isPrefixed ? label : quotedWhereNeeded(label)
        const name = { text, ...(entity && { entity }) }
        return [
          ...(index > 0 ? [{ text: " o " }] : []),
          ...(isInverse
            ? [{ text: "inverse", isKeyword: true }, { text: " (" }, name, { text: ")" }]
            : [name]),
        ]
      })
    : highlightManchesterKeywords(relatedIri(item), names)
}

/** Names for entries of which only the IRI was told. */
export function namesOfEntities(
  entities: readonly { readonly id: string; readonly label: string }[],
  type: EntityWord,
): TextNames {
  return Object.fromEntries(entities.map(({ id, label }) => [id, { iri: id, label, type }]))
}
