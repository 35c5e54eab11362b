/*
 * Turns surplus and missing axioms into positioned edits on a text that holds an axiom per row.
 * The head and the prefixes come first; then each missing axiom takes over the row of a surplus
 * one with the same topic or is queued behind some row; the surplus rows still left are cut, and
 * titles follow changed labels. The nested functions share `cut`, `replaceable`, `added`, `places`
 * and `edits`, so the order of these steps matters. Nothing is applied here: all positions refer
 * to the text as it was.
 */
import type { Axiom, AxiomOf, AxiomType, Iri } from "../owl/axioms.ts"
import { entityBlocks, subjectIn, topicOf } from "../owl/entityBlocks.ts"
import { Ontology } from "../owl/Ontology.ts"
import { rdfs } from "../owl/vocabulary.ts"
import { type CommentStyle, ownCommentStart, rangeWithComments, renameTitle } from "./comments.ts"
import { isDeclared } from "./isDeclared.ts"
import { addTo } from "./mentioning.ts"
import { areTooMany, neighboursOf } from "./neighboursOf.ts"
import type { Row, RowText } from "./RowText.ts"
import type { TextDifference } from "./TextBlock.ts"
import { type TextEdit, textEdit } from "./TextEdit.ts"

const nothing: ReadonlySet<number> = new Set()
/**
 * One of these among the changed axioms is enough for the whole head to be written anew.
 */
const inHead: readonly AxiomType[] = ["OntologyIri", "VersionIri"]
/** So many neighbours are looked at for one of which the text says more than that it is there. */
const mostTries = 20

/** Where a new name comes in. */
interface NewPlace {
  /** Behind which row its declaration stands, where these have a list of their own; else -1. */
  readonly declaration: number
  /** Behind which row all else stands. */
  readonly last: number
  /** What comes in front of the next one there. */
  readonly gap: string
}

