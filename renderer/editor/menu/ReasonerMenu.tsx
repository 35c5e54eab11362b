/*
 * Offers the commands for running and configuring the reasoner and, below them, a radio list of
 * reasoners. The choice lives in the screen's store: an entry is marked by comparing its name with
 * the one there, and a press hands its name back to the store.
 */
import { MenuDivider } from "../../ui/Menu.tsx"
import { useEditorScreen } from "../model/EditorScreenContext.ts"
import { reasonerCommands as commands } from "../model/reasoner/reasonerCommands.ts"
import { CommandItem } from "./CommandItem.tsx"
import { MenuChoice } from "./MenuChoice.tsx"
import { MenuCaption, MenuPanel } from "./MenuPanel.tsx"
import type { MenuProps } from "./menuPanels.ts"

/** The settings offer one more. */
const reasoners = [
  { name: "HermiT", title: "HermiT 1.4.5.519" },
  { name: "ELK", title: "ELK 0.4.3" },
  { name: "Structural", title: "Structural Reasoner" },
]

export function ReasonerMenu({ close }: MenuProps) {
  // Holds a name, not a title: "ELK" marks the entry "ELK 0.4.3". With a name that is not in the
  // list, no entry is marked.
  const selectedReasoner = useEditorScreen(model => model.selectedReasoner)
  const selectReasoner = useEditorScreen(model => model.selectReasoner)
  return (
    <MenuPanel label="Reasoner">
      <CommandItem command={commands.start} close={close} />
      <CommandItem command={commands.checkConsistency} close={close} />
      <CommandItem command={commands.synchronize} close={close} />
      <CommandItem command={commands.stop} close={close} />
      <CommandItem command={commands.explainInconsistency} close={close} />
      <MenuDivider />
      <CommandItem command={commands.configure} close={close} />
      <CommandItem command={commands.clearCache} close={close} />
      <MenuDivider />
      <MenuCaption>Select Reasoner:</MenuCaption>
      {reasoners.map(({ name, title }) => (
        <MenuChoice
          key={name}
          isChosen={name === selectedReasoner}
          onClick={() => {
            // The menu is left first, so the focus is already on its way back to the title when
            // the store takes the new name.
            close()
            selectReasoner(name)
          }}
        >
          {title}
        </MenuChoice>
      ))}
    </MenuPanel>
  )
}
