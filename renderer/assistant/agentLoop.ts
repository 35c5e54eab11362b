/*
 * Carries a question through a bounded exchange between a model and the tools of a server session.
 * The provider configuration is loaded first, since the session and the conversation both depend
 * on it; then each step calls the model once. An answer ends the loop, while tool calls lead to a
 * `StepEnd`: either results, from which the next conversation is made, or an outcome. Retry counts
 * and the records of usage and context are shared by the steps and changed in place. Refusals and
 * exhausted limits come back as a `stopped` outcome, whereas an abort is thrown.
 */
import type {
  AskAiMode,
  AssistantSession,
  ProposeResult,
  ProviderCallUsage,
  ProviderConfig,
} from "../../protocol/routes/assistant.ts"
import { readField, readText, readTexts } from "../core/readField.ts"
import { compactHistory } from "./compaction.ts"
import { buildAskAiSystemPrompt } from "./modes.ts"
import type { AgentStageEvent, ToolBudget } from "./progress.ts"
import { callProvider } from "./providerCall.ts"
import { loadProviderConfig } from "./providerConfig.ts"
import type { HistoryTurn, ProviderConversation, ToolCall, ToolCallResult } from "./providers/Provider.ts"
import { ASSISTANT_PROVIDERS } from "./providers/providers.ts"
import {
  abortableDelay,
  createAssistantSession,
  isTerminalAssistantCode,
  reportAssistantUsage,
} from "./serverRequests.ts"
import { getAssistantModel, getAssistantProvider, retrievalAttempts, sessionTokenBudget } from "./settings.ts"
import {
  buildToolProvenance,
  dispatchTool,
  invalidArguments,
  isProposalTool,
  type ToolResult,
  toolsIn,
} from "./tools.ts"

/** Takes a question from the user's words to an answer or a proposal. */

const maxSteps = configuredLimit("ASSISTANT_MAX_LOOP_ITERATIONS", 12)
/**
 * Read once when the module loads, like the limit above, so a later change of the configuration
 * has no effect.
 */
const maxCallsPerTurn = configuredLimit("ASSISTANT_MAX_CALLS_PER_TURN", 8)
/** Between the starts of tools that run side by side. */
const TOOL_CALL_STAGGER_MS = 150

function configuredLimit(name: string, usual: number): number {
  // A missing entry becomes the text "undefined" and then `NaN`, which fails the comparison and
  // gives the usual limit, as do 0 and negative numbers. "20" gives 20, and "2.9" gives 2.
  const limit = Number.parseInt(String(window.__KELVARIN_CONFIG__?.[name]), 10)
  return limit > 0 ? limit : usual
}

export interface AskAiRunRequest {
  readonly projectId: string
  readonly documentPath?: string | undefined
  readonly action: AskAiMode
  readonly actionContext: string
  /** What the user wrote, with what they have selected. */
  readonly loopText: string
  readonly history: readonly HistoryTurn[]
  /** The user works in a draft of the ontology. */
  readonly draft: boolean
  readonly signal: AbortSignal
  readonly onStage: (event: AgentStageEvent) => void
  /** Called with all that the model has written in the present step. */
  readonly onDraft: (text: string) => void
}

export interface AskAiRunResult {
  readonly outcome: AgentOutcome
  readonly sessionId: string
  /**
   * In the order in which the model asked. Refused calls and proposals are not recorded by the
   * loop.
   */
  readonly contextUsed: readonly ContextUseRecord[]
  readonly usage: readonly ProviderCallUsage[]
}

type AgentOutcome =
  | { readonly kind: "answer"; readonly text: string }
  | { readonly kind: "propose"; readonly result: ProposeResult; readonly explanation?: string | undefined }
  | {
      readonly kind: "stopped"
      readonly reason: string
      /**
       * Missing when the step limit ended the question, as no tool result stands behind that.
       */
      readonly errorCode?: string | undefined
      readonly retryAfterSeconds?: number | undefined
      /** What the user may do instead of what was refused. */
      readonly viewOnly?: boolean | undefined
      readonly draftAllowed?: boolean | undefined
    }

/** A tool that the model has used, for whoever wants to see what an answer rests on. */
export interface ContextUseRecord {
  readonly tool: string
  readonly args: unknown
  readonly result: unknown
  readonly isError: boolean
}

