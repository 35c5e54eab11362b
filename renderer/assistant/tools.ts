/*
 * Holds the table of tools a language model can call, and runs the calls it makes. Session tools
 * post the model's arguments to the server route of the same name; proposal tools first turn them
 * into groups of changes and send those through proposeEdits. Control enters at dispatchTool,
 * which finds the entry, coerces and validates the arguments against its schema, and only then
 * runs it, so a run function can rely on the shape of what it gets. Errors thrown on the way come
 * back as results. buildToolProvenance stands apart from running: it describes a call from its
 * arguments and the session's snapshot.
 */
import type {
  AssistantPlugin,
  AssistantSession,
  ProposeResult,
  RequestedGroup,
  ToolAnswer,
} from "../../protocol/routes/assistant.ts"
import type { RouteRequest } from "../../protocol/routes/routes.ts"
import { readList, readText } from "../core/readField.ts"
import type { EditorApiRoute } from "./editorApi.ts"
import { friendlyAiError } from "./friendlyAiError.ts"
import type { ToolBudget } from "./progress.ts"
import type { ToolDefinition } from "./providers/Provider.ts"
import { randomLetters } from "./randomLetters.ts"
import { AssistantApiError, postAssistantJson, proposeEdits } from "./serverRequests.ts"
import {
  coerceToolArguments,
  type Fitting,
  type ObjectSchema,
  validateToolArguments,
} from "./toolArguments.ts"

/**
 * What a language model may do: read the ontology, and propose changes that the user looks at. None of these tools
 * writes anything.
 */

/** What came of a call. */
export interface ToolResult {
  /** For the model. */
  readonly result: unknown
  /**
   * False only after a server reply has been turned into a result. An unknown name, arguments that
   * do not fit, a refused proposal and a thrown error all set it.
   */
  readonly isError: boolean
  /**
   * Set by session tools alone, from the provenance of the answer; proposals and errors leave it
   * out.
   */
  readonly revision?: number
  /**
   * All that the answer's provenance holds besides the revision.
   */
  readonly budget?: ToolBudget
  /**
   * Filled only from an AssistantApiError, as are the other fields for the user apart from
   * proposeResult. Any other failure has just result and isError.
   */
  readonly errorCode?: string | undefined
  /** For the user. */
  readonly errorMessage?: string
  readonly retryAfterSeconds?: number | undefined
  readonly viewOnly?: boolean
  readonly draftAllowed?: boolean
  /**
   * The whole reply to a proposal. The model itself is told no more than the number of groups.
   */
  readonly proposeResult?: ProposeResult
}

/** What every call of a question shares. */
interface ToolContext {
  readonly session: AssistantSession
  /**
   * Handed to postAssistantJson and proposeEdits, the two ways in which a tool reaches the server.
   */
  readonly signal: AbortSignal
}

/**
 * An entry of the table: what describes the tool to a model, together with what is needed to run
 * it.
 */
interface AssistantTool extends ToolDefinition {
  /**
   * Serves twice: as the description of the arguments, and as what dispatchTool coerces and
   * validates them against.
   */
  readonly parameters: ObjectSchema
  /** Ends in a proposal, so that it must be the only call of its turn. */
  readonly isProposal: boolean
  /**
   * Expects arguments that have passed validateToolArguments, because the implementations cast
   * them instead of checking again. It may reject; dispatchTool makes a result of that.
   */
  run(args: unknown, context: ToolContext): Promise<ToolResult>
}

/**
 * The common start of the tool routes. SessionToolName and the request types are derived from its
 * literal type and the requested route from its value, so the two cannot drift apart.
 */
const tools = "POST /api/v1/code-assistant/sessions/{sessionId}/tools"

/**
 * Derives the tool names from the known routes: one that ends in "/tools/run_sparql" yields
 * "run_sparql", and one with another start yields never. The outer infer is needed so that the
 * union is tested route by route; tested as a whole, it would not match the pattern and no name
 * would be left.
 */
type SessionToolName = EditorApiRoute extends infer Route
  ? Route extends `${typeof tools}/${infer Name}`
    ? Name
    : never
  : never

