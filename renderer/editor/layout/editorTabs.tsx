import { BookOpen, Code, Diamond, Network, ScanSearch } from "lucide-react"
import type { ComponentType } from "react"
import { screenOnDemand } from "../../ui/screenOnDemand.tsx"
import { EntitiesTab } from "./EntitiesTab.tsx"

interface EditorTab {
  readonly label: string
  readonly icon: ComponentType<{ size?: number }>
  /** Fills the screen below the tab bar; all but the first are loaded on demand. */
  readonly View: ComponentType
}

/** The tabs of the editor screen. `visibleTabs` of the model says which are shown, and in which order. */
export const editorTabs: Readonly<Record<string, EditorTab>> = {
  ActiveOntology: {
    label: "Active ontology",
    icon: BookOpen,
    View: screenOnDemand(
      async () => (await import("../activeOntology/ActiveOntologyTab.tsx")).ActiveOntologyTab,
    ),
  },
  Entities: { label: "Entities", icon: Network, View: EntitiesTab },
  IndividualsByClass: {
    label: "Individuals by class",
    icon: Diamond,
    View: screenOnDemand(async () => (await import("../individuals/IndividualsTab.tsx")).IndividualsTab),
  },
  DLQuery: {
    label: "DL Query",
    icon: ScanSearch,
    View: screenOnDemand(async () => (await import("../dlQuery/DlQueryTab.tsx")).DlQueryTab),
  },
  CodeView: {
    label: "Code View",
    icon: Code,
    View: screenOnDemand(async () => (await import("../codeView/CodeViewTab.tsx")).CodeViewTab),
  },
}