/** Throws what keeps a question from being answered at all, and when the signal ends it. */
export async function runAskAiRequest(request: AskAiRunRequest): Promise<AskAiRunResult> {
  const { projectId, documentPath = "", action, actionContext, draft, signal } = request
  const providerConfig = await loadProviderConfig()
  // Loading the configuration takes no signal, so a question cancelled meanwhile is caught here,
  // before a session is created for it.
  signal.throwIfAborted()
  const session = await createAssistantSession(
    {
      projectId,
      documentPath,
      actionType: action,
      actionContext,
      provider: providerConfig.managed ? providerConfig.provider : getAssistantProvider(),
      model: providerConfig.managed ? providerConfig.model : getAssistantModel(),
      tokenBudget: sessionTokenBudget.get(),
      retrievalAttempts: retrievalAttempts.get(),
      ...(draft && { draft }),
    },
    signal,
  )
  // Filled in place by the loop. They reach the caller with the result, so a question that throws
  // gives neither of them.
  const contextUsed: ContextUseRecord[] = []
  const usage: ProviderCallUsage[] = []
  const outcome = await runAgentLoop({ ...request, session, providerConfig, contextUsed, usage })
  return { outcome, sessionId: session.sessionId, contextUsed, usage }
}

interface AssistantRunContext extends AskAiRunRequest {
  readonly session: AssistantSession
  readonly providerConfig: ProviderConfig
  /** Both grow while it runs. */
  readonly contextUsed: ContextUseRecord[]
  readonly usage: ProviderCallUsage[]
}

/** One call to the model with the tools that it asks for. */
interface AgentStepContext {
  readonly run: AssistantRunContext
  /**
   * Counts from 1 and goes into the provenance of each tool result.
   */
  readonly number: number
  /** What the model may still get wrong; shared by all steps. */
  readonly allowance: RetryAllowance
  /**
   * Adds the step number and the limit, so callers name just the stage and its details.
   */
  emit(event: Omit<AgentStageEvent, "step" | "maxSteps">): void
}

interface RetryAllowance {
  /**
   * Both counts start at 1, are used up separately and are not refilled within a question.
   */
  argumentRetries: number
  proposalValidationRetries: number
  /** What the model wrote beside the proposal whose arguments were refused. */
  firstExplanation: string | undefined
}

/** What the model is told next, or how the question ends. */
type StepEnd = { readonly results: readonly ToolCallResult[] } | { readonly outcome: AgentOutcome }

async function runAgentLoop(run: AssistantRunContext): Promise<AgentOutcome> {
  const { session, providerConfig, signal, onStage, onDraft } = run
  const { sessionId } = session
  const managed = providerConfig.managed ? { sessionId, model: providerConfig.model } : undefined
  // Made outside the loop on purpose: made anew for each step, it would let a model repeat the
  // same mistake until the steps run out.
  const allowance: RetryAllowance = {
    argumentRetries: 1,
    proposalValidationRetries: 1,
    firstExplanation: undefined,
  }
  // The same list goes into the prompt and into each call, so the model is told of the tools it is
  // given.
  const tools = toolsIn(session)
  let conversation = buildProviderConversation(
    run,
    buildAskAiSystemPrompt(run.action, tools, run.documentPath),
  )

  // With a limit of 12 the steps are 1 to 12. Tools asked for in the last one still run, but their
  // results lead to no further call.
  for (let number = 1; number <= maxSteps; number++) {
    const emit: AgentStepContext["emit"] = event => onStage({ ...event, step: number, maxSteps: maxSteps })
    // Clears the text of the step before, which would otherwise stand there until the model writes
    // again.
    onDraft("")
    emit({ stage: "calling-provider" })
    const { turn, usage, advance } = await callProvider(conversation, {
      tools,
      signal,
      managed,
      onRetry: (status, attempt, attempts) =>
        emit({
          stage: "calling-provider",
          detail: `Provider busy (HTTP ${status}) — retrying ${attempt}/${attempts}...`,
        }),
      onText: onDraft,
    })
    // Noted before the turn is looked at, so the call that brings the answer or ends the question
    // counts too.
    run.usage.push(usage)
    reportAssistantUsage(sessionId, usage)
    // An answering turn already has the shape of an outcome and is returned as it is.
    if (turn.kind === "answer") {
      emit({ stage: "answer" })
      return turn
    }
    const end = await planToolTurn({ run, number, allowance, emit }, turn.calls, turn.text)
    if ("outcome" in end) return end.outcome
    // The provider's own `advance` makes the next conversation, since the messages in it are in
    // that provider's form.
    conversation = advance(end.results)
  }
  onStage({ stage: "stopped", detail: "max iterations", step: maxSteps, maxSteps: maxSteps })
  const reason =
    "The assistant took too many steps without reaching an answer or a proposal. Try a narrower request."
  return { kind: "stopped", reason }
}

