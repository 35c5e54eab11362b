import { useState } from "react"
import type { SourceComparison, SourceDifference } from "../../protocol/compareSources.ts"
import { ComparedSides, DifferenceCard } from "../collaboration/DifferenceCard.tsx"
import { Badge } from "../ui/Badge.tsx"
import { Button } from "../ui/Button.tsx"
import { ModalFrame } from "../ui/ModalFrame.tsx"

/** More would only be scrolled past; they keep the side that is proposed. */
const MOST_SHOWN = 200

interface CompareSourcesDialogProps {
  readonly comparison: SourceComparison
  readonly onClose: () => void
  /** Called with the differences in which the user's own lines count. */
  readonly onApply: (mine: ReadonlySet<SourceDifference>) => void
}

/** Shows where an edited text and the ontology's latest one differ, and puts them together. */
export function CompareSourcesDialog({ comparison, onClose, onApply }: CompareSourcesDialogProps) {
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
    <ModalFrame
      title="Compare with the Latest Version"
      subtitle={
        both === 0
          ? "Your edits and those of others concern different places. Both are kept unless you choose otherwise."
          : `${both} ${both === 1 ? "place was" : "places were"} changed by you and by others: choose what counts there.`
      }
      width="large"
      closesOnBackdrop={false}
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>Keep Editing</Button>
          <Button look="primary" onClick={() => onApply(mine)}>
            Use This Text
          </Button>
        </>
      }
    >
      {differences.length === 0 && <p className="text-muted">The two texts say the same.</p>}
      {differences.slice(0, MOST_SHOWN).map(difference => (
        <Difference
          key={`${difference.start} ${difference.changedBy}`}
          difference={difference}
          isMine={mine.has(difference)}
          onChoose={isMine => choose(difference, isMine)}
        />
      ))}
      {differences.length > MOST_SHOWN && (
        <p className="text-muted">
          {differences.length - MOST_SHOWN} more places are not listed. There your edits are kept.
        </p>
      )}
    </ModalFrame>
  )
}

const authors = { me: "Changed by you", others: "Changed by others", both: "Changed by both" } as const

function Difference({
  difference: { start, changedBy, mine, latest },
  isMine,
  onChoose,
}: {
  readonly difference: SourceDifference
  readonly isMine: boolean
  readonly onChoose: (isMine: boolean) => void
}) {
  return (
    <DifferenceCard
      name={`Line ${start + 1}`}
      detail={<Badge tone={changedBy === "both" ? "warning" : "neutral"}>{authors[changedBy]}</Badge>}
    >
      <ComparedSides
        nothing="(nothing)"
        sides={[
          { heading: "Your text", lines: mine, isChosen: isMine, onChoose: () => onChoose(true) },
          { heading: "Latest version", lines: latest, isChosen: !isMine, onChoose: () => onChoose(false) },
        ]}
      />
    </DifferenceCard>
  )
}
