import type { ComponentType } from "react"
import type { screenDialogs } from "./ScreenDialogs.tsx"

/** A dialog of the editor screen, and what it is asked. */
export interface ScreenDialog<Request extends object = object> {
  /** Drawn as long as there is a request, and anew for each. */
  readonly Dialog: ComponentType<{ readonly request: Request; readonly onClose: () => void }>
  /** It is not about the open ontology; the others close when the screen turns to another one. */
  readonly outlivesOntology?: true
  /** The entity that is edited in it, which others see. */
  readonly editedEntity?: (request: Request) => string
}

type RequestOf<Dialog> = Dialog extends ScreenDialog<infer Request> ? Request : never

/** What each dialog is asked, by its name. */
export type DialogRequests = {
  readonly [Name in keyof typeof screenDialogs]: RequestOf<(typeof screenDialogs)[Name]>
}

export type DialogName = keyof DialogRequests