/** Whether the server takes what the model is asked for. */
type Taken<Name extends SessionToolName, Parameters> =
  Fitting<Parameters> extends RouteRequest<`${typeof tools}/${Name}`>["body"] ? unknown : never

/** Reads or computes something; the server knows the tool by the same name. */
function sessionTool<Name extends SessionToolName, const Parameters extends ObjectSchema>(
  name: Name,
  description: string,
  parameters: Parameters & Taken<Name, Parameters>,
): AssistantTool {
  // If the schema lets through something that the route's body does not accept, Taken turns into
  // never and the call of sessionTool no longer compiles. A change of a schema here or of a
  // route's body therefore shows up before anything runs.
  return {
    name,
    description,
    parameters,
    isProposal: false,
    // The arguments become the request body as they are, and the session's id fills the
    // placeholder in the route.
    async run(body, { session: { sessionId }, signal }) {
      // The schema has been checked against what the server takes.
      const request: object = { params: { sessionId }, body }
      // A rejection is not handled here; it travels on to dispatchTool.
      const answer: ToolAnswer<unknown> = await postAssistantJson(
        `${tools}/${name}`,
        request as RouteRequest<`${typeof tools}/${Name}`>,
        { signal },
      )
      // The revision is taken out by name and the rest is passed on as the budget, so a field
      // added to the provenance ends up in the budget too.
      const { revision, ...budget } = answer.provenance
      return { result: answer.result, isError: false, revision, budget }
    },
  }
}

/**
 * A group as a tool states it, before proposalTool gives it an id. The infer applies Omit to each
 * member of a union by itself; applied to the union at once, Omit would keep only the keys that
 * all members share.
 */
type Proposed = RequestedGroup extends infer Group ? Omit<Group, "clientGroupId"> : never

/** Proposes groups of changes; a text says why there is nothing to propose. */
function proposalTool<const Parameters extends ObjectSchema>(
  name: string,
  description: string,
  parameters: Parameters,
  propose: (args: Fitting<Parameters>) => readonly Proposed[] | string,
): AssistantTool {
  return {
    name,
    description,
    parameters,
    isProposal: true,
    async run(args, { session, signal }) {
      // The cast rests on dispatchTool, which has validated the arguments against this same
      // schema.
      const proposed = propose(args as Fitting<Parameters>)
      // The text goes to the model as an error and no request is made, so the model can correct
      // itself and call again.
      if (typeof proposed === "string") return { result: { error: proposed }, isError: true }
      // Each group gets its own id, "grp_" and eight random letters. It is set after the spread,
      // so that a clientGroupId among the model's arguments is overwritten.
      const groups = proposed.map(group => ({ ...group, clientGroupId: `grp_${randomLetters(8)}` }))
      // The cast is needed because Proposed leaves out the id that has just been added.
      const proposeResult = await proposeEdits(session.sessionId, groups as RequestedGroup[], signal)
      return { result: { groupCount: proposeResult.groups.length }, isError: false, proposeResult }
    },
  }
}

/**
 * The schema of tools that take no arguments. Without "as const" the type "object" would widen to
 * string and no longer fit ObjectSchema.
 */
const nothing = { type: "object", properties: {}, required: [] } as const

/**
 * Shared by propose_edit and propose_rename, so that both name the same formats. It is only text
 * for the model: in both schemas targetPath is a plain string without an enum.
 */
const formatDescription = "one of turtle, rdfxml, owlxml, manchester, functional."

