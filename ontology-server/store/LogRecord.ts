import type { ChangeSet } from "../changes/ChangeSet.ts"
import type { StepTime } from "../changes/stepTime.ts"
import type { Together } from "../disk/AppendLog.ts"
import type { SavedText, TextSigns, TypedText } from "./StoredText.ts"

/** A line of an ontology's change log. Changes, undos and redos carry the axioms that each part added and removed. */
export type LogRecord =
  | ({ readonly type: "change"; readonly auditId: string } & ChangeSet)
  | ({
      readonly type: "undo" | "redo"
      /** Of the change set. */
      readonly id: string
      readonly auditId: string
      readonly user: ChangeSet["user"]
      /** The numbers of the parts that were undone or redone. */
      readonly parts: readonly number[]
      /** Of the request: a repeated one gets the first result. */
      readonly opId?: string
      /** What whoever took back a pull request said about it. */
      readonly reason?: string
    } & StepTime &
      Together)
  /** A request that was refused: the same request gets the same answer again. */
  | {
      readonly type: "refused"
      readonly opId: string
      readonly refusal: RefusedRequest
      readonly time: string
    }
  /**
   * The lines before this one are damaged in part: somebody has looked at what is left. With `upTo` it is only about those before
   * that place, which have cost nothing.
   */
  | { readonly type: "checked"; readonly time: string; readonly upTo?: number }
  /** The stored file holds everything up to the step with this audit id. */
  | ({
      readonly type: "saved"
      readonly auditId: string
      readonly time: string
    } & Partial<SavedText>)
  /**
   * What is in the stored file gives way to another text, by the signs of both: the log knows each text that it may have. By its
   * beginnings it knows what is left of the new one; former logs have none.
   */
  | ({ readonly type: "saves"; readonly from: string; readonly to: string; readonly time: string } & Partial<
      Pick<TextSigns, "beginnings">
    >)
  /** The stored file had lost its end, and what is left has this sign. Somebody has to look at it. */
  | { readonly type: "cut"; readonly text: string; readonly time: string }
  /** Somebody has typed a text that says what the ontology says; until the next save it lies beside the file. */
  | ({ readonly type: "typed"; readonly publishes?: PublishedText } & StepTime & TypedText)
  | DraftTextRecord
  /**
   * Only in private drafts: what comes next builds on the shared ontology as it was at this `sourceVersion`, and what stands before
   * belongs to an earlier draft.
   */
  | { readonly type: "begins"; readonly version: number; readonly time: string }
  | SettledRecord

/** In logs from when only texts had comments: what somebody has typed in a private draft up to some time is in a text. */
export interface PublishedText {
  readonly author: string
  readonly upTo: string
}

/**
 * Only in private drafts from then: what the author has typed into the source view. The body has where it differs from the text that
 * was there, and that text when the draft had none of its own before, which comes with a `version`. `isForgotten` ends them.
 */
export interface DraftTextRecord {
  readonly type: "draftText"
  readonly time: string
  readonly version?: number
  readonly isForgotten?: true
}

/**
 * A private draft has taken over something of the shared ontology. The body has axioms that it knows since, and behind them what it
 * wants otherwise. Then comes what its `remade` steps change from then on; without such a list the steps lose all of these axioms, and
 * those that come third.
 */
export interface SettledRecord extends StepTime {
  readonly type: "settles"
  /** New when the draft says something else since. */
  readonly auditId?: string
  /** Of the shared ontology, when the draft knows all that it said then. */
  readonly version?: number
  /** The published change set that the draft has learned of. */
  readonly learns?: string
  /** Parts of change sets that the draft knows to be public: together they are what it knows since. */
  readonly dropped?: readonly (readonly [id: string, part: number])[]
  /** Parts of change sets that change something else since, or nothing. */
  readonly remade?: readonly (readonly [id: string, part: number])[]
  /** The pull request whose reverted changes the draft has again. */
  readonly restores?: string
  /** What the draft wants otherwise, as a step. */
  readonly change?: Extract<LogRecord, { type: "change" }>
}

export interface RefusedRequest {
  readonly text: string
  readonly extra: Readonly<Record<string, unknown>>
}
