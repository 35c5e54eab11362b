/*
 * Describes the editor's commands as a table of names, icons and small functions of the model. The
 * entries keep no state: whether a command is offered, enabled or busy is worked out from the
 * model passed in, and running it mostly calls an operation of that same model. Saving is split
 * between two entries by whether a draft is open, and commands that leave the screen go through
 * `leaveSafely`.
 */
import {
  Blocks,
  BookOpen,
  Bug,
  Code,
  FolderOpen,
  GitMerge,
  Info,
  LayoutDashboard,
  Lightbulb,
  Palette,
  Save,
  Scale,
  Search,
  Users,
} from "lucide-react"
import { type FeedbackContext, openFeedbackPage } from "../../core/addresses/feedbackRoutes.ts"
import { localStore } from "../../core/browserStorage.ts"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import type { Command } from "../../ui/command.ts"
import { isViewOnly, mustUseDraft } from "./access.ts"
import { isUnsaved } from "./drafts/unsavedChanges.ts"
import type { EditorScreenModel } from "./types.ts"

/**
 * Its functions get the whole model at each call, so an answer holds only for the state it was
 * asked with.
 */
export interface EditorCommand extends Command<EditorScreenModel> {
  /** What stands beside its name in a menu, in place of a key. */
  readonly note?: (model: EditorScreenModel) => string | undefined
  /** It is under way. */
  readonly isBusy?: (model: EditorScreenModel) => boolean
  /** It turns something on and off. */
  readonly isChecked?: (model: EditorScreenModel) => boolean
  readonly isDangerous?: boolean
}

const draftSaveDisabledMessage =
  "Save is off in draft mode. Your edits are kept in your draft; raise a pull request to publish them."

const sharedSaveMessage = "Nothing to save: everybody sees your edits at once, and they are kept."

/**
 * Looked up by `conflictStatus`; a status that is not listed here gives undefined, and so no note.
 */
const conflictHints: Readonly<Record<string, string>> = {
  checking: "checking…",
  clean: "✓ No conflicts",
  conflict: "⚠ Conflicts",
}

