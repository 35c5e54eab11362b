import { onPageEvent } from "../../protocol/pageEvents.ts"

/** Where the page's edits go: to the shared ontology or to the user's private draft of it. */

let realTimeSyncEnabled = true
let draftRequiredForEdits = false
let onDraftRequired: (() => void) | undefined
let publicEditDisabledHandler: (() => void) | null = null

onPageEvent("kelvarin:public-edit-disabled", reportPublicEditDisabled)

/** On: edits go to the shared ontology. Off: they go to the user's draft. */
export function setRealTimeSync(enabled: boolean): void {
  realTimeSyncEnabled = enabled
  console.log(`[MutationService] Real-time sync ${enabled ? "ENABLED" : "DISABLED"}`)
}

export function isPrivateEditMode(): boolean {
  return !realTimeSyncEnabled
}

/** While required, typed edits are refused before any request. */
export function setDraftRequired(required: boolean, onRequired?: () => void): void {
  draftRequiredForEdits = required
  onDraftRequired = onRequired
}

/** Whether an edit must be refused; the editor screen then offers a draft. */
export function refusesEdits(): boolean {
  if (draftRequiredForEdits) onDraftRequired?.()
  return draftRequiredForEdits
}

/** Sets what happens when the server says that the project takes edits through drafts only. */
export function setPublicEditDisabledHandler(handler: (() => void) | null): void {
  publicEditDisabledHandler = handler
}

export function reportPublicEditDisabled(): void {
  publicEditDisabledHandler?.()
}
