/** How far a question has come. */
export interface AgentStageEvent {
  readonly stage: "calling-provider" | "calling-tool" | "tool-result" | "propose" | "answer" | "stopped"
  readonly detail?: string
  readonly budget?: ToolBudget | undefined
  readonly step: number
  readonly maxSteps: number
}

/** What a question may still read. */
export interface ToolBudget {
  readonly retrievalAttemptsRemaining: number
  readonly tokenBudgetRemaining: number
}

/**
 * Keyed by tool name. A tool that is missing here still gets a line, made of "Running" and its
 * name.
 */
const TOOL_PROGRESS_PHRASES: Readonly<Record<string, string>> = {
  check_consistency: "Checking whether the ontology is consistent",
  explain_inconsistency: "Figuring out what's causing the inconsistency",
  add_swrl_rule: "Adding the SWRL rule",
  run_swrl_rule: "Running the SWRL rules",
  run_fuzzy_query: "Running the fuzzy membership query",
  add_inferred_axioms: "Preparing the inferred facts for review",
  add_fuzzy_membership: "Preparing the fuzzy membership for review",
}

/** The line under a running question; empty at its end. */
export function askAiProgressText({ stage, detail, step, maxSteps }: AgentStageEvent): string {
  const text = stageText(stage, detail)
  // An empty text is returned as it is, so no bare "Step 3 of 8 · " is left standing. With step 2,
  // maxSteps 8, "calling-tool" and "run_swrl_rule" it reads "Step 2 of 8 · Running the SWRL
  // rules...".
  return text && `Step ${step} of ${maxSteps} · ${text}`
}

function stageText(stage: AgentStageEvent["stage"], detail = ""): string {
  switch (stage) {
    case "calling-provider":
      return detail || "Thinking..."
    case "calling-tool":
      // Object.hasOwn keeps a tool name such as "constructor" from finding a member that plain
      // objects inherit.
      return `${Object.hasOwn(TOOL_PROGRESS_PHRASES, detail) ? TOOL_PROGRESS_PHRASES[detail] : `Running ${detail}`}...`
    case "tool-result":
      return `Got a result from ${detail}`
    case "propose":
      return "Preparing changes for review..."
    // "answer" and "stopped" end here, and the empty text makes the whole line empty.
    default:
      return ""
  }
}
