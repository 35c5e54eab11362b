/*
 * Answers by a fixed script. `reply` goes through its entries in order and takes the first whose
 * words are in the question. It keeps no state: how far a talk has come is told by the number of
 * tool results, so an entry may call a tool at first and answer or propose once results are there.
 * `proposing` turns the statement that was read last into an edit, for which `newClass` writes the
 * text in the format of the source.
 */
import { isRecord } from "../../protocol/checks.ts"
import type { ContextTarget, FoundContext, FoundRows, ProposedEdit } from "../../protocol/routes/assistant.ts"
import type { Conversation, Reply, ToolCall, ToolResult } from "./conversation.ts"
import type { RefusalName } from "./refusals.ts"

/**
 * What the fake model says, by the words of the question and by how many tools have answered since. What goes wrong "at first" goes
 * well when the same is asked again.
 */
export function reply({ question, results }: Conversation, isAskedAgain = false): Reply {
  if (isAskedAgain && /\bat first\b/i.test(question)) return { text: "Now it went well." }
  const last = results.at(-1)
  // Only the last result counts; an earlier error that was followed by a success is forgotten.
  const isRefused = last !== undefined && "error" in last
  for (const [words, answer] of script) {
    const found = words.exec(question)
    // An error ends the talk in words instead of another call. “loop” is left out of this and goes
    // on calling whatever the tools say.
    if (found && isRefused && !found[0].startsWith("loop"))
      return { text: `I could not do that: ${JSON.stringify(last.error)}` }
    if (found) return answer(found.slice(1), results)
  }
  return { text: `You said: **${question}**\n\nThis is a model for tries. It knows no more than its script.` }
}

type Answer = (words: readonly string[], results: readonly ToolResult[]) => Reply

/**
 * Order matters, as the first match wins: “break off a call” must stand before “break off”, which
 * would match it too. Names are matched as briefly as possible and the marks behind them apart, so
 * “under Pizza.” gives `Pizza` without the full stop.
 */
const script: readonly (readonly [words: RegExp, answer: Answer])[] = [
  [
    /\b(busy|lasting limit|limit|no credit|too long|not here|old key)\b/i,
    ([name]) => ({ refusal: name!.toLowerCase() as RefusalName }),
  ],
  [/\bcut off\b/i, () => ({ text: "This answer is longer than", isCutOff: true })],
  [/\bbreak off a call\b/i, () => ({ ...calling(note("delete")), breaksOff: true })],
  [/\bbreak off\b/i, () => ({ text: "This answer ends in the middle of its", breaksOff: true })],
  [/\bfail within\b/i, () => ({ text: "This answer ends with an error of its", fails: true })],
  [/\bbad arguments\b/i, () => ({ ...calling(note("delete")), isGarbled: true })],
  [/\bsay nothing\b/i, () => ({ text: "" })],
  [/\bblocked\b/i, () => ({ text: "", isBlocked: true })],
  [/\bbegin, then (\w+)/i, ([end = ""]) => ({ text: "This answer begins well.", end })],
  [/\bstop for (\w+)/i, ([end = ""]) => ({ text: "", end })],
  [/\bnine calls\b/i, () => calling(...Array.from({ length: 9 }, () => note("delete")))],
  [/\bloop\b/i, () => calling(note("rename"))],
  [/\blong answer\b/i, () => ({ text: paragraphs.join("\n\n") })],
  [/\bconsistent\b/i, (_, results) => orAnswer(results, 1, { name: "check_consistency", arguments: {} })],
  [/\bexplain (\S+?)[.?!,]*(?=\s|$)/i, ([name = ""], results) => orAnswer(results, 1, statement(name))],
  [
    /\brename (\S+) to (\S+?)[.?!,]*(?=\s|$)/i,
    ([targetIdentifier = "", replacementIdentifier = ""]) => {
      // The same for every format, whereas an edit names the format of the statement it was made
      // from.
      const targetPath = "turtle"
      return calling({
        name: "propose_rename",
        arguments: { targetPath, targetIdentifier, replacementIdentifier },
      })
    },
  ],
  [
    /\badd class (\S+) under (\S+?)[.?!,]*(?=\s|$)/i,
    ([name = "", parent = ""], results) =>
      results.length === 0 ? calling(statement(parent)) : proposing(results, parent, [name]),
  ],
  [
    /\btwo changes(?: under (\S+?)[.?!,]*(?=\s|$))?/i,
    ([parent], results) => {
      // Without a parent there are three steps: a query for any class, reading its statement, and
      // the proposal. With a parent the query falls away.
      if (parent === undefined && results.length === 0)
        return calling({ name: "run_sparql", arguments: { query: anyClass } })
      const rows = results.find(({ result }) => isRecord(result) && "rows" in result)?.result as FoundRows
      const name = parent ?? rows?.rows[0]?.[0] ?? ""
      // After the query there must be a second result before the statement is read; with a parent
      // the first is enough.
      const isRead = results.length > (parent === undefined ? 1 : 0)
      return isRead ? proposing(results, name, ["FirstNew", "SecondNew"]) : calling(statement(name))
    },
  ],
]

