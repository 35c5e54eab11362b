/*
 * Shows the help dialog of the assistant: fixed instructions, example requests grouped into cards,
 * the limits and a list of error codes. The cards and the error list are plain tables that the
 * dialog maps to markup, so most wording can change without touching the JSX. Tool names and codes
 * are written out by hand here and have to be kept in step with the assistant's real ones. The
 * limits are the exception: their ranges come from the settings module.
 */
import { BookOpen } from "lucide-react"
import type { ReactNode } from "react"
import { Badge } from "../../ui/Badge.tsx"
import { Button } from "../../ui/Button.tsx"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { retrievalAttempts, sessionTokenBudget } from "../settings.ts"

/**
 * Each code is shown as it stands, so that users can match it with what they saw, and doubles as
 * the React key, so it must occur only once. The codes are untyped strings: renaming one elsewhere
 * causes no type error here. The meaning is set in plain type and the action follows it in
 * italics, so both should be whole sentences.
 */
const ASSISTANT_ERROR_GUIDE = [
  {
    code: "BUDGET_EXHAUSTED",
    meaning: "This message used up its token or retrieval-attempt budget.",
    action: "Raise the limit in Settings, or split the question into smaller ones.",
  },
  {
    code: "RATE_LIMITED",
    meaning: "Too many tool calls are running for your account at once.",
    action: "Wait a few seconds and retry — this clears on its own.",
  },
  {
    code: "REVISION_STALE",
    meaning: "The document changed after the assistant pinned its snapshot.",
    action: "Start a new message; it'll pin a fresh snapshot automatically.",
  },
  {
    code: "PLUGIN_NOT_INSTALLED",
    meaning: "A SWRL rule was requested, but the SWRL plugin isn't installed.",
    action: "Install it from the Extensions panel, then ask again.",
  },
]

/**
 * One topic in "What you can ask", with the tools behind it and requests to try.
 */
interface GuideCard {
  /**
   * Also the React key of the card, so two cards can't share a title.
   */
  readonly title: string
  /**
   * Shown as badges in this order and keyed by name, so a tool may appear once per card but in
   * several cards.
   */
  readonly tools: readonly string[]
  /**
   * The dialog puts the quotation marks around each request, so the text has none of its own at
   * the ends. Requests are keys too and must differ within a card.
   */
  readonly requests: readonly string[]
  /**
   * Printed straight after "Review required —", which is why these texts start in lower case. A
   * card without it gets no such paragraph.
   */
  readonly review?: string
}

/**
 * Cards appear in this order. Within the SWRL and fuzzy cards the requests build on one another: a
 * rule is added, then run, then its results are kept; and ex:Anna gets degrees 0.8 and 0.6 in the
 * two classes that the last fuzzy request asks about, both above its limit of 0.5.
 */
const cards: readonly GuideCard[] = [
  {
    title: "Understand the ontology",
    tools: ["read_context", "run_sparql"],
    requests: [
      "Explain what this file models",
      "List the classes and properties that ex:Person uses",
      "List every class with its parent class",
      "Does this document have parse errors or warnings?",
    ],
  },
  {
    title: "Edit the document",
    tools: ["propose_edit", "propose_rename"],
    requests: [
      "Add a class ex:SparklingWine as a subclass of ex:Wine",
      "Rename ex:Persn to ex:Person everywhere in this document",
    ],
    review:
      "every proposed edit shows a diff in this panel, and nothing touches the file until you click Apply.",
  },
  {
    title: "Check consistency & reasoning",
    tools: ["check_consistency", "explain_inconsistency"],
    requests: [
      "Is this ontology logically consistent?",
      "Why is it inconsistent? Show me the conflicting axioms",
    ],
  },
  {
    title: "SWRL rules",
    tools: ["add_swrl_rule", "run_swrl_rule", "add_inferred_axioms"],
    requests: [
      "Add a rule: a parent's parent is a grandparent (ex:hasParent, ex:hasGrandparent)",
      "Run the rules and show what is inferred",
      "Add the inferred facts to the ontology as statements",
    ],
    review:
      "needs the SWRL plugin. Adding the rule, running it and keeping its results are three separate steps.",
  },
  {
    title: "Fuzzy logic",
    tools: ["add_fuzzy_membership", "run_fuzzy_query"],
    requests: [
      "Make ex:Anna a member of ex:Diabetic with degree 0.8",
      "Make ex:Anna a member of ex:Smoker with degree 0.6",
      "Find the individuals that are both ex:Diabetic and ex:Smoker with a degree over 0.5",
    ],
    review:
      "new memberships are reviewed before they are written; querying is read-only. Only new memberships can be added: change an existing one by hand in the Fuzzy tab.",
  },
]