/** In the order in which a model reads them. */
export const ASSISTANT_TOOLS: readonly AssistantTool[] = [
  sessionTool(
    "read_context",
    "Read definitions, diagnostics, or references for identifiers, statements, or line ranges in the pinned document snapshot.",
    {
      type: "object",
      properties: {
        targets: {
          type: "array",
          items: {
            type: "object",
            properties: {
              type: {
                type: "string",
                enum: ["identifier", "range", "statement"],
                description:
                  'identifier: looks an entity up by IRI. range: reads raw lines. statement: returns every statement block in which the entity is the subject, each with its exact line range ("<startLine>-<lineCount>", both 0-indexed, the same convention as propose_edit\'s range) — the easiest way to get the text and range to edit.',
              },
              value: {
                type: "string",
                description:
                  'For identifier: a full IRI. For statement: a full IRI or a prefixed name such as ex:Pizza. For range: "<format>:<startLine>-<lineCount>", both 0-indexed, e.g. "turtle:100-50" for 50 lines starting at the 101st line; format is one of turtle, rdfxml, manchester, functional.',
              },
            },
            required: ["type", "value"],
          },
        },
        kind: {
          type: "string",
          enum: ["definitions", "diagnostics", "references", "guidance"],
          description:
            'definitions: the declarations and axioms of the targets. diagnostics: the real parse errors and warnings that the document has now; each item\'s text starts with "ERROR:" or "WARNING:" and carries the line range it applies to, 1-indexed (unlike statement and range, which are 0-indexed). references: where the targets are used. guidance: short hand-written notes on how the application works, by topic key (type identifier, value the topic, e.g. delete, drafts, rename, swrl, consistency) — use it before deleting or removing an identifier, and whenever you are unsure how a feature is meant to be used. Only these four kinds exist; there is no "statements" kind: read an entity\'s statement block with a statement target and kind definitions.',
        },
      },
      required: ["targets", "kind"],
    },
  ),
  sessionTool(
    "run_sparql",
    "Run a single read-only SPARQL SELECT query against the pinned snapshot. Capped in rows, bytes, and time.",
    { type: "object", properties: { query: { type: "string" } }, required: ["query"] },
  ),
  proposalTool(
    "propose_edit",
    "Propose one or more grouped, dependent edits for human review. Nothing is applied until the user approves a group. To rename an identifier, use propose_rename instead of writing the edits by hand: it finds every occurrence for you.",
    {
      type: "object",
      properties: {
        groups: {
          type: "array",
          items: {
            type: "object",
            properties: {
              edits: {
                type: "array",
                items: {
                  type: "object",
                  properties: {
                    targetPath: {
                      type: "string",
                      description: `The serialization format this edit is written in: ${formatDescription}`,
                    },
                    range: {
                      type: "object",
                      description:
                        "The 0-indexed line range this edit replaces in the document, from a prior read_context range read. For a pure insertion with nothing to replace, set lineCount to 0 and originalText to an empty string.",
                      properties: {
                        startLine: {
                          type: "integer",
                          description: "0-indexed line number where this edit starts.",
                        },
                        lineCount: {
                          type: "integer",
                          description: "Number of original lines this edit replaces, starting at startLine.",
                        },
                      },
                      required: ["startLine", "lineCount"],
                    },
                    originalText: { type: "string" },
                    newText: { type: "string" },
                  },
                  required: ["targetPath", "range", "originalText", "newText"],
                },
              },
            },
            required: ["edits"],
          },
        },
      },
      required: ["groups"],
    },
    ({ groups }) => groups,
  ),
  proposalTool(
    "propose_rename",
    "Propose renaming one identifier everywhere it occurs in the document, for human review. The server finds and rewrites every occurrence and validates the result, so do not read or list the occurrences first. Call it alone in its turn. Nothing is applied until the user approves it.",
    {
      type: "object",
      properties: {
        targetPath: {
          type: "string",
          description: `The serialization format to rename in: ${formatDescription}`,
        },
        targetIdentifier: {
          type: "string",
          description:
            "The identifier to rename, as a full IRI or a prefixed name exactly as it appears in the document.",
        },
        replacementIdentifier: {
          type: "string",
          description:
            "The new identifier, in the same form (full IRI or prefixed name) as targetIdentifier.",
        },
      },
      required: ["targetPath", "targetIdentifier", "replacementIdentifier"],
    },
    args => {
      // Trimming comes before the checks, so that a text of nothing but spaces counts as empty and
      // a stray space does not make two equal identifiers look different.
      const targetPath = args.targetPath.trim()
      const targetIdentifier = args.targetIdentifier.trim()
      const replacementIdentifier = args.replacementIdentifier.trim()
      if (!targetPath || !targetIdentifier || !replacementIdentifier)
        return "targetPath, targetIdentifier and replacementIdentifier must all be non-empty."
      // Compares the trimmed texts: "ex:Pizza" and "ex:Pizza " are the same, while "ex:Pizza" and
      // "ex:pizza" are a rename.
      if (targetIdentifier === replacementIdentifier)
        return "replacementIdentifier is the same as targetIdentifier, so there is nothing to rename."
      // One group that carries an operation in place of a list of edits, since the model does not
      // know the places to be changed.
      return [
        { operation: { type: "rename_identifier", targetPath, targetIdentifier, replacementIdentifier } },
      ]
    },
  ),
  sessionTool(
    "check_consistency",
    "Check whether the ontology is logically consistent using an OWL reasoner. Cheap — usually fast, a few seconds at most. Call explain_inconsistency afterward only if this reports consistent: false.",
    nothing,
  ),
  sessionTool(
    "explain_inconsistency",
    "Explain why the ontology is inconsistent: the conflicting axioms and justifications, already rendered human-readable. Slower than check_consistency (it rebuilds the reasoner every call, several seconds up to ~15s) — only call this after check_consistency reports consistent: false, not as a first step.",
    nothing,
  ),
  sessionTool(
    "add_swrl_rule",
    "Add a SWRL rule to the ontology, for human review. Validates the rule before creating it. Nothing is inferred until run_swrl_rule is called afterward — this only adds the rule.",
    {
      type: "object",
      properties: {
        ruleName: { type: "string", description: "A short, descriptive name for the rule." },
        ruleText: {
          type: "string",
          description:
            "The rule in SWRL syntax, e.g. Person(?p) ^ hasParent(?p, ?m) ^ hasParent(?m, ?g) -> hasGrandparent(?p, ?g).",
        },
      },
      required: ["ruleName", "ruleText"],
    },
  ),
  sessionTool(
    "run_swrl_rule",
    "Execute the ontology's enabled SWRL rules and return the real inferred axioms. Can take up to a minute on a large rule set or ontology — if it times out, suggest the user try the SWRL tab directly instead.",
    nothing,
  ),
  sessionTool(
    "run_fuzzy_query",
    "Run a read-only fuzzy membership query, e.g. FIND individuals WHERE memberOf(Diabetic) >= 0.8. Uses class short names, not full IRIs. Only memberOf conditions (with AND/OR/NOT and ORDER BY/LIMIT) are supported: no exists()/forall(), and no write capability.",
    { type: "object", properties: { query: { type: "string" } }, required: ["query"] },
  ),
  proposalTool(
    "add_inferred_axioms",
    "Add SWRL-inferred axioms to the ontology as new asserted statements, for human review. Pass axiom objects exactly as returned by run_swrl_rule's inferredAxioms list (don't re-derive the fields yourself) — axioms whose subject/object aren't already in the graph are skipped. Only turtle and ntriples documents are supported. Call it alone in its turn. Nothing is applied until the user approves it.",
    {
      type: "object",
      properties: {
        targetPath: {
          type: "string",
          description: "The serialization format to add the axioms to: turtle or ntriples.",
        },
        axioms: {
          type: "array",
          description: "Axiom objects from run_swrl_rule's inferredAxioms list.",
          items: {
            type: "object",
            properties: {
              axiomType: { type: "string" },
              subjectIri: { type: "string" },
              predicateIri: { type: "string" },
              objectIri: { type: "string" },
              objectLiteral: { type: "string" },
              literalDatatypeIri: { type: "string" },
              literalLangTag: { type: "string" },
            },
            required: ["axiomType", "subjectIri", "predicateIri"],
          },
        },
      },
      required: ["targetPath", "axioms"],
    },
    args => {
      // The schema demands that axioms be present but sets no minimum length, so an empty list has
      // to be caught here.
      const targetPath = args.targetPath.trim()
      if (!targetPath || args.axioms.length === 0)
        return "targetPath and a non-empty axioms array are required."
      // However many axioms there are, they form one operation in one group, so they are proposed
      // together.
      return [{ operation: { type: "add_inferred_axioms", targetPath, axioms: args.axioms } }]
    },
  ),
  proposalTool(
    "add_fuzzy_membership",
    "Add new fuzzy class-membership degrees to the ontology, for human review. Degree must be between 0.0 and 1.0. Only adds new memberships — if the entity already has a membership in that class, it's skipped (the user must change it by hand in the Fuzzy plugin's tab). Only turtle and ntriples documents are supported. Call it alone in its turn. Nothing is applied until the user approves it.",
    {
      type: "object",
      properties: {
        targetPath: {
          type: "string",
          description: "The serialization format to add the memberships to: turtle or ntriples.",
        },
        memberships: {
          type: "array",
          description: "Memberships to add, as full IRIs (not short names).",
          items: {
            type: "object",
            properties: {
              entityIri: { type: "string" },
              classIri: { type: "string" },
              degree: { type: "number" },
            },
            required: ["entityIri", "classIri", "degree"],
          },
        },
      },
      required: ["targetPath", "memberships"],
    },
    args => {
      // As with the axioms, an empty list passes the schema and would otherwise be sent as a
      // proposal that changes nothing.
      const targetPath = args.targetPath.trim()
      if (!targetPath || args.memberships.length === 0)
        return "targetPath and a non-empty memberships array are required."
      return [{ operation: { type: "add_fuzzy_membership", targetPath, memberships: args.memberships } }]
    },
  ),
]

