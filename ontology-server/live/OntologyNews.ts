import { randomUUID } from "node:crypto"
import type { LiveTopics } from "../../protocol/liveTopics.ts"
import { Draft } from "../drafts/Draft.ts"
import { OntologyHeader } from "../indexes/OntologyHeader.ts"
import type { User } from "../projects/User.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { type RecentStep, RecentSteps } from "../store/RecentSteps.ts"
import { anything } from "../store/whatDiffers.ts"
import type { Live } from "./Live.ts"
import type { LiveSources } from "./openLive.ts"

type EditMessage = LiveTopics["/topic/ontology/{pid}"]

/** So many entities are no trouble to send. Whoever has missed changes of more reads everything anew. */
const mostMissed = 3_000

/** Tells of edits: those of an ontology to all who read it, those of a private draft to its author. */
export class OntologyNews {
  readonly #sources: Pick<LiveSources, "ontologies" | "drafts">
  readonly #live: Live
  readonly #recent = new WeakMap<OpenOntology, RecentSteps>()

  constructor(sources: Pick<LiveSources, "ontologies" | "drafts">, live: Live) {
    this.#sources = sources
    this.#live = live
  }

  follow(open: OpenOntology): void {
    const draft = open instanceof Draft ? open : undefined
    if (draft?.base.isCopy) return
    this.#recent.set(open, new RecentSteps(open))
    if (draft) letFollow(draft)
    const author = draft?.base.author
    const isFor = author === undefined ? undefined : ({ id }: User) => id === author
    open.onApplied((change, words) =>
      this.#live.tell("/topic/ontology/{pid}", open.id, messageOf(open, { change, words }), isFor),
    )
  }

  /**
   * What somebody has missed who knows the ontology as it was at the version `since`, and their draft as it was at
   * `draft-since`; ready to be said at a moment in which nothing is being told.
   */
  async missed(
    ontologyId: string,
    user: User,
    headers: Readonly<Record<string, string>>,
  ): Promise<() => readonly EditMessage[]> {
    const { drafts } = this.#sources
    const shared = await this.#missedIn(ontologyId, headers.since)
    const draft = headers["draft-since"] && (await drafts.nameOf(ontologyId, user.id))
    const own = draft ? await this.#missedIn(draft, headers["draft-since"]) : () => []
    return () => [...shared(), ...own()]
  }

  async #missedIn(id: string, since: string | undefined): Promise<() => readonly EditMessage[]> {
    const version = Number(since)
    if (since === undefined || !Number.isFinite(version)) return () => []
    const open = await this.#sources.ontologies.open(id)
    const recent = this.#recent.get(open)
    await recent?.ready
    // Pages may know what is still on its way to the disk.
    await open.settled()
    return () => {
      // A draft without changes has the versions of its ontology.
      const isKnown = [open, open.shared].some(each => this.#recent.get(each)?.hasHad(version))
      const steps = isKnown ? recent?.after(version) : undefined
      const size = steps?.reduce((total, { change }) => total + (change.iris?.length ?? 0), 0) ?? 0
      const told = steps && size <= mostMissed ? steps : [muchChanged(open)]
      return told.map(step => messageOf(open, step))
    }
  }
}

/** A draft without changes is what everybody sees, also for a page that only listens. */
function letFollow(draft: Draft): void {
  // Nobody keeps a draft in memory for that.
  const left = new WeakRef(draft)
  const stop = draft.shared.onApplied(() => {
    const known = left.deref()
    if (known)
      known.catchUp().catch(error => console.error("A draft could not be brought up to date:", error))
    else stop()
  })
}

function messageOf({ id, isDraft }: OpenOntology, { change, words }: RecentStep): EditMessage {
  return {
    ...words,
    userId: change.user.id,
    username: change.user.name,
    projectId: id,
    change,
    ...(isDraft && { draft: true }),
  }
}

function muchChanged(open: OpenOntology): RecentStep {
  return {
    change: {
      changeSetId: "",
      auditId: randomUUID(),
      direction: "APPLY",
      user: { id: "", name: "Others" },
      label: "",
      version: open.sourceVersion,
      ...anything,
      counts: OntologyHeader.of(open).counts,
    },
    words: {
      type: "CHANGE_SET_APPLIED",
      metadata: { description: "Changed much meanwhile" },
      timestamp: Date.now(),
    },
  }
}
