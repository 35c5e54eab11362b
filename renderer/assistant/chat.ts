/*
 * Defines the state of one chat and the reducer `follow`, which makes the next state from an
 * event. Events of a running question are matched by its id, those of a proposal by entry and
 * group. Where nothing matches or changes, the functions hand back the object they were given, and
 * the store in chats.ts relies on that to skip needless saves. The functions at the end read
 * decisions, so that callers need not know how a missing one is meant.
 */
import type {
  AskAiMode,
  ProposalCheck,
  ProposalGroup,
  ProviderCallUsage,
} from "../../protocol/routes/assistant.ts"
import { newOperationId } from "../core/hostEnvironment.ts"
import type { ContextUseRecord } from "./agentLoop.ts"
import type { DeadEnd } from "./failures.ts"
import { type AgentStageEvent, askAiProgressText, type ToolBudget } from "./progress.ts"

/** What was said about one ontology, and what each event makes of it. Nothing here asks or writes anything. */
export interface Chat {
  /**
   * Oldest first; `follow` adds new ones at the end.
   */
  readonly entries: readonly ChatEntry[]
  /**
   * Null when nothing runs. While one runs, its text already stands in `entries` as the user's.
   */
  readonly question: RunningQuestion | null
  /** Typed, and not sent yet. */
  readonly input: string
  readonly action: AskAiMode
}

export interface RunningQuestion {
  /**
   * Also the id of the user's entry; the entry that closes the question gets the same id with
   * "-end" after it.
   */
  readonly id: string
  readonly prompt: Prompt
  readonly statusText: string
  /** When the status began, in milliseconds. */
  readonly stageStartedAt: number
  /**
   * The last budget that an event brought; events without one leave it as it is.
   */
  readonly liveBudget: ToolBudget | null
  /** What the model has written in the present step. */
  readonly draft: string
}

export interface Prompt {
  readonly text: string
  readonly action: AskAiMode
}

export type ChatEntry = UserEntry | AnswerEntry | ReviewEntry | ErrorEntry

interface UserEntry extends Prompt {
  readonly id: string
  readonly role: "user"
}

interface AnswerEntry {
  readonly id: string
  readonly role: "assistant"
  readonly kind: "answer"
  /** Markdown. */
  readonly text: string
  readonly contextUsed: readonly ContextUseRecord[]
  readonly usage: readonly ProviderCallUsage[]
}

/** Proposed changes, with what the user has decided about them. */
export interface ReviewEntry {
  readonly id: string
  readonly role: "assistant"
  readonly kind: "review"
  readonly sessionId: string
  readonly projectId: string
  /** They are for the user's draft of the ontology. */
  readonly draft?: boolean
  readonly createdAt: number
  /** Markdown. */
  readonly explanation?: string | undefined
  /**
   * The array is replaced when the result of a check comes in, so a group should be looked up
   * again by its id, not kept.
   */
  readonly groups: readonly ProposalGroup[]
  /** By `serverGroupId`, as all that follows. */
  readonly decisions: Readonly<Record<string, GroupDecision>>
  /**
   * The next decision about a group removes its error, unless it brings a new one.
   */
  readonly errors: Readonly<Record<string, string>>
  readonly undo?: Readonly<Record<string, GroupUndoState>>
  /**
   * While this is set, `isApplying` is true, whatever the single decisions say.
   */
  readonly applyAllRun?: ApplyAllRun | null
  readonly applyAllSummary?: string | null
  readonly contextUsed: readonly ContextUseRecord[]
  readonly usage: readonly ProviderCallUsage[]
}

export interface ErrorEntry {
  readonly id: string
  readonly role: "assistant"
  readonly kind: "error"
  readonly text: string
  readonly deadEnd?: DeadEnd
  /** What is asked again by its button. */
  readonly retry?: Prompt
  /** When a countdown ends, in milliseconds. */
  readonly retryAt?: number | null
}

/**
 * A group with no recorded decision is pending, and only a pending one can be approved. Read the
 * value through `decisionOf`.
 */
export type GroupDecision =
  | "pending"
  | "applying"
  | "applied"
  | "skipped"
  /** Another group of the proposal has changed what it changes. */
  | "stale"
  | "conflict"
  | "recovery"
  | "failed"

export interface GroupUndoState {
  readonly undone?: boolean
  readonly busy?: boolean
  /** What undoing or redoing would do; it waits for the user. */
  readonly preview?: UndoPreview | null
  readonly error?: string | null
}

export interface UndoPreview {
  readonly direction: "UNDO" | "REDO"
  readonly count: number
  readonly skipped: string | null
}

export interface ApplyAllRun {
  /** Of the group that is being applied, counted from 1. */
  readonly position: number
  readonly total: number
  readonly cancelRequested: boolean
}

interface OfGroup {
  readonly entryId: string
  readonly groupId: string
}