/**
 * The plugin that a tool depends on. A tool without an entry counts as independent of plugins, so
 * a new tool of a plugin must be added here too, or toolsIn offers it in every session. The keys
 * are plain strings, which means that the compiler does not notice one that matches no tool.
 */
const pluginsOfTools = new Map<string, AssistantPlugin>([
  ["add_swrl_rule", "swrl"],
  ["run_swrl_rule", "swrl"],
  ["add_inferred_axioms", "swrl"],
  ["run_fuzzy_query", "fuzzy"],
  ["add_fuzzy_membership", "fuzzy"],
])

/** Those that the server answers. A model that is offered others wastes its steps on them. */
export function toolsIn({ plugins }: Pick<AssistantSession, "plugins">): readonly AssistantTool[] {
  // Filtering keeps the order of the table.
  return ASSISTANT_TOOLS.filter(({ name }) => {
    const plugin = pluginsOfTools.get(name)
    // With the plugins ["swrl"], run_swrl_rule stays, run_fuzzy_query goes, and run_sparql stays
    // because it has no entry in the map.
    return !plugin || plugins.includes(plugin)
  })
}

/**
 * The same words as in the enum for a target's type in read_context; keep the two in step. None of
 * them is also a valid kind, so withKind never replaces a correct one. The element type is unknown
 * so that includes accepts the undefined that readText may return.
 */
