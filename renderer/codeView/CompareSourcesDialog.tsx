import { useState } from "react"
import type { SourceComparison, SourceDifference } from "../../protocol/compareSources.ts"
import { ComparedSides, DifferenceCard } from "../collaboration/DifferenceCard.tsx"
import { Badge } from "../ui/Badge.tsx"
import { Button } from "../ui/Button.tsx"
import { DialogFrame } from "../ui/DialogFrame.tsx"

/** More would only be scrolled past; they keep the side that is proposed. */
const mostShown = 200

/** What the two texts are called. */
export interface ComparisonWords {
  readonly title: string
  /** When no place was changed twice. */
  readonly subtitle: string
  /** What happened to places that were. */
  readonly conflict: string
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
  const [mine, setMine] = useState<ReadonlySet<SourceDifference>>(
    () => new Set(comparison.differences.filter(({ changedBy }) => changedBy !== "others")),
  )
  const choose = (difference: SourceDifference, isMine: boolean) => {
    const next = new Set(mine)
    if (isMine) next.add(difference)
    else next.delete(difference)
    setMine(next)
  }
  const { differences } = comparison
  const both = differences.filter(({ changedBy }) => changedBy === "both").length
  return (
    <DialogFrame
      title={words.title}
      subtitle={
        both === 0
          ? words.subtitle
          : `${both} ${both === 1 ? "place was" : "places were"} ${words.conflict}: choose what counts there.`
      }
      width="large"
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
      {differences.length === 0 && <p className="text-muted">The two texts say the same.</p>}
      {differences.slice(0, mostShown).map(difference => (
        <Difference
          key={`${difference.start} ${difference.changedBy}`}
          difference={difference}
          words={words}
          isMine={mine.has(difference)}
          onChoose={isMine => choose(difference, isMine)}
        />
      ))}
      {differences.length > mostShown && (
        <p className="text-muted">
          {differences.length - mostShown} more places are not listed. There your edits are kept.
        </p>
      )}
    </DialogFrame>
  )
}

function Difference({
  difference: { start, changedBy, mine, latest },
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
      name={`Line ${start + 1}`}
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
