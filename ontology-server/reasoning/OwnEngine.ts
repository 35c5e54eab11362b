/*
 * Sends questions to a worker thread and waits for each answer before the next question goes out.
 * The queue matters, because messages carry no number that would tell whose answer they are. The
 * engine remembers what was classified last and whether the thread still knows it; questions about
 * the last ontologies classify them again first if it does not. Whatever fails or is broken off
 * while the thread works ends the thread, and a new one is started when it is needed.
 */
import { once } from "node:events"
import type { Worker } from "node:worker_threads"
import type { ClassExpression, Iri, OwlAxiom } from "../owl/axioms.ts"
import { countShared } from "../owl/countShared.ts"
import { type Ontology, type OntologySnapshot, whileUnchanged } from "../owl/Ontology.ts"
import { startThread } from "../startThread.ts"
import { type PackedPossibilities, Possibilities } from "./Possibilities.ts"
import { unpackConclusions } from "./packConclusions.ts"
import type {
  Conclusions,
  PackedConclusions,
  QueryAnswer,
  QuestionOptions,
  ReasoningEngine,
  ReasoningOptions,
  Relations,
} from "./ReasoningEngine.ts"
import type { ReasoningAnswer, ReasoningRequest } from "./reasoningThread.ts"
import type { Side } from "./rules/Concepts.ts"

/**
 * This project's own engine, in a thread of its own. A signal ends the thread: it cannot listen while it thinks. The next question
 * starts a new one, which then has to work out again what the last one knew.
 */