const targetTypes: readonly unknown[] = ["identifier", "range", "statement"]

/**
 * A name that is not in the table gives false.
 */
export function isProposalTool(name: string): boolean {
  return ASSISTANT_TOOLS.some(tool => tool.name === name && tool.isProposal)
}

/**
 * The error text of a result whose details say what did not fit the schema.
 */
export const invalidArguments = "Invalid arguments"

/** Runs what a model has asked for, once it fits the tool. Never fails: whatever goes wrong is a result, too. */
export async function dispatchTool(name: string, given: unknown, context: ToolContext): Promise<ToolResult> {
  // Only a name from the table leads to a request.
  const tool = ASSISTANT_TOOLS.find(known => known.name === name)
  // The model may invent a name. It gets an answer it can read, and the question goes on.
  if (!tool) return { result: { error: `Unknown tool "${name}".` }, isError: true }
  // Coercion comes before validation, so that the converted values are the ones that are judged,
  // and the same values are then passed to the tool.
  const coerced = coerceToolArguments(tool.parameters, given)
  // Has to happen before validation: a kind such as "statement" is not in the enum and would be
  // refused.
  const args = name === "read_context" ? withKind(coerced) : coerced
  const details = validateToolArguments(tool.parameters, args)
  // The tool is not run with arguments that do not fit; the details go back to the model.
  if (details.length > 0) return { result: { error: invalidArguments, details }, isError: true }
  try {
    // The await matters: if the promise were returned as it is, its rejection would pass by the
    // catch below and reach the caller.
    return await tool.run(args, context)
  } catch (error) {
    // The model gets the code and the message as they came, while the user gets the wording of
    // friendlyAiError. The remaining fields are copied for the caller to act on.
    if (error instanceof AssistantApiError) {
      const { errorCode, message, retryAfterSeconds, viewOnly, draftAllowed } = error
      return {
        result: { errorCode, message },
        isError: true,
        errorCode,
        errorMessage: friendlyAiError(message),
        retryAfterSeconds,
        viewOnly,
        draftAllowed,
      }
    }
    // Covers everything else that can be thrown, including an error inside a propose function. A
    // thrown value that is no Error has no message to rely on, hence the fixed text.
    const message = error instanceof Error ? error.message : "Unknown error calling the tool endpoint."
    return { result: { message }, isError: true }
  }
}

