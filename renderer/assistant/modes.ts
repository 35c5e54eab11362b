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

const editRules = [
  'To get an entity\'s exact text and range, call read_context with a target of kind "statement", then propose_edit with the edits grouped.',
  "To rename an identifier, use propose_rename rather than editing each occurrence.",
  "Before deleting an identifier, look up its references with read_context, so that the removal covers every occurrence.",
  'Insert new statements only between complete statements (after a line that ends in " ."), never inside one.',
  "add_inferred_axioms writes back the results of run_swrl_rule as new facts; add_fuzzy_membership adds a new membership degree (between 0 and 1, with full IRIs) only when that pair doesn't exist yet.",
  "Never claim that an edit was applied: applying is a separate step that a person approves.",
].join(" ")

const readingRules =
  "This session can't propose or apply edits — propose_edit, propose_rename, add_inferred_axioms and add_fuzzy_membership will always be rejected. Answer directly; if they want a change, say to switch to Local edit mode."

export function buildAskAiSystemPrompt(action: AskAiMode, documentPath?: string): string {
  const path = documentPath ? ` (${documentPath})` : ""
  return [
    "You are an ontology-editing assistant with eleven tools: read_context, run_sparql, propose_edit, propose_rename, check_consistency, explain_inconsistency, add_swrl_rule, run_swrl_rule, run_fuzzy_query, add_inferred_axioms and add_fuzzy_membership.",
    action === "project-findings"
      ? "The user's question may require looking beyond the current document, across the project."
      : `Stay scoped to the current document${path} unless the user's request clearly needs more.`,
    action === "local-edit" ? editRules : readingRules,
    `For consistency, call check_consistency first (it is cheap), and explain_inconsistency only when the answer is false. For SWRL, add_swrl_rule validates and creates a rule and run_swrl_rule executes the rules (slow); these are not the fuzzy plugin's "rules". run_fuzzy_query answers memberOf(...) questions and takes class short names.`,
    "Ground every claim in a real tool result, or say you don't know.",
  ].join("\n")
}