/** The edits that make a text of rows say what the ontology says; `rows` are those that the difference may be about. */
export function changeRows(
  text: RowText,
  rows: readonly Row[],
  { surplus, missing }: TextDifference,
  ontology: Ontology,
): TextEdit[] {
  const { format } = text
  const { rows: all } = format
  const { table } = ontology
  const gone = new Set(surplus)
  const cut = new Set(rows.filter(({ axiom }) => gone.has(axiom)))
  const kept = rows.filter(row => !cut.has(row))
  // A missing axiom that a kept row already says gets no second row.
  const said = new Set(kept.map(({ axiom }) => axiom))
  // Later rows overwrite earlier ones: with kept rows of one topic at 3 and 7, given in text
  // order, row 7 is found. Cut rows are left out, so that `put` does not choose a row that goes as
  // the like of a new one.
  const lastOfTopic = new Map(kept.map(row => [topicOf(ontology, row.axiom), row]))
  const lastAbout = new Map(kept.map(row => [subjectIn(ontology, row.axiom), row]))
  /** What goes, by its topic. */
  const replaceable = new Map<string, Row[]>()
  for (const row of cut) addTo(replaceable, topicOf(ontology, row.axiom), row)
  const edits: TextEdit[] = []
  /** New texts by the row behind which they come; -1 is the head. */
  const added = new Map<number, string[]>()
  const places = new Map<number, NewPlace>()
  let hasList: boolean | undefined

  // Surplus axioms are read by their numbers too, although the ontology no longer holds them;
  // `ontology.has` tells the two sorts apart later on.
  const changed = [...surplus, ...missing].map(axiom => ontology.read(axiom))
  if (changed.some(({ type }) => inHead.includes(type))) changeHead()
  for (const axiom of changed) if (axiom.type === "Prefix") changePrefix(axiom)
  // This has to come before the cutting: `put` takes each row that it reuses out of `cut`, and the
  // next loop would otherwise delete a row that has just been edited.
  for (const axiom of inOrder(missing.filter(each => !said.has(each)))) put(axiom)
  for (const row of cut) cutRow(row)
  edits.push(...followLabels())
  for (const [index, texts] of added)
    edits.push({
      at: index < 0 ? text.endOfTrail(text.endOfHead) : text.endOf(index),
      removed: "",
      added: texts.join(""),
    })
  // At the same position an insertion, which removes nothing, comes before a removal. The sort is
  // stable, so insertions at one place keep the order in which they were pushed.
  return edits.sort((one, other) => one.at - other.at || one.removed.length - other.removed.length)

  /** Header statements first, then entity by entity. */
  function inOrder(axioms: readonly number[]): number[] {
    // A small ontology of just these axioms lets `entityBlocks` group them. It has numbers of its
    // own, hence the way back through `table.find`.
    const few = Ontology.of(axioms.map(axiom => ontology.read(axiom)))
    const header = (["Import", "OntologyAnnotation"] as const).flatMap(type => [...few.axioms(type)])
    return [...header, ...entityBlocks(few).flatMap(block => block.axioms())].map(axiom => table.find(axiom))
  }

  /** A new axiom stands where an old one of its kind stood, else behind its like. */
  function put(axiom: number): void {
    const topic = topicOf(ontology, axiom)
    // Each old row is used once. With two surplus rows and three missing axioms of one topic, two
    // rows are edited in place and the third axiom is added.
    const old = replaceable.get(topic)?.shift()
    if (old) {
      cut.delete(old)
      const written = format.write(ontology.read(axiom), text.indentOf(old.index))
      const former = text.text(old.start, old.end)
      edits.push(textEdit(old.start, former, format.edit(former, written, text.lineEnd)))
      return
    }
    const subject = subjectIn(ontology, axiom)
    // Without a kept row of the same topic, the last kept row about the same subject will do; a
    // subject below 0 means that there is none.
    const like = lastOfTopic.get(topic) ?? (subject < 0 ? undefined : lastAbout.get(subject))
    const { type } = ontology.read(axiom)
    // In a text with a list of declarations, a name of which only the declaration is left counts
    // as new. Otherwise its axioms would end up in the middle of that list.
    const isOnlyDeclared = like !== undefined && text.isDeclaration(like.index) && isListed()
    if (like && !isOnlyDeclared) addBehind(like.index, axiom)
    else if (subject >= 0) putNew(subject, axiom, like?.index)
    else if (type === "Import") addBehind(-1, axiom)
    else addBehind((type === "OntologyAnnotation" ? all.headerCount : all.starts.length) - 1, axiom)
  }

  /** The first axioms about a name stand behind those about its siblings, else behind its kind. */
  function putNew(subject: number, axiom: number, own?: number): void {
    // The place is looked for once per subject, so all new axioms about a name come together.
    const known = places.get(subject)
    const place = known ?? placeFor(table.nameAt(subject), own)
    if (place.declaration >= 0 && ontology.read(axiom).type === "Declaration") {
      places.set(subject, place)
      addBehind(place.declaration, axiom)
    } else {
      // Only the first of these axioms brings the wider gap and the title; the others follow on
      // the next line. A declaration that goes to the list leaves the gap unused for them.
      places.set(subject, { ...place, gap: text.lineEnd })
      addBehind(place.last, axiom, place.gap)
    }
  }

  /** `own` is the row that declares the name when nothing else is said of it. */
  function placeFor(name: Iri, own = -1): NewPlace {
    const end = all.starts.length - 1
    const declaration = own < 0 ? declarationNear(name) : own
    // Without any neighbour, everything goes behind the last row.
    if (declaration < 0) return { declaration, last: end, gap: text.lineEnd }
    const behind = (neighbour: number) => {
      if (neighbour === own) return { last: own, gap: text.lineEnd }
      const named = text.declaredIn(neighbour)
      const about = rowsAbout(named)
      // Rows about the neighbour need not be adjacent. With rows 4, 9, 10 and 11, the new text
      // goes behind 11, and the loop walks back to 9, where the last unbroken run begins and its
      // gap and title are found.
      const last = about.at(-1) ?? end
      let first = last
      while (about.includes(first - 1)) first--
      return { last, gap: gapLike(first, named, name) }
    }
    if (!isListed()) return { declaration: -1, ...behind(declaration) }
    let tries = 0
    const isDescribed = (index: number) => rowsAbout(text.declaredIn(index)).length > 1
    // The counter ends the search by accepting the 21st candidate, whatever it is; the check on
    // `tries` below then rejects that one, and the text goes to the end. The count runs on over
    // all kinds of neighbours.
    const described = declarationNear(name, index => ++tries > mostTries || isDescribed(index))
    return described >= 0 && tries <= mostTries
      ? { declaration, ...behind(described) }
      : { declaration, last: end, gap: text.lineEnd.repeat(2) }
  }

  function rowsAbout(name: Iri): number[] {
    // The rows found by name may merely mention it, so only those with the name as their subject
    // are kept.
    const rows = text.read(text.about(new Set([name])), ontology)
    return rows.flatMap(row => (subjectIn(ontology, row.axiom) === table.findName(name) ? [row.index] : []))
  }

  /** Some programs put all declarations first, others each in front of what is said about its name. */
  function isListed(): boolean {
    // The answer holds for the whole call, since the text itself does not change meanwhile.
    if (hasList !== undefined) return hasList
    const declarations = Array.from(all.starts.keys()).filter(index => text.isDeclaration(index))
    // A declaration belongs to the list when it stands in the unbroken run right behind the
    // header. With 2 header rows and declarations at 2, 3, 4 and 9, the first three do, and 3 of 4
    // make it a list; with 2, 5 and 8 only one does, which is too few.
    const listed = declarations.filter((index, place) => index === all.headerCount + place)
    hasList = listed.length > 1 && listed.length > declarations.length / 2
    return hasList
  }

  // Kinds of neighbours are tried in the order in which `neighboursOf` gives them, and within a
  // kind the last fitting declaration wins. With too many missing axioms the search is skipped, as
  // it would go through the rows again for each new name.
  function declarationNear(name: Iri, isWanted: (index: number) => boolean = () => true): number {
    if (areTooMany(missing.length, all.starts.length)) return -1
    for (const isNeighbour of neighboursOf(name, ontology))
      for (let index = all.starts.length - 1; index >= all.headerCount; index--)
        if (text.isDeclaration(index) && isNeighbour(text.declaredIn(index)) && isWanted(index)) return index
    return -1
  }

  /** The space in front of what is said about a name, with a title like the one there. */
  function gapLike(index: number, neighbour: Iri, name: Iri): string {
    const space = text.spaceBefore(index)
    const own = ownCommentStart(space, styleFor(neighbour))
    // Counts the line breaks in front of the neighbour's own comments: two of them, which is one
    // blank line, give two again. At least one is needed, or the new row would join the line
    // above.
    const lines = /\s*$/.exec(space.slice(0, own))![0].split("\n").length - 1
    const gap = text.lineEnd.repeat(Math.max(lines, 1))
    const title = space.slice(own).split("\n").find(styleFor(neighbour).names)
    return title === undefined
      ? gap
      : gap + format.titleLike(title.trimEnd(), name, labelsOf(name)[0]) + text.lineEnd.repeat(2)
  }

  /** A title that shows the label of what stands below it goes on doing so. */
  function followLabels(): TextEdit[] {
    const relabelled = new Map<Iri, { readonly lost: string[]; readonly come: string[] }>()
    for (const axiom of changed) {
      const label = labelIn(axiom)
      if (label === undefined || axiom.type !== "AnnotationAssertion") continue
      const known = relabelled.get(axiom.subject) ?? { lost: [], come: [] }
      relabelled.set(axiom.subject, known)
      // A label that the ontology has is new, any other was lost.
      known[ontology.has(axiom) ? "come" : "lost"].push(label)
    }
    if (relabelled.size === 0) return []
    return rows.flatMap(row => {
      const subject = subjectIn(ontology, row.axiom)
      const name = subject < 0 ? "" : table.nameAt(subject)
      const known = relabelled.get(name)
      if (!known) return []
      const labels = labelsOf(name)
      // If nothing was lost and all present labels are new, the name had none before, so the old
      // title was one without a label. If "Dog" became "Hound", `former` is "Dog". A further label
      // beside existing ones leaves `former` empty, and no title changes.
      const isFirst = known.lost.length === 0 && known.come.length === labels.length
      const former = isFirst ? [undefined] : known.lost
      // A title counts only if writing it with a former label gives exactly the same line; one
      // that somebody worded otherwise stays.
      const isShown = (title: string) =>
        styleFor(name).names(title) &&
        former.some(label => format.titleLike(title.trimEnd(), name, label) === title.trimEnd())
      return renameTitle(row.start, text.spaceBefore(row.index), isShown, title =>
        format.titleLike(title, name, labels[0]),
      )
    })
  }

  function labelsOf(name: Iri): readonly string[] {
    return ontology.find("AnnotationAssertion", "subject", name).flatMap(axiom => labelIn(axiom) ?? [])
  }

  function addBehind(index: number, axiom: number, gap = text.lineEnd): void {
    // Behind the head (-1) there is no row to copy from, so the first row sets the indent.
    const indent = text.indentOf(Math.max(index, 0))
    const written = gap + indent + format.write(ontology.read(axiom), indent)
    addTo(added, index, written)
  }

  function cutRow({ index, start, axiom }: Row): void {
    const subject = subjectIn(ontology, axiom)
    // A title stays as long as anything is said about its name.
    const isOver = subject >= 0 && !ontology.isNamedBeside(subject, nothing)
    // Without a name, `styleFor` takes no line for a title.
    const style = styleFor(isOver ? table.nameAt(subject) : "")
    const range = rangeWithComments(
      text.bytes,
      { start, end: text.endOf(index) },
      text.spaceBefore(index),
      style,
    )
    edits.push({ at: range.start, removed: text.text(range.start, range.end), added: "" })
  }

  function styleFor(name: Iri): CommentStyle {
    const { isComment, titleIn } = format
    return { isComment, names: line => name !== "" && titleIn(line) === name }
  }

  function changeHead(): void {
    const [iri] = ontology.axioms("OntologyIri")
    const [version] = ontology.axioms("VersionIri")
    const { start, end } = all.head
    edits.push(textEdit(start, text.text(start, end), format.writeHead(iri?.iri, version?.iri)))
  }

  function changePrefix(axiom: AxiomOf<"Prefix">): void {
    // A prefix that gets another IRI turns up twice, as surplus and as missing. The wanted axiom
    // rewrites the line, and the `isDeclared` check below keeps the other from removing it.
    const isWanted = ontology.has(axiom)
    const known = all.prefixes.find(({ prefix }) => prefix === axiom.prefix)
    const last = all.prefixes.at(-1)
    const written = format.write(axiom, "")
    if (isWanted && known) edits.push(textEdit(known.start, text.text(known.start, known.end), written))
    else if (isWanted) {
      const indent = last ? text.indentAt(last.start) : ""
      const at = last ? text.endOfTrail(last.end) : format.firstPrefix
      edits.push({ at, removed: "", added: last ? text.lineEnd + indent + written : written + text.lineEnd })
    } else if (known && !isDeclared(axiom.prefix, ontology)) {
      const end = text.endOfTrail(known.end)
      // The line goes together with the break and blanks in front of it. At the very start of the
      // text there is nothing else before it, so the break behind it goes instead and no empty
      // line is left.
      const [space] = /(?:\r?\n)?[ \t]*$/.exec(text.text(0, known.start))!
      const isFirst = space.length === known.start
      const from = known.start - space.length
      const to = isFirst && text.bytes.indexOf(text.lineEnd, end) === end ? end + text.lineEnd.length : end
      edits.push({ at: from, removed: text.text(from, to), added: "" })
    }
  }
}

function labelIn(axiom: Axiom): string | undefined {
  // A value that is a plain string is not taken for a label; only an object with a `value` of its
  // own is.
  return axiom.type === "AnnotationAssertion" &&
    axiom.property === rdfs("label") &&
    typeof axiom.value !== "string"
    ? axiom.value.value
    : undefined
}
