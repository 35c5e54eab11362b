import {
  firePageEvent,
  type OntologyRollback,
  onPageEvent,
  type PageEvents,
} from "../../../protocol/pageEvents.ts"
import type { RemoteEditMessage } from "../../../protocol/records.ts"
import { notifyUser } from "../../collaboration/notifyUser.ts"
import { publishCommittedChange } from "../../core/committedChanges.ts"
import { isDraftRequestMode } from "../../core/draftRequests.ts"
import { newOperationId } from "../../core/hostEnvironment.ts"
import { entityReaders } from "../../entities/entityReaders.ts"
import type { EntityKind } from "../../ontology/entityItem.ts"
import { changeNode } from "../../ontology/entityTree.ts"
import type { EditorScreenStore } from "./createEditorScreenStore.ts"
import type { ScreenGroup } from "./screenGroup.ts"
import { heldEntity } from "./trees/heldEntities.ts"

/** How the screen follows what others change in the open ontology. Nothing of it counts as an own edit. */

/** The server shows an edit a moment after it has told of it. */
const SETTLE_TIME = 200
const RECONNECT_TIME = 500

type EditHandler = (edit: RemoteEditMessage, store: EditorScreenStore) => unknown

/** These come back to whoever made them: their own lists follow them only here. */
const headerEdits = /^(ONTOLOGY_ANNOTATION|IMPORT|GCI)_/

/** By the type of the edit; the first that fits counts. */
const handlers: readonly (readonly [type: RegExp, follow: EditHandler])[] = [
  [/^CLASS_ADDED$/, addClass],
  [/^CLASS_DELETED$/, removeClass],
  [/^(CLASS|ANNOTATION)_/, refreshName],
  [/^(DISJOINT|EQUIVALENT|SUBCLASS)_/, (_, { getState }) => getState().listsChanged(["classes"])],
  [/^PROPERTY_/, (_, { getState }) => getState().listsChanged(["properties", "annotationProperties"])],
  [/^INDIVIDUAL_/, (_, { getState }) => getState().listsChanged(["individuals"])],
  [/^SWRL_RULE_/, tellOfRule],
  [/^(SPARQL_UPDATE|PROJECT_SAVED|ROLLBACK|CHANGE_SET_APPLIED)$/, followWholeChange],
]

function entityOf({ nodeId, iri, id, metadata }: RemoteEditMessage): string {
  return nodeId || iri || id || (typeof metadata?.iri === "string" ? metadata.iri : "")
}

function addClass({ parent }: RemoteEditMessage, { getState }: EditorScreenStore) {
  return parent ? getState().loadChildren(parent, [], true) : getState().listsChanged(["classes"])
}

function removeClass(edit: RemoteEditMessage, { setState, getState }: EditorScreenStore) {
  const iri = entityOf(edit)
  if (iri) {
    getState().forgetAnnotationLabel(iri)
    setState(({ classHierarchy, selectedItem }) => ({
      classHierarchy: changeNode(classHierarchy, iri, () => null),
      ...(selectedItem?.id === iri && { selectedItem: null }),
    }))
  }
  setState({ lastClassRefreshAt: 0 })
  return getState().listsChanged(["classes"])
}

/** The open entity editor reads everything else of its entity by itself. */
async function refreshName(edit: RemoteEditMessage, { getState }: EditorScreenStore): Promise<void> {
  const model = getState()
  const iri = entityOf(edit)
  const kind = (Object.keys(entityReaders) as EntityKind[]).find(each => heldEntity(model, each, iri))
  if (!kind) return iri ? undefined : model.listsChanged(["classes"])
  model.forgetAnnotationLabel(iri)
  const request = model.startRequest()
  if (!(await request.pause(SETTLE_TIME))) return
  const { projectId, signal } = request
  const subject = { projectId, kind, iri, viewMode: "asserted", selectedReasoner: "" } as const
  try {
    const found = await request.answer<{ readonly label?: string }>(entityReaders[kind].read(subject, signal))
    if (found?.label) getState().updateItemInState({ id: iri, label: found.label }, false, iri, kind)
  } catch (error) {
    console.error("[Dashboard] Failed to refresh an entity after a change by somebody else:", error)
    // It may have another IRI now.
    await getState().listsChanged(["classes"])
  }
}

