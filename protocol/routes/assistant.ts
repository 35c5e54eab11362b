import type { AppliedChange } from "../changes.ts"
import type { Done } from "./answers.ts"
import type { Consistency, InconsistencyReport } from "./reasoning.ts"

/**
 * What the assistant asks: a question reads the ontology by tools, and may end in a proposal, whose groups are applied
 * one by one. Refusals are `AssistantRefusal`s. `sessions`, `propose` and `apply` carry a header `Idempotency-Key`: the
 * same one sent again gets the first answer.
 */
export interface AssistantRoutes {
  "GET /api/v1/code-assistant/provider-config": { answer: ProviderConfig }
  "POST /api/v1/code-assistant/sessions": { body: AssistantSessionRequest; answer: AssistantSession }
  "POST /api/v1/code-assistant/sessions/{sessionId}/tools/read_context": {
    body: { targets: readonly ContextTarget[]; kind: ContextKind }
    answer: ToolAnswer<FoundContext>
  }
  "POST /api/v1/code-assistant/sessions/{sessionId}/tools/run_sparql": {
    body: { query: string }
    answer: ToolAnswer<FoundRows>
  }
  "POST /api/v1/code-assistant/sessions/{sessionId}/tools/check_consistency": {
    answer: ToolAnswer<Consistency & Shortened>
  }
  "POST /api/v1/code-assistant/sessions/{sessionId}/tools/explain_inconsistency": {
    answer: ToolAnswer<InconsistencyReport & Shortened>
  }
  /** These three need plugins that no ontology has: always refused. */
  "POST /api/v1/code-assistant/sessions/{sessionId}/tools/add_swrl_rule": {
    body: { ruleName: string; ruleText: string }
    answer: ToolAnswer<Shortened>
  }
  "POST /api/v1/code-assistant/sessions/{sessionId}/tools/run_swrl_rule": { answer: ToolAnswer<Shortened> }
  "POST /api/v1/code-assistant/sessions/{sessionId}/tools/run_fuzzy_query": {
    body: { query: string }
    answer: ToolAnswer<Shortened>
  }
  "POST /api/v1/code-assistant/sessions/{sessionId}/propose": {
    body: { groups: readonly RequestedGroup[] }
    answer: ProposeResult
  }
  "GET /api/v1/code-assistant/sessions/{sessionId}/groups/{serverGroupId}/consistency-check": {
    answer: ProposalCheck & { readonly ok: true }
  }
  "POST /api/v1/code-assistant/sessions/{sessionId}/groups/{serverGroupId}/apply": {
    /** The summary becomes the label in the history. Lines are told of the groups `shownWith` it, too. */
    body: { summary?: string; shownWith?: readonly string[] }
    answer: ApplyResult
  }
  "POST /api/v1/code-assistant/sessions/{sessionId}/usage": { body: ProviderCallUsage; answer: Done }
  /** The provider's own answer to its own request body, for organisations that pay for it. */
  "POST /api/v1/code-assistant/sessions/{sessionId}/provider-call": {
    body: { request: object }
    answer: Blob
  }
  /** The same as the provider's own events; one named "proxy_error" is an `AssistantRefusal` with a `status`. */
  "POST /api/v1/code-assistant/sessions/{sessionId}/provider-call/stream": {
    body: { request: object }
    answer: Blob
  }
  "GET /api/v1/code-assistant/projects/{shared}/recovery": { answer: RecoveryState }
  "POST /api/v1/code-assistant/projects/{shared}/recovery/restore": { answer: Done }
  "POST /api/v1/code-assistant/projects/{shared}/recovery/clear": { answer: Done }
}

export type AssistantProviderId = "claude" | "openai" | "gemini"

/** Managed: the organisation pays, and calls go through the server. */
export type ProviderConfig =
  | { readonly managed: false }
  | { readonly managed: true; readonly provider: AssistantProviderId; readonly model: string }

/** Proposals are made in a "local-edit" only. */
export type AskAiMode = "ask" | "local-edit" | "project-findings"

export interface AssistantSessionRequest {
  /** An ontology's id. */
  readonly projectId: string
  /** A file's name; may be empty. */
  readonly documentPath: string
  readonly actionType: AskAiMode
  /** The JSON text of an `ActionContext`. */
  readonly actionContext: string
  readonly provider: string
  readonly model: string
  readonly tokenBudget: number
  readonly retrievalAttempts: number
  readonly draft?: boolean
}

export interface ActionContext {
  /** Lines count from 0. */
  readonly selection?: { readonly format: string; readonly startLine: number; readonly endLine: number }
}

/** What some tools need. */
export type AssistantPlugin = "swrl" | "fuzzy"

export interface AssistantSession {
  readonly sessionId: string
  /** Whose tools are answered. */
  readonly plugins: readonly AssistantPlugin[]
  readonly snapshot: { readonly revision: number; readonly documentPath: string }
}

export type ContextKind = "definitions" | "references" | "diagnostics" | "guidance"

/** An identifier's or statement's value is an IRI or prefixed name, a range's is "turtle:100-50". */
export interface ContextTarget {
  readonly type: "identifier" | "range" | "statement"
  readonly value: string
}

/** The result goes to the model as it is. */
export interface ToolAnswer<Result> {
  readonly ok: true
  readonly result: Result
  readonly provenance: {
    readonly revision: number
    readonly retrievalAttemptsRemaining: number
    readonly tokenBudgetRemaining: number
  }
}

