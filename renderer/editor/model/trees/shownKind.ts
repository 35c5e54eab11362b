import type { EntityName } from "../../../../protocol/entities.ts"
import { isDesktopApp } from "../../../core/hostEnvironment.ts"
import type { EditorTabId } from "../../../entities/entityEditorProps.ts"
import type { TreePlace } from "../../../hierarchy/hierarchyPanelProps.ts"
import type { EntityKind } from "../../../ontology/entityItem.ts"
import type { HierarchyViewMode } from "../../../ontology/HierarchyNode.ts"
import { isFileOpenInProgress } from "../files/isFileOpenInProgress.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import type { EditorScreenModel } from "../types.ts"
import type { EntityList } from "./entityLists.ts"
import { heldEntity } from "./heldEntities.ts"
import { viewModeOf } from "./hierarchySources.ts"

/** Which entity is selected; what is known of it stands in its tree or list. */
interface SelectedEntity extends EntityName {
  /** The parent of the chosen row; `actedOn` tells whether it still counts. */
  readonly parentIri?: string | null
}

/** What is read because the user looks at a kind of entity. */
interface ShownKindGroup {
  readonly ofOntology: {
    readonly selectedItem: SelectedEntity | null
    /** What was selected in the kinds that are not shown. */
    readonly leftSelections: Readonly<Partial<Record<EntityKind, SelectedEntity>>>
    /** Where the tree or list of each kind was scrolled to when it was left. */
    readonly treePlaces: Readonly<Partial<Record<EntityKind, TreePlace>>>
    /** How often each tree was to scroll to what is selected, though that may be the same as before. */
    readonly sightings: Readonly<Partial<Record<EntityKind, number>>>
    readonly hierarchyViewModes: Readonly<Record<EntityKind, HierarchyViewMode>>
    /** The kinds whose lists were asked for again since the ontology was opened. */
    readonly loadedEntityRequests: ReadonlySet<EntityKind>
  }
  readonly ofScreen: {
    readonly entitiesTab: EntityKind
    /** The tab of the entity editor that was open last, by kind. */
    readonly chosenEntityTabs: Readonly<Partial<Record<EntityKind, EditorTabId>>>
  }
  readonly operations: {
    /** Turns to a kind as it was left; whoever chooses the shown one again selects nothing. */
    showKind(kind: EntityKind): void
    /** Shows the asserted or the inferred side of the shown kind. */
    setHierarchyViewMode(mode: HierarchyViewMode): void
    /** In the desktop application, reads the list of the shown kind when the opening did not bring it. */
    loadEntityKindOnDemand(): Promise<void>
    /** Reads the list of the shown kind; never throws. */
    readShownList(): Promise<void>
  }
}

/** Has the tree of a kind scroll to what is selected. */
export function withSighting(
  { sightings }: ShownKindGroup["ofOntology"],
  kind: EntityKind,
): ShownKindGroup["ofOntology"]["sightings"] {
  return { ...sightings, [kind]: (sightings[kind] ?? 0) + 1 }
}

export const allAsserted: ShownKindGroup["ofOntology"]["hierarchyViewModes"] = {
  Classes: "asserted",
  ObjectProperties: "asserted",
  DataProperties: "asserted",
  AnnotationProperties: "asserted",
  Datatypes: "asserted",
  Individuals: "asserted",
}