/** What the editor screen can be asked for, apart from what `hierarchyCommands.ts` does in a tree. */
export const editorCommands = {
  openFile: {
    name: "Open",
    icon: FolderOpen,
    run: model => model.openDialog("openFile"),
  },
  save: {
    // With three drafts it reads "Save (3)", with none just "Save".
    name: ({ draftCount }) => (draftCount > 0 ? `Save (${draftCount})` : "Save"),
    // The draft is asked about first, since its message holds even when something is unsaved. The
    // shared message is left for a browser user who may edit and has nothing unsaved.
    tooltip: model => {
      if (model.copy.isDraft || mustUseDraft(model)) return draftSaveDisabledMessage
      return isDesktopApp() || isUnsaved(model) || isViewOnly(model) ? undefined : sharedSaveMessage
    },
    // Depends on `hasUnsavedChanges` alone: typed source text by itself brings up no conflict
    // note.
    note: model => (model.hasUnsavedChanges ? conflictHints[model.conflictStatus] : undefined),
    icon: Save,
    keys: ["Ctrl+S"],
    worksInFields: true,
    isBusy: model => model.isSaving,
    /** In the desktop application the file on the computer may be older than what is saved. */
    isEnabled: model =>
      !model.copy.isDraft &&
      !mustUseDraft(model) &&
      (isUnsaved(model) || isDesktopApp()) &&
      model.currentProjectId !== null,
    /** In a browser it publishes the private draft, but never along with a source text. */
    run: model => (isDesktopApp() || model.hasUnsavedCodeViewChanges ? model.saveWork() : model.handleSave()),
  },
  /** In a draft there is nothing else to save. */
  saveSource: {
    name: "Save source text",
    icon: Save,
    keys: ["Ctrl+S"],
    worksInFields: true,
    // Shares Ctrl+S with `save` without a clash: that one is enabled only outside a draft, this
    // one offered only inside.
    isOffered: model => model.copy.isDraft && model.hasUnsavedCodeViewChanges,
    run: model => model.saveWork(),
  },
  mergeOntologies: {
    name: "Merge Ontologies",
    icon: GitMerge,
    // Who may only view does not see it at all; who may edit sees it disabled until a project is
    // open.
    isOffered: model => !isViewOnly(model),
    isEnabled: model => model.currentProjectId !== null,
    run: model => model.openDialog("mergeOntologies"),
  },
  searchOntology: {
    name: "Search ontology",
    icon: Search,
    keys: ["Ctrl+F"],
    worksInFields: true,
    isOffered: model => model.activeEditorTab === "Entities",
    run: model => model.openEntitySearch(),
  },
  projectDashboard: {
    name: "Project Dashboard",
    icon: LayoutDashboard,
    isOffered: model => model.onGoToProjectDashboard !== undefined,
    // The check is needed although `isOffered` makes the same one, because `run` can be called
    // without it. The way out is handed to `leaveSafely`, not called here, so that it can decide
    // when to go.
    run: ({ leaveSafely, onGoToProjectDashboard }) =>
      onGoToProjectDashboard && leaveSafely(onGoToProjectDashboard),
  },
  workspaceSelection: {
    name: "Workspace Selection",
    icon: Users,
    note: model => (model.onGoToWorkspace ? undefined : "webapp only"),
    // In the desktop application it stays visible without a handler, disabled and marked "webapp
    // only". In a browser without a handler it is not offered.
    isOffered: model => model.onGoToWorkspace !== undefined || isDesktopApp(),
    isEnabled: model => model.onGoToWorkspace !== undefined,
    run: ({ leaveSafely, onGoToWorkspace }) => onGoToWorkspace && leaveSafely(onGoToWorkspace),
  },
  developerTools: {
    name: "Toggle Developer Tools",
    icon: Code,
    isOffered: isDesktopApp,
    // Without a `window.vscode` this does nothing.
    run: () => window.vscode?.postMessage({ type: "toggleDevTools" }),
  },
  pluginMarketplace: {
    name: "Plugin Marketplace",
    icon: Blocks,
    note: model => (model.hasPluginUpdates ? "Updates available" : undefined),
    run: model => model.openDialog("pluginMarketplace"),
  },
  userGuide: {
    name: "User Guide",
    icon: BookOpen,
    // Only the exact value "self-hosted" hides it; a browser that has nothing stored still gets
    // the guide.
    isOffered: () => localStore.get("deploymentType") !== "self-hosted",
    run: model => model.openDialog("userGuide"),
  },
  reportBug: {
    name: "Report Bug",
    icon: Bug,
    run: model => openFeedbackPage("bug", feedbackContext(model)),
  },
  requestFeature: {
    name: "Request Feature",
    icon: Lightbulb,
    run: model => openFeedbackPage("feature", feedbackContext(model)),
  },
  openSourceLicenses: {
    name: "Open Source Licenses",
    icon: Scale,
    run: model => model.openDialog("openSourceLibraries"),
  },
  releaseNotes: {
    // Until the version is known, or if it is empty, the name reads "Version …".
    name: ({ appVersion }) => `Version ${appVersion || "…"}`,
    tooltip: "View release notes",
    icon: Info,
    run: model => model.openDialog("releaseNotes"),
  },
  appearance: {
    name: "Appearance",
    icon: Palette,
    run: model => model.openDialog("themeSettings"),
  },
} satisfies Record<string, EditorCommand>

/**
 * A field is left out altogether when its value is null or empty, because spreading such a value
 * adds nothing. A project without a name is reported under its id, so with id "p1" and an empty
 * name both `projectName` and `projectId` are "p1".
 */
function feedbackContext(model: EditorScreenModel): FeedbackContext {
  const { currentProjectId, projectName, activeFileName } = model
  return {
    ...(currentProjectId && { projectName: projectName || currentProjectId, projectId: currentProjectId }),
    ...(activeFileName && { ontologyFilePath: activeFileName }),
  }
}
