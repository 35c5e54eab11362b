/*
 * Answers what a language model asks about an ontology. One request opens a session with a mode
 * and budgets. Each tool request then names that session and goes through tool, which finds the
 * question, opens the ontology or draft, charges the budget and wraps the result together with
 * what remains. Reading tools take in the project's other files in one of the modes, and reasoning
 * tools go through askReasoner, which waits for the reasoner and unpacks its answer.
 */
import type {
  ActionContext,
  AskAiMode,
  AssistantSession,
  ContextKind,
  ContextTarget,
  ToolAnswer,
} from "../../protocol/routes/assistant.ts"
import type { Consistency, InconsistencyReport } from "../../protocol/routes/reasoning.ts"
import { askSparql } from "../assistant/askSparql.ts"
import { formatNamed } from "../assistant/formatNamed.ts"
import { patiently } from "../assistant/patiently.ts"
import { keptFor, type Question } from "../assistant/Questions.ts"
import { Repeats } from "../assistant/Repeats.ts"
import { readContext } from "../assistant/readContext.ts"
import { assistantRefusal } from "../assistant/refusals.ts"
import { consistencyRecord } from "../entities/reasoningRecords.ts"
import type { Fields } from "../http/Fields.ts"
import type { RequestContext, Router } from "../http/Router.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { answered, contextOf, copyOf, keyOf, otherFilesOf, refuseDamaged } from "./askedByAssistant.ts"
import { answerOnly, type ReasoningQuestion } from "./askReasoner.ts"
import { explainInconsistency } from "./explanations.ts"

const session = "/api/v1/code-assistant/sessions/{sessionId}"
/**
 * Types do not exist at run time, so words from a request are looked up in these lists. An unknown
 * mode becomes “ask”, an unknown kind “definitions”.
 */
const modes: readonly AskAiMode[] = ["ask", "local-edit", "project-findings"]
const kinds: readonly ContextKind[] = ["definitions", "references", "diagnostics", "guidance"]
/** The model waits for the reasoner, and the page for the model. */
const patience = 10 * 60_000
/** Nothing that a model asks for changes anything. */
const reads = { reads: true }

interface Asked {
  readonly open: OpenOntology
  /** Of the ontology or draft. */
  readonly name: string
  readonly question: Question
  readonly signal: AbortSignal
}