/**
 * The locale is fixed because the text around it is English; the user's own could group digits
 * differently. A range from 1000 to 50000 becomes "1,000–50,000".
 */
const range = ({ min, max }: { readonly min: number; readonly max: number }) =>
  `${min.toLocaleString("en-US")}–${max.toLocaleString("en-US")}`

/** How to work with the assistant. */
export function AskAiGuideDialog({ onClose }: { readonly onClose: () => void }) {
  // The dialog holds no state: the frame and the footer button both call onClose, and whoever
  // renders it has to take it away. Its height is capped at 85% of the window because the content
  // is long. The figures in the sample pill are fixed text, not the user's remaining budget, while
  // the two ranges before it follow the settings.
  return (
    <DialogFrame
      title="Ask AI Guide"
      icon={<BookOpen />}
      width="large"
      className="max-h-[85vh]"
      onClose={onClose}
      footer={<Button onClick={onClose}>Close</Button>}
    >
      <p>
        The assistant reads your actual ontology before it answers, and writes nothing until you have reviewed
        and approved it.
      </p>
      <Section title="Getting started">
        <ol className="list-decimal pl-5">
          <li>Open the Ask AI panel while a document is open. It pins a snapshot of your project.</li>
          <li>Pick a provider (Gemini, Claude or OpenAI) and paste your API key.</li>
          <li>Pick an action and type your request in plain English.</li>
        </ol>
      </Section>
      <Section title="The three actions">
        <ul className="flex flex-col gap-1">
          <li>
            <b>Ask</b> answers questions about the open document. It is read-only.
          </li>
          <li>
            <b>Local edit</b> proposes a change scoped to the document, and writes nothing until you approve
            it.
          </li>
          <li>
            <b>Project findings</b> is like Ask, but grounded in the whole project.
          </li>
        </ul>
      </Section>
      <Section title="What you can ask">
        {cards.map(({ title, tools, requests, review }) => (
          <article key={title} className="rounded border border-line px-3 py-2">
            <h4 className="flex flex-wrap items-center gap-1.5 font-medium">
              {title}
              {tools.map(tool => (
                <Badge key={tool} className="font-mono">
                  {tool}
                </Badge>
              ))}
            </h4>
            <ul className="mt-1 text-muted">
              {requests.map(request => (
                <li key={request}>“{request}”</li>
              ))}
            </ul>
            {review && (
              <p className="mt-1 text-sm">
                <b>Review required —</b> {review}
              </p>
            )}
          </article>
        ))}
      </Section>
      <Section title="Settings & the live status pill">
        <p>
          The session budget ({range(sessionTokenBudget)} tokens) caps how much tool-result content one
          message can pull in. The retrieval attempts ({range(retrievalAttempts)} calls) cap how many tool
          calls one message can make. While the assistant works, a pill shows what is left:{" "}
          <Badge>5 calls left · 6,200 tokens left</Badge>
        </p>
      </Section>
      <Section title="If something goes wrong">
        {ASSISTANT_ERROR_GUIDE.map(({ code, meaning, action }) => (
          <div key={code} className="rounded border border-line px-3 py-2">
            <Badge className="font-mono">{code}</Badge>
            <p className="mt-1">
              {meaning} <em>{action}</em>
            </p>
          </div>
        ))}
      </Section>
    </DialogFrame>
  )
}

function Section({ title, children }: { readonly title: string; readonly children: ReactNode }) {
  // The heading is an h3 and the card titles inside a section are h4, so a change to one level
  // should keep the other below it.
  return (
    <section className="flex flex-col gap-2">
      <h3 className="text-lg font-semibold">{title}</h3>
      {children}
    </section>
  )
}
