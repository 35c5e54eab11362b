/*
 * Builds the menu of a hierarchy row from the shared list of row commands and tells which kinds of
 * entity have such a menu. Each entry hands its command back through onRun together with the
 * context the menu was built for, so the caller decides whether it runs.
 */
import type { EntityKind } from "../ontology/entityItem.ts"
import { commandName, keyLabel } from "../ui/command.ts"
import { MenuItem } from "../ui/Menu.tsx"
import { PopupMenu } from "../ui/PopupMenu.tsx"
import { type HierarchyCommand, type HierarchyContext, rowCommands } from "./hierarchyCommands.ts"

interface HierarchyContextMenuProps {
  readonly context: HierarchyContext
  readonly at: { readonly x: number; readonly y: number }
  readonly onRun: (command: HierarchyCommand, context: HierarchyContext) => void
  readonly onClose: () => void
}

const kindsWithMenu: readonly EntityKind[] = ["Classes", "ObjectProperties", "DataProperties"]

export function hasContextMenu(kind: EntityKind): boolean {
  return kindsWithMenu.includes(kind)
}

export function HierarchyContextMenu({ context, at, onRun, onClose }: HierarchyContextMenuProps) {
  // Only an explicit false removes a command. One without isOffered yields undefined here and
  // stays in the menu.
  const commands = rowCommands.filter(command => command.isOffered?.(context) !== false)
  if (commands.length === 0) return null
  return (
    <PopupMenu label={`Actions for ${context.entity?.label}`} anchor={at} onClose={onClose}>
      {commands.map(command => {
        // Takes just the first key as the shortcut to show; a command without keys falls back to
        // an empty list and gets none.
        const { icon: Icon, keys: [key] = [] } = command
        const name = commandName(command, context)
        return (
          <MenuItem
            key={name}
            icon={<Icon size={14} />}
            shortcut={key && keyLabel(key)}
            onClick={() => onRun(command, context)}
          >
            {name}
          </MenuItem>
        )
      })}
    </PopupMenu>
  )
}