function buildProviderConversation(
  { providerConfig, history, loopText }: AssistantRunContext,
  systemPrompt: string,
): ProviderConversation {
  const provider = providerConfig.managed ? providerConfig.provider : getAssistantProvider()
  const { begin } = ASSISTANT_PROVIDERS[provider]
  // Compacted first and mended afterwards, so that halves left by the shortening go too.
  const turns = compactHistory(history).map(({ role, text }) => ({ role, text: withoutHalves(text) }))
  return { provider, systemPrompt, nativeMessages: begin(systemPrompt, turns, withoutHalves(loopText)) }
}

/** Where a text was cut to length, half a character may be left. Providers refuse the whole request for it. */
function withoutHalves(text: string): string {
  // With the `u` flag a whole pair is read as one character and doesn't match; a half standing
  // alone does. "🍷" stays, its first half by itself is removed.
  return text.replace(/\p{Surrogate}/gu, "")
}

/**
 * Proposals are checked before the number of calls: nine calls with a proposal among them are
 * refused for the mixture, not for being nine.
 */
async function planToolTurn(
  step: AgentStepContext,
  calls: readonly ToolCall[],
  explanation: string | undefined,
): Promise<StepEnd> {
  // Each name once: two calls of `propose_edit` give "propose_edit". Without a proposal the text
  // is empty and counts as false below.
  const proposals = [...new Set(calls.map(({ name }) => name).filter(isProposalTool))].join(" and ")
  const [call] = calls
  if (proposals && call && calls.length === 1) return runProposalCall(step, call, explanation)
  if (proposals) {
    // The stage says `stopped`, yet the question goes on: the refusal goes to the model as
    // results, and the next step follows.
    step.emit({ stage: "stopped", detail: `${proposals} mixed with other calls` })
    return refuseAll(
      step,
      calls,
      `${proposals} must be the only tool call in a turn. Call it alone once you're ready to propose changes.`,
    )
  }
  if (calls.length > maxCallsPerTurn) {
    step.emit({ stage: "stopped", detail: `too many tool calls in one turn (${calls.length})` })
    return refuseAll(
      step,
      calls,
      `Too many tool calls in one turn (${calls.length}). Call at most ${maxCallsPerTurn} tools per turn.`,
    )
  }
  return runParallelToolCalls(step, calls)
}

/** Runs none of the calls, and tells the model why. */
function refuseAll(step: AgentStepContext, calls: readonly ToolCall[], error: string): StepEnd {
  // One result for each call, in the same order, so no call is left without a reply. The refusal
  // costs a step but none of the retries.
  return { results: calls.map(call => resultFor(step, call, { result: { error }, isError: true })) }
}

function resultFor(
  { run, number }: AgentStepContext,
  call: ToolCall,
  toolResult: ToolResult,
): ToolCallResult {
  const { toolCallId, name, args } = call
  const { result, isError, revision } = toolResult
  const provenance = buildToolProvenance(run.session, name, args, revision, number)
  return { toolCallId, name, result, isError, provenance }
}

async function runParallelToolCalls(step: AgentStepContext, calls: readonly ToolCall[]): Promise<StepEnd> {
  const { run, emit } = step
  const detail = calls.map(({ name }) => name).join(", ")
  emit({ stage: "calling-tool", detail })
  // Results keep the order of the calls, whichever finishes first; the code below pairs them by
  // index. If one call throws, the whole turn does, and nothing of it is recorded.
  const results = await Promise.all(
    calls.map(async ({ name, args }, index) => {
      // The first call starts at once, the second after 150 ms, the eighth after 1050 ms, whether
      // or not earlier ones have finished.
      await abortableDelay(index * TOOL_CALL_STAGGER_MS, run.signal)
      return dispatchTool(name, args, run)
    }),
  )
  emit({ stage: "tool-result", detail, budget: lowestBudget(results) })
  // Recorded before the check for a terminal error, so a question that is stopped still shows what
  // its tools returned.
  for (const [index, { name: tool, args }] of calls.entries()) {
    const { result, isError } = results[index]!
    run.contextUsed.push({ tool, args, result, isError })
  }
  // The first such error in the order of the calls decides; the other results of the turn are not
  // sent to the model.
  const terminal = results.find(({ errorCode }) => isTerminalAssistantCode(errorCode))
  if (terminal) {
    emit({ stage: "stopped", detail: terminal.errorCode ?? "" })
    return { outcome: stopped(terminal, terminal.errorMessage ?? describeToolFailure(terminal.result)) }
  }
  return { results: calls.map((call, index) => resultFor(step, call, results[index]!)) }
}

