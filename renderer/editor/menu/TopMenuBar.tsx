import { type ComponentType, type KeyboardEvent, useEffect, useRef, useState } from "react"
import { useOntologyUndo } from "../../editing/undo/useOntologyUndo.ts"
import { AppLogo } from "../../ui/AppLogo.tsx"
import { classNames } from "../../ui/classNames.ts"
import { moveFocus } from "../../ui/PopupMenu.tsx"
import { ImportQueueStats } from "../layout/ImportQueueStats.tsx"
import { isCopyKnown, isViewOnly } from "../model/access.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { isPluginLoaded } from "../model/plugins.ts"
import { UndoStatusIndicator } from "../undo/UndoStatusIndicator.tsx"
import { DraftControls } from "./DraftControls.tsx"
import { EditMenu } from "./EditMenu.tsx"
import { FileMenu } from "./FileMenu.tsx"
import { HeaderSearchBox } from "./HeaderSearchBox.tsx"
import { HelpMenu } from "./HelpMenu.tsx"
import { closedMenuPanels, type MenuPanels, type MenuProps } from "./menuPanels.ts"
import { ReasonerMenu } from "./ReasonerMenu.tsx"
import { ToolsMenu } from "./ToolsMenu.tsx"
import { ViewMenu } from "./ViewMenu.tsx"
import { WindowMenu } from "./WindowMenu.tsx"

/** A menu is a title and what it drops down; a new one is one line here. */
const menus: readonly { readonly title: string; readonly Menu: ComponentType<MenuProps> }[] = [
  { title: "File", Menu: FileMenu },
  { title: "Edit", Menu: EditMenu },
  { title: "View", Menu: ViewMenu },
  { title: "Reasoner", Menu: ReasonerMenu },
  { title: "Tools", Menu: ToolsMenu },
  { title: "Window", Menu: WindowMenu },
  { title: "Help", Menu: HelpMenu },
]

const titles = ".kelvarin-top-menu-button"
const firstEntry = "[role=menu] [role^=menuitem]:not(:disabled)"

/** The menus and the search. The menus leave the focus alone, so that Edit still acts on the text field before. */
export function TopMenuBar() {
  const [openMenu, setOpenMenu] = useState<string | null>(null)
  const [panels, setPanels] = useState<MenuPanels>(closedMenuPanels)
  const hasPluginUpdates = useEditorScreen(model => model.hasPluginUpdates)
  const bar = useRef<HTMLDivElement>(null)
  const store = useEditorScreenStore()
  /** The menu that opened because the pointer came over its title: a press there is meant to open it. */
  const slidTo = useRef<string | null>(null)
  const showChanges = useEditorScreen(model =>
    isPluginLoaded(model, "change-assistant") ? model.showChangeAssistantTab : undefined,
  )
  const mayEdit = !useEditorScreen(isViewOnly)
  const { menu } = useOntologyUndo({
    copy: useEditorScreen(model => (mayEdit && isCopyKnown(model) ? model.copy : undefined)),
    onOpenHistory: () => (showChanges ? showChanges("changes") : store.getState().openDialog("editHistory")),
  })
  const undoMenu = mayEdit ? menu : undefined

  useEffect(() => {
    const onMouseDown = (event: MouseEvent) => {
      if (event.target instanceof Node && bar.current?.contains(event.target)) return
      setOpenMenu(null)
      setPanels(before => ({ ...before, exportFormats: false }))
    }
    document.addEventListener("mousedown", onMouseDown)
    return () => document.removeEventListener("mousedown", onMouseDown)
  }, [])

  /** Whoever opens a menu by a key is taken to its first entry. */
  const entersMenu = useRef(false)
  useEffect(() => {
    if (openMenu && entersMenu.current) bar.current?.querySelector<HTMLElement>(firstEntry)?.focus()
    entersMenu.current = false
  }, [openMenu])

  const press = (title: string) => {
    const isOpening = openMenu !== title || slidTo.current === title
    slidTo.current = null
    setOpenMenu(isOpening ? title : null)
    if (!isOpening || title !== "View") {
      setPanels(before => ({ ...before, annotationProperties: false, labelTemplate: false }))
    }
  }

  const focusTitle = (title: string | undefined) =>
    bar.current?.querySelectorAll<HTMLElement>(titles)[menus.findIndex(menu => menu.title === title)]?.focus()
  const close = () => {
    // The chosen entry goes, and the keyboard must not go with it.
    if (openMenu && document.activeElement?.closest("[role=menu]")) focusTitle(openMenu)
    setOpenMenu(null)
  }

  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const { target, key } = event
    if (!(target instanceof HTMLElement) || target instanceof HTMLInputElement) return
    const focused = menus.findIndex(({ title }) => title === (openMenu ?? target.textContent))
    if (focused < 0) return
    const step = { ArrowRight: 1, ArrowLeft: menus.length - 1 }[key]
    const next = step && menus[(focused + step) % menus.length]?.title
    // What an entry can fold out comes before the next menu.
    if (next && target.matches(`[role^=menuitem][aria-expanded=${key === "ArrowLeft"}]`)) target.click()
    else if (next) {
      focusTitle(next)
      if (openMenu) press(next)
    } else if (key === "Escape" && openMenu) {
      focusTitle(openMenu)
      setOpenMenu(null)
    } else if (key === "ArrowDown" && !openMenu) {
      entersMenu.current = true
      press(menus[focused]!.title)
    } else if (openMenu) return moveFocus(event)
    else return
    event.preventDefault()
  }

  return (
    <div
      ref={bar}
      onKeyDown={onKeyDown}
      className="flex flex-1 items-center gap-2 max-[115rem]:gap-0 max-md:contents"
    >
      {/* On a phone the menus fill a line, and each opens over its whole width. */}
      <div className="flex items-center gap-0.5 max-md:relative max-md:w-full max-md:justify-between">
        <AppLogo size={20} className="mr-1.5 max-md:hidden" />
        {menus.map(({ title, Menu }) => (
          <div key={title} className="md:relative">
            <button
              type="button"
              aria-haspopup="menu"
              aria-expanded={openMenu === title}
              onClick={event => {
                entersMenu.current = event.detail === 0
                press(title)
              }}
              onPointerEnter={() => {
                if (!openMenu || openMenu === title) return
                press(title)
                slidTo.current = title
              }}
              className={classNames(
                "kelvarin-top-menu-button h-6 rounded px-2 select-none max-[50rem]:px-1.5",
                openMenu === title ? "bg-accent-tint text-ink" : "text-muted hover:bg-hover hover:text-ink",
              )}
            >
              {title}
              {title === "Tools" && hasPluginUpdates && (
                <span
                  role="img"
                  title="Plugin updates available"
                  aria-label="Plugin updates available"
                  className="ml-1 inline-block size-1.5 animate-pulse rounded-full bg-accent align-middle"
                />
              )}
            </button>
            {openMenu === title && (
              <Menu close={close} panels={panels} setPanels={setPanels} undoMenu={undoMenu} />
            )}
          </div>
        ))}
      </div>
      <HeaderSearchBox />
      {/* What comes and goes stands in the free middle of the header, so that nothing else moves. */}
      <div className="flex flex-1 items-center justify-end gap-2 max-[115rem]:gap-0">
        {/* Its room is kept, so that nothing else moves. Long names give way to its word. */}
        <div className="flex flex-1 justify-end xl:min-w-22">
          <UndoStatusIndicator menu={undoMenu} />
        </div>
        <ImportQueueStats />
        <DraftControls />
      </div>
    </div>
  )
}
