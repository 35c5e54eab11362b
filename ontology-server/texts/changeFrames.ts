/*
 * Turns the difference between a text in Manchester syntax and the ontology into text edits.
 * Prefixes come first; then the axioms that no remaining value says are written as fresh frames,
 * parsed back, and merged into the frames at hand or put behind one as new text. Only after that
 * are the old frames rewritten or removed, because merging takes values out of the shared `cut`
 * set and adds to the verbs of a frame in place. Sentences hold one letter for each byte, so their
 * text passes through utf8() before it becomes an edit.
 */
import type { AxiomOf, AxiomType, Iri } from "../owl/axioms.ts"
import { subjectIn } from "../owl/entityBlocks.ts"
import { Ontology } from "../owl/Ontology.ts"
import { framelessNames, manchesterBody } from "../owl/writeManchester.ts"
import { atOnce } from "../timeSlices.ts"
import { type CommentStyle, rangeWithComments, spaceLike } from "./comments.ts"
import { editWords } from "./editWords.ts"
import { FrameLayout } from "./FrameLayout.ts"
import { isDeclared } from "./isDeclared.ts"
import type { ManchesterText, ReadFrame } from "./ManchesterText.ts"
import { findFrames, isUndeclared, kindByKeyword, parseFrame, wholeSections } from "./manchesterFrames.ts"
import { addTo } from "./mentioning.ts"
import { areTooMany, neighboursOf } from "./neighboursOf.ts"
import {
  addToList,
  type Sentence,
  type SentenceValue,
  type SentenceVerb,
  type Signs,
  sentenceText,
  without,
} from "./Sentence.ts"
import type { TextDifference } from "./TextBlock.ts"
import { type TextEdit, textEdit } from "./TextEdit.ts"

const signs: Signs = { between: ",", last: "", end: "", gap: "" }
/**
 * A line that starts with "#| " carries a statement of the text, so it must not be treated as a
 * comment around a frame.
 */
const comments: CommentStyle = {
  isComment: line => /^\s*#(?!\| )/.test(line),
  names: () => false,
}
const undeclaredLine = "#| Undeclared:"
/**
 * These never go through write(): changePrefix and headOf bring them into the text.
 */
const inHead: readonly AxiomType[] = ["Prefix", "OntologyIri", "VersionIri"]

