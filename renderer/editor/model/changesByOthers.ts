import type { AppliedChange } from "../../../protocol/changes.ts"
import {
  firePageEvent,
  type OntologyRollback,
  onPageEvent,
  type PageEvents,
} from "../../../protocol/pageEvents.ts"
import type { RemoteEditMessage } from "../../../protocol/records.ts"
import { accessNotice } from "../../collaboration/collaborationState.ts"
import { isInPageCollaboration } from "../../collaboration/liveConnection.ts"
import { notifyUser } from "../../collaboration/notifyUser.ts"
import { publishCommittedChange, recordOf } from "../../core/committedChanges.ts"
import { subscribeOnlineStatus } from "../../core/hostEnvironment.ts"
import type { OntologyCopy } from "../../core/ontologyCopy.ts"
import { editsAnswered } from "../../ui/unfinishedWork.ts"
import { isViewOnly, showsCopy } from "./access.ts"
import type { EditorScreenStore } from "./createEditorScreenStore.ts"
import { currentUserId } from "./readParameters.ts"
import type { ScreenGroup } from "./screenGroup.ts"
import { listFailure } from "./trees/shownKind.ts"
import type { EditorScreenModel } from "./types.ts"

/** How the screen follows what others change in the open ontology, or the user in another window. */
interface ChangesByOthersGroup {
  readonly ofOntology: {
    /** Everybody sees something that was not read here, because the user's draft had edits of its own. */
    readonly hasUnreadEdits: boolean
  }
}

/** The answer to an own edit may come later than the message about it. */
const answerTime = 500
const reconnectTime = 500
/** Else all who have the ontology open would ask the server at the same moment. */
const longestPause = 300

async function handleRemoteEdit(
  edit: RemoteEditMessage,
  { getState, setState }: EditorScreenStore,
): Promise<void> {
  const { currentProjectId: projectId } = getState()
  if (!projectId) {
    console.warn("[Dashboard] No project ID, cannot apply remote edit")
    return
  }
  if (edit.projectId && edit.projectId !== projectId) return
  const who = edit.username || "Someone"
  const { type, appliedChanges = 0 } = edit
  if (type === "SPARQL_UPDATE") notifyUser(`${who} executed a SPARQL update. Refreshing...`, "info")
  if (type === "PROJECT_SAVED") notifyUser(`${who} saved the project with ${appliedChanges} changes`, "info")
  if (type.startsWith("SWRL_RULE_")) {
    notifyUser(`${who} ${type.slice("SWRL_RULE_".length).toLowerCase()} a SWRL rule`, "info")
    firePageEvent("swrlRulesUpdated", { projectId, editType: type })
  }
  if (!showsCopy(getState(), edit.draft === true)) return setState({ hasUnreadEdits: true })
  if (
    await getState()
      .startRequest()
      .pause(Math.random() * longestPause)
  )
    follow(getState().copy, edit.change)
}

async function handleOwnEdit(
  edit: RemoteEditMessage,
  { getState, setState }: EditorScreenStore,
): Promise<void> {
  const { projectId, change } = edit
  const request = getState().startRequest()
  if (!change || (projectId && projectId !== request.projectId)) return
  // What is shown with a late answer may be outdated by then: only the answer itself must lead to reading anew.
  await editsAnswered()
  if (!(await request.pause(answerTime))) return
  if (!showsCopy(getState(), edit.draft === true)) return setState({ hasUnreadEdits: true })
  const isNews = follow(getState().copy, change)
  if (isNews && edit.draft) void getState().updateDraftCount()
}

/** Lists, editors and the source view follow the change. False when this page knows it already. */
function follow({ projectId, isDraft: draft }: OntologyCopy, change?: AppliedChange): boolean {
  const record = change ? recordOf(change) : ({ direction: "APPLY" } as const)
  return publishCommittedChange({ projectId, draft, ...record, isRemote: true }) !== null
}

function handleRollbackEvent(rollback: OntologyRollback, { getState }: EditorScreenStore): void {
  const { currentProjectId: projectId, copy } = getState()
  if (!projectId || rollback.projectId !== projectId) return
  firePageEvent("ontology:mutated", { projectId, ops: ["rollback"] })
  // The undo queue and the collaboration panel report their own steps, whose answers said what differs.
  if (rollback.isRedo !== undefined || rollback.success) return
  notifyUser(rollbackText(rollback), "info")
  const { direction = "UNDO", auditId } = rollback
  publishCommittedChange({ projectId, direction, auditId, draft: copy.isDraft, isRemote: true })
}

