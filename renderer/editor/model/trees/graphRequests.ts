/*
 * Answers the page events of a class graph by acting on the editor screen. The effect at the end
 * registers one listener per event name, drops events meant for another project, and passes the
 * rest to the handler in `answers`. Adding and deleting first find the class in the loaded
 * hierarchy and select it, then hand over to the dialog or the delete operation. A created class
 * is put straight into the hierarchy.
 */
import { type GraphClassRequest, onPageEvent, type PageEvents } from "../../../../protocol/pageEvents.ts"
import { notifyUser } from "../../../collaboration/notifyUser.ts"
import { type ClassItem, owlThing } from "../../../ontology/classItem.ts"
import { addChild, findNode, findParentNode } from "../../../ontology/entityTree.ts"
import { isProjectDraftEditor } from "../access.ts"
import type { EditorScreenStore } from "../createEditorScreenStore.ts"
import type { ScreenGroup } from "../screenGroup.ts"

/** What a plugin that draws the classes as a graph asks of the screen. */
type GraphRequest = "graph-view:add-class" | "graph-view:class-created" | "graph-view:delete-class"

/** Makes a class of the tree the selected one. */
function selectClass({ setState }: EditorScreenStore, { id, label }: ClassItem): void {
  setState({ activeEditorTab: "Entities", entitiesTab: "Classes", selectedItem: { id, label } })
}

function addClass(store: EditorScreenStore, request: GraphClassRequest): void {
  const model = store.getState()
  // Checked before anything is selected or opened, so a refused request leaves the selection as it
  // was.
  if (isProjectDraftEditor(model) && !model.copy.isDraft) {
    model.showDraftRequiredNotice()
    return
  }
  const { classHierarchy } = model
  const target = findNode(classHierarchy, request.targetNodeId)
  if (!target) {
    notifyUser("Selected class not found in hierarchy. Please refresh the graph and try again.", "warning")
    return
  }
  selectClass(store, target)
  // Whatever is not "sibling" is treated as a subclass, with the target itself as parent.
  if (request.action !== "sibling") {
    model.openDialog("createClass", { type: "subclass", parentLabel: target.label, parentIri: target.id })
    return
  }
  // The parent named by the request wins; the tree is asked only when the request names none.
  const parent = request.parentId
    ? findNode(classHierarchy, request.parentId)
    : findParentNode(classHierarchy, target.id)
  // Label and IRI fall back separately. If the request names parent P, which the tree has not
  // loaded, the IRI is still P and the label is the request's or "owl:Thing". With no parent known
  // at all, both point to owl:Thing.
  model.openDialog("createClass", {
    type: "sibling",
    parentLabel: parent?.label || request.parentLabel || "owl:Thing",
    parentIri: parent?.id ?? request.parentId ?? owlThing,
  })
}

function classCreated(
  { setState, getState }: EditorScreenStore,
  created: PageEvents["graph-view:class-created"],
) {
  const { id, label, parentId } = created
  const node: ClassItem = { id, label, children: [], hasChildren: false }
  // Metadata that is not loaded stays as it is; in loaded metadata a missing count is taken as 0
  // and becomes 1.
  setState(({ classHierarchy, metadata }) => ({
    classHierarchy: addChild(classHierarchy, parentId, node),
    metadata: metadata && { ...metadata, classCount: (metadata.classCount ?? 0) + 1 },
  }))
  getState().markAsUnsaved()
}

function deleteClass(store: EditorScreenStore, { nodeId, nodeLabel }: PageEvents["graph-view:delete-class"]) {
  const target = findNode(store.getState().classHierarchy, nodeId)
  if (!target) return notifyUser(`Class "${nodeLabel || nodeId}" not found in hierarchy.`, "warning")
  selectClass(store, target)
  // The state is read again because `selectClass` has just changed it.
  store.getState().handleDeleteItem(target, "Classes")
}

/**
 * The mapped type ties each event name to a handler for that event's own detail, which lets
 * `listen` call it without a cast.
 */
const answers: {
  readonly [Name in GraphRequest]: (store: EditorScreenStore, detail: PageEvents[Name]) => void
} = {
  "graph-view:add-class": addClass,
  "graph-view:class-created": classCreated,
  "graph-view:delete-class": deleteClass,
}

export const graphRequestGroup: ScreenGroup = {
  effects: [
    {
      // Depends on nothing in the model, so the listeners read the store when an event arrives
      // rather than when they were registered.
      reads: () => [],
      run(_model, store) {
        const listen = <Name extends GraphRequest>(name: Name) =>
          onPageEvent(name, detail => {
            const { currentProjectId } = store.getState()
            // An event is refused only if both ids are known and differ; one without a project id
            // is accepted.
            const isForOther = detail.projectId && currentProjectId && detail.projectId !== currentProjectId
            if (!isForOther) answers[name](store, detail)
          })
        const ends = [
          listen("graph-view:add-class"),
          listen("graph-view:class-created"),
          listen("graph-view:delete-class"),
        ]
        return () => {
          for (const end of ends) end()
        }
      },
    },
  ],
}
