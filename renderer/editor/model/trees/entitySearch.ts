/*
 * Runs the search behind the "Search ontology" dialog and keeps its outcome in `entitySearch`.
 * Opening the dialog may put a query into the screen's settings. The effect at the end reads those
 * settings and calls `searchEntities`, which pauses, searches, and stores the result with the
 * settings that it answers. The effect's cleanup cancels by the name "entitySearch", so it must
 * stay the name under which `searchEntities` starts its request.
 */
import { isDesktopApp, resolveUserIdentity } from "../../../core/hostEnvironment.ts"
import {
  type EntitySearchSettings,
  type EntitySearchState,
  type SearchEntityType,
  searchEntityTypes,
  searchWhenReady,
} from "../../../ontology/ontologySearch.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import type { EditorScreenModel } from "../types.ts"

/** The search over the whole ontology, which the dialog "Search ontology" shows. */
interface EntitySearchGroup {
  readonly ofOntology: { readonly entitySearch: EntitySearchState }
  readonly ofScreen: {
    readonly entitySearchSettings: EntitySearchSettings
    readonly collapsedSearchTypes: readonly SearchEntityType[]
  }
  readonly operations: {
    /** Opens the dialog, with a text that was typed elsewhere or with the former one. */
    openEntitySearch(seed?: string): void
    searchEntities(): Promise<void>
  }
}

const typingPause = 300

/**
 * Doubles as the base of a successful answer, to which it lends the idle status and the empty
 * error.
 */
const nothingFound: EntitySearchState = { status: "idle", error: "", result: null }

function isSearchShown({ dialogs, activeEditorTab }: EditorScreenModel): boolean {
  return dialogs.entitySearch !== undefined && activeEditorTab === "Entities"
}

export const entitySearchGroup: ScreenGroup<EntitySearchGroup> = {
  ofOntology: { entitySearch: nothingFound },
  ofScreen: {
    entitySearchSettings: { query: "", types: searchEntityTypes, annotations: true, searchIris: true },
    collapsedSearchTypes: [],
  },
  operations: (set, get) => ({
    openEntitySearch(seed = "") {
      // An empty seed leaves the former query in place; a given one replaces the query but keeps
      // the chosen types and switches.
      if (seed)
        set(({ entitySearchSettings }) => ({
          entitySearchSettings: { ...entitySearchSettings, query: seed },
        }))
      get().openDialog("entitySearch", { seed })
    },

    async searchEntities() {
      const request = get().startRequest({ name: "entitySearch" })
      // Kept untrimmed and whole, so that the stored result can be matched to the very settings
      // object it answers.
      const answered = get().entitySearchSettings
      const { includesImports, ...settings } = answered
      const query = settings.query.trim()
      // A query of blanks trims to "" and counts as none; the former result is then cleared
      // without a pause.
      if (!request.copy.projectId || !query || settings.types.length === 0) {
        set({ entitySearch: nothingFound })
        return
      }
      const { user } = get()
      // `||` rather than `??`, so that an empty user id also falls back to the email.
      const { userId } = resolveUserIdentity(user?.userId || user?.email, user?.username)
      // Imports count only on the desktop: with `includesImports` set in a browser, the scope is
      // still "active".
      const scope = includesImports && isDesktopApp() ? "closure" : "active"
      const options = { ...settings, query, scope, userId } as const
      // Spreads the current state, so the former result stays while the new search loads; `fail`
      // drops it instead.
      const onStatus = (status: "loading" | "warming") =>
        request.set(({ entitySearch }) => ({ entitySearch: { ...entitySearch, status, error: "" } }))
      const fail = (error: string) => request.set({ entitySearch: { status: "error", error, result: null } })
      if (!(await request.pause(typingPause))) return
      try {
        const search = searchWhenReady(request.copy, options, request.signal, onStatus)
        const result = await request.answer(search)
        if (result) request.set({ entitySearch: { ...nothingFound, result, answered } })
        else fail("The ontology is still loading. Try again in a moment.")
      } catch (error) {
        fail((error instanceof Error && error.message) || "Search failed")
      }
    },
  }),
  effects: [
    {
      reads: model => [isSearchShown(model), model.entitySearchSettings, model.copy, model.user],
      run(model, store) {
        if (!isSearchShown(model)) return
        void model.searchEntities()
        return () => {
          model.cancelRequest("entitySearch")
          // Without this a cancelled search could leave "loading" behind. The result stays for the
          // next opening.
          store.setState(({ entitySearch }) => ({ entitySearch: { ...entitySearch, status: "idle" } }))
        }
      },
    },
  ],
}
