/*
 * Draws one toggle button for each mode and marks the chat's current action as pressed. A click
 * only sends a "chose" event to the chat, and the new choice comes back through useChat, so
 * nothing is stored here.
 */
import { classNames } from "../../ui/classNames.ts"
import { askAiModes } from "../modes.ts"
import { useChat, useOntologyChat } from "./ChatContext.ts"

/** What the next question is for. */
export function AssistantActionChips({ compact = false }: { readonly compact?: boolean }) {
  const chat = useOntologyChat()
  const action = useChat(({ action }) => action)
  // Each button starts to appear 70 ms after the one before, so three start at 0, 70 and 140 ms.
  // The backwards fill holds a waiting button in the animation's first frame; without it, the
  // button would show, then vanish and fade in.
  return (
    <fieldset
      aria-label="What to ask for"
      className={classNames("flex flex-wrap gap-1", !compact && "justify-center")}
    >
      {askAiModes.map(({ id, label, icon: Icon }, index) => (
        <button
          key={id}
          type="button"
          aria-pressed={id === action}
          style={{ animationDelay: `${index * 70}ms` }}
          className={classNames(
            "inline-flex animate-appear items-center gap-1 rounded-full border font-medium [animation-fill-mode:backwards]",
            compact ? "h-5 px-2 text-xs" : "h-6 px-2.5 text-sm",
            id === action
              ? "border-accent bg-accent-tint text-accent"
              : "border-line-strong text-muted hover:bg-hover hover:text-ink",
          )}
          onClick={() => chat.follow({ type: "chose", action: id })}
        >
          <Icon size={compact ? 10 : 12} aria-hidden />
          {label}
        </button>
      ))}
    </fieldset>
  )
}
