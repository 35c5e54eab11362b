import { type ComponentType, useEffect, useRef, useState } from "react"
import { UndoStatusIndicator } from "../../editing/undo/UndoStatusIndicator.tsx"
import { useOntologyUndo } from "../../editing/undo/useOntologyUndo.ts"
import { AppLogo } from "../../ui/AppLogo.tsx"
import { classNames } from "../../ui/classNames.ts"
import { draftMode } from "../model/access.ts"
import { useEditorScreen } from "../model/EditorScreenContext.ts"
import { EditMenu } from "./EditMenu.tsx"
import { FileMenu } from "./FileMenu.tsx"
import { HeaderSearchBox } from "./HeaderSearchBox.tsx"
import { HelpMenu } from "./HelpMenu.tsx"
import { closedMenuPanels, type MenuPanels, type MenuProps } from "./menuPanels.ts"
import { ReasonerMenu } from "./ReasonerMenu.tsx"
import { ViewMenu } from "./ViewMenu.tsx"
import { WindowMenu } from "./WindowMenu.tsx"

/** A menu is a title and what it drops down; a new one is one line here. */
const menus: readonly { readonly title: string; readonly Menu: ComponentType<MenuProps> }[] = [
  { title: "File", Menu: FileMenu },
  { title: "Edit", Menu: EditMenu },
  { title: "View", Menu: ViewMenu },
  { title: "Reasoner", Menu: ReasonerMenu },
  { title: "Window", Menu: WindowMenu },
  { title: "Help", Menu: HelpMenu },
]

/** The header of the editor screen. Its menus leave the focus alone, so that Edit still acts on the text field before. */
export function TopMenuBar() {
  const [openMenu, setOpenMenu] = useState<string | null>(null)
  const [panels, setPanels] = useState<MenuPanels>(closedMenuPanels)
  const bar = useRef<HTMLElement>(null)
  /** The menu that opened because the pointer came over its title: a press there is meant to open it. */
  const slidTo = useRef<string | null>(null)
  const { menu: undoMenu } = useOntologyUndo({
    projectId: useEditorScreen(model => model.currentProjectId),
    draft: useEditorScreen(draftMode),
  })

  useEffect(() => {
    const onMouseDown = (event: MouseEvent) => {
      if (event.target instanceof Node && bar.current?.contains(event.target)) return
      setOpenMenu(null)
      setPanels(before => ({ ...before, exportFormats: false }))
    }
    document.addEventListener("mousedown", onMouseDown)
    return () => document.removeEventListener("mousedown", onMouseDown)
  }, [])

  const press = (title: string) => {
    const isOpening = openMenu !== title || slidTo.current === title
    slidTo.current = null
    setOpenMenu(isOpening ? title : null)
    if (!isOpening || title !== "View") {
      setPanels(before => ({ ...before, annotationProperties: false, labelTemplate: false }))
    }
  }

  return (
    <header
      ref={bar}
      className="relative z-40 flex h-9 shrink-0 items-center gap-0.5 border-b border-line bg-surface px-2"
    >
      <AppLogo size={20} className="mr-1.5" />
      {menus.map(({ title, Menu }) => (
        <div key={title} className="relative">
          <button
            type="button"
            aria-haspopup="menu"
            aria-expanded={openMenu === title}
            onClick={() => press(title)}
            onPointerEnter={() => {
              if (!openMenu || openMenu === title) return
              press(title)
              slidTo.current = title
            }}
            className={classNames(
              "kelvarin-top-menu-button h-6 rounded px-2 select-none",
              openMenu === title ? "bg-accent-tint text-ink" : "text-muted hover:bg-hover hover:text-ink",
            )}
          >
            {title}
          </button>
          {openMenu === title && (
            <Menu close={() => setOpenMenu(null)} panels={panels} setPanels={setPanels} undoMenu={undoMenu} />
          )}
        </div>
      ))}
      <div className="ml-auto flex items-center gap-2">
        <HeaderSearchBox />
        <UndoStatusIndicator menu={undoMenu} />
      </div>
    </header>
  )
}
