import type { RefusalName } from "./refusals.ts"

/** What a model is asked, whatever provider's words it comes in. */
export interface Conversation {
  /** The last thing that the user has said. */
  readonly question: string
  /** What the tools have answered since, as the page passes it on. */
  readonly results: readonly ToolResult[]
}

export interface ToolResult {
  readonly error?: unknown
  readonly result?: unknown
}

export interface ToolCall {
  readonly name: string
  readonly arguments: object
}

export type Reply =
  | { readonly refusal: RefusalName }
  | {
      readonly text: string
      readonly calls?: readonly ToolCall[]
      /** The arguments cannot be read, where they come as text. */
      readonly isGarbled?: true
      /** Why the model stops, in its provider's own word. */
      readonly end?: string
      /** The answer is longer than the model may speak. */
      readonly isCutOff?: true
      /** The connection ends in the middle of the stream. */
      readonly breaksOff?: true
      /** The stream ends with an error of the provider. */
      readonly fails?: true
      /** The provider reads the question no further than to a word that it dislikes. */
      readonly isBlocked?: true
    }
