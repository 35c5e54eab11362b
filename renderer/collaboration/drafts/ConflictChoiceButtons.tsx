/*
 * Offers the ways to settle a conflict and keeps no state: the caller passes the current choice in
 * and gets each press back, as undefined when the pressed choice was already chosen.
 */
import type { ConflictChoice } from "../../../protocol/comparison.ts"
import { ChoiceButtons } from "../DifferenceCard.tsx"

/**
 * Merge has to stay last, since slice(0, 2) is what leaves it out where merging is not allowed.
 */
const choices: readonly (readonly [choice: ConflictChoice, text: string])[] = [
  ["keep_draft", "Keep draft"],
  ["take_public", "Take Public's"],
  ["merge", "Merge"],
]

/** Settles one conflict; a second press takes the choice back. */
export function ConflictChoiceButtons({
  value,
  allowMerge,
  onChoose,
}: {
  readonly value: ConflictChoice | undefined
  readonly allowMerge: boolean
  readonly onChoose: (choice: ConflictChoice | undefined) => void
}) {
  return (
    <div className="flex flex-wrap items-center gap-1">
      <ChoiceButtons
        choices={allowMerge ? choices : choices.slice(0, 2)}
        chosen={value}
        onChoose={choice => onChoose(choice === value ? undefined : choice)}
      />
      {!value && <span className="ml-1 text-sm text-warning">Needs a choice</span>}
    </div>
  )
}
