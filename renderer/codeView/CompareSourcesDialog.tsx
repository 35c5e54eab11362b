/*
 * Lists where two texts differ and lets the user choose a side for each place. All choices are one
 * set: a difference in `mine` counts with the user's own lines, one that is missing counts with
 * the latest. Choosing replaces the set by a changed copy, and only the primary button hands it to
 * `onApply`; putting the texts together is left to the caller.
 */
import { useState } from "react"
import type { SourceComparison, SourceDifference } from "../../protocol/compareSources.ts"
import { ComparedSides, DifferenceCard } from "../collaboration/DifferenceCard.tsx"
import { countOf } from "../core/countOf.ts"
import { Badge } from "../ui/Badge.tsx"
import { Button } from "../ui/Button.tsx"
import { DialogFrame } from "../ui/DialogFrame.tsx"
import { VirtualList } from "../ui/VirtualList.tsx"

/** What the two texts are called. */
export interface ComparisonWords {
  readonly title: string
  /** When no place was changed twice. */
  readonly subtitle: string
  /** What happened to places that were. */
  readonly conflict: string
  /**
   * Looked up by `changedBy` for the badge on each card.
   */
  readonly authors: Readonly<Record<SourceDifference["changedBy"], string>>
  readonly mine: string
  readonly latest: string
  readonly cancel: string
}

export const ofEditors: ComparisonWords = {
  title: "Compare with the Latest Version",
  subtitle:
    "Your edits and those of others concern different places. Both are kept unless you choose otherwise.",
  conflict: "changed by you and by others",
  authors: { me: "Changed by you", others: "Changed by others", both: "Changed by both" },
  mine: "Your text",
  latest: "Latest version",
  cancel: "Keep Editing",
}

interface CompareSourcesDialogProps {
  /**
   * The first choices are made from the comparison given on mounting, and the set holds its
   * difference objects by identity. Another comparison therefore needs the dialog to be mounted
   * anew.
   */
  readonly comparison: SourceComparison
  readonly words?: ComparisonWords
  readonly onClose: () => void
  /** Called with the differences in which the user's own lines count. */
  readonly onApply: (mine: ReadonlySet<SourceDifference>) => void
}

/** Shows where an edited text and the ontology's latest one differ, and puts them together. */
export function CompareSourcesDialog({
  comparison,
  words = ofEditors,
  onClose,
  onApply,
}: CompareSourcesDialogProps) {
  // Places changed by the user alone or by both begin with the user's lines, those changed by
  // others alone with the latest. Applied untouched, this keeps every change that only one side
  // has made.
  const [mine, setMine] = useState<ReadonlySet<SourceDifference>>(
    () => new Set(comparison.differences.filter(({ changedBy }) => changedBy !== "others")),
  )
  const choose = (difference: SourceDifference, isMine: boolean) => {
    // Copied because React would not notice a change within the same set.
    const next = new Set(mine)
    if (isMine) next.add(difference)
    else next.delete(difference)
    setMine(next)
  }
  // The order depends on who changed a place, not on what is chosen. A card thus keeps its
  // position when a side is pressed, and its index can serve as key.
  const { differences } = comparison
  const both = differences.filter(({ changedBy }) => changedBy === "both")
  // Holds everything that is no conflict, the user's own changes included.
  const others = differences.filter(({ changedBy }) => changedBy !== "both")
  return (
    <DialogFrame
      title={words.title}
      subtitle={
        both.length === 0
          ? words.subtitle
          : `${countOf(both.length, "place")} ${both.length === 1 ? "was" : "were"} ${words.conflict}: choose what counts there. ${countOf(others.length, "other place")} only one side has changed.`
      }
      width="large"
      flush={differences.length > 0}
      closesOnBackdrop={false}
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>{words.cancel}</Button>
          <Button look="primary" onClick={() => onApply(mine)}>
            Use This Text
          </Button>
        </>
      }
    >
      {differences.length === 0 ? (
        <p className="text-muted">The two texts say the same.</p>
      ) : (
        <VirtualList
          measured
          plainUpTo={50}
          rowHeight={180}
          className="px-4 py-2"
          // What has to be decided comes first.
          items={[...both, ...others]}
          itemKey={(_, index) => String(index)}
          renderItem={difference => (
            <div className="py-1.5">
              <Difference
                difference={difference}
                words={words}
                isMine={mine.has(difference)}
                onChoose={isMine => choose(difference, isMine)}
              />
            </div>
          )}
        />
      )}
    </DialogFrame>
  )
}

/**
 * Draws one place as two sides of which exactly one is chosen, since both read the same flag, one
 * of them negated.
 */
function Difference({
  difference: { start, about, changedBy, mine, latest },
  words,
  isMine,
  onChoose,
}: {
  readonly difference: SourceDifference
  readonly words: ComparisonWords
  readonly isMine: boolean
  readonly onChoose: (isMine: boolean) => void
}) {
  return (
    <DifferenceCard
      name={[about, `Line ${(start + 1).toLocaleString()}`].filter(Boolean).join(" · ")}
      detail={<Badge tone={changedBy === "both" ? "warning" : "neutral"}>{words.authors[changedBy]}</Badge>}
    >
      <ComparedSides
        nothing="(nothing)"
        sides={[
          { heading: words.mine, lines: mine, isChosen: isMine, onChoose: () => onChoose(true) },
          { heading: words.latest, lines: latest, isChosen: !isMine, onChoose: () => onChoose(false) },
        ]}
      />
    </DifferenceCard>
  )
}
