import { isRecord } from "../../protocol/checks.ts"
import type { ConflictChoice } from "../../protocol/comparison.ts"
import type { Choice, Choices } from "../comparing/settle.ts"
import type { Fields } from "../http/Fields.ts"
import { Refusal } from "../Refusal.ts"

const choiceWords: Readonly<Record<ConflictChoice, Choice>> = {
  keep_draft: "mine",
  take_public: "theirs",
  merge: "both",
}

const actionWords = { KEEP_SOURCE: "mine", KEEP_TARGET: "theirs", MERGE: "both" } as const

/** The draft's version in every conflict. */
export const keepsDraft: Choices = { get: () => "mine" }

/** What somebody chose who pulls or approves. */
export function draftChoices(body: Fields<"resolutions">): Choices {
  return choicesIn(body.get("resolutions"), choiceWords, word => word)
}

/** What the author of a draft chose who publishes it; nothing unless the choices count. */
export function publishingChoices(body: Fields | undefined): Choices {
  return choicesIn(body?.value, actionWords, choice => (isRecord(choice) ? choice.action : undefined))
}

function choicesIn(
  sent: unknown,
  words: Readonly<Record<string, Choice>>,
  wordOf: (choice: unknown) => unknown,
): Choices {
  return new Map(
    Object.entries(isRecord(sent) ? sent : {}).map(([item, chosen]) => {
      const word = String(wordOf(chosen))
      const choice = Object.hasOwn(words, word) ? words[word] : undefined
      if (choice) return [item, choice]
      throw new Refusal("invalid", `A choice must be one of ${Object.keys(words).join(", ")}.`)
    }),
  )
}