function stopped(result: ToolResult, reason: string): AgentOutcome {
  const { errorCode, retryAfterSeconds, viewOnly, draftAllowed } = result
  return { kind: "stopped", reason, errorCode, retryAfterSeconds, viewOnly, draftAllowed }
}

function lowestBudget(results: readonly ToolResult[]): ToolBudget | undefined {
  // Results without a budget drop out. The two minimums are taken separately: 5 attempts with 900
  // tokens and 4 with 950 give 4 and 900.
  const budgets = results.flatMap(({ budget }) => budget ?? [])
  // `Math.min` of nothing would be `Infinity`.
  if (budgets.length === 0) return undefined
  return {
    retrievalAttemptsRemaining: Math.min(...budgets.map(budget => budget.retrievalAttemptsRemaining)),
    tokenBudgetRemaining: Math.min(...budgets.map(budget => budget.tokenBudgetRemaining)),
  }
}

/**
 * Prefers `message`, then `error` with its details, as in "Invalid arguments: $.groups[0].edits:
 * missing required field". Blank texts count as missing.
 */
function describeToolFailure(result: unknown): string {
  const message = readText(result, "message")
  const error = readText(result, "error")
  const details = readTexts(result, "details") ?? []
  if (message?.trim()) return message
  if (!error?.trim()) return "unknown reason"
  return details.length > 0 ? `${error}: ${details.join("; ")}` : error
}

async function runProposalCall(
  step: AgentStepContext,
  call: ToolCall,
  explanation: string | undefined,
): Promise<StepEnd> {
  const { run, allowance, emit } = step
  emit({ stage: "calling-tool", detail: call.name })
  const result = await dispatchTool(call.name, call.args, run)
  // The signal may have fired while the tool ran; without this check a cancelled question could
  // still end in a proposal.
  run.signal.throwIfAborted()
  if (readField(result.result, "error") === invalidArguments && allowance.argumentRetries > 0) {
    allowance.argumentRetries--
    // Kept because the mended call may come with other words, or none; the proposal is shown with
    // these.
    allowance.firstExplanation = explanation
    return { results: [resultFor(step, call, result)] }
  }
  // The count is 0 only after a refusal, so the first words also hold for a proposal sent again
  // after failed checks. If there were none then, later words don't take their place.
  const wasRetried = allowance.argumentRetries === 0
  return checkProposalValidation(step, call, result, wasRetried ? allowance.firstExplanation : explanation)
}

function checkProposalValidation(
  step: AgentStepContext,
  call: ToolCall,
  toolResult: ToolResult,
  explanation: string | undefined,
): StepEnd {
  const { allowance, emit } = step
  const { proposeResult: result, errorCode } = toolResult
  // A call that reports success but brings no proposal is treated as a failure too.
  if (toolResult.isError || !result) {
    const message = toolResult.errorMessage ?? describeToolFailure(toolResult.result)
    emit({ stage: "stopped", detail: `${call.name} failed` })
    // A terminal error speaks for itself; any other message is introduced as a problem with the
    // edit.
    const reason = isTerminalAssistantCode(errorCode)
      ? message
      : `The proposed edit couldn't be prepared for review: ${message}`
    return { outcome: stopped(toolResult, reason) }
  }
  // The model is told of failed groups and their failed checks alone, each under the id by which
  // it can be matched.
  const groups = result.groups
    .filter(({ validation }) => !validation.passed)
    .map(({ clientGroupId, validation }) => ({
      clientGroupId,
      failedChecks: validation.checks
        .filter(({ passed }) => !passed)
        .map(({ name, detail }) => ({ name, detail })),
    }))
  // Once the retry is used up, a proposal that still fails its checks is handed over, with the
  // failures left in its groups.
  if (groups.length > 0 && allowance.proposalValidationRetries > 0) {
    allowance.proposalValidationRetries--
    const message =
      "Fix these edit groups and call propose again — include every occurrence this would leave dangling, or explicitly say it should stay."
    const failure = { result: { error: "validation_failed", groups, message }, isError: true }
    return { results: [resultFor(step, call, failure)] }
  }
  emit({ stage: "propose" })
  return { outcome: { kind: "propose", result, explanation } }
}
