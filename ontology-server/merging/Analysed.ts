import { changedSinceAnalysis } from "../../protocol/routes/merging.ts"
import { labelOf } from "../comparing/describeDifference.ts"
import { itemOf } from "../comparing/itemOf.ts"
import { Draft } from "../drafts/Draft.ts"
import type { ChangesSince } from "../owl/ChangesSince.ts"
import type { ChangedElsewhere } from "../owl/Ontology.ts"
import { Refusal } from "../Refusal.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"

const mostNames = 3

/** What has changed in ontologies since people looked at what a merge would do there. */
export class Analysed {
  readonly #changes = new WeakMap<OpenOntology, Map<number, ChangesSince>>()

  /** Gives the version that is looked at. */
  note(open: OpenOntology): number {
    const { sourceVersion } = open
    const known = this.#changes.get(open) ?? new Map<number, ChangesSince>()
    if (!known.has(sourceVersion)) known.set(sourceVersion, open.ontology.changesFromNow())
    this.#changes.set(open, known)
    return sourceVersion
  }

  /** Refuses a merge that would take back what was changed after somebody looked at a version, since nobody has decided that. */
  refuseOverwriting(open: OpenOntology, version: number, merged: ChangedElsewhere): void {
    if (version === open.sourceVersion) return
    const changed = this.#changedSince(open, version)
    if (!changed) throw changedSince("This ontology has changed since you analyzed the file.")
    const { table } = open.ontology
    const both = [...merged.changed].filter(axiom => axiom < merged.known && changed.has(axiom))
    const items = [...new Set(both.map(axiom => itemOf(table, axiom)))]
    if (items.length === 0) return
    const names = items.slice(0, mostNames).map(item => `“${labelOf({ mine: open, theirs: open }, item)}”`)
    const more = items.length > mostNames ? ` and ${items.length - mostNames} more` : ""
    throw changedSince(`Since you analyzed the file, there were changes to ${names.join(", ")}${more}.`)
  }

  #changedSince(open: OpenOntology, version: number): ReadonlySet<number> | undefined {
    const changed = this.#changes.get(open)?.get(version)?.changed
    if (changed || !(open instanceof Draft)) return changed
    // A draft that has begun since then said at its beginning what everybody sees.
    const { shared, mine } = open.base
    const shown = this.#changedSince(shared, version)
    return shown && new Set([...shown, ...mine])
  }
}

function changedSince(what: string): Refusal {
  return new Refusal(
    "conflict",
    `${what} Nothing was merged. Analyze the file again to see what is there now.`,
    {
      code: changedSinceAnalysis,
    },
  )
}
