import { Code, Network } from "lucide-react"
import type { ComponentType } from "react"
import { screenOnDemand } from "../../core/app/screenOnDemand.tsx"

interface EditorTab {
  readonly label: string
  readonly icon: ComponentType<{ size?: number }>
  /** What the tab shows, loaded when it is first opened. */
  readonly View?: ComponentType
}

/** The tabs of the editor screen; an id without an entry draws nothing. */
export const editorTabLabels: Readonly<Record<string, EditorTab>> = {
  Entities: { label: "Entities", icon: Network },
  CodeView: {
    label: "Code View",
    icon: Code,
    View: screenOnDemand(async () => (await import("../codeView/CodeViewTab.tsx")).CodeViewTab),
  },
}
