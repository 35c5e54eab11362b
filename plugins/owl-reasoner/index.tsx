/*
 * Draws the reasoner's controls and findings purely from its props, and keeps no state of its own.
 * Buttons, list and check box only call back to the owner, whose next props change what is shown.
 * Below the controls, each section has its own condition, so a warning, the figures, the
 * impossible classes and the new statements can appear together or not at all.
 */
import { Brain, Play, Square } from "lucide-react"
import { Button } from "../../renderer/ui/Button.tsx"
import { CheckBox } from "../../renderer/ui/CheckBox.tsx"
import { EmptyState } from "../../renderer/ui/EmptyState.tsx"
import { Notice } from "../../renderer/ui/Notice.tsx"
import { Select } from "../../renderer/ui/Select.tsx"

interface Named {
  readonly iri?: string
  readonly label?: string
}

interface ReasonerPanelProps {
  readonly selectedReasoner: string
  readonly reasonerAdvice?: string | null
  /**
   * Running decides between the Stop and Start buttons, while loading decides the status text
   * first. With both true, the panel offers Stop and says “Working out what follows…”.
   */
  readonly isReasonerRunning: boolean
  readonly isReasonerLoading: boolean
  readonly isReasonerSynced: boolean
  /**
   * Without it the figures, the downgrade warning and the impossible classes stay away. The empty
   * state also needs it to be missing, along with no loading and no inferred axioms.
   */
  readonly reasonerResults?: {
    readonly unsatisfiableClasses?: readonly Named[]
    readonly stats?: Readonly<Record<string, unknown>>
    readonly durationMs?: number
    readonly downgradedWarning?: string
  } | null
  /**
   * Either field may carry the verdict; `consistent` wins where both are given.
   */
  readonly consistencyResult?: { readonly consistent?: boolean; readonly isConsistent?: boolean } | null
  readonly inferredAxioms: readonly { readonly text?: string; readonly axiomType?: string }[]
  /**
   * Counted apart from `inferredAxioms`: the heading and the hint about the first 500 go by this
   * number, the list by the array.
   */
  readonly inferredAxiomsTotal: number
  /**
   * Shown only once loading is over, so that the message does not stand beside “Working out what
   * follows…”.
   */
  readonly isNothingNew?: boolean
  readonly inferredClassHierarchy?: readonly unknown[]
  /**
   * Whatever it returns is dropped, so a promise is not awaited here and its failure has to be
   * handled by the owner.
   */
  readonly onStartReasoner: () => unknown
  readonly onStopReasoner: () => unknown
  readonly onSelectReasoner: (name: string) => void
  readonly onToggleSync: () => void
}

/**
 * These texts are also the values: the options have no `value` of their own, so the chosen text
 * goes to `onSelectReasoner` as it stands, and `selectedReasoner` has to equal one of them to be
 * shown as chosen.
 */
const reasoners = ["HermiT", "ELK", "JFact (FaCT++ port)", "Structural"]

/**
 * Pairs a caption with its key in `stats`, in the order of display. A key that `stats` lacks
 * leaves out its tile.
 */
const figures: readonly (readonly [name: string, field: string])[] = [
  ["Classes", "classHierarchyNodes"],
  ["Object properties", "objectPropertyNodes"],
  ["Data properties", "dataPropertyNodes"],
  ["Individuals", "individuals"],
  ["Classes that can have members", "satisfiableClasses"],
  ["Classes that cannot", "unsatisfiableClasses"],
]

