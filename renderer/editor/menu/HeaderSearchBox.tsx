import { Search } from "lucide-react"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import { classNames } from "../../ui/classNames.ts"
import { commandTooltip, keyLabel } from "../../ui/command.ts"
import { IconButton } from "../../ui/IconButton.tsx"
import { TextInput } from "../../ui/TextInput.tsx"
import { editorCommands } from "../model/commands.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"

/** Looks like a search field, but the dialog that it opens takes what is typed. */
export function HeaderSearchBox() {
  const store = useEditorScreenStore()
  const { searchOntology } = editorCommands
  const [key = ""] = searchOntology.keys
  const isOffered = useEditorScreen(searchOntology.isOffered)
  const open = (seed?: string) => store.getState().openEntitySearch(seed)
  return (
    // Tabs without it keep its place, so that the header stays as it is.
    <div className="contents" style={{ visibility: isOffered ? "visible" : "hidden" }}>
      {/* Elsewhere it shares the header with what concerns drafts. */}
      <div
        className={classNames(
          "@container relative hidden min-w-18 flex-[0_1_13rem]",
          isDesktopApp() ? "lg:block" : "min-[115rem]:block",
        )}
      >
        <TextInput
          // The keyboard has the key for it; whoever only passes by with Tab wants no dialog.
          tabIndex={-1}
          aria-label={searchOntology.name}
          placeholder={`${searchOntology.name}…`}
          isQuiet
          icon={<Search size={13} />}
          // Half a word says less than the icon alone.
          className="@max-[7rem]:[&_input]:placeholder:text-transparent"
          value=""
          // Without the focus it cannot get it back from the dialog, which would open that again.
          onMouseDown={event => {
            event.preventDefault()
            open()
          }}
          onFocus={event => {
            event.currentTarget.blur()
            open()
          }}
          onChange={event => open(event.target.value)}
        />
        <kbd className="pointer-events-none absolute inset-y-0 right-2 hidden items-center @min-[12rem]:flex font-sans text-xs text-faint">
          {keyLabel(key).replace("+", " ")}
        </kbd>
      </div>
      <IconButton
        className={isDesktopApp() ? "lg:hidden" : "min-[115rem]:hidden"}
        label={searchOntology.name}
        tooltip={commandTooltip(searchOntology, store.getState())}
        icon={<searchOntology.icon size={15} />}
        onClick={() => open()}
      />
    </div>
  )
}
