/*
 * Offers two small buttons that put an entity's IRI or its local name on the clipboard, then
 * reports the outcome as a notification.
 */
import { Copy, Hash } from "lucide-react"
import type { ReactNode } from "react"
import { iriLocalName, isHttpIri } from "../core/iriNames.ts"
import { notificationService } from "../core/notificationService.ts"
import { IconButton } from "../ui/IconButton.tsx"

/**
 * The values are also the words shown in the button labels and the messages.
 */
type CopyKind = "IRI" | "Fragment"

/**
 * A clipboard that is absent or refuses ends in the error notification, not in a rejection, so
 * callers may leave the promise unawaited.
 */
export async function copyIriToClipboard(iri: string, kind: CopyKind): Promise<void> {
  try {
    await navigator.clipboard.writeText(kind === "IRI" ? iri : iriLocalName(iri))
    notificationService.info("Copied", `${kind} copied to clipboard`)
  } catch {
    notificationService.error("Copy failed", `Could not copy ${kind.toLowerCase()} to clipboard`)
  }
}

/** Copies an entity's IRI or its local name; nothing for what has no web address. */
export function CopyIriButtons({ iri }: { readonly iri: string }) {
  if (!isHttpIri(iri)) return null
  const button = (kind: CopyKind, icon: ReactNode) => (
    <IconButton
      size="small"
      label={`Copy ${kind}`}
      icon={icon}
      onClick={event => {
        // Keeps the click from also reaching click handlers of whatever the buttons stand in.
        event.stopPropagation()
        void copyIriToClipboard(iri, kind)
      }}
    />
  )
  return (
    <>
      {button("IRI", <Copy size={13} />)}
      {button("Fragment", <Hash size={13} />)}
    </>
  )
}