export type ChatEvent =
  | { readonly type: "typed"; readonly input: string }
  | { readonly type: "chose"; readonly action: AskAiMode }
  | { readonly type: "asked"; readonly id: string; readonly prompt: Prompt; readonly at: number }
  | { readonly type: "progressed"; readonly id: string; readonly event: AgentStageEvent; readonly at: number }
  | { readonly type: "drafted"; readonly id: string; readonly draft: string }
  /** A question has come to its end; without an entry nothing is to be said about it. */
  | { readonly type: "ended"; readonly id: string; readonly entry?: ChatEntry }
  | { readonly type: "cancelled"; readonly id: string; readonly draft: string }
  | { readonly type: "cleared" }
  | (OfGroup & { readonly type: "decided"; readonly decision: GroupDecision; readonly error?: string })
  | (OfGroup & { readonly type: "applied"; readonly staleGroups: readonly string[] })
  | (OfGroup & { readonly type: "checked"; readonly check: ProposalCheck })
  | (OfGroup & { readonly type: "undoChanged"; readonly undo: GroupUndoState })
  | {
      readonly type: "appliesAll"
      readonly entryId: string
      readonly run: ApplyAllRun | null
      readonly summary: string | null
    }
  /** A change set was undone or done again, wherever that was asked for. */
  | { readonly type: "rolledBack"; readonly changeSetId: string; readonly isUndone: boolean }

export const emptyChat: Chat = { entries: [], question: null, input: "", action: "ask" }

export function newEntryId(): string {
  return `ca-entry-${newOperationId()}`
}

/** Late events of a question that is no longer the running one change nothing. */
export function follow(chat: Chat, event: ChatEvent): Chat {
  switch (event.type) {
    case "typed":
      return { ...chat, input: event.input }
    case "chose":
      return { ...chat, action: event.action }
    case "asked": {
      const { id, prompt, at } = event
      // `ask` in chats.ts has trimmed the prompt, so the input is trimmed for the comparison: "
      // Why? " is cleared for "Why?", but "other" stays.
      return {
        ...chat,
        entries: [...chat.entries, { id, role: "user", ...prompt }],
        question: { id, prompt, statusText: "Starting...", stageStartedAt: at, liveBudget: null, draft: "" },
        // Asking again leaves alone what was typed meanwhile.
        input: chat.input.trim() === prompt.text ? "" : chat.input,
      }
    }
    case "progressed":
      return changeQuestion(chat, event.id, question => ({
        ...question,
        statusText: askAiProgressText(event.event),
        stageStartedAt: event.at,
        liveBudget: event.event.budget ?? question.liveBudget,
      }))
    case "drafted":
      return changeQuestion(chat, event.id, question => ({ ...question, draft: event.draft }))
    case "ended":
      return chat.question?.id === event.id ? endQuestion(chat, chat.question, event.entry) : chat
    case "cancelled": {
      // Without this, a cancel that comes after the end would add a second closing entry.
      if (chat.question?.id !== event.id) return chat
      const draft = event.draft.trim()
      // With id "q" and draft "Because " the entry is "q-end" and reads "Because", a blank line
      // and the note. A blank draft adds no entry; the question itself stays in the chat.
      const stopped = answerEntry(`${event.id}-end`, `${draft}\n\n*Stopped.*`)
      return { ...chat, question: null, entries: draft ? [...chat.entries, stopped] : chat.entries }
    }
    case "cleared":
      // The typed input and the chosen action stay. With no question left, later events of the old
      // one no longer match.
      return { ...chat, entries: [], question: null }
    case "rolledBack":
      return changeEntries(chat, entry => followRollback(entry, event))
    // What is left here are the events with an `entryId`. A new kind of event without one does not
    // compile until it gets its own case above.
    default:
      return changeReview(chat, event)
  }
}

export function answerEntry(id: string, text: string): AnswerEntry {
  return { id, role: "assistant", kind: "answer", text, contextUsed: [], usage: [] }
}

/**
 * Hands back the same chat if another question runs or none does.
 */
function changeQuestion(
  chat: Chat,
  id: string,
  change: (question: RunningQuestion) => RunningQuestion,
): Chat {
  return chat.question?.id === id ? { ...chat, question: change(chat.question) } : chat
}

/**
 * Closes the question, with or without an entry. After an error its text and action return to the
 * input, but only if that is blank, so newer typing is not overwritten.
 */
function endQuestion(chat: Chat, { prompt }: RunningQuestion, entry: ChatEntry | undefined): Chat {
  const ended = { ...chat, question: null, entries: entry ? [...chat.entries, entry] : chat.entries }
  const hasFailed = entry?.role === "assistant" && entry.kind === "error"
  // The question need not be typed again.
  return hasFailed && !chat.input.trim() ? { ...ended, input: prompt.text, action: prompt.action } : ended
}

/**
 * Picked by the field, so an event that gains an `entryId` joins by itself and must then be
 * handled in `followReview`.
 */
