/*
 * Provides the slash commands and the keyboard behaviour of the menu that offers them. One hook
 * builds the list for the current chat, the other filters it by the typed text and turns keys into
 * moves, runs or a submit. The input text belongs to the caller, and only the highlighted position
 * is kept here.
 */
import { type KeyboardEvent, useState } from "react"
import { isApplying } from "../chat.ts"
import { clearChat } from "../chats.ts"
import { storeAssistantKey } from "../keyStore.ts"
import { useChat, useOntologyChat } from "./ChatContext.ts"

export interface SlashCommand {
  readonly cmd: string
  readonly description: string
  /**
   * A disabled command is still listed, but running it does nothing.
   */
  readonly disabled?: boolean
  run(): void
}

/** What can be typed in place of a message. */
export function useSlashCommands(isManaged: boolean): readonly SlashCommand[] {
  const chat = useOntologyChat()
  const applyBusy = useChat(isApplying)
  const logout = {
    cmd: "/logout",
    description: "Remove your saved API key",
    run: () => storeAssistantKey(""),
  }
  return [
    {
      cmd: "/ask",
      description: "Ask a question about this document",
      run: () => chat.follow({ type: "chose", action: "ask" }),
    },
    {
      cmd: "/edit",
      description: "Request a change, reviewed before anything is applied",
      run: () => chat.follow({ type: "chose", action: "local-edit" }),
    },
    {
      cmd: "/find",
      description: "Ask a question grounded in the whole project",
      run: () => chat.follow({ type: "chose", action: "project-findings" }),
    },
    {
      cmd: "/clear",
      description: "Start a new conversation",
      disabled: applyBusy,
      run: () => clearChat(chat),
    },
    ...(isManaged ? [] : [logout]),
  ]
}

/** The commands that fit what is typed, and their keys; all others send the message. */
export function useSlashCommandMenu(
  input: string,
  setInput: (input: string) => void,
  commands: readonly SlashCommand[],
  submit: () => void,
) {
  const [index, setIndex] = useState(0)
  // The first space ends the query, so "/ask why" matches nothing and Enter submits it.
  const isQuery = input.startsWith("/") && !input.includes(" ")
  const matches = isQuery ? commands.filter(({ cmd }) => cmd.startsWith(input.toLowerCase())) : []
  // The list can shrink under a stored index: 4 with one match left becomes 0, and so does any
  // index when nothing matches.
  const activeIndex = Math.max(0, Math.min(index, matches.length - 1))

  const runCommand = (command: SlashCommand | undefined) => {
    if (!command || command.disabled) return
    setInput("")
    setIndex(0)
    command.run()
  }
  const handleKeyDown = (event: KeyboardEvent) => {
    const { length } = matches
    // With matches the menu owns these keys. Without them plain Enter submits, and Shift+Enter is
    // left to the field.
    const actions: Readonly<Record<string, () => void>> =
      length > 0
        ? {
            ArrowDown: () => setIndex((activeIndex + 1) % length),
            // Adding the length keeps the remainder from going negative: from 0 of 5, (0 - 1 + 5)
            // % 5 is 4.
            ArrowUp: () => setIndex((activeIndex - 1 + length) % length),
            Tab: () => runCommand(matches[activeIndex]),
            Enter: () => runCommand(matches[activeIndex]),
            Escape: () => setInput(""),
          }
        : event.shiftKey
          ? {}
          : { Enter: submit }
    const action = actions[event.key]
    if (!action) return
    // Otherwise Tab would also move the focus and Enter would break the line.
    event.preventDefault()
    event.stopPropagation()
    action()
  }
  return { matches, activeIndex, runCommand, handleKeyDown }
}