const anyClass =
  "SELECT ?class WHERE { ?class a <http://www.w3.org/2002/07/owl#Class> FILTER(isIRI(?class)) } LIMIT 1"
const paragraphs = Array.from(
  { length: 60 },
  (_, index) => `Paragraph ${index + 1} of an answer that takes a while, with **weight** and \`code\`.`,
)

/**
 * The text is empty rather than left out, since it is what marks a reply as no refusal.
 */
function calling(...calls: readonly ToolCall[]): Reply {
  return { text: "", calls }
}

function reading(type: ContextTarget["type"], value: string, kind: string): ToolCall {
  return { name: "read_context", arguments: { targets: [{ type, value }], kind } }
}

const statement = (name: string) => reading("statement", name, "definitions")
const note = (topic: string) => reading("identifier", topic, "guidance")

/** Calls a tool, and says what it has answered. */
function orAnswer(results: readonly ToolResult[], needed: number, call: ToolCall): Reply {
  // Both entries that use this need one result: the first round calls, the second answers.
  if (results.length < needed) return calling(call)
  const { result } = results.at(-1)!
  const items =
    isRecord(result) && Array.isArray(result.items) ? (result as unknown as FoundContext).items : undefined
  // Found items are shown by their texts, any other result as indented JSON.
  const said = items ? items.map(({ text }) => text).join("\n\n") : JSON.stringify(result, undefined, 2)
  return { text: `This is what the ontology says:\n\n\`\`\`\n${said}\n\`\`\`` }
}

/** New classes behind the statement that was read last, a group for each. */
function proposing(results: readonly ToolResult[], parent: string, names: readonly string[]): Reply {
  // There must be a result, and the last one must be that of `read_context`; the callers see to it
  // by counting.
  const { items } = results.at(-1)!.result as FoundContext
  // An item without a range has no place behind which to write.
  const item = items.findLast(({ range }) => range !== undefined)
  if (!item) return { text: `I found no “${parent}”.` }
  const { format = "turtle", range = "0-0", text } = item
  // A range is the first line and the number of lines: “12-3” covers 12 to 14, so the new text
  // goes in at 15. A `lineCount` of 0 there means that nothing is replaced.
  const [startLine = 0, lineCount = 0] = range.split("-").map(Number)
  // The name behind the last `#`, `/` or `:`, so `:Pizza` gives `Pizza`. The pattern can match
  // nothing at all, so `exec` finds something in any text.
  const local = /[^#/:<>]*>?$/.exec(parent)![0].replace(">", "")
  // Looks up how the source itself writes the parent, so that the new name gets the same prefix:
  // `:Pizza` loses its last five characters and becomes `:Calzone`. The end of the pattern keeps
  // `PizzaBase` from passing for `Pizza`. Angle brackets are not part of the match.
  const written = new RegExp(`[^\\s"'()<>=]*${local}(?![\\w-])`).exec(text)?.[0] ?? parent
  const groups = names.map(name => {
    const edit: ProposedEdit = {
      targetPath: format,
      range: { startLine: startLine + lineCount, lineCount: 0 },
      originalText: "",
      newText: `${newClass(format, written.slice(0, -local.length) + name, written)}\n`,
    }
    return { edits: [edit] }
  })
  return {
    text: `I suggest ${names.map(name => `**${name}**`).join(" and ")} below ${local}.`,
    calls: [{ name: "propose_edit", arguments: { groups } }],
  }
}

function newClass(format: string, name: string, parent: string): string {
  // Full IRIs have lost their brackets in `proposing`, so `named` puts them back. Short names stay
  // as they are.
  const isFull = name.includes("://")
  const named = (iri: string) => (isFull ? `<${iri}>` : iri)
  // `:Calzone` has a colon but is not full, so it is an `abbreviatedIRI`; a full IRI or a name
  // without a colon, such as `#Calzone`, goes into `IRI`.
  const element = (iri: string) =>
    `<Class ${isFull || !iri.includes(":") ? "IRI" : "abbreviatedIRI"}="${iri}"/>`
  switch (format) {
    case "rdfxml":
      return `<owl:Class rdf:about="${name}">\n    <rdfs:subClassOf rdf:resource="${parent}"/>\n</owl:Class>`
    case "owlxml":
      return `<Declaration>${element(name)}</Declaration>\n<SubClassOf>${element(name)}${element(parent)}</SubClassOf>`
    case "functional":
      return `Declaration(Class(${named(name)}))\nSubClassOf(${named(name)} ${named(parent)})`
    case "manchester":
      return `Class: ${named(name)}\n    SubClassOf: ${named(parent)}`
    default:
      // The terms of OWL and RDFS are written in full, so the text holds even where the source
      // declares no prefix for them.
      return `${named(name)} a <http://www.w3.org/2002/07/owl#Class> ;\n    <http://www.w3.org/2000/01/rdf-schema#subClassOf> ${named(parent)} .`
  }
}
