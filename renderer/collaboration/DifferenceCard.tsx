import type { ReactNode } from "react"
import { Badge } from "../ui/Badge.tsx"
import { Button } from "../ui/Button.tsx"
import { classNames } from "../ui/classNames.ts"

/** Something in which two copies of an ontology differ. In it stand `ComparedSides` and `ChoiceButtons`. */
export function DifferenceCard({
  name,
  title,
  detail,
  outcome,
  children,
}: {
  readonly name: string
  /** Tells it from others of the same name, such as its IRI. */
  readonly title?: string
  readonly detail?: ReactNode
  /** What has been chosen, in words. */
  readonly outcome?: ReactNode
  readonly children: ReactNode
}) {
  return (
    <section
      aria-label={name}
      className={classNames("rounded border", outcome ? "border-success" : "border-line")}
    >
      <header className="flex items-center gap-2 border-b border-line px-3 py-1.5">
        <h3 title={title} className="truncate font-medium">
          {name}
        </h3>
        {detail && <span className="shrink-0 text-sm text-muted">{detail}</span>}
        {outcome && (
          <Badge tone="success" className="ml-auto">
            {outcome}
          </Badge>
        )}
      </header>
      {children}
    </section>
  )
}

interface ComparedSide {
  readonly heading: string
  readonly lines: readonly string[]
  /** Makes the heading a button that chooses this side. */
  readonly onChoose?: () => void
  readonly isChosen?: boolean
}

/** What two copies say, side by side. Lines that both have stand back. */
export function ComparedSides({
  sides,
  nothing,
}: {
  readonly sides: readonly [ComparedSide, ComparedSide]
  /** Stands in place of a side without lines. */
  readonly nothing: string
}) {
  const second = new Set(sides[1].lines)
  const shared = new Set(sides[0].lines.filter(line => second.has(line)))
  return (
    <div className="grid grid-cols-2 divide-x divide-line">
      {sides.map(({ heading, lines, onChoose, isChosen }) => (
        <div key={heading} className={classNames("min-w-0 px-3 py-2", isChosen && "bg-accent-tint")}>
          {onChoose ? (
            <ChoiceButtons
              choices={[[heading, heading]]}
              chosen={isChosen ? heading : undefined}
              onChoose={onChoose}
            />
          ) : (
            <h4 className="text-sm text-muted">{heading}</h4>
          )}
          <div className="mt-1 max-h-60 overflow-auto font-mono text-sm wrap-break-word whitespace-pre-wrap">
            {lines.length === 0 && <p className="text-faint">{nothing}</p>}
            {blocksOf(lines, shared).map((block, index) => (
              <p key={index} className={block.isShared ? "text-faint" : "font-medium"}>
                {block.lines.join("\n")}
              </p>
            ))}
          </div>
        </div>
      ))}
    </div>
  )
}

/** Lines next to each other that only this side has, or that both have: a long text stays a few elements. */
function blocksOf(lines: readonly string[], shared: ReadonlySet<string>) {
  const blocks: { readonly isShared: boolean; readonly lines: string[] }[] = []
  for (const line of lines) {
    const last = blocks.at(-1)
    if (last?.isShared === shared.has(line)) last.lines.push(line)
    else blocks.push({ isShared: shared.has(line), lines: [line] })
  }
  return blocks
}

/** Of these one can be chosen. */
export function ChoiceButtons<Choice extends string>({
  choices,
  chosen,
  onChoose,
}: {
  readonly choices: readonly (readonly [choice: Choice, text: string, ...unknown[]])[]
  readonly chosen: Choice | undefined
  readonly onChoose: (choice: Choice) => void
}) {
  return choices.map(([choice, text]) => (
    <Button
      key={choice}
      size="small"
      aria-pressed={chosen === choice}
      look={chosen === choice ? "primary" : "secondary"}
      onClick={() => onChoose(choice)}
    >
      {text}
    </Button>
  ))
}
