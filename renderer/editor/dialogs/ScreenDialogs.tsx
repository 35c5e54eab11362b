/*
 * Draws the dialogs of the editor screen from requests in the store. Each name has a host that
 * draws nothing until the store holds a request for it, then mounts that dialog with the request
 * and a closing function. A change of project closes those that belong to the ontology. A dialog
 * that fails is closed and reported, and the rest of the screen stays.
 */
import { Suspense, useEffect } from "react"
import { EditedEntity } from "../../collaboration/useEditLock.ts"
import { notificationService } from "../../core/notificationService.ts"
import { ErrorBoundary } from "../../ui/ErrorBoundary.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { addDlQueryClass } from "./AddDlQueryClass.tsx"
import { addAnnotation, editAnnotation, quickNote } from "./AnnotationDialogs.tsx"
import { confirm, deleteFile, leave } from "./Confirmations.tsx"
import { discardDraft } from "./DiscardDraft.tsx"
import { publishConflicts } from "./DraftConflicts.tsx"
import { editHistory } from "./EditHistory.tsx"
import { changeIri, deleteClass, setParent } from "./EntityDialogs.tsx"
import { entityPreferences } from "./EntityPreferences.tsx"
import { entitySearch } from "./EntitySearch.tsx"
import { fileChanged } from "./FileChanged.tsx"
import { openSourceLibraries, userGuide } from "./Guides.tsx"
import {
  generalClassAxiom,
  ontologyAnnotation,
  ontologyImport,
  ontologyIris,
  ontologyPrefix,
} from "./HeaderDialogs.tsx"
import { mergeOntologies } from "./MergeOntologies.tsx"
import { createClass, createDatatype, createIndividual, createProperty } from "./NewEntityDialogs.tsx"
import { openFile } from "./OpenFile.tsx"
import { picker } from "./Picker.tsx"
import { pluginMarketplace } from "./PluginMarketplace.tsx"
import { projectLibrary } from "./ProjectLibrary.tsx"
import { pullFromPublic } from "./PullFromPublic.tsx"
import { pullRequests, reapplyPullRequest, revertPullRequest } from "./PullRequestDialogs.tsx"
import { inconsistency, reasonerSettings } from "./ReasonerDialogs.tsx"
import { releaseNotes } from "./ReleaseNotes.tsx"
import type { DialogName, DialogRequests, ScreenDialog } from "./ScreenDialog.ts"
import { compareSources, sourceNotSaved } from "./SourceDialogs.tsx"
import { themeSettings } from "./ThemeSettings.tsx"

/** Every dialog of the screen by the name with which `openDialog` opens it; a later one lies on top. */
export const screenDialogs = {
  createIndividual,
  createClass,
  createProperty,
  createDatatype,
  addAnnotation,
  editAnnotation,
  quickNote,
  ontologyIris,
  ontologyAnnotation,
  ontologyPrefix,
  ontologyImport,
  generalClassAxiom,
  changeIri,
  deleteClass,
  picker,
  setParent,
  entityPreferences,
  openFile,
  projectLibrary,
  mergeOntologies,
  entitySearch,
  themeSettings,
  pluginMarketplace,
  userGuide,
  openSourceLibraries,
  addDlQueryClass,
  inconsistency,
  reasonerSettings,
  pullFromPublic,
  pullRequests,
  reapplyPullRequest,
  revertPullRequest,
  publishConflicts,
  fileChanged,
  compareSources,
  sourceNotSaved,
  deleteFile,
  discardDraft,
  confirm,
  leave,
  releaseNotes,
  editHistory,
}

/**
 * Gives each name its own request type, so that a lookup by a generic name still pairs a dialog
 * with what it is asked. The table above carries no annotation because DialogRequests is inferred
 * from it, and annotating it with that type would be circular.
 */
const dialogs: { readonly [Name in DialogName]: ScreenDialog<DialogRequests[Name]> } = screenDialogs
/**
 * The order of the keys is the order of drawing, so moving an entry in the table changes what
 * covers what.
 */
const names = Object.keys(screenDialogs) as DialogName[]

export function ScreenDialogs() {
  const store = useEditorScreenStore()
  // Listens to the store directly, so the dialogs close within the change of project and are never
  // drawn with the new one. The effect returns what subscribe returns, which ends the listening on
  // unmount.
  useEffect(
    () =>
      store.subscribe(({ currentProjectId, closeDialog }, former) => {
        // Closing a dialog changes the store and calls this listener again. The project is the
        // same by then, so the inner call ends here.
        if (currentProjectId === former.currentProjectId) return
        for (const name of names) if (!dialogs[name].outlivesOntology) closeDialog(name)
      }),
    [store],
  )
  return names.map(name => <HostedDialog key={name} name={name} />)
}

/**
 * Hosts one dialog name for as long as the screen stands. The hooks come before the early return,
 * so a request may come and go without changing their number.
 */
function HostedDialog<Name extends DialogName>({ name }: { readonly name: Name }) {
  const store = useEditorScreenStore()
  const request = useEditorScreen(model => model.dialogs[name])
  if (!request) return null
  const { Dialog, editedEntity } = dialogs[name]
  // Compares the request object, not the name. When the answer to “First” has opened “Second”
  // under the same name, closing First finds another object and does nothing; a repeated call is
  // harmless for the same reason.
  const close = () => {
    // What the dialog did may have asked the next question.
    if (store.getState().dialogs[name] === request) store.getState().closeDialog(name)
  }
  // Without closing, the failed request would stay in the store with nothing to show for it. The
  // notice goes through the notification service, as the dialog itself cannot tell the user.
  const giveUp = () => {
    close()
    notificationService.error(
      "Something Went Wrong",
      "The dialog could not be shown. Reload the page if it happens again.",
    )
  }
  // A new key remounts everything inside, the boundary with its failure included, so one broken
  // request does not spoil the next.
  return (
    <ErrorBoundary key={numberOf(request)} onFailure={giveUp}>
      {editedEntity && <EditedEntity entityId={editedEntity(request)} />}
      <Suspense fallback={null}>
        <Dialog request={request} onClose={close} />
      </Suspense>
    </ErrorBoundary>
  )
}

/**
 * Held weakly, so a number lasts as long as its request and keeps no closed request in memory.
 */
const numbers = new WeakMap<object, number>()
let lastNumber = 0

/** Tells requests apart, so that a dialog that is asked again starts afresh. */
function numberOf(request: object): number {
  // The first request gets 1, the next 2. The same object keeps its number on later renders, which
  // lets the dialog keep its state; the counter moves only for an object not seen before.
  const number = numbers.get(request) ?? ++lastNumber
  numbers.set(request, number)
  return number
}
