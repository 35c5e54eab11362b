/*
 * Shows the tabs that the model lists as visible in a strip that scrolls sideways, and adds a menu
 * of the same tabs once they are wider than the bar. A layout effect measures the strip and sets
 * isCut, which brings in the menu and the faded edge. A second effect then scrolls the active tab
 * into sight. Strip and menu both choose by writing activeEditorTab to the store, from which the
 * selection comes back.
 */
import { ChevronsRight } from "lucide-react"
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react"
import { classNames } from "../../ui/classNames.ts"
import { MenuItem } from "../../ui/Menu.tsx"
import { MenuButton } from "../../ui/MenuButton.tsx"
import { Tabs } from "../../ui/Tabs.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { editorTabs } from "./editorTabs.tsx"

/** Tabs that find no room scroll, and stand in a menu behind the others. */
export function EditorTabBar() {
  const store = useEditorScreenStore()
  const visibleTabs = useEditorScreen(model => model.visibleTabs)
  const activeEditorTab = useEditorScreen(model => model.activeEditorTab)
  const room = useRef<HTMLDivElement>(null)
  const [isCut, setCut] = useState(false)
  // An effect event, since the observer below is set up once and would otherwise go on scrolling
  // to the tab that was active at mount.
  const showActive = useEffectEvent(() => {
    const tab = room.current?.querySelector(`[data-tab="${CSS.escape(activeEditorTab)}"]`)
    tab?.scrollIntoView?.({ inline: "nearest", block: "nearest" })
  })
  const choose = (id: string) => store.setState({ activeEditorTab: id })
  // An id without an entry in editorTabs gives an empty array and so drops out of strip and menu
  // alike.
  const tabs = visibleTabs.flatMap(id => {
    const tab = editorTabs[id]
    return tab ? [{ id, label: tab.label, icon: <tab.icon size={13} /> }] : []
  })

  useLayoutEffect(() => {
    const tabList = room.current?.firstElementChild
    const bar = room.current?.parentElement
    if (!tabList || !bar) return
    // By the tabs alone: beside the menu there is less room, which would keep the menu where it is not needed.
    const measure = () => {
      // The list is at least as wide as its strip, so its own width would not tell how far the
      // tabs reach. Tabs that end 640 pixels from the list's left edge are cut in a bar of 600.
      // Scrolling moves both edges alike and leaves the difference as it is.
      const end = tabList.lastElementChild?.getBoundingClientRect().right ?? 0
      setCut(end - tabList.getBoundingClientRect().left > bar.clientWidth)
      showActive()
    }
    const observer = new ResizeObserver(measure)
    // The bar changes with the window, the list with its tabs. Observing also reports once at the
    // start, which gives the first measurement.
    for (const each of [bar, tabList]) observer.observe(each)
    return () => observer.disconnect()
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another tab, or room for fewer
  useEffect(() => showActive(), [activeEditorTab, isCut])

  return (
    <div className="flex h-8 shrink-0">
      <div
        ref={room}
        className={classNames(
          "min-w-0 flex-1 overflow-x-auto overflow-y-hidden [scrollbar-width:none]",
          isCut && "mask-r-from-[calc(100%-2rem)] *:pr-8 **:[[role=tab]]:scroll-mr-8",
        )}
      >
        <Tabs
          label="Editor tabs"
          look="pages"
          tabs={tabs}
          selected={activeEditorTab}
          onSelect={choose}
          className="w-max min-w-full"
        />
      </div>
      {isCut && (
        <div className="flex shrink-0 items-center border-b border-line px-1">
          <MenuButton label="All tabs" icon={<ChevronsRight size={15} />}>
            {tabs.map(({ id, label, icon }) => (
              <MenuItem key={id} icon={icon} checked={id === activeEditorTab} onClick={() => choose(id)}>
                {label}
              </MenuItem>
            ))}
          </MenuButton>
        </div>
      )}
    </div>
  )
}
