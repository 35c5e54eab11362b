/*
 * Turns an editor command into a menu entry: name, icon, shortcut and state are worked out from
 * the model on each change, and a click runs the command with the state of that moment. The menu
 * closes before the command runs, or after it has settled if the entry is awaited.
 */
import { Square, SquareCheck } from "lucide-react"
import type { ReactNode } from "react"
import { commandName, keyLabel, textIn } from "../../ui/command.ts"
import { MenuItem } from "../../ui/Menu.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import type { EditorCommand } from "../model/commands.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"

interface CommandItemProps {
  readonly command: EditorCommand
  readonly close: () => void
  /** Stands behind the name. */
  readonly children?: ReactNode
  /** The menu stays open until it is done. */
  readonly isAwaited?: boolean
}

/** The entry of a command in a menu. */
export function CommandItem({ command, close, children, isAwaited = false }: CommandItemProps) {
  const store = useEditorScreenStore()
  // A command without `isOffered` or `isEnabled` counts as offered and enabled, because just an
  // explicit false switches it off.
  const shown = useEditorScreen(model => ({
    name: commandName(command, model),
    title: textIn(command.tooltip, model),
    note: command.note?.(model),
    isOffered: command.isOffered?.(model) !== false,
    isEnabled: command.isEnabled?.(model) !== false,
    isBusy: command.isBusy?.(model),
    isChecked: command.isChecked?.(model),
  }))
  if (!shown.isOffered) return null
  const key = command.keys?.[0]
  // Having an `isChecked` answer at all makes the entry a checkbox; false is an unchecked one,
  // undefined a plain entry.
  const isToggle = shown.isChecked !== undefined
  const Icon = isToggle ? (shown.isChecked ? SquareCheck : Square) : command.icon
  return (
    <MenuItem
      icon={shown.isBusy ? <Spinner size={14} /> : <Icon size={14} />}
      disabled={!shown.isEnabled}
      danger={command.isDangerous}
      {...(isToggle && { role: "menuitemcheckbox", "aria-checked": shown.isChecked })}
      title={shown.title}
      shortcut={shown.note ?? (key && keyLabel(key))}
      onClick={() => {
        if (!isAwaited) close()
        const done = command.run(store.getState())
        // `Promise.resolve` also takes commands that return no promise, and `finally` closes the
        // menu after a failure as well.
        if (isAwaited) void Promise.resolve(done).finally(close)
      }}
    >
      {shown.name}
      {children}
    </MenuItem>
  )
}
