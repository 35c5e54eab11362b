import type { ScreenGroup } from "./screenGroup.ts"

interface EditorTabGroup {
  readonly ofScreen: {
    /** Tab ids in the order of the tab bar, which skips those that it does not know. */
    readonly visibleTabs: readonly string[]
    readonly activeEditorTab: string
  }
}

export const editorTabGroup: ScreenGroup<EditorTabGroup> = {
  ofScreen: {
    visibleTabs: [
      "ActiveOntology",
      "Entities",
      "IndividualsByClass",
      "DLQuery",
      "SPARQL",
      "Reasoner",
      "CodeView",
    ],
    activeEditorTab: "Entities",
  },
}
