/*
 * Draws the small note that tells where a condition comes from: the class itself, a definition, or
 * a class above it. For the latter two the source is a button that hands its IRI to `onNavigate`.
 */
import type { AncestorOrigin } from "../../ontology/classItem.ts"
import type { Navigate } from "../ManchesterDefinition.tsx"

/** Says behind a condition where it is stated. */
export function AncestorOriginNote({
  origin,
  onNavigate,
}: {
  readonly origin: AncestorOrigin | null
  readonly onNavigate: Navigate
}) {
  if (!origin) return null
  // Only inherited conditions carry this text. It is a tooltip for the mouse and is repeated as
  // hidden text for screen readers.
  const note = origin.kind === "inherited" ? origin.note : undefined
  return (
    <span data-testid="ancestor-origin" title={note} className="ml-3 inline-block text-xs text-faint">
      {origin.kind === "asserted" ? (
        "Stated on this class"
      ) : (
        <>
          {origin.fromDefinition ? "From the definition of " : "Inherited from "}
          <button
            type="button"
            title={origin.fromIri}
            className="cursor-pointer underline decoration-line-strong underline-offset-2 hover:text-ink"
            onClick={() => onNavigate(origin.fromIri, "class")}
          >
            {origin.fromLabel}
          </button>
          {note && <span className="sr-only">. {note}</span>}
        </>
      )}
    </span>
  )
}
