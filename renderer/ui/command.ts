import type { ComponentType } from "react"

/**
 * Something that the user can ask for. Menus, buttons, tooltips and keys all read this one record.
 * `Context` is what it reads and acts on.
 */
export interface Command<Context> {
  readonly name: Text<Context>
  /** Says more than the name where the pointer rests. */
  readonly tooltip?: Text<Context> | undefined
  readonly icon: ComponentType<{ size?: number }>
  /** Written as in "Ctrl+Shift+E"; on macOS Ctrl means Cmd. The first is shown, the others work as well. */
  readonly keys?: readonly string[] | undefined
  /** Its keys work in text fields, too. */
  readonly worksInFields?: boolean
  /** Where it has no meaning, it is not shown and its keys do nothing. */
  readonly isOffered?: (context: Context) => boolean
  /** Otherwise it is greyed. */
  readonly isEnabled?: (context: Context) => boolean
  readonly run: (context: Context) => unknown
}

type Text<Context> = string | ((context: Context) => string | undefined)

export function commandName<Context>({ name }: Command<Context>, context: Context): string {
  return textIn(name, context) ?? ""
}

/** What it does, with its key. */
export function commandTooltip<Context>(command: Command<Context>, context: Context): string {
  const text = textIn(command.tooltip, context) ?? commandName(command, context)
  const key = command.keys?.[0]
  return key ? `${text} (${keyLabel(key)})` : text
}

export function textIn<Context>(text: Text<Context> | undefined, context: Context): string | undefined {
  return typeof text === "function" ? text(context) : text
}

export function isMacPlatform(): boolean {
  return /mac|iphone|ipod|ipad/i.test(navigator.platform)
}

/** A key as it is written on the user's keyboard. */
export function keyLabel(key: string): string {
  return isMacPlatform() ? key.replace("Ctrl+", "Cmd+") : key
}

/** The command that a key press asks for; none when it cannot run now. */
export function commandOfKey<Context>(
  commands: readonly Command<Context>[],
  event: KeyboardEvent,
  context: Context,
): Command<Context> | undefined {
  return commands.find(
    ({ keys, isOffered, isEnabled }) =>
      keys?.some(key => isPressed(key, event)) &&
      isOffered?.(context) !== false &&
      isEnabled?.(context) !== false,
  )
}

/** Whether a key is pressed that is written as in "Ctrl+Shift+E". */
export function isPressed(key: string, event: KeyboardEvent): boolean {
  const name = key.slice(key.lastIndexOf("+") + 1)
  if (event.key.toLowerCase() !== name.toLowerCase()) return false
  if ((event.ctrlKey || event.metaKey) !== key.includes("Ctrl+")) return false
  // Where signs lie differs from keyboard to keyboard: some need Shift or Alt.
  return !/^\w/.test(name) || (event.shiftKey === key.includes("Shift+") && !event.altKey)
}
