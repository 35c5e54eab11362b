/*
 * Carries out a plan for Turtle sentences as edits on the text. Each sentence is rewritten,
 * removed or changed piece by piece, and whole new statements are then inserted behind their
 * sentences or at the end. Changing piece by piece works on the sentence objects themselves, whose
 * verbs and values are altered before they are written out, so a caller should not go on using
 * them as a picture of the text. Sentences that the plan does not touch give no edit.
 */
import type { RdfProperty } from "../owl/rdf/rdfOfAxiom.ts"
import { rdf } from "../owl/vocabulary.ts"
import { rangeWithComments } from "./comments.ts"
import { editNode, editValue, matchValues } from "./editNode.ts"
import type { RdfPlan } from "./planRdf.ts"
import {
  addToList,
  type Sentence,
  type SentenceValue,
  type Signs,
  sentenceText,
  without,
} from "./Sentence.ts"
import { type TextEdit, textEdit } from "./TextEdit.ts"
import type { ReadSentence, TurtleText } from "./turtleText.ts"

const signs: Signs = { between: ",", last: ";", end: ".", gap: " " }

/** The edits that carry out a plan. */
export function changeTurtle(
  text: TurtleText,
  sentences: readonly ReadSentence[],
  { cut, replaced, added, rewritten, statements }: RdfPlan<ReadSentence>,
): TextEdit[] {
  const edits: TextEdit[] = []
  // The texts here are strings with one character per byte, so that positions count bytes;
  // `textOf` makes real characters of them for the edit.
  const change = (start: number, end: number, now: string) =>
    edits.push(textEdit(start, textOf(text.between(start, end)), textOf(now)))
  for (const sentence of sentences) {
    const { index, start, end, iri, pieces } = sentence
    const resource = rewritten.get(sentence)
    const news = added.filter(({ statement }) => statement === sentence)
    if (resource) {
      const layout = text.layoutLike(index)
      // Only a resource without a name is edited within its old text; where that yields nothing,
      // and for all named ones, the sentence is written anew.
      const edited = resource.name === "" ? editNode(sentence, resource.properties, layout, signs) : undefined
      change(start, end, edited ?? layout.sentence(resource.name, resource.properties))
    } else if (pieces.every(piece => cut.has(piece)) && news.length === 0) {
      const range = rangeWithComments(text.bytes, sentence, text.spaceBefore(index), text.commentStyle(iri))
      change(range.start, range.end, "")
    } else if (news.length > 0 || pieces.some(piece => cut.has(piece) || replaced.has(piece))) {
      const values = valuesOf(sentence)
      // Pieces and values are paired by position, so `pieces` must list the values in the order of
      // the verbs. The maps are made before anything is added, so new values are never among those
      // cut.
      const valueByPiece = new Map(pieces.map((piece, place) => [piece, values[place]!]))
      const pieceByValue = new Map([...valueByPiece].map(([piece, value]) => [value, piece]))
      const layout = text.layoutLike(index)
      for (const verb of sentence.verbs) {
        const old = verb.values.flatMap(value => {
          const now = replaced.get(pieceByValue.get(value)!)
          return now === undefined ? [] : [{ value, now }]
        })
        const texts = old.map(({ value }) => value.text)
        // Old and new values of a verb are matched as a group; where no match comes back, the
        // value planned for that piece is used.
        const values = matchValues(
          texts,
          old.map(({ now }) => now),
          layout,
        )
        for (const [place, { value, now }] of old.entries())
          value.text = editValue(value.text, values[place] ?? now, layout, verb.lead)
      }
      // Additions come before the removal, because `like` may itself be a value that goes and
      // still has to show the place.
      for (const { like, property } of news) add(sentence, like && valueByPiece.get(like), property)
      const gone = new Set([...valueByPiece].flatMap(([piece, value]) => (cut.has(piece) ? [value] : [])))
      change(start, end, sentenceText(without(sentence, gone, signs)))
    }
  }
  for (const [index, resources] of statements) {
    // A negative index stands for the end of the text.
    const at = index < 0 ? text.bytes.length : text.sentence(index).end
    const written = resources.map(each =>
      text.isFlat ? text.flatStatement(each) : text.newStatement(each, index),
    )
    // Without a blank, the next name would go on behind the dot.
    const gap = text.bytes[at]! > 32 ? " " : ""
    edits.push({ at, removed: "", added: textOf(written.join("")) + gap })
  }
  return edits.sort((one, other) => one.at - other.at || one.removed.length - other.removed.length)

  function add(sentence: ReadSentence, like: SentenceValue | undefined, property: RdfProperty): void {
    const layout = text.layoutLike(sentence.index)
    const verb = like && sentence.verbs.find(({ values }) => values.includes(like))
    const last = verb?.values.at(-1)
    // A list goes on, and types make one.
    if (verb && last && (verb.values.length > 1 || property[0] === rdf("type")))
      addToList(verb.values, layout.newValue(property[1], last.lead, verb.lead))
    else {
      // A new verb follows the one it is like, or comes last. Where the end is not open it moves
      // up by one: with three verbs and the last on a line of its own, it goes in at 2, and the
      // last line stays as it is.
      const place = verb ? sentence.verbs.indexOf(verb) + 1 : sentence.verbs.length
      sentence.verbs.splice(place - (isOpenEnd(sentence, place) ? 0 : 1), 0, layout.newVerb(property))
    }
  }

  /** Whether something can stand there without a change to the line above, which may hold the dot. */
  function isOpenEnd({ verbs, rest }: Sentence, place: number): boolean {
    return place < verbs.length || rest !== "" || verbs.length < 2 || !verbs.at(-1)!.lead.includes("\n")
  }
}

function valuesOf({ verbs }: Sentence): SentenceValue[] {
  return verbs.flatMap(verb => verb.values)
}

/**
 * Reads the bytes behind the characters as UTF-8: the two characters for the bytes C3 A9 become
 * one "é".
 */
function textOf(bytes: string): string {
  return Buffer.from(bytes, "latin1").toString()
}
