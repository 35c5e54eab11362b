import { createPortal } from "react-dom"
import type { ExpressionOffer } from "../../protocol/routes/edits.ts"
import { classNames } from "../ui/classNames.ts"
import { EntityTypeIcon } from "../ui/EntityTypeIcon.tsx"
import { placeBeside } from "../ui/placeBeside.ts"

interface OfferListProps {
  readonly id: string
  /** Where the word stands that an offer completes. */
  readonly place: () => DOMRect
  readonly offers: readonly ExpressionOffer[]
  readonly active: number
  readonly onTake: (offer: ExpressionOffer) => void
}

/** A name as it is read: without the quotes that an expression needs, and with plain apostrophes. */
function nameIn(text: string): string {
  return text.startsWith("'") ? text.slice(1, -1).replace(/\\(.)/g, "$1") : text
}

/** What can stand at the cursor, below it. The focus stays in the field. */
export function OfferList({ id, place, offers, active, onTake }: OfferListProps) {
  return createPortal(
    <div
      id={id}
      role="listbox"
      aria-label="Suggestions"
      ref={element => {
        // When it goes, the field may be gone before.
        if (element) placeBeside(element, place(), "start")
      }}
      onPointerDown={event => event.stopPropagation()}
      onMouseDown={event => event.preventDefault()}
      className="fixed z-[9000] max-h-64 max-w-120 min-w-56 overflow-y-auto rounded border border-line-strong bg-raised py-1 shadow-raised"
    >
      {offers.map((offer, index) => {
        const { text, label, otherLabel, iri, type } = offer
        return (
          <div
            key={`${offer.start} ${text}`}
            id={`${id}-${index}`}
            role="option"
            aria-selected={index === active}
            title={iri}
            ref={element => {
              if (index === active) element?.scrollIntoView({ block: "nearest" })
            }}
            onClick={() => onTake(offer)}
            className={classNames(
              "mx-1 flex h-6 items-center gap-2 rounded-sm px-2 whitespace-nowrap select-none",
              index === active ? "bg-accent-tint" : "hover:bg-hover",
            )}
          >
            {type && <EntityTypeIcon type={type} />}
            <span className={classNames("truncate", !iri && "font-mono text-sm font-medium text-accent")}>
              {label}
            </span>
            {otherLabel && <span className="truncate text-sm text-muted">{otherLabel}</span>}
            {iri && nameIn(text) !== label && (
              <span className="ml-auto truncate font-mono text-xs text-faint">{text}</span>
            )}
          </div>
        )
      })}
    </div>,
    document.body,
  )
}
