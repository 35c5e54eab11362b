import { Network } from "lucide-react"
import type { ComponentType } from "react"

export interface EditorTab {
  readonly id: string
  readonly label: string
  readonly icon: ComponentType<{ size?: number }>
}

/** The tabs of the editor screen; an id without an entry draws nothing. */
export const editorTabLabels: Readonly<Record<string, Omit<EditorTab, "id">>> = {
  Entities: { label: "Entities", icon: Network },
}