/** The reasoner's state, and what it has found. */
export default function ReasonerPanel(props: ReasonerPanelProps) {
  const { isReasonerRunning, isReasonerLoading, reasonerResults, consistencyResult } = props
  const impossible = reasonerResults?.unsatisfiableClasses ?? []
  // `??` keeps a `false` that `||` would pass over: `{ consistent: false, isConsistent: true }`
  // gives `false`. With neither field it is undefined, and the notice below compares with `false`
  // so that an unknown verdict is not reported as a contradiction.
  const consistent = consistencyResult?.consistent ?? consistencyResult?.isConsistent
  // An empty hierarchy counts as none. This changes only the wording of the empty state.
  const isTreeInferred = Boolean(props.inferredClassHierarchy?.length)
  return (
    <section aria-label="Reasoner" className="flex h-full flex-col gap-4 overflow-auto px-4 py-2.5">
      <div className="flex flex-wrap items-center gap-3">
        {isReasonerRunning ? (
          <Button icon={<Square size={13} />} onClick={() => void props.onStopReasoner()}>
            Stop reasoner
          </Button>
        ) : (
          <Button
            look="primary"
            icon={<Play size={13} />}
            busy={isReasonerLoading}
            onClick={() => void props.onStartReasoner()}
          >
            Start reasoner
          </Button>
        )}
        <div className="w-48">
          <Select
            isQuiet
            aria-label="Reasoner"
            value={props.selectedReasoner}
            onChange={event => props.onSelectReasoner(event.target.value)}
          >
            {reasoners.map(name => (
              <option key={name}>{name}</option>
            ))}
          </Select>
        </div>
        <CheckBox
          checked={props.isReasonerSynced}
          onChange={props.onToggleSync}
          label="Synchronize reasoner"
        />
        <span role="status" className="text-muted">
          {isReasonerLoading ? "Working out what follows…" : isReasonerRunning ? "Ready" : "Stopped"}
        </span>
      </div>

      {props.reasonerAdvice && <Notice>{props.reasonerAdvice}</Notice>}
      {reasonerResults?.downgradedWarning && (
        <Notice tone="warning">{reasonerResults.downgradedWarning}</Notice>
      )}
      {consistent === false && <Notice tone="error">The ontology contradicts itself.</Notice>}
      {!reasonerResults && !isReasonerLoading && props.inferredAxioms.length === 0 && (
        <EmptyState
          icon={<Brain size={28} />}
          title={isTreeInferred ? "New statements are not listed yet" : "Nothing has been inferred yet"}
          className="flex-1"
        >
          Start the reasoner to see {isTreeInferred ? "all that" : "what"} follows from the ontology.
        </EmptyState>
      )}

      {reasonerResults && (
        <dl className="grid grid-cols-[repeat(auto-fill,minmax(170px,1fr))] gap-2">
          {figures.map(([name, field]) => {
            // The values are of unknown type, so only numbers get a tile. A count of 0 passes the
            // test and is shown; anything else yields `false`, for which React draws nothing.
            const value = reasonerResults.stats?.[field]
            return (
              typeof value === "number" && (
                <div key={field} className="flex flex-col justify-between rounded bg-sunken px-3 py-2">
                  <dt className="text-sm text-muted">{name}</dt>
                  <dd className="text-lg font-semibold">{value.toLocaleString("en")}</dd>
                </div>
              )
            )
          })}
        </dl>
      )}

      {impossible.length > 0 && (
        <div>
          <h3 className="mb-1 font-semibold">Classes that can have no members</h3>
          <ul className="flex flex-wrap gap-1.5">
            {impossible.map(({ iri, label }) => (
              <li key={iri} title={iri} className="rounded bg-sunken px-2 py-0.5 text-error">
                {label ?? iri}
              </li>
            ))}
          </ul>
        </div>
      )}

      {props.isNothingNew && !isReasonerLoading && <p role="status">The reasoner found no new statements.</p>}

      {props.inferredAxioms.length > 0 && (
        <div>
          <h3 className="mb-1 font-semibold">
            New statements ({props.inferredAxiomsTotal.toLocaleString("en")})
          </h3>
          <ul>
            {props.inferredAxioms.slice(0, 500).map(({ text, axiomType }, index) => (
              <li key={index} className="flex items-baseline gap-3 py-0.5 hover:bg-hover">
                <span className="w-36 shrink-0 truncate text-sm text-muted">{axiomType}</span>
                <span className="min-w-0 wrap-anywhere select-text">{text}</span>
              </li>
            ))}
          </ul>
          {props.inferredAxiomsTotal > 500 && (
            <p className="mt-1 text-sm text-faint">The first 500 are shown.</p>
          )}
        </div>
      )}
    </section>
  )
}