/** Models take the type of a target for the kind of what they want to read. */
function withKind(args: unknown): unknown {
  // Turns { kind: "statement", targets } into { kind: "definitions", targets } in a copy, leaving
  // the given object alone. Object() lets a value of unknown type be spread. A missing kind is not
  // filled in here, so validation still reports it.
  return targetTypes.includes(readText(args, "kind")) ? { ...Object(args), kind: "definitions" } : args
}

/**
 * Which optional fields are there depends on the call: run_sparql sets only format, a read of line
 * ranges sets format and range, and everything else sets targetPath.
 */
interface ToolProvenance {
  readonly tool: string
  readonly revision: number
  readonly step: number
  readonly format?: string
  readonly targetPath?: string
  /**
   * Start line and line count as the model wrote them, joined by commas if there are several, e.g.
   * "100-50,200-10".
   */
  readonly range?: string
  readonly reason: string
}

/**
 * The length before the three dots are added, so a shortened reason has 163 characters.
 */
const reasonLength = 160

/** Tells the model where a result comes from, also when it reads it again many turns later. */
export function buildToolProvenance(
  { snapshot }: AssistantSession,
  tool: string,
  args: unknown,
  revision: number | undefined,
  step: number,
): ToolProvenance {
  // The revision that the answer reported comes first; a call that brought none is placed at the
  // revision of the snapshot.
  const common = { tool, revision: revision ?? snapshot.revision, step }
  // The path of the session's document, not the targetPath that a model may have given among its
  // arguments.
  const targetPath = snapshot.documentPath
  if (tool === "run_sparql") {
    const reason = shortReason(`query: ${readText(args, "query") ?? ""}`)
    return { ...common, format: "sparql", reason }
  }
  // Other tools have no fields in common, so the arguments are written out as JSON. A call without
  // any gives a reason such as "check_consistency {}".
  if (tool !== "read_context") {
    return { ...common, targetPath, reason: shortReason(`${tool} ${JSON.stringify(args ?? {})}`) }
  }
  // The arguments are of unknown type here, so they are read field by field. A target that lacks
  // its type or value still counts, with an empty text in its place.
  const targets = readList(args, "targets").map(target => ({
    type: readText(target, "type") ?? "",
    value: readText(target, "value") ?? "",
  }))
  const ranges = targets.flatMap(({ type, value }) => {
    // "Turtle:100-50" gives the format "turtle" and the range "100-50". A value that does not
    // match, such as "turtle:100", leaves both undefined.
    const [, format, range] = /^([a-z]+):(\d+-\d+)$/i.exec(value.trim()) ?? []
    // An empty list makes flatMap drop the target, so ranges holds only well-formed targets of
    // type range.
    return type === "range" && format && range ? [{ format: format.toLowerCase(), range }] : []
  })
  const what = targets.map(({ type, value }) => `${type} ${value}`).join(", ") || "no targets"
  // A single well-formed range is enough to give format and range instead of targetPath. For
  // "turtle:0-10" and "turtle:40-5" that is the format "turtle", taken from the first, and the
  // range "0-10,40-5".
  return {
    ...common,
    ...(ranges[0]
      ? { format: ranges[0].format, range: ranges.map(({ range }) => range).join(",") }
      : { targetPath }),
    reason: shortReason(`${readText(args, "kind") ?? "definitions"} for ${what}`),
  }
}

/**
 * Makes one line of a text, so that a query written over many lines stays readable as a reason.
 */
function shortReason(text: string): string {
  const line = text.replace(/\s+/g, " ").trim()
  // Measured after the whitespace has been collapsed: 160 characters stay whole, and 161 become
  // the first 160 with three dots.
  return line.length > reasonLength ? `${line.slice(0, reasonLength)}...` : line
}
