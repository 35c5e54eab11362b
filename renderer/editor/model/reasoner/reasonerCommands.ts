/*
 * Describes the reasoner commands as data: a name, an icon and functions that are handed the
 * model. These read the model's flags to tell whether a command is busy, checked or enabled, and
 * leave the work to its operations.
 */
import { CircleHelp, CircleStop, Play, RefreshCw, Settings2, ShieldCheck, Trash2 } from "lucide-react"
import type { EditorCommand } from "../commands.ts"

/** What the user can ask of the reasoner. */
export const reasonerCommands = {
  start: {
    name: "Start reasoner",
    icon: Play,
    isBusy: model => model.isReasonerLoading,
    // A session outlives its classification, so this stays disabled after a successful run until
    // the session ends.
    isEnabled: model => !model.isReasonerRunning && !model.isReasonerLoading,
    run: model => model.startReasoner(),
  },
  checkConsistency: {
    name: "Check consistency",
    icon: ShieldCheck,
    isBusy: model => model.isConsistencyLoading,
    isEnabled: model => !model.isReasonerLoading && !model.isConsistencyLoading,
    run: model => model.checkConsistency(),
  },
  synchronize: {
    name: "Synchronize reasoner",
    icon: RefreshCw,
    isChecked: model => model.isReasonerSynced,
    run: model => model.toggleReasonerSync(),
  },
  stop: {
    name: "Stop reasoner",
    icon: CircleStop,
    // Also possible during the first classification, as startReasoner sets this flag before it
    // waits for an answer.
    isEnabled: model => model.isReasonerRunning,
    run: model => model.stopReasoner(),
  },
  explainInconsistency: {
    name: "Explain inconsistent ontology",
    icon: CircleHelp,
    isEnabled: model => !model.isReasonerLoading,
    run: model => model.explainInconsistency(),
  },
  configure: {
    name: "Configure...",
    icon: Settings2,
    run: model => model.openDialog("reasonerSettings"),
  },
  clearCache: {
    name: "Clear reasoner cache",
    tooltip: "Discard the in-memory ontology/reasoner cache so the next run reloads fresh",
    icon: Trash2,
    isDangerous: true,
    run: model => model.clearReasonerCache(),
  },
} satisfies Record<string, EditorCommand>
