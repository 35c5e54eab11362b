import type { RdfProperty } from "../owl/rdfOfAxiom.ts"
import { rdf } from "../owl/vocabulary.ts"
import { type CommentStyle, ownCommentStart, rangeWithComments } from "./comments.ts"
import type { RdfPlan } from "./planRdf.ts"
import { type TextEdit, textEdit } from "./TextEdit.ts"
import { sentenceText, type TurtleSentence, type TurtleValue, type TurtleVerb } from "./TurtleSentence.ts"
import type { ReadSentence, TurtleText } from "./turtleText.ts"

/** The edits that carry out a plan. */
export function changeTurtle(
  text: TurtleText,
  sentences: readonly ReadSentence[],
  { cut, replaced, added, rewritten, statements }: RdfPlan<ReadSentence>,
): TextEdit[] {
  const edits: TextEdit[] = []
  const change = (start: number, end: number, now: string) =>
    edits.push(textEdit(start, textOf(text.between(start, end)), textOf(now)))
  for (const sentence of sentences) {
    const { index, start, end, iri, pieces } = sentence
    const resource = rewritten.get(sentence)
    const news = added.filter(({ statement }) => statement === sentence)
    if (resource) change(start, end, text.layoutLike(index).sentence(resource.name, resource.properties))
    else if (pieces.every(piece => cut.has(piece)) && news.length === 0) {
      const range = rangeWithComments(text.bytes, sentence, text.spaceBefore(index), text.commentStyle(iri))
      change(range.start, range.end, "")
    } else if (news.length > 0 || pieces.some(piece => cut.has(piece) || replaced.has(piece))) {
      const valueByPiece = new Map(pieces.map((piece, place) => [piece, valuesOf(sentence)[place]!]))
      const layout = text.layoutLike(index)
      for (const [piece, value] of valueByPiece) {
        const now = replaced.get(piece)
        const verb = sentence.verbs.find(({ values }) => values.includes(value))!
        if (now !== undefined) value.text = layout.value(now, verb.lead)
      }
      for (const { like, property } of news) add(sentence, like && valueByPiece.get(like), property)
      const gone = new Set([...valueByPiece].flatMap(([piece, value]) => (cut.has(piece) ? [value] : [])))
      change(start, end, sentenceText(without(sentence, gone)))
    }
  }
  for (const [index, resources] of statements) {
    const at = index < 0 ? text.bytes.length : text.sentence(index).end
    const written = resources.map(each =>
      text.isFlat ? text.flatStatement(each) : text.newStatement(each, index),
    )
    edits.push({ at, removed: "", added: textOf(written.join("")) })
  }
  return edits.sort((one, other) => one.at - other.at || one.removed.length - other.removed.length)

  function add(sentence: ReadSentence, like: TurtleValue | undefined, property: RdfProperty): void {
    const layout = text.layoutLike(sentence.index)
    const verb = like && sentence.verbs.find(({ values }) => values.includes(like))
    const last = verb?.values.at(-1)
    // A list goes on, and types make one.
    if (verb && last && (verb.values.length > 1 || property[0] === rdf("type")))
      verb.values.push(layout.newValue(property[1], last.lead, verb.lead))
    else
      sentence.verbs.splice(
        verb ? sentence.verbs.indexOf(verb) + 1 : sentence.verbs.length,
        0,
        layout.newVerb(property),
      )
  }
}

function valuesOf({ verbs }: TurtleSentence): TurtleValue[] {
  return verbs.flatMap(verb => verb.values)
}

function textOf(bytes: string): string {
  return Buffer.from(bytes, "latin1").toString()
}

const anyComment: CommentStyle = { isComment: line => line.trimStart().startsWith("#"), names: () => false }

/** The statement without some of its values. Comments go with what they stand above or behind, all others stay. */
function without(sentence: TurtleSentence, cut: ReadonlySet<TurtleValue>): TurtleSentence {
  const verbs: TurtleVerb[] = []
  let stray = ""
  let firstLead = ""
  for (const verb of sentence.verbs) {
    const values = verb.values.filter(value => !cut.has(value))
    if (values.length === 0) {
      if (verbs.length === 0) firstLead ||= verb.lead
      const others = verb.lead.slice(0, ownCommentStart(verb.lead, anyComment))
      if (others.includes("#")) stray += others.trimEnd()
      continue
    }
    const [first] = values
    const [formerFirst] = verb.values
    const lead =
      firstLead !== "" && verbs.length === 0 && verb.lead.trim() === "" && stray === ""
        ? firstLead
        : stray + verb.lead
    stray = ""
    const moved =
      first === formerFirst || first!.lead.trim() !== "" ? first! : { ...first!, lead: formerFirst!.lead }
    verbs.push({ ...verb, lead, values: [moved, ...values.slice(1)].map(value => ({ ...value })) })
  }
  const isDotted = sentence.rest === ""
  for (const [place, verb] of verbs.entries())
    for (const [index, value] of verb.values.entries()) {
      const isLast = index === verb.values.length - 1
      const sign = !isLast ? "," : place < verbs.length - 1 || !isDotted ? ";" : "."
      if (sign === "," && value.sign !== ",")
        value.gap = verb.values.find(each => each.sign === ",")?.gap ?? " "
      value.sign = sign
    }
  const last = verbs.at(-1)?.values.at(-1)
  if (last && stray !== "") last.trail += stray
  return { ...sentence, verbs }
}