export const shownKindGroup: ScreenGroup<ShownKindGroup> = {
  ofOntology: {
    selectedItem: null,
    leftSelections: {},
    treePlaces: {},
    sightings: {},
    hierarchyViewModes: allAsserted,
    loadedEntityRequests: new Set(),
  },
  ofScreen: { entitiesTab: "Classes", chosenEntityTabs: {} },
  operations: (set, get) => ({
    showKind(kind) {
      const model = get()
      const left = model.leftSelections[kind]
      // It may be gone by now.
      const isThere = kind !== model.entitiesTab && left && heldEntity(model, kind, left.id)
      set({ ...leavingKind(model), entitiesTab: kind, selectedItem: isThere ? left : null })
    },

    setHierarchyViewMode(mode) {
      set(model => ({
        hierarchyViewModes: { ...model.hierarchyViewModes, [model.entitiesTab]: mode },
        sightings: withSighting(model, model.entitiesTab),
      }))
    },

    async loadEntityKindOnDemand() {
      const model = get()
      const { entitiesTab: kind, loadedEntityRequests } = model
      if (!isDesktopApp() || !model.copy.projectId || model.activeEditorTab !== "Entities") return
      const list = listsOnDemand[kind]
      if (!list || loadedEntityRequests.has(kind) || model[list.flag]) return
      const request = model.startRequest()
      request.set({ loadedEntityRequests: new Set([...loadedEntityRequests, kind]) })
      if (!list.isLoaded(model)) await model.readShownList()
    },

    async readShownList() {
      const { entitiesTab: kind, startRequest } = get()
      const list = listsOnDemand[kind]
      if (!list) return
      const request = startRequest()
      request.set({ [list.flag]: true })
      await list.load(get()).catch(error => console.error(`[Dashboard] Load of ${kind} failed:`, error))
      request.set({ [list.flag]: false })
    },
  }),
  effects: [
    {
      reads: model => [model.copy, model.activeEditorTab, model.entitiesTab, viewModeOf(model)],
      run(model) {
        // What is being opened comes by itself.
        if (viewModeOf(model) === "inferred" || model.isLoadingClasses || isFileOpenInProgress(model)) return
        if (shows(model, "Classes")) void model.refreshClassHierarchy()
      },
    },
    {
      reads: model => [model.importsScope],
      run(model, store) {
        // What is being opened comes by itself.
        if (model.classHierarchy.length === 0) return
        for (const { name, load } of new Set(Object.values(listsOnDemand)))
          load(model).catch(error => console.error(`[Dashboard] Could not read the ${name}:`, error))
        if (!shows(model, "Classes")) return
        store.setState({ lastClassRefreshAt: 0 })
        void model.refreshClassHierarchy()
      },
    },
    {
      reads: model => [
        model.copy,
        model.activeEditorTab,
        model.entitiesTab,
        viewModeOf(model),
        model.metadata === null,
      ],
      run(model) {
        if (viewModeOf(model) === "inferred" || model.isLoadingProperties) return
        if (shows(model, "ObjectProperties", "DataProperties")) void model.refreshProperties()
      },
    },
    {
      reads: model => [
        model.copy,
        model.activeEditorTab,
        model.entitiesTab,
        model.isLoadingProperties,
        model.isLoadingAnnotationProperties,
        model.isLoadingIndividuals,
        model.isLoadingDatatypes,
      ],
      run: model => void model.loadEntityKindOnDemand(),
    },
  ],
}

/** What to keep when another kind is shown. */
export function leavingKind({
  entitiesTab,
  selectedItem,
  leftSelections,
}: EditorScreenModel): Partial<EditorScreenModel> {
  return { leftSelections: { ...leftSelections, [entitiesTab]: selectedItem ?? undefined } }
}

interface ListOnDemand {
  readonly name: EntityList
  readonly flag:
    | "isLoadingProperties"
    | "isLoadingAnnotationProperties"
    | "isLoadingIndividuals"
    | "isLoadingDatatypes"
  isLoaded(model: EditorScreenModel): boolean
  load(model: EditorScreenModel): Promise<unknown>
}

const properties: ListOnDemand = {
  name: "properties",
  flag: "isLoadingProperties",
  isLoaded: model => model.objectPropertyHierarchy.length > 0 || model.dataPropertyHierarchy.length > 0,
  load: model => model.refreshProperties(),
}

/** The class tree has its own ways. */
const listsOnDemand: Readonly<Partial<Record<EditorScreenModel["entitiesTab"], ListOnDemand>>> = {
  ObjectProperties: properties,
  DataProperties: properties,
  AnnotationProperties: {
    name: "annotationProperties",
    flag: "isLoadingAnnotationProperties",
    isLoaded: model => model.annotationProperties.length > 0,
    load: model => model.refreshAnnotationProperties(),
  },
  Individuals: {
    name: "individuals",
    flag: "isLoadingIndividuals",
    isLoaded: model => model.individuals.length > 0,
    load: model => model.refreshIndividuals(),
  },
  Datatypes: {
    name: "datatypes",
    flag: "isLoadingDatatypes",
    isLoaded: model => model.datatypes.length > 0,
    load: model => model.refreshDatatypes(),
  },
}

/** Why the shown list is empty, when it is because it could not be read. */
export function listFailure(model: EditorScreenModel): string | undefined {
  const list = listsOnDemand[model.entitiesTab]
  return list && !list.isLoaded(model) ? model.listFailures[list.name] : undefined
}

function shows(model: EditorScreenModel, ...kinds: readonly EntityKind[]): boolean {
  return model.activeEditorTab === "Entities" && kinds.includes(model.entitiesTab)
}