type ReviewEvent = Extract<ChatEvent, { readonly entryId: string }>

/**
 * An entry that is gone, as after the chat was cleared, matches nothing, and the chat stays as it
 * is.
 */
function changeReview(chat: Chat, event: ReviewEvent): Chat {
  return changeEntries(chat, entry =>
    isReview(entry) && entry.id === event.entryId ? followReview(entry, event) : entry,
  )
}

/**
 * `map` makes a new array even if no entry changed. Comparing each entry with the former one
 * allows the old chat to be returned, so that subscribers are not called and no save is planned.
 */
function changeEntries(chat: Chat, change: (entry: ChatEntry) => ChatEntry): Chat {
  const entries = chat.entries.map(change)
  return entries.every((entry, index) => entry === chat.entries[index]) ? chat : { ...chat, entries }
}

function followReview(entry: ReviewEntry, event: ReviewEvent): ReviewEntry {
  // This event has no `groupId`, so it must be dealt with before the group is read from the
  // others.
  if (event.type === "appliesAll") return { ...entry, applyAllRun: event.run, applyAllSummary: event.summary }
  const { groupId } = event
  switch (event.type) {
    case "decided": {
      // Takes the group's former error out by leaving it behind in `_former`; the other errors are
      // copied.
      const { [groupId]: _former, ...errors } = entry.errors
      return {
        ...entry,
        decisions: { ...entry.decisions, [groupId]: event.decision },
        errors: event.error ? { ...errors, [groupId]: event.error } : errors,
      }
    }
    case "applied": {
      // Groups that are already skipped, applied or failed keep their decision. Below, `[groupId]`
      // is written after the stale ones, so the applied group wins even if the list names it.
      const stale = event.staleGroups
        .filter(id => decisionOf(entry, id) === "pending")
        .map(id => [id, "stale"] as const)
      return {
        ...entry,
        decisions: { ...entry.decisions, ...Object.fromEntries(stale), [groupId]: "applied" },
      }
    }
    case "undoChanged":
      // Merges field by field: `undone: true` followed by `busy: true` leaves both. To clear a
      // field, the event must carry it as false or null.
      return { ...entry, undo: { ...entry.undo, [groupId]: { ...entry.undo?.[groupId], ...event.undo } } }
    case "checked":
      return { ...entry, groups: entry.groups.map(group => followCheck(group, groupId, event.check)) }
  }
}

/**
 * Swaps in the new result for the check of the same name; a name the group does not have is
 * ignored. Whether the group passed is then worked out again from its whole list, so one failed
 * check among three makes it false.
 */
function followCheck(group: ProposalGroup, groupId: string, check: ProposalCheck): ProposalGroup {
  if (group.serverGroupId !== groupId) return group
  const checks = group.validation.checks.map(known => (known.name === check.name ? check : known))
  return { ...group, validation: { passed: checks.every(({ passed }) => passed), checks } }
}

/**
 * A group's `serverGroupId` serves as the id of its change set. A missing undo record counts as
 * not undone, so redoing such a group changes nothing. Unlike `undoChanged`, this replaces the
 * record, and a former preview, error or busy mark goes with it.
 */
function followRollback(
  entry: ChatEntry,
  { changeSetId, isUndone }: Extract<ChatEvent, { readonly type: "rolledBack" }>,
): ChatEntry {
  if (!isReview(entry) || !entry.groups.some(group => group.serverGroupId === changeSetId)) return entry
  if ((entry.undo?.[changeSetId]?.undone ?? false) === isUndone) return entry
  return { ...entry, undo: { ...entry.undo, [changeSetId]: { undone: isUndone } } }
}

export function isReview(entry: ChatEntry): entry is ReviewEntry {
  // The role is tested first because the user's entries have no `kind`.
  return entry.role === "assistant" && entry.kind === "review"
}

export function findReviewEntry(chat: Chat, entryId: string): ReviewEntry | undefined {
  return chat.entries.filter(isReview).find(entry => entry.id === entryId)
}

export function decisionOf(entry: ReviewEntry, groupId: string): GroupDecision {
  return entry.decisions[groupId] ?? "pending"
}

export function hasPendingChecks({ validation }: ProposalGroup): boolean {
  return validation.checks.some(({ status }) => status === "pending")
}

/** Whether the user may apply a group. */
export function isApprovable(entry: ReviewEntry, group: ProposalGroup): boolean {
  // A check that is still pending holds the group back even if `passed` is true.
  return (
    decisionOf(entry, group.serverGroupId) === "pending" &&
    group.validation.passed &&
    !hasPendingChecks(group)
  )
}

/** One change of the ontology after the other. */
export function isApplying({ entries }: Pick<Chat, "entries">): boolean {
  // Looks through all proposals of the chat. The run counts by itself, since between two of its
  // groups none need be marked as applying.
  return entries.some(
    entry => isReview(entry) && (entry.applyAllRun || Object.values(entry.decisions).includes("applying")),
  )
}
