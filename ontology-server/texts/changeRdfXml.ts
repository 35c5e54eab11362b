/*
 * Carries out a plan for an RDF/XML text as a sorted list of edits. Changed prefixes become one
 * edit of the root tag; each element is then rewritten, removed or changed child by child, and new
 * statements are inserted behind the elements that the plan names. The first piece of an element
 * is its own tag and each later piece belongs to one child, so piece 2 is child 1. Places are
 * offsets in bytes of the unchanged text, which is why the edits can be collected in any order and
 * sorted at the end.
 */
import type { AxiomOf } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import type { RdfProperty, RdfValue } from "../owl/rdf/rdfOfAxiom.ts"
import { rdf } from "../owl/vocabulary.ts"
import { attributeText } from "../owl/xmlText.ts"
import { rangeWithComments, spaceLike, withTrail } from "./comments.ts"
import { editTags } from "./editWords.ts"
import { isDeclared } from "./isDeclared.ts"
import type { RdfPlan } from "./planRdf.ts"
import type { RdfXmlText, ReadElement } from "./rdfXmlText.ts"
import { type TextEdit, textEdit } from "./TextEdit.ts"
import { xmlComments } from "./xmlElements.ts"

/**
 * Starts at the first space in front of an attribute, so that removing a match leaves no gap.
 * Names that start with "xml" and those that identify the element are passed over.
 */
const propertyAttribute =
  /(?<!\s)\s+(?!xml)[\w.-]+:(?!(?:about|ID|nodeID)\s*=)[\w.-]+\s*=\s*(?:"[^"]*"|'[^']*')/g