/** A long result is cut, and says how much there is. */
interface Shortened {
  readonly note?: string
}

/** What "project-findings" read of the project's other files, too. */
interface OfProject {
  /** The names of those that cannot be read now. */
  readonly unreadFiles?: readonly string[]
}

export interface FoundContext extends Shortened, OfProject {
  readonly items: readonly {
    readonly target: string
    readonly text: string
    /** Where the text stands: "{startLine}-{lineCount}", lines counting from 0. */
    readonly format?: string
    readonly range?: string
  }[]
  readonly notFound: readonly string[]
}

export interface FoundRows extends Shortened, OfProject {
  readonly columns: readonly string[]
  readonly rows: readonly (readonly string[])[]
  readonly truncated: boolean
}

/** Either lines of a text that take others' places, or one change with all that it takes. */
export type RequestedGroup =
  | { readonly clientGroupId: string; readonly edits: readonly ProposedEdit[] }
  | { readonly clientGroupId: string; readonly operation: ProposedOperation }

export interface ProposedEdit {
  /** The name of a format. */
  readonly targetPath: string
  /** Lines count from 0; without any, the new text is inserted before the first. */
  readonly range: { readonly startLine: number; readonly lineCount: number }
  readonly originalText: string
  readonly newText: string
}

/** The two other kinds need plugins that no ontology has: always refused. */
type ProposedOperation =
  | {
      readonly type: "rename_identifier"
      readonly targetPath: string
      readonly targetIdentifier: string
      readonly replacementIdentifier: string
    }
  | {
      readonly type: "add_inferred_axioms"
      readonly targetPath: string
      readonly axioms: readonly object[]
    }
  | {
      readonly type: "add_fuzzy_membership"
      readonly targetPath: string
      readonly memberships: readonly object[]
    }

/** One group for each that was requested, in the same order. */
export interface ProposeResult {
  readonly groups: readonly ProposalGroup[]
}

export interface ProposalGroup {
  /** Also names the change set in the history, once the group is applied. */
  readonly serverGroupId: string
  readonly clientGroupId: string
  readonly diff: readonly ProposalDifference[]
  /** What people call the entities in it, by their names as they are written there. */
  readonly labels?: Readonly<Record<string, string>>
  readonly validation: { readonly passed: boolean; readonly checks: readonly ProposalCheck[] }
}

export interface ProposalDifference {
  /** The name of a format. */
  readonly targetPath: string
  readonly startLine: number
  readonly lineCount: number
  readonly before: string
  readonly after: string
}

export interface ProposalCheck {
  readonly name: ProposalCheckName
  readonly passed: boolean
  /** Still under way: ask for it later. */
  readonly status?: "pending"
  readonly detail?: string
}

/** The last two never fail: they tell where the server has moved an insertion to. */
export type ProposalCheckName =
  | "has_edits"
  | "single_target_path"
  | "range_well_formed"
  | "no_intra_group_overlap"
  | "size_limits"
  | "original_text_matches_live"
  | "syntax_valid"
  | "references_resolve"
  | "no_conflicting_declaration"
  | "complete_reference_coverage"
  | "rename_occurrences_complete"
  | "consistency_preserved"
  | "insertion_moved_to_statement_boundary"
  | "insertion_moved_past_sibling_edit"

export interface ApplyResult {
  /** What differs since; missing when the group was applied before. */
  readonly change?: AppliedChange
  /** The lines that the group has brought, and those shown with it, in the format that the source view shows. */
  readonly appliedRanges: readonly {
    readonly format: string
    readonly startLine: number
    readonly lineCount: number
  }[]
  /** The other groups of the proposal; a stale one can no longer be applied. */
  readonly remappedPendingGroups: readonly { readonly serverGroupId: string; readonly stale: boolean }[]
}

export interface ProviderCallUsage {
  readonly provider: string
  readonly model: string
  readonly latencyMs: number
  readonly inputTokens?: number
  readonly outputTokens?: number
  readonly cacheReadTokens?: number
  readonly cacheWriteTokens?: number
}

/** A locked ontology was damaged on disk: it holds what could be read, until somebody has looked at it. */
export interface RecoveryState {
  readonly locked: boolean
  readonly reason?: string
  readonly lockedAt?: string
  readonly operationId?: string
  /** There is a state from before the damage to go back to. */
  readonly canRestore: boolean
}

export type AssistantErrorCode =
  | "FORBIDDEN"
  | "SESSION_NOT_FOUND"
  | "PROPOSAL_NOT_FOUND"
  | "REVISION_STALE"
  | "STALE_GROUP"
  | "CONFLICT"
  | "PROPOSALS_NOT_ALLOWED"
  | "IDEMPOTENCY_KEY_REUSED"
  | "BUDGET_EXHAUSTED"
  | "PLUGIN_NOT_INSTALLED"
  | "VALIDATION_FAILED"
  | "PROJECT_RECOVERY_LOCKED"
  | "PROVIDER_REFUSED"

/** The texts are under 180 characters, and the same. */
export interface AssistantRefusal {
  /** Missing where any other request would be refused alike, such as one of somebody who has signed out. */
  readonly errorCode?: AssistantErrorCode
  readonly message: string
  readonly error: string
  /** What the asker may do instead, with "FORBIDDEN". */
  readonly viewOnly?: boolean
  readonly draftAllowed?: boolean
}