/** The edits that make a text in Manchester syntax say what the ontology says; `frames` are those that the difference may be about. */
export function changeFrames(
  text: ManchesterText,
  frames: readonly ReadFrame[],
  { surplus, missing }: TextDifference,
  ontology: Ontology,
): TextEdit[] {
  const { table } = ontology
  const gone = new Set(surplus)
  const edits: TextEdit[] = []
  // `now` has a letter for each byte, while an edit holds real characters, so both sides are
  // decoded here.
  const change = (start: number, end: number, now: string) =>
    edits.push(textEdit(start, text.bytes.toString("utf8", start, end), utf8(now)))
  // Values whose axiom is gone. addValue takes out each one that it reuses for a new value, and
  // whatever is left is removed in changeFrame.
  const cut = new Set<SentenceValue>()
  const said = new Set<number>()
  for (const { axiom, axioms } of frames) {
    if (axiom !== undefined && !gone.has(axiom)) said.add(axiom)
    for (const [value, each] of axioms)
      if (gone.has(each)) cut.add(value)
      else said.add(each)
  }
  // If axiom 7 is missing but a value that stays already says 7, it is not written a second time.
  const lacking = missing.filter(axiom => !said.has(axiom)).map(axiom => ontology.read(axiom))
  const changed = [...surplus, ...missing].map(axiom => ontology.read(axiom))
  for (const axiom of changed) if (axiom.type === "Prefix") changePrefix(axiom)

  const added = new Map<number, string[]>()
  /** What the first lines of frames become. */
  const subjects = new Map<ReadFrame, string>()
  // Frames that have gained values; changeFrame would otherwise see nothing lost and leave them as
  // they were.
  const grown = new Set<ReadFrame>()
  /** About each name. */
  const first = new Map(frames.toReversed().map(frame => [`${frame.keyword} ${frame.iri}`, frame]))
  for (const written of write()) {
    const isHeader = written.keyword === "Ontology:"
    const frame = first.get(`${written.keyword} ${written.iri}`)
    if (!isHeader && (!frame || written.iri === "")) put(written)
    else if (frame) {
      // The declaration is back, so the marker line goes: "#| Undeclared:", a line end and "Class:
      // A" become "Class: A".
      if (isUndeclared(frame) && !isUndeclared(written))
        subjects.set(frame, frame.subject.slice(undeclaredLine.length).trimStart())
      if (written.verbs.length > 0) grown.add(frame)
      addAll(frame.verbs, written, new FrameLayout(text, frame.index))
    }
  }
  // This has to follow the loop above, which settles `cut`, `subjects` and `grown`.
  for (const frame of frames) changeFrame(frame)
  // In a text without frames the place is -1, which has no end, so the new text goes to the end of
  // the file.
  for (const [index, texts] of added)
    edits.push({ at: text.frames.ends[index] ?? text.bytes.length, removed: "", added: utf8(texts.join("")) })
  // At the same place, an insertion comes before an edit that removes something; insertions at one
  // place keep their order.
  return edits.sort((one, other) => one.at - other.at || one.removed.length - other.removed.length)

  /** The frames that hold what is lacking, as the whole text would be written. */
  function write(): WrittenFrame[] {
    // Writing a small ontology of only the lacking axioms leaves the layout of everything else
    // untouched.
    const few = Ontology.of(lacking.filter(({ type }) => !inHead.includes(type)))
    // A name whose declaration is in `few` is not handed over a second time.
    const isNew = ({ kind, entity }: AxiomOf<"Declaration">) =>
      !few.has({ type: "Declaration", kind, entity })
    const subjects = new Set(missing.map(axiom => subjectIn(ontology, axiom)).filter(name => name >= 0))
    // What is said about a name goes to the frames that it has.
    const standing = [...subjects].flatMap(subject => {
      const entity = table.nameAt(subject)
      const known = text.framesOf(entity).map(index => text.kindOf(index)!)
      // A name with a class frame and an individual frame in the text gets both kinds here; the
      // ontology is asked only when the text has no frame about it.
      const kinds = new Set(known.length > 0 ? known : ontology.kindsOf(entity))
      return [...kinds].map(kind => ({ type: "Declaration", kind, entity }) as const)
    })
    const others = framelessNames(few).filter(({ kind, entity }) => text.framesOf(entity, kind).length === 0)
    const body = [...manchesterBody(few, [...standing, ...others].filter(isNew), text.nameOf)].join("")
    const bytes = Buffer.from(body)
    const { starts, ends, keywords, names } = atOnce(findFrames(bytes))
    return starts.map((start, index) => {
      const keyword = keywords[index]!
      // Frames whose keyword has no kind are not about a name. Their empty IRI sends them to put()
      // as a whole, except for the header.
      const iri = kindByKeyword[keyword] && names[index] !== "" ? (text.resolve(names[index]!) ?? "") : ""
      const end = ends[index]!
      const frame = parseFrame(bytes, start, end)
      // Only the first line break is replaced, since the pattern is a string.
      const subject = frame.subject.replace("\n", text.lineEnd)
      return { ...frame, subject, text: bytes.toString("latin1", start, end), keyword, iri }
    })
  }

  function addAll(verbs: SentenceVerb[], written: Sentence, layout: FrameLayout): void {
    for (const verb of written.verbs) for (const value of verb.values) addValue(verbs, verb, value, layout)
  }

  function addValue(
    verbs: SentenceVerb[],
    verb: SentenceVerb,
    value: SentenceValue,
    layout: FrameLayout,
  ): void {
    const isHidden = isMarked(verb)
    const alike = verbs.filter(each => each.text === verb.text && isMarked(each) === isHidden)
    // A value that is to go under the same verb is turned into the new one. It keeps its place and
    // what surrounds it, and leaves `cut` so that it survives changeFrame.
    const old = alike.flatMap(({ values }) => values).find(each => cut.has(each))
    if (old) {
      old.text = editWords(old.text, value.text, text.lineEnd)
      cut.delete(old)
      return
    }
    const last = alike.at(-1)
    // A section with two or more values is continued as a list even when the layout is not one.
    // Sections in `wholeSections` and marked ones get a verb of their own, behind the last of
    // their like.
    if (last && !isHidden && !wholeSections.has(verb.text) && (layout.isList || last.values.length > 1))
      addToList(last.values, {
        ...value,
        lead: last.values[1]?.lead.trim() === "" ? last.values[1].lead : layout.item,
      })
    else
      verbs.splice(last ? verbs.indexOf(last) + 1 : verbs.length, 0, {
        lead: isHidden ? verb.lead : verbs.length === 0 ? layout.first : layout.section,
        text: verb.text,
        values: [{ ...value, lead: isHidden ? value.lead : layout.value }],
      })
  }

  /** A frame about a new name stands behind one about its siblings, else behind its like. */
  function put(written: WrittenFrame): void {
    const { keywords } = text.frames
    const isLike = (index: number) => keywords[index] === written.keyword
    const isAlone = written.iri === "" || areTooMany(missing.length, keywords.length)
    const tests = isAlone ? [] : neighboursOf(written.iri, ontology)
    let place = -1
    // The tests stand in order of preference: the first that fits a frame of the same keyword
    // decides, and the last such frame is taken.
    for (const isNeighbour of tests)
      if (place < 0)
        place = keywords.findLastIndex((_, index) => isLike(index) && isNeighbour(text.nameAt(index)))
    if (place < 0) place = keywords.findLastIndex((_, index) => isLike(index))
    if (place < 0) place = keywords.length - 1
    let now = written.text
    if (written.iri !== "") {
      const verbs: SentenceVerb[] = []
      // The verbs are laid out afresh to match the frame at `place`, instead of keeping the
      // spacing of the writer.
      addAll(verbs, written, new FrameLayout(text, place, true))
      now = sentenceText(without({ ...written, verbs }, cut, signs))
    }
    // The space above a header or prefix tells nothing about the distance between frames, so a
    // blank line is used behind those.
    const isFirst = keywords[place] === "Ontology:" || keywords[place] === "Prefix:"
    const gap = isFirst
      ? text.lineEnd.repeat(2)
      : spaceLike(text.spaceBefore(place), comments, title => title)
    addTo(added, place, gap + now)
  }

  function changeFrame(frame: ReadFrame): void {
    // Values that addValue has reused are no longer in `cut`, so they do not count as lost.
    const lost = new Set(frame.verbs.flatMap(({ values }) => values.filter(value => cut.has(value))))
    const isOver = frame.axiom !== undefined && gone.has(frame.axiom)
    if (frame.keyword === "Ontology:") {
      if (changed.some(({ type }) => type === "OntologyIri" || type === "VersionIri"))
        subjects.set(frame, headOf(frame))
    } else if (isNeedless(frame, lost.size, isOver)) {
      // A frame that goes takes the comments that belong to it along; one that must stay without
      // its declaration is marked as undeclared instead.
      const range = rangeWithComments(text.bytes, frame, text.spaceBefore(frame.index), comments)
      change(range.start, range.end, "")
      return
    } else if (isOver) subjects.set(frame, undeclaredLine + text.lineEnd + frame.subject)
    const subject = subjects.get(frame)
    if (subject !== undefined || lost.size > 0 || grown.has(frame))
      change(
        frame.start,
        frame.end,
        sentenceText(without({ ...frame, subject: subject ?? frame.subject }, lost, signs)),
      )
  }

  /** Whether a frame says nothing any more, and nobody needs it to know what its name is. */
  function isNeedless(frame: ReadFrame, lost: number, isOver: boolean): boolean {
    // The ontology already is in its new state, so uses are counted after the change. Values that
    // have been added to the frame are not in `lost`, and so they keep it alive.
    const { iri, axiom, keyword, verbs } = frame
    const kind = kindByKeyword[keyword]
    if (kind === undefined) return isOver
    if (lost < verbs.flatMap(({ values }) => values).length) return false
    if (iri === "" || iri.startsWith("_:")) return lost > 0
    return (axiom === undefined || isOver) && !subjects.has(frame) && ontology.countUses(iri, kind) === 0
  }

  // Keeps the space between the two IRIs and a comment at the end of the line. A version is
  // written only together with an ontology IRI.
  function headOf({ subject }: Sentence): string {
    const [iri] = ontology.axioms("OntologyIri")
    const [version] = ontology.axioms("VersionIri")
    const gap = /(?<=>)[^<]+(?=<)/.exec(subject)?.[0] ?? text.lineEnd
    const names = iri ? ` <${iri.iri}>${version ? `${gap}<${version.iri}>` : ""}` : ""
    const comment = /(?<=[>:])[ \t]+#[^\n]*$/.exec(subject)?.[0] ?? ""
    return Buffer.from(`Ontology:${names}`).toString("latin1") + comment
  }

  function changePrefix(axiom: AxiomOf<"Prefix">): void {
    const { keywords } = text.frames
    const written = `Prefix: ${axiom.prefix}: <${axiom.namespace}>`
    const prefixes = [...keywords.keys()].filter(index => keywords[index] === "Prefix:")
    const known = prefixes.find(index => text.prefixAt(index)?.[0] === axiom.prefix)
    const last = prefixes.at(-1)
    // When "ex" moves from one namespace to another, the old axiom changes nothing because the
    // prefix is still declared, and the new axiom rewrites the line. The line goes only when no
    // declaration of the prefix is left.
    if (ontology.has(axiom)) {
      if (known !== undefined) {
        const { start, end } = text.rangeOf(known)
        // `written` is made of real characters and must not pass through utf8().
        edits.push(textEdit(start, text.bytes.toString("utf8", start, end), written))
      } else if (last === undefined) edits.push({ at: 0, removed: "", added: written + text.lineEnd })
      else edits.push({ at: text.rangeOf(last).end, removed: "", added: text.lineEnd + written })
    } else if (known !== undefined && !isDeclared(axiom.prefix, ontology)) {
      const range = rangeWithComments(text.bytes, text.rangeOf(known), text.spaceBefore(known), comments)
      change(range.start, range.end, "")
    }
  }
}

/**
 * A frame parsed from freshly written text; `text` is that frame before any new layout, in letters
 * for bytes.
 */
interface WrittenFrame extends Sentence {
  readonly text: string
  readonly keyword: string
  readonly iri: Iri
}

/**
 * The verb stands behind "#| " on its own line. Such verbs keep the lead they were written with
 * and are matched only with each other.
 */
function isMarked({ lead }: SentenceVerb): boolean {
  return /#\| [^\n]*$/.test(lead)
}

/**
 * Reverses the reading as bytes: the two letters with the codes C3 and A9 become one "é".
 */
function utf8(letters: string): string {
  return Buffer.from(letters, "latin1").toString()
}