function tellOfRule({ type, username }: RemoteEditMessage, { getState }: EditorScreenStore) {
  const did = type.slice("SWRL_RULE_".length).toLowerCase()
  notifyUser(`${username || "Someone"} ${did} a SWRL rule`, "info")
  firePageEvent("swrlRulesUpdated", { projectId: getState().currentProjectId ?? "", editType: type })
}

function followWholeChange(edit: RemoteEditMessage, { getState }: EditorScreenStore) {
  const { type, username, appliedChanges = 0 } = edit
  const who = username || "Someone"
  if (type === "SPARQL_UPDATE") notifyUser(`${who} executed a SPARQL update. Refreshing...`, "info")
  if (type === "PROJECT_SAVED") notifyUser(`${who} saved the project with ${appliedChanges} changes`, "info")
  refreshEverything(getState().currentProjectId)
}

/** Lists, editors and the source view follow a change of which nobody knows what it touched. */
function refreshEverything(projectId: string | null): void {
  if (!projectId) return
  const change = { opId: newOperationId(), opTypes: ["rollback"], entityIRIs: [] }
  publishCommittedChange({ projectId, direction: "APPLY", draft: isDraftRequestMode(), ...change })
}

function onRemoteEdit(edit: RemoteEditMessage, store: EditorScreenStore): void {
  const { currentProjectId, user } = store.getState()
  if (!currentProjectId) {
    console.warn("[Dashboard] No project ID, cannot apply remote edit")
    return
  }
  if (edit.projectId && edit.projectId !== currentProjectId) return
  const isOwn = Boolean(edit.userId) && edit.userId === user?.userId
  if (isOwn && !headerEdits.test(edit.type)) return
  void handlers.find(([type]) => type.test(edit.type))?.[1](edit, store)
  void followAnyEdit(store)
}

/** Whatever the edit was, the ontology's text, header and counts may have changed with it. */
async function followAnyEdit({ getState }: EditorScreenStore): Promise<void> {
  const request = getState().startRequest({ name: "anyEdit" })
  if (!(await request.pause(SETTLE_TIME))) return
  request.set({ codeViewStale: true, codeViewChangedAt: Date.now() })
  await getState().refreshMetadataSilently()
}

function onRollback(rollback: OntologyRollback, { getState }: EditorScreenStore): void {
  const { currentProjectId: projectId } = getState()
  if (!projectId || rollback.projectId !== projectId) return
  firePageEvent("ontology:mutated", { projectId, ops: ["rollback"] })
  // The undo queue has announced its own steps, and its panel reports them.
  if (rollback.isRedo !== undefined) return
  notifyUser(rollbackText(rollback), "info")
  refreshEverything(projectId)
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

function onShare(share: PageEvents["fileShared"], { getState }: EditorScreenStore): void {
  const { sharedByUsername, fileName, permission } = share
  getState().addCollaborationNotice(
    `${sharedByUsername} shared "${fileName}" with you (${permission} access)`,
  )
  void getState().fetchProjects()
}

async function onReconnected({ getState }: EditorScreenStore): Promise<void> {
  const request = getState().startRequest()
  if (!request.projectId) return
  notifyUser("Reconnected! Refreshing data...", "info")
  if (await request.pause(RECONNECT_TIME)) refreshEverything(request.projectId)
}

export const changesByOthersGroup: ScreenGroup = {
  effects: [
    {
      reads: () => [],
      run(_model, store) {
        const endings = [
          onPageEvent("remoteEditReceived", edit => onRemoteEdit(edit, store)),
          onPageEvent("ontologyRollback", rollback => onRollback(rollback, store)),
          onPageEvent("fileShared", share => onShare(share, store)),
          onPageEvent("collaborationReconnected", () => void onReconnected(store)),
        ]
        return () => {
          for (const end of endings) end()
        }
      },
    },
  ],
}
