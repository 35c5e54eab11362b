/*
 * Turns the outcome of a DOI check into a success, warning or error notice, and renders nothing
 * until there is one.
 */
import { Notice } from "../ui/Notice.tsx"
import type { DoiCheckState } from "./validateDoi.ts"

/** What the registry says of a DOI. */
export function DoiCheckStatus({ state: { status, result } }: { readonly state: DoiCheckState }) {
  // A result left from before stays hidden while a new check runs.
  if (!result || status === "idle" || status === "checking") return null
  const { resolvedTitle, resolvedYear, resolvedPublicationTitle } = result
  // The year is added only to an existing title, as in "Some title (2020)".
  const title = resolvedTitle && `${resolvedTitle}${resolvedYear ? ` (${resolvedYear})` : ""}`
  if (status === "ok")
    return (
      <Notice tone="success" title="This DOI was verified at doi.org.">
        {title}
      </Notice>
    )
  if (status === "warn")
    return (
      <Notice tone="warning" title={result.error ?? "Registrar metadata differs from this citation."}>
        {title && <div>Registrar title: {title}</div>}
        {resolvedPublicationTitle && <em>{resolvedPublicationTitle}</em>}
        <div>Click again to insert anyway, or correct the DOI above.</div>
      </Notice>
    )
  // Whatever status remains is an error. The sentence on the missing record is left out when no
  // answer came, since that proves nothing about the DOI.
  return (
    <Notice tone="error" title={result.error ?? "DOI did not resolve."}>
      {!result.isUnanswered && "doi.org has no registered record for this string."}
    </Notice>
  )
}
