import { Tabs } from "../../ui/Tabs.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { editorTabs } from "./editorTabs.tsx"

export function EditorTabBar() {
  const store = useEditorScreenStore()
  const visibleTabs = useEditorScreen(model => model.visibleTabs)
  const activeEditorTab = useEditorScreen(model => model.activeEditorTab)
  const tabs = visibleTabs.flatMap(id => {
    const tab = editorTabs[id]
    return tab ? [{ id, label: tab.label, icon: <tab.icon size={13} /> }] : []
  })
  return (
    <Tabs
      label="Editor tabs"
      tabs={tabs}
      selected={activeEditorTab}
      onSelect={id => store.setState({ activeEditorTab: id })}
      className="min-w-0 self-end overflow-x-auto overflow-y-hidden border-b-0 [scrollbar-width:none]"
    />
  )
}
