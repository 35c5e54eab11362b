import { useEffect, useRef } from "react"
import { Tabs } from "../../ui/Tabs.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { editorTabs } from "./editorTabs.tsx"

/** More tabs than fit can be scrolled to; the last ones fade where the row goes on. */
export function EditorTabBar() {
  const store = useEditorScreenStore()
  const row = useRef<HTMLDivElement>(null)
  const visibleTabs = useEditorScreen(model => model.visibleTabs)
  const activeEditorTab = useEditorScreen(model => model.activeEditorTab)
  const tabs = visibleTabs.flatMap(id => {
    const tab = editorTabs[id]
    return tab ? [{ id, label: tab.label, icon: <tab.icon size={13} /> }] : []
  })
  useEffect(() => {
    const selected = row.current?.querySelector(`[data-tab="${CSS.escape(activeEditorTab)}"]`)
    selected?.scrollIntoView?.({ block: "nearest", inline: "nearest" })
  }, [activeEditorTab])
  return (
    <div
      ref={row}
      className="flex h-9 max-w-full min-w-0 items-end overflow-x-auto overflow-y-hidden mask-r-from-[calc(100%-24px)] [scrollbar-width:none] max-md:flex-1"
    >
      <Tabs
        label="Editor tabs"
        tabs={tabs}
        selected={activeEditorTab}
        onSelect={id => store.setState({ activeEditorTab: id })}
        className="border-b-0 pr-6"
      />
    </div>
  )
}