export class OwnEngine implements ReasoningEngine {
  #thread: Worker | undefined
  /**
   * Whether the thread holds the result for what was classified last. False while a classification
   * runs, and after the thread has ended.
   */
  #knows = false
  /**
   * Outlives the thread, so that a new one can be given the same ontologies again.
   */
  #classified: Required<Omit<ReasoningOptions, "signal" | "enough">> & {
    readonly ontologies: readonly Ontology[]
  } = {
    ontologies: [],
    statedOnly: false,
    withCases: false,
  }
  /**
   * The end of the queue. It never rejects, so that one failure does not stop those behind it.
   */
  #last: Promise<unknown> = Promise.resolve()

  async classify(ontologies: readonly Ontology[], options: ReasoningOptions = {}): Promise<Conclusions> {
    const { signal, statedOnly = false, withCases = false, enough } = options
    const answer = await this.#next(() => {
      // Compared only when its turn comes, as questions further ahead may still change what was
      // classified last or end the thread.
      const last = this.#classified
      const isSame =
        this.#knows &&
        !statedOnly &&
        !last.statedOnly &&
        ontologies.length === last.ontologies.length &&
        // An ontology and its drafts tell by the same numbers what they state.
        ontologies.every(({ table }, index) => table === last.ontologies[index]!.table)
      // Noted before the work begins, so that a later query is about these ontologies even if this
      // call is broken off.
      this.#classified = { ontologies, statedOnly, withCases }
      return this.#classify(isSame, signal, enough)
    })
    return unpackConclusions(answer)
  }

  /** What holds in one world that the ontologies allow; undefined where the engine finds none. Nothing else can follow. */
  async imagine(
    ontologies: readonly Ontology[],
    side: Side,
    signal?: AbortSignal,
  ): Promise<Possibilities | undefined> {
    const answer = await this.#next(async () => {
      const request = { type: "imagine", ontologies: await snapshotsOf(ontologies), side } as const
      return this.#ask<PackedPossibilities | undefined>(request, signal)
    })
    return answer && new Possibilities(answer)
  }

  decide(
    ontologies: readonly Ontology[],
    statements: readonly OwlAxiom[],
    signal?: AbortSignal,
  ): Promise<readonly boolean[] | undefined> {
    // Packed at the call and not when its turn comes, unlike the snapshots for the other
    // questions.
    const packed = ontologies.map(ontology => ontology.pack(false))
    return this.#next(() => this.#ask({ type: "decide", ontologies: packed, statements }, signal))
  }

  query(
    expression: ClassExpression,
    { signal, isBrief = false }: QuestionOptions = {},
  ): Promise<QueryAnswer> {
    return this.#askAboutLast({ type: "query", expression, isBrief }, signal)
  }

  isPossible({ signal, isBrief = false }: QuestionOptions = {}): Promise<boolean | undefined> {
    return this.#askAboutLast({ type: "isPossible", isBrief }, signal)
  }

  relations(individual: Iri, { signal }: Pick<ReasoningOptions, "signal"> = {}): Promise<Relations> {
    return this.#askAboutLast({ type: "relations", individual }, signal)
  }

  #askAboutLast<Answer extends ReasoningAnswer>(
    request: ReasoningRequest,
    signal: AbortSignal | undefined,
  ): Promise<Answer> {
    return this.#next(async () => {
      // Runs in the same turn as the question, so that no other classification can come between
      // them. It does not pass on an earlier signal for having enough.
      if (!this.#knows) await this.#classify(false, signal)
      return this.#ask<Answer>(request, signal)
    })
  }

  close(): void {
    void this.#thread?.terminate()
    // Forgotten at once, while the thread ends later. Its exit is then not taken for that of a
    // successor.
    this.#thread = undefined
    this.#knows = false
  }

  /** One question after the other. */
  #next<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
    const answer = this.#last.then(ask)
    // Only the queue swallows the error; the caller gets the promise that still rejects.
    this.#last = answer.catch(() => {})
    return answer
  }

  async #classify(isSame: boolean, signal?: AbortSignal, enough?: AbortSignal): Promise<PackedConclusions> {
    const { ontologies, ...options } = this.#classified
    // Whoever breaks this off leaves the thread with another ontology in mind.
    this.#knows = false
    // Listens from here on, so a signal that comes while the snapshots are taken is not missed.
    const flag = flagFor(enough)
    const snapshots = await snapshotsOf(ontologies)
    const answer = await this.#ask<PackedConclusions>(
      { type: "classify", ontologies: snapshots, ...options, isSame, enough: flag },
      signal,
    )
    this.#knows = true
    return answer
  }

  #startThread(): Worker {
    const thread = startThread(new URL("./reasoningThread.ts", import.meta.url))
    this.#thread = thread
    // It may also run out of memory when nobody waits for it any more.
    thread.on("error", () => {})
    thread.once("exit", () => {
      // A thread that ended by itself is cleared away; one that was already replaced must not
      // close the new one.
      if (this.#thread === thread) this.close()
    })
    return thread
  }

  async #ask<Answer extends ReasoningAnswer>(
    request: ReasoningRequest,
    signal?: AbortSignal,
  ): Promise<Answer> {
    // Stands outside the try block, so a question broken off before its turn does not cost the
    // thread and what it knows.
    signal?.throwIfAborted()
    const thread = this.#thread ?? this.#startThread()
    const listening = new AbortController()
    try {
      const broken = new Promise<never>((_, reject) =>
        signal?.addEventListener("abort", () => reject(signal.reason), { signal: listening.signal }),
      )
      // Without this a question would wait forever when the thread ends. An error in the thread
      // rejects here as well, since once listens for errors too.
      const ended = once(thread, "exit", { signal: listening.signal }).then(() => {
        throw new Error("The work on this ontology was broken off.")
      })
      const answered = once(thread, "message", { signal: listening.signal })
      thread.postMessage(request)
      const [answer] = await Promise.race([answered, ended, broken])
      if (typeof answer === "object") countShared({ ...request, answer })
      return answer
    } catch (error) {
      // The thread may still be working on this question, and its late answer would be taken for
      // that of the next one.
      this.close()
      throw error
    } finally {
      // Removes the listeners from the thread and the signal, which may both live on and would
      // gather more with each question.
      listening.abort()
    }
  }
}

/** The thread hears of nothing else while it thinks. */
function flagFor(enough: AbortSignal | undefined): Int32Array | undefined {
  if (!enough) return undefined
  // Shared memory can be read in the middle of the work, while a message would wait until the
  // thread is done.
  const flag = new Int32Array(new SharedArrayBuffer(4))
  const raise = () => void Atomics.store(flag, 0, 1)
  // A signal that is already aborted sends no event any more, so the flag is raised from 0 to 1
  // right here.
  if (enough.aborted) raise()
  enough.addEventListener("abort", raise, { once: true })
  return flag
}

/**
 * Taken one after the other, each guarded only against changes to its own ontology, and in the
 * order given.
 */
async function snapshotsOf(ontologies: readonly Ontology[]): Promise<readonly OntologySnapshot[]> {
  const snapshots: OntologySnapshot[] = []
  for (const ontology of ontologies)
    snapshots.push(await whileUnchanged([ontology], () => ontology.takingSnapshot()))
  return snapshots
}
