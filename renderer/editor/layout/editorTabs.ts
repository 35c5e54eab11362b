import { Network } from "lucide-react"
import type { ComponentType } from "react"

interface EditorTab {
  readonly label: string
  readonly icon: ComponentType<{ size?: number }>
}

/** The tabs of the editor screen; an id without an entry draws nothing. */
export const editorTabLabels: Readonly<Record<string, EditorTab>> = {
  Entities: { label: "Entities", icon: Network },
}
