/*
 * Lists the actions that a question can have and builds the system prompt for one of them. The
 * prompt is put together from rule lists, and a rule that names a tool is left out unless that
 * tool was passed in. Editing rules go only into the prompt for local edits; the other actions get
 * a sentence saying that proposals are rejected.
 */
import { type LucideIcon, MessageCircleQuestion, PencilLine, Telescope } from "lucide-react"
import type { AskAiMode } from "../../protocol/routes/assistant.ts"

/** What the user can ask for, in the order in which it is offered. */
export const askAiModes: readonly {
  readonly id: AskAiMode
  readonly label: string
  readonly icon: LucideIcon
}[] = [
  { id: "ask", label: "Ask", icon: MessageCircleQuestion },
  { id: "local-edit", label: "Local edit", icon: PencilLine },
  { id: "project-findings", label: "Project findings", icon: Telescope },
]

/** A rule, and the tool that it is about when not every question has that. */
type Rule = readonly [text: string, tool?: string]

/**
 * Sent for "local-edit" only. A rule without a second element stays in whatever tools there are.
 */
const editRules: readonly Rule[] = [
  [
    'To get an entity\'s exact text and range, call read_context with a target of kind "statement", then propose_edit with the edits grouped.',
  ],
  ["To rename an identifier, use propose_rename rather than editing each occurrence."],
  [
    "Before deleting an identifier, look up its references with read_context, so that the removal covers every occurrence.",
  ],
  [
    'Insert new statements only between complete statements (after a line that ends in " ."), never inside one.',
  ],
  ["add_inferred_axioms writes back the results of run_swrl_rule as new facts.", "add_inferred_axioms"],
  [
    "add_fuzzy_membership adds a new membership degree (between 0 and 1, with full IRIs) only when that pair doesn't exist yet.",
    "add_fuzzy_membership",
  ],
  ["Never claim that an edit was applied: applying is a separate step that a person approves."],
]

/**
 * Sent for each action, as checking consistency and running rules don't depend on the edit mode.
 */
const orderRules: readonly Rule[] = [
  [
    "For consistency, call check_consistency first (it is cheap), and explain_inconsistency only when the answer is false.",
  ],
  [
    `For SWRL, add_swrl_rule validates and creates a rule and run_swrl_rule executes the rules (slow); these are not the fuzzy plugin's "rules".`,
    "add_swrl_rule",
  ],
  ["run_fuzzy_query answers memberOf(...) questions and takes class short names.", "run_fuzzy_query"],
]

/** `tools` are those that the question can use. */
export function buildAskAiSystemPrompt(
  action: AskAiMode,
  tools: readonly { readonly name: string; readonly isProposal: boolean }[],
  documentPath?: string,
): string {
  // With "food.ttl" the prompt says "the current document (food.ttl) unless"; without a path this
  // is empty and the sentence still reads well.
  const path = documentPath ? ` (${documentPath})` : ""
  // Drops rules about absent tools, so the prompt doesn't steer the model to a call it can't make.
  // With just read_context and run_sparql, orderRules shrinks to its first rule.
  const rules = (all: readonly Rule[]) =>
    all
      .filter(([, needed]) => !needed || tools.some(({ name }) => name === needed))
      .map(([text]) => text)
      .join(" ")
  const proposals = listed(tools.filter(({ isProposal }) => isProposal))
  return [
    `You are an ontology-editing assistant with ${tools.length} tools: ${listed(tools)}.`,
    action === "project-findings"
      ? "The user's question may require looking beyond the current document, across the project. read_context and run_sparql read the project's other files as well."
      : `Stay scoped to the current document${path} unless the user's request clearly needs more.`,
    action === "local-edit"
      ? rules(editRules)
      : `This session can't propose or apply edits — ${proposals} will always be rejected. Answer directly; if they want a change, say to switch to Local edit mode.`,
    rules(orderRules),
    "Ground every claim in a real tool result, or say you don't know.",
  ].join("\n")
}

function listed(tools: readonly { readonly name: string }[]): string {
  // Only the last comma becomes "and": three names give "a, b and c", two give "a and b", and a
  // single name stays as it is. The pattern relies on names that contain no comma.
  return tools
    .map(({ name }) => name)
    .join(", ")
    .replace(/, (?=[^,]*$)/, " and ")
}
