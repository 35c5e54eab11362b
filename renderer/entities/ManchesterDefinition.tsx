/*
 * Turns an axiom's text into coloured keywords and clickable names. The definition is first cut
 * into pieces, which are then drawn one after another; other components can skip the cutting and
 * hand in pieces of their own.
 */
import type { EntityWord } from "../../protocol/entities.ts"
import { isIriText } from "../core/iriNames.ts"
import type { AxiomEntry } from "../ontology/classItem.ts"
import { classNames } from "../ui/classNames.ts"
import { type KnownProperties, type ManchesterPiece, manchesterPieces } from "./manchesterPieces.ts"

/** Opens an entity. */
export type Navigate = (iri: string, type: EntityWord) => void

interface ManchesterDefinitionProps extends Partial<KnownProperties> {
  readonly axiom: AxiomEntry
  /**
   * Replaces the axiom's own text when given; the axiom still supplies the other fields used in
   * cutting it up.
   */
  readonly definition?: string | undefined
  /** Without it no name is a link. */
  readonly onNavigate?: Navigate | undefined
}

/** An axiom's text: keywords in colour, every name a link to its entity. */
export function ManchesterDefinition({
  axiom,
  definition = axiom.definition,
  properties = [],
  dataProperties = [],
  onNavigate,
}: ManchesterDefinitionProps) {
  // Covers an empty text as well as a missing one.
  if (!definition) return <i className="text-faint">(no definition)</i>
  // A definition that is just an IRI is kept as a single piece when there is nowhere to navigate,
  // so the reader sees it whole. In all other cases the text is cut up, with the known properties
  // as a help.
  const pieces =
    onNavigate || !isIriText(definition)
      ? manchesterPieces({ ...axiom, definition }, { properties, dataProperties })
      : [{ text: definition }]
  return <ManchesterText pieces={pieces} onNavigate={onNavigate} />
}

export function ManchesterText({
  pieces,
  onNavigate,
}: {
  readonly pieces: readonly ManchesterPiece[]
  readonly onNavigate?: Navigate | undefined
}) {
  return (
    <span className="wrap-break-word">
      {pieces.map(({ text, isKeyword, entity, tooltip = entity?.iri }, index) => {
        // Pieces have no identity of their own: they are the text.
        const key = `${index}:${text}`
        // A link needs both an entity to open and a way to open it. Everything else is plain text,
        // and only keywords are coloured.
        if (!entity || !onNavigate) {
          return (
            <span key={key} dir="auto" className={classNames(isKeyword && "text-accent")}>
              {text}
            </span>
          )
        }
        return (
          <button
            key={key}
            type="button"
            dir="auto"
            title={tooltip}
            className="inline cursor-pointer text-left underline decoration-line-strong underline-offset-[3px] select-text hover:decoration-current"
            onClick={event => {
              // These names sit inside rows that may react to clicks themselves. Stopping the
              // event here, and the double click below, keeps opening an entity from also
              // triggering what surrounds it.
              event.stopPropagation()
              onNavigate(entity.iri, entity.type)
            }}
            onDoubleClick={event => event.stopPropagation()}
          >
            {text}
          </button>
        )
      })}
    </span>
  )
}