/** Questions to an ontology that language models work on, and the tools by which they read it. */
export function assistantRoutes(router: Router, services: Services): void {
  const { questions, texts, sparql, underWay, ontologyImports, projects } = services
  // Answers are kept by user and request key, so a request sent again gets the same session and
  // not a second one with a fresh budget.
  const sessions = new Repeats<AssistantSession>(keptFor)

  router.on(
    "POST /api/v1/code-assistant/sessions",
    ({ body, user, request }) =>
      answered(() =>
        sessions.once(keyOf(user, request), async () => {
          const ontologyId = body.text("projectId")
          if (!projects.find(ontologyId))
            throw new Refusal("missing", "This ontology does not exist any more.")
          const isDraft = body.flag("draft", false)
          // This and the check for damage come before the question is made, so a failure leaves no
          // session behind.
          const { open } = await copyOf(services, { ontologyId, isDraft }, user)
          refuseDamaged(open)
          // Budgets are pressed into limits whatever the request says: 100 attempts become 30, and
          // 500 tokens become 2000.
          const question = questions.begin({
            ontologyId,
            userId: user.id,
            isDraft,
            mode: modes.find(mode => mode === body.text("actionType", "ask")) ?? "ask",
            selectedFormat: formatNamed(selectionIn(body)?.format ?? ""),
            attempts: within(body.number("retrievalAttempts", 8), 2, 30),
            tokens: within(body.number("tokenBudget", 8_000), 2_000, 50_000),
          })
          // Statements are found at once when the first tool asks for one.
          if (texts.shownFormat(open)) {
            const { textIn, format } = contextOf(services, question, open)
            // Not awaited, so the session is answered while the text is still being prepared. Both
            // outcomes are turned into nothing, so a failure here does not become an unhandled
            // rejection.
            underWay.add(
              textIn(format).then(
                () => {},
                () => {},
              ),
            )
          }
          return {
            sessionId: question.id,
            plugins: [],
            snapshot: { revision: open.sourceVersion, documentPath: body.text("documentPath", "") },
          }
        }),
      ),
    reads,
  )

  // The frame around the tools. The question is looked up by session and user, so nobody reaches
  // another person's session. The ontology is fetched for each call, not kept from the beginning,
  // and work runs inside spend so that its cost is counted.
  function tool<Result extends object>(
    { params, user, response }: Pick<RequestContext<"/{sessionId}">, "params" | "user" | "response">,
    work: (asked: Asked) => Promise<Result>,
  ): Promise<ToolAnswer<Result>> {
    return answered(async () => {
      const question = questions.find(params.sessionId, user.id)
      const copy = await copyOf(services, question, user)
      const gone = new AbortController()
      // When the page goes away early, this stops work that nobody waits for any more. The event
      // also comes after a finished answer, when nothing is left to stop.
      response.once("close", () => gone.abort())
      const result = await questions.spend(question, () => work({ question, ...copy, signal: gone.signal }))
      // The budgets are read after spend has ended, so they tell what is left after this call.
      return {
        ok: true,
        result,
        provenance: {
          revision: copy.open.sourceVersion,
          retrievalAttemptsRemaining: question.attempts,
          tokenBudgetRemaining: question.tokens,
        },
      }
    })
  }

  /** What else a question reads, when it is about the whole project. */
  async function filesBeside(question: Question, open: OpenOntology, user: User) {
    // Other modes get an empty list, so the callers need not ask for the mode themselves.
    if (question.mode !== "project-findings") return { otherFiles: [] }
    const { otherFiles, unreadFiles } = await otherFilesOf(services, question, user)
    // Imported files are dropped from the others because they are read along with the ontology
    // already. unreadFiles is present only when there are some, so callers can spread the rest
    // into their answer without adding an empty field.
    const imported = new Set(open.imports.map(({ ontology }) => ontology))
    return {
      otherFiles: otherFiles.filter(file => !imported.has(file.open.ontology)),
      ...(unreadFiles.length > 0 && { unreadFiles }),
    }
  }

  router.on(
    `POST ${session}/tools/read_context`,
    context =>
      tool(context, async ({ question, open }) => {
        // Comes before filesBeside, which compares the other files with open.imports.
        await ontologyImports.of(open)
        const kind = kinds.find(known => known === context.body.text("kind", "definitions")) ?? "definitions"
        const targets = context.body.records("targets").map(targetIn)
        const { otherFiles, ...unread } = await filesBeside(question, open, context.user)
        return {
          ...(await readContext({ ...contextOf(services, question, open), otherFiles }, targets, kind)),
          ...unread,
        }
      }),
    reads,
  )
  router.on(
    `POST ${session}/tools/run_sparql`,
    context =>
      tool(context, async ({ question, open, signal }) => {
        await ontologyImports.of(open)
        const { otherFiles, ...unread } = await filesBeside(question, open, context.user)
        const beside = otherFiles.map(({ open }) => open.ontology)
        const query = { query: context.body.text("query"), asker: context.user.id, signal }
        return { ...(await askSparql(sparql, open, beside, query)), ...unread }
      }),
    reads,
  )
  router.on(
    `POST ${session}/tools/check_consistency`,
    context =>
      tool(context, ({ name, signal }) =>
        askReasoner<Consistency>(
          context,
          {
            pid: name,
            type: "CONSISTENCY",
            needs: "HERMIT",
            // The signal here is the one handed to the reasoning work. It hides the outer one,
            // which belongs to the connection and goes to askReasoner.
            work: async (open, reasoned, signal) =>
              consistencyRecord(open, "HERMIT", await reasoned.checkConsistency("HERMIT", signal)),
          },
          signal,
        ),
      ),
    reads,
  )
  router.on(
    `POST ${session}/tools/explain_inconsistency`,
    context =>
      tool(context, ({ name, signal }) =>
        askReasoner<InconsistencyReport>(
          context,
          {
            pid: name,
            type: "EXPLAIN_INCONSISTENCY",
            work: explainInconsistency,
          },
          signal,
        ),
      ),
    reads,
  )

  async function askReasoner<Answer extends object>(
    asker: Pick<RequestContext, "user" | "response">,
    question: ReasoningQuestion<Answer>,
    signal: AbortSignal,
  ): Promise<Answer> {
    const { pieces } = await patiently(() => answerOnly(services, asker, question, patience), signal)
    // The answer arrives as pieces of bytes. They are joined before decoding, since a character of
    // several bytes may be split between two pieces, and parsed so that tool can set the object
    // into its own answer.
    return JSON.parse(Buffer.concat(pieces).toString())
  }

  // These names are registered so that a model learns why they do not work. The refusal is thrown
  // inside tool, so an unknown session is reported first.
  for (const name of ["add_swrl_rule", "run_swrl_rule", "run_fuzzy_query"] as const)
    router.on(
      `POST ${session}/tools/${name}`,
      context =>
        tool(context, () => {
          throw assistantRefusal(
            "PLUGIN_NOT_INSTALLED",
            "This project has no plugin for rules or fuzzy logic.",
          )
        }),
      reads,
    )

  // The page tells what a question has cost; nobody here needs to know.
  router.on(
    `POST ${session}/usage`,
    ({ params, user }) => {
      // Called for its refusal alone: an unknown session, or one of another user, fails here.
      questions.find(params.sessionId, user.id)
      return undefined
    },
    reads,
  )
}

/**
 * The context is JSON within a text field. Text that cannot be parsed counts as no selection, and
 * the optional access covers “null”, which parses without error.
 */
function selectionIn(body: Fields<"actionContext">): ActionContext["selection"] {
  try {
    const context: ActionContext = JSON.parse(body.text("actionContext", "{}"))
    return context?.selection
  } catch {
    // It only helps to guess the format that is meant.
    return undefined
  }
}

/**
 * An unknown type is read as an identifier and a missing value as empty text, so a slip of the
 * model does not fail the whole call.
 */
function targetIn(target: Fields): ContextTarget {
  const type = target.text("type", "identifier")
  return {
    type: type === "range" || type === "statement" ? type : "identifier",
    value: target.text("value", ""),
  }
}

/**
 * Rounds down first and limits afterwards: within(7.9, 2, 30) is 7, and within(1, 2, 30) is 2.
 */
function within(number: number, least: number, most: number): number {
  return Math.min(Math.max(Math.floor(number), least), most)
}