function rollbackText(rollback: OntologyRollback): string {
  const { username, originalAuthor, direction, oldValue, newValue } = rollback
  const did = direction === "REDO" ? "redid" : direction === "UNDO" ? "undid" : "rolled back"
  const values =
    oldValue && newValue
      ? ` (from "${oldValue}" back to "${newValue}")`
      : newValue
        ? ` (restored to "${newValue}")`
        : ""
  return `${username || "Someone"} ${did} change by ${originalAuthor || "Unknown"}${values}. Refreshing data...`
}

function handleFileShared(share: PageEvents["fileShared"], { getState }: EditorScreenStore): void {
  const { sharedByUsername, fileName, permission } = share
  getState().addCollaborationNotice(
    `${sharedByUsername} shared "${fileName}" with you (${permission} access)`,
  )
  void getState().fetchProjects()
}

/** The controls follow what the user may do; what is being typed stays. */
async function handleRightsChanged(
  { type, projectId }: PageEvents["workspaceEvent"],
  { getState }: EditorScreenStore,
): Promise<void> {
  const { parentProjectId, currentProjectId, draftSettings, fetchProjectFiles, userProjectRole } = getState()
  if (type === "PROJECT_DELETED" || !currentProjectId || projectId !== parentProjectId) return
  void draftSettings?.loadDraftSettings(currentProjectId, currentUserId(getState()))
  const couldEdit = userProjectRole !== null && !isViewOnly(getState())
  const hadDraft = getState().copy.isDraft && getState().draftCount > 0
  await fetchProjectFiles(parentProjectId)
  if (getState().currentProjectId !== currentProjectId) return
  if (!isViewOnly(getState())) return getState().collaboration?.removeNotification(accessNotice.id)
  if (!couldEdit) return
  const kept = hadDraft ? " Your draft is kept." : ""
  getState().addCollaborationNotice(`You can only view this project now.${kept}`, "warning", accessNotice)
}

function readWhatFailed(model: EditorScreenModel): void {
  if (model.loadFailure) return void model.retryOpenFailedFile()
  if (listFailure(model) !== undefined) void model.readShownList()
  if (model.metadataFailure !== null) void model.retryMetadata()
  // Subclasses that a change has made out of date may have been asked for in vain.
  void model.readClassesInSight()
}

async function handleCollaborationReconnected({ getState }: EditorScreenStore): Promise<void> {
  const request = getState().startRequest()
  if (!request.projectId) return
  notifyUser("Reconnected! Refreshing data...", "info")
  readWhatFailed(getState())
  // The page's own connection tells what was missed.
  if (isInPageCollaboration()) return
  if (await request.pause(reconnectTime)) follow(getState().copy)
}

export const changesByOthersGroup: ScreenGroup<ChangesByOthersGroup> = {
  ofOntology: { hasUnreadEdits: false },
  effects: [
    {
      // The page learns later than the server that a draft is over, and follows what everybody sees from then on.
      reads: model => [model.hasUnreadEdits && model.copy.isDraft && model.draftCount === 0],
      run(model, store) {
        if (!model.hasUnreadEdits || !model.copy.isDraft || model.draftCount > 0) return
        store.setState({ hasUnreadEdits: false })
        follow(model.copy)
      },
    },
    {
      reads: () => [],
      run(_model, store) {
        const endings = [
          onPageEvent("remoteEditReceived", edit => void handleRemoteEdit(edit, store)),
          onPageEvent("ownEditReceived", edit => void handleOwnEdit(edit, store)),
          onPageEvent("ontologyRollback", rollback => handleRollbackEvent(rollback, store)),
          onPageEvent("fileShared", share => handleFileShared(share, store)),
          onPageEvent("workspaceEvent", event => void handleRightsChanged(event, store)),
          onPageEvent("collaborationReconnected", () => void handleCollaborationReconnected(store)),
          subscribeOnlineStatus(isOnline => {
            if (isOnline && store.getState().currentProjectId) readWhatFailed(store.getState())
          }),
        ]
        return () => {
          for (const end of endings) end()
        }
      },
    },
  ],
}
