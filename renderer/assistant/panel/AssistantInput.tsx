/*
 * Shows the chat's message field, with a menu of matching slash commands above it and a Send
 * button. The text is not held here: it is read from the chat's store, and each change goes back
 * as a typed event through chat.follow, so the field shows what the store has made of it. The
 * slash command hook works on the same text and setter and takes the field's key presses. Two
 * effects, joined by the opener ref, move the focus into the field once it is enabled.
 */
import { SendHorizontal } from "lucide-react"
import { useEffect, useRef } from "react"
import { classNames } from "../../ui/classNames.ts"
import { IconButton } from "../../ui/IconButton.tsx"
import { controlLook } from "../../ui/TextInput.tsx"
import { useChat, useOntologyChat } from "./ChatContext.ts"
import { type SlashCommand, useSlashCommandMenu } from "./slashCommands.ts"

/** Takes messages and commands; grows with its text. */
export function AssistantInput({
  commands,
  disabled,
  isWaiting,
  takesFocus,
  placeholder,
  onSubmit,
}: {
  readonly commands: readonly SlashCommand[]
  readonly disabled: boolean
  /** Takes nothing until the answer has come; unlike a disabled field it keeps the focus. */
  readonly isWaiting: boolean
  readonly takesFocus: boolean
  readonly placeholder: string
  readonly onSubmit: () => void
}) {
  const chat = useOntologyChat()
  const input = useChat(({ input }) => input)
  const setInput = (text: string) => chat.follow({ type: "typed", input: text })
  // The textarea has no key handling of its own. Its key presses go to menu.handleKeyDown, and the
  // hook is given onSubmit besides the commands.
  const menu = useSlashCommandMenu(input, setInput, commands, onSubmit)
  const { matches, activeIndex } = menu
  const field = useRef<HTMLTextAreaElement>(null)
  /** Where the focus comes from, until the field has it. */
  const opener = useRef<Element | null>(null)
  // Only notes which element has the focus and scrolls the field into view. Focusing is left to
  // the next effect, because a disabled textarea cannot take the focus.
  useEffect(() => {
    if (!takesFocus) return
    opener.current = document.activeElement
    // On a phone it lies below the source.
    field.current?.scrollIntoView({ block: "nearest" })
  }, [takesFocus])
  // On mount this runs after the effect above, so a field that is enabled from the start finds
  // opener set and is focused at once. A disabled field returns early and keeps opener for the run
  // in which disabled turns false. With the two effects swapped, the first case would find null
  // and leave the focus where it was.
  useEffect(() => {
    // Which model there is may be known only later; whoever has gone on meanwhile stays there.
    if (disabled || !opener.current) return
    if (document.activeElement === opener.current) field.current?.focus()
    // Cleared whether or not the focus moved, so that disabling and enabling the field later does
    // not pull the focus again.
    opener.current = null
  }, [disabled])
  return (
    <div className="relative">
      {matches.length > 0 && (
        <div
          id="slash-command-menu"
          role="listbox"
          aria-label="Slash commands"
          className="absolute inset-x-0 bottom-full z-40 mb-1 rounded border border-line-strong bg-raised p-1 shadow-raised"
        >
          {matches.map((command, index) => (
            <div
              key={command.cmd}
              id={`slash-command-option-${index}`}
              role="option"
              aria-selected={index === activeIndex}
              aria-disabled={command.disabled}
              className={classNames(
                "flex gap-2 rounded-sm px-2 py-0.5 hover:bg-accent-hover aria-disabled:opacity-45",
                index === activeIndex && "bg-accent-hover",
              )}
              // The field keeps the focus.
              onMouseDown={event => event.preventDefault()}
              onClick={() => menu.runCommand(command)}
            >
              <span className="font-mono font-medium">{command.cmd}</span>
              <span className="min-w-0 truncate text-muted">{command.description}</span>
            </div>
          ))}
        </div>
      )}
      <textarea
        ref={field}
        data-focus-home
        role="combobox"
        aria-label="Message to the assistant"
        aria-expanded={matches.length > 0}
        aria-controls="slash-command-menu"
        aria-activedescendant={matches.length > 0 ? `slash-command-option-${activeIndex}` : undefined}
        rows={1}
        value={input}
        disabled={disabled}
        readOnly={isWaiting}
        aria-disabled={isWaiting}
        placeholder={placeholder}
        onChange={event => setInput(event.target.value)}
        onKeyDown={menu.handleKeyDown}
        className={classNames(
          controlLook,
          "block field-sizing-content max-h-40 min-h-11 resize-none overflow-y-auto py-2.5 pr-9 pl-2",
        )}
      />
      <IconButton
        label="Send"
        icon={<SendHorizontal />}
        disabled={disabled || isWaiting || !input.trim()}
        className="absolute right-1.5 bottom-2"
        onClick={onSubmit}
      />
    </div>
  )
}
