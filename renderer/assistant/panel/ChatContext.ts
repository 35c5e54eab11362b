import { createContext, useContext } from "react"
import { useStore } from "zustand"
import { useShallow } from "zustand/react/shallow"
import type { Chat } from "../chat.ts"
import type { OntologyChat } from "../chats.ts"

export const ChatContext = createContext<OntologyChat | null>(null)

/** The chat that the panel shows, for handlers. */
export function useOntologyChat(): OntologyChat {
  const chat = useContext(ChatContext)
  if (!chat) throw new Error("useOntologyChat must be used within the assistant's panel")
  return chat
}

/** A narrow slice of the chat: typing must not draw a hundred entries again. */
export function useChat<Slice>(read: (chat: Chat) => Slice): Slice {
  return useStore(useOntologyChat(), useShallow(read))
}