/** The edits that carry out a plan, and declare the prefixes that have changed. */
export function changeRdfXml(
  text: RdfXmlText,
  elements: readonly ReadElement[],
  { cut, replaced, added, rewritten, statements }: RdfPlan<ReadElement>,
  prefixes: readonly AxiomOf<"Prefix">[],
  ontology: Ontology,
): TextEdit[] {
  const { bytes, layout, lineEnd } = text
  const edits: TextEdit[] = []
  if (prefixes.length > 0) changeRoot()
  for (const element of elements) {
    const { pieces, start } = element
    const resource = rewritten.get(element)
    const news = added.filter(({ statement }) => statement === element)
    // A tag that tells nothing itself does not hold back the removal when the element has
    // children: with pieces [tag, a, b], cutting a and b is enough. Without children the tag must
    // be cut itself.
    const isOver =
      !element.isValue &&
      pieces.every(
        piece => cut.has(piece) || (piece === pieces[0] && piece.told.length === 0 && pieces.length > 1),
      )
    if (resource) edits.push(textEdit(start, text.text(element), layout.resource(resource, indentAt(start))))
    else if (isOver && news.length === 0 && pieces.some(piece => cut.has(piece))) cutElement(element)
    else if (news.length > 0 || pieces.some(piece => cut.has(piece) || replaced.has(piece)))
      change(element, news)
  }
  for (const [index, resources] of statements) {
    const { end } = index < 0 ? text.index.elements.root : text.index.rangeOf(index)
    // The space and comments in front of the neighbour serve as the pattern for the gap, with the
    // name in a title comment exchanged. The replacement is a function because a "$" in a name
    // would otherwise be read as a pattern.
    const written = resources.map(resource => {
      const neighbour = index < 0 ? "" : text.index.subjectOf(index)
      const space = index < 0 ? lineEnd : text.spaceBefore(index)
      const titleLike = (title: string) => title.replace(xmlComments.textOf(title), () => resource.name)
      const gap = spaceLike(
        space,
        resource.name === "" ? text.commentStyle("") : text.commentStyle(neighbour),
        titleLike,
      )
      return (
        gap.replaceAll("\v", "\n") +
        layout.resource(resource, index < 0 ? "" : indentAt(text.index.rangeOf(index).start))
      )
    })
    const { root } = text.index.elements
    const tag = text.text(root)
    // A root without anything in it has no end.
    if (index < 0 && tag.endsWith("/>")) {
      // The tag is opened, filled and closed in a single edit, as there is no end tag to insert in
      // front of.
      const all = `${tag.replace(/(?<!\s)\s*\/>$/, ">")}${written.join("")}${lineEnd}${text.rootEnd}`
      edits.push(textEdit(root.start, tag, all))
    } else edits.push({ at: endOfTrail(end), removed: "", added: written.join("") })
  }
  // At the same place, text that is only inserted comes before an edit that removes something.
  return edits.sort((one, other) => one.at - other.at || one.removed.length - other.removed.length)

  function cutElement({ index, iri, start, end }: ReadElement): void {
    // Comments that belong to the element, in front of it or behind it on its line, go with it.
    const range = rangeWithComments(
      bytes,
      { start, end: endOfTrail(end) },
      text.spaceBefore(index),
      text.commentStyle(iri),
    )
    edits.push({ at: range.start, removed: text.text(range), added: "" })
  }

  function change(
    { pieces, open, children, start, end }: ReadElement,
    news: RdfPlan<ReadElement>["added"],
  ): void {
    const [head, ...others] = pieces
    // New children stand as deep as the first child, or one step deeper than the element when it
    // has none.
    const inner = children[0] ? indentAt(children[0].start) : indentAt(start) + layout.step
    /** New children by the place behind which they come. */
    const behind = new Map<number, string>()
    // Several properties for one place are joined in the order of the calls and become one edit.
    const add = (place: number, property: RdfProperty) =>
      behind.set(place, (behind.get(place) ?? "") + lineEnd + inner + layout.property(property, inner))
    const last = children.at(-1)
    const bottom = last ? endOfTrail(last.end) : open.end
    let tagName = /^<([^\s/>]+)/.exec(text.text(open))![1]!
    // The tag name states a type. A new type becomes the name if its namespace has a prefix;
    // otherwise the element becomes a description with the type as its first child. If the type is
    // cut without a successor, only the description remains.
    if (head && (cut.has(head) || replaced.has(head))) {
      const type = replaced.get(head)
      const name = typeof type === "string" ? layout.nameFor(type) : undefined
      tagName = name ?? layout.nameFor(rdf("Description")) ?? "rdf:Description"
      renameElement(open.start, end, tagName)
      if (type !== undefined && name === undefined) add(open.end, [rdf("type"), type])
      // What the tag has said in attributes stands among the children from now on.
      const tag = bytes.toString("latin1", open.start, open.end)
      // The tag was read as latin1, so `index` counts bytes. Read as UTF-8, an "é" in front of the
      // attribute would put the place one too low.
      for (const { 0: attribute, index } of tag.matchAll(propertyAttribute)) {
        const at = open.start + index
        edits.push({ at, removed: text.text({ start: at, end: at + attribute.length }), added: "" })
      }
    }
    for (const [index, piece] of others.entries()) {
      // `others` lacks the tag's piece, so its indexes fit those of `children`.
      const child = children[index]!
      const value: RdfValue | undefined = replaced.get(piece)
      if (value !== undefined)
        edits.push(
          textEdit(
            child.start,
            text.text(child),
            editTags(text.text(child), layout.property([piece.predicate, value], inner), lineEnd),
          ),
        )
      else if (cut.has(piece)) {
        // The space reaches back to the child before, or to the tag for the first one, so that
        // comments in between can be found.
        const before = index === 0 ? open.end : children[index - 1]!.end
        const space = xmlComments.joined(text.text({ start: before, end: child.start }))
        const range = rangeWithComments(
          bytes,
          { start: child.start, end: endOfTrail(child.end) },
          space,
          text.commentStyle(""),
        )
        edits.push({ at: range.start, removed: text.text(range), added: "" })
      }
    }
    for (const { like, property } of news) {
      // A property goes behind the child it resembles. One that is like the tag comes in front of
      // all children, and one without a model goes to the bottom.
      const child = like && like !== head ? children[pieces.indexOf(like) - 1] : undefined
      add(child ? endOfTrail(child.end) : like === head && children.length > 0 ? open.end : bottom, property)
    }
    // A tag that closes itself has no children, so its new ones share one place and it is opened
    // just once.
    for (const [place, texts] of behind)
      if (open.kind === "single")
        edits.push(
          textEdit(
            open.start,
            text.text(open),
            `${text.text(open).replace(/(?<!\s)\s*\/>$/, "")}>${texts}${lineEnd}${indentAt(start)}</${tagName}>`,
          ),
        )
      else edits.push({ at: place, removed: "", added: texts })
  }

  function renameElement(start: number, end: number, name: string): void {
    const [open, old] = /^<([^\s/>]+)/.exec(bytes.toString("utf8", start, end))!
    edits.push(textEdit(start, open, `<${name}`))
    const close = `</${old}>`
    // An end tag is measured back from the end in bytes, since a name may hold letters of several
    // bytes. An element that closes itself ends differently, and only its start is edited.
    const at = end - Buffer.byteLength(close)
    if (bytes.toString("utf8", at, end) === close) edits.push(textEdit(at, close, `</${name}>`))
  }

  function indentAt(place: number): string {
    // Looks for the line break in front of `place`. A negative offset would count from the end of
    // the buffer, hence the lower bound of 0; on the first line the result -1 becomes 0.
    const line = bytes.lastIndexOf(10, Math.max(place - 1, 0)) + 1
    return /^[ \t]*/.exec(bytes.toString("latin1", line, place))![0]
  }

  function endOfTrail(end: number): number {
    return withTrail(bytes, end, xmlComments.isComment)
  }

  function changeRoot(): void {
    const { root } = text.index.elements
    const old = text.text(root)
    let now = old
    for (const axiom of prefixes) {
      // An empty prefix drops the colon as well, so it matches "xmlns=" and not "xmlns:ex=".
      const attribute = new RegExp(
        `(\\s+xmlns${axiom.prefix && ":"}${axiom.prefix}\\s*=\\s*)(?:"[^"]*"|'[^']*')`,
      )
      const written = `"${attributeText(axiom.namespace)}"`
      // If the prefix has another namespace now, the attribute stays for the axiom that says so,
      // whichever of the two comes first.
      if (!ontology.has(axiom)) now = isDeclared(axiom.prefix, ontology) ? now : now.replace(attribute, "")
      else if (attribute.test(now)) now = now.replace(attribute, (_, name: string) => name + written)
      else {
        // A new declaration copies the space in front of the last one: where each stands on its
        // own line, so does this one.
        const gap = [...now.matchAll(/(?<!\s)(\s+)xmlns/g)].at(-1)?.[1] ?? " "
        now = now.replace(
          /(?<!\s)\s*>$/,
          end => `${gap}xmlns${axiom.prefix && ":"}${axiom.prefix}=${written}${end}`,
        )
      }
    }
    // All prefixes are worked into `now` first, because separate edits of the same tag would
    // overlap.
    edits.push(textEdit(root.start, old, now))
  }
}
