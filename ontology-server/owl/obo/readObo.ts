/*
 * Builds an Ontology from the bytes of an OBO file, in an order that lets names be used before
 * they are explained. The header and the relation frames are first searched with regular
 * expressions, which yields the prefixes, the ontology's IRI and the short names of relations. One
 * loop then splits the lines into clauses and hands them to the header reader, to the start of a
 * frame, or to a table of statements chosen by the frame's kind, with annotations for the tags
 * that table lacks. Definitions wait for the end of their frame; merged terms and labels wait for
 * the end of the file. The inner functions share the axiom table, in which names, literals and
 * axioms are plain numbers, and the offset of the current line, which gives faults their place.
 */
import { kindOf, nodeKinds } from "../AxiomTable.ts"
import type { Iri } from "../axioms.ts"
import { languageTag } from "../languageTag.ts"
import { Ontology } from "../Ontology.ts"
import { Prefixes } from "../Prefixes.ts"
import { readFunctional } from "../readFunctional.ts"
import { hasScheme, resolveIri, withoutBlanks } from "../resolveIri.ts"
import { quoted, SyntaxFault } from "../SyntaxFault.ts"
import { obo, oboInOwl, rdfs, xsd } from "../vocabulary.ts"
import { mergedTerm } from "./mergedTerm.ts"
import { isId, OboNames } from "./OboNames.ts"
import { unescaped } from "./oboEscapes.ts"
import {
  headerTags,
  namespaceProperty,
  oboCharacteristics,
  oboLabels,
  oboTags,
  ownVersion,
  partProperty,
  restrictions,
  reversibleChain,
  synonymProperty,
  synonymScopes,
  synonymTypeProperty,
  xrefProperty,
} from "./oboTags.ts"

/** One line of a frame, without its comment. */
interface Clause {
  readonly tag: string
  /** As it was written, escapes included. */
  readonly value: string
  /**
   * The pairs in braces at the end of the line. Their values are already unescaped, unlike the
   * clause's own value, and a name may occur twice.
   */
  readonly qualifiers: readonly (readonly [name: string, value: string])[]
}

/** What a frame describes, by the number of its name. */
interface Frame {
  /**
   * Not simply the heading: a [Typedef] that is marked as a metadata tag becomes an
   * AnnotationProperty.
   */
  readonly kind: "Class" | "ObjectProperty" | "AnnotationProperty" | "NamedIndividual"
  readonly subject: number
  /** Their lines make one definition together. */
  readonly intersection: Part[]
  /**
   * Collected like the intersection and stated as a second axiom of its own when the frame ends.
   */
  readonly union: Part[]
  /**
   * Set by a namespace line. While it is false, endFrame adds the default namespace of the header.
   */
  hasNamespace: boolean
}

/**
 * One line of an intersection or a union. The clause is kept because annotationsOfParts later has
 * to name the class that the line was about.
 */
interface Part {
  readonly operand: number
  readonly clause: Clause
  /**
   * Compared by number when the parts are put together, so equal annotations must have the same
   * number to count as one.
   */
  readonly annotations: readonly number[]
}

/** States what a line says of the thing that its frame is about. */
type Statement = (subject: number, clause: Clause, frame: Frame) => unknown

/**
 * Headings have to match exactly, capitals included; another heading is a fault.
 */
const frameKinds: ReadonlyMap<string, Frame["kind"]> = new Map([
  ["[Term]", "Class"],
  ["[Typedef]", "ObjectProperty"],
  ["[Instance]", "NamedIndividual"],
])

/**
 * The byte codes of a line feed and of "[". In UTF-8 neither can occur inside a longer character,
 * so the bytes can be searched without decoding them.
 */
const [LINE_FEED, OPEN] = [10, 91] as const
/** Older files leave the quotes out. */
const qualifier = /(?<![^\s=,{}"])([^\s=,{}"]+)=(?:"((?:[^"\\]|\\.)*)"|([^\s=,{}"]+))/g
/** Each part can only be read in one way: else a long line that is no list would take for ever. */
const qualifierList =
  /(\{\s*(?:[^\s=,{}"]+=(?:"(?:[^"\\]|\\.)*"|[^\s=,{}"]+(?=[\s,}]))(?:\s*,)?\s*)*\})\s*(?:!.*)?$/y
/**
 * Takes the blanks behind the closing quote too, so the length of the match is where the rest of
 * the value begins. An escaped quote does not end the text.
 */
const quotedStart = /^"([^"\\]*(?:\\.[^"\\]*)*)"\s*/s
/**
 * A comma inside a description does not split the list: GO:1 "a, b", PMID:2 gives GO:1 with the
 * description "a, b", and then PMID:2. The lookbehind keeps a match from starting in the middle of
 * a reference.
 */
const source = /(?<![^,"\\])((?:[^,"\\]|\\.)+?)(?:"((?:[^"\\]|\\.)*)"\s*)?(?:,|$)/g

/** Reads a flat file of the Open Biological Ontologies, which may be in UTF-8, by their usual translation into OWL. */
export function readObo(text: string | Buffer): Ontology {
  // Offsets are counted in bytes from here on, so a string is encoded first.
  const bytes = typeof text === "string" ? Buffer.from(text) : text
  const ontology = new Ontology(undefined, bytes.length / 30)
  const { table } = ontology

  // The header ends where the first line begins with "[". Adding 1 steps over the line feed, and
  // turns the -1 of a failed search into 0, so that a file without frames is all header.
  const firstFrame = bytes[0] === OPEN ? 0 : bytes.indexOf("\n[") + 1 || bytes.length
  // A byte order mark would keep the patterns anchored at a line's beginning from finding the
  // first tag.
  const header = bytes.toString("utf8", 0, firstFrame).replace("\uFEFF", "")
  // Gives the first word behind the first line with this tag. An empty value gives undefined,
  // since the pattern does not look for the word on the next line.
  const headerValue = (tag: string) => new RegExp(`^${tag}:[ \\t]*(\\S+)`, "m").exec(header)?.[1]
  const prefixes = new Prefixes()
  // Reversed so that the first line about a prefix is the last to set it. Lines that lose are kept
  // as annotations by readSpace.
  const spaces = [...header.matchAll(/^idspace:[ \t]*(\S+)[ \t]+(\S+)/gm)].reverse()
  // A lone ":" declares the empty prefix. Namespaces without a scheme are passed over here and
  // become faults when readSpace meets their line.
  for (const [, prefix = "", namespace = ""] of spaces)
    if (hasScheme(namespace)) prefixes.set(prefix === ":" ? "" : prefix, namespace)
  prefixes.addTo(ontology)
  const ontologyIri = readOntologyIri()
  const [usualNamespace] = /^default-namespace:.*/m.exec(header) ?? []
  // readClause cuts off qualifiers and a comment. The value keeps its escapes until endFrame
  // writes it.
  const defaultNamespace = usualNamespace && readClause(usualNamespace.trim()).value
  const view = headerValue("logical-definition-view-relation")
  // Tells the first "ontology" and "data-version" lines, which have been used by now, from
  // repeated ones, which become annotations.
  const headerTagsMet = new Set<string>()
  const names = new OboNames(ontologyIri, prefixes)
  // Has to come before the first call of nameOf, which remembers what it finds. It runs before
  // nameOf exists, so it may only go through names and table.
  const annotationProperties = readRelations()

  // A tag that is missing for a kind is no fault: readStatement makes an annotation of it. The
  // functions use nameOf, which is declared further down, so they can only be called once the loop
  // runs.
  const statements: Readonly<Record<Frame["kind"], ReadonlyMap<string, Statement>>> = {
    Class: tagged({
      is_a: (subject, clause) =>
        say(clause, "SubClassOf", withContext(subject, clause), nameOf(clause.value)),
      // annotateBy returns true when it has dealt with the line, which ends the expression.
      // Otherwise the line must name both a relation and a class.
      relationship: (subject, clause) =>
        annotateBy(clause, subject) ||
        say(clause, "SubClassOf", withContext(subject, clause), readRestriction(clause, false)),
      // Nothing is stated yet, as the lines of a frame make one axiom together; endFrame builds
      // it.
      intersection_of: (_, clause, { intersection }) => define(intersection, clause, readRestriction(clause)),
      union_of: (_, clause, { union }) => define(union, clause, nameOf(clause.value)),
      equivalent_to: pairs("EquivalentClasses"),
      disjoint_from: pairs("DisjointClasses"),
    }),
    ObjectProperty: tagged({
      ...Object.fromEntries(Object.entries(oboCharacteristics).map(([tag, type]) => [tag, is(type)])),
      is_a: relates("SubObjectPropertyOf"),
      domain: relates("ObjectPropertyDomain"),
      range: relates("ObjectPropertyRange"),
      inverse_of: pairs("InverseObjectProperties"),
      equivalent_to: pairs("EquivalentObjectProperties"),
      disjoint_from: pairs("DisjointObjectProperties"),
      // The relation followed by the named one implies the relation itself: if regulates is
      // transitive over part_of, then regulates and part_of in a row give regulates.
      transitive_over: (subject, clause) =>
        say(clause, "SubPropertyChainOf", table.list([subject, nameOf(clause.value)]), subject),
      holds_over_chain: (subject, clause) =>
        say(clause, "SubPropertyChainOf", table.list(namesOf(clause.value)), subject),
      // The axiom is the same as for holds_over_chain and says that the chain implies the
      // relation. That the reverse holds too is told by the added annotation alone.
      equivalent_to_chain: (subject, clause) => {
        const chain = table.node(kindOf("SubPropertyChainOf"), table.list(namesOf(clause.value)), subject)
        const mark = annotation(reversibleChain, table.literal("true"))
        ontology.state(table.annotated(chain, [mark, ...annotationsOf(clause)]))
      },
    }),
    AnnotationProperty: tagged({
      is_a: relates("SubAnnotationPropertyOf"),
      domain: relates("AnnotationPropertyDomain"),
      range: relates("AnnotationPropertyRange"),
    }),
    NamedIndividual: tagged({
      // The class comes first in this axiom, although the line stands below the individual.
      instance_of: (subject, clause) => say(clause, "ClassAssertion", nameOf(clause.value), subject),
      relationship: (subject, clause) => {
        if (annotateBy(clause, subject)) return
        // Splitting gives at least one item, so the 0 merely satisfies the type checker.
        const [relation = 0, target, ...more] = namesOf(clause.value)
        if (target === undefined || more.length > 0) throw noLink(clause.value)
        say(clause, "ObjectPropertyAssertion", relation, subject, target)
      },
    }),
  }

  // Keyed by the id as written, escapes included, so an id is resolved and checked once per
  // spelling.
  const known = new Map<string, number>()
  // Gives the table's number for an id. It throws for what does not look like an id and for an id
  // whose IRI contains blanks, so callers need no check of their own.
  const nameOf = (id: string): number => {
    let name = known.get(id)
    if (name === undefined) {
      const iri = names.iriOf(unescaped(id))
      if (!isId(unescaped(id)) || withoutBlanks(iri) !== iri) throw fault(`${quoted(id)} is no id`)
      name = table.name(iri)
      known.set(id, name)
    }
    return name
  }
  const namesOf = (ids: string) => ids.split(/\s+/).map(nameOf)
  // Kept until the end of the file, because a term with an alternative id may still get a frame of
  // its own further down.
  const mergedTerms: { readonly id: string; readonly into: number }[] = []
  // Together with kind this tells where the loop is: both are undefined in the header, kind alone
  // is set after a heading, and both are set once the id has been read.
  let frame: Frame | undefined
  let kind: Frame["kind"] | undefined
  // The byte offset of the current line. Faults take their position from it, so it may not move on
  // before the line is dealt with.
  let start = 0

  for (let end = 0; start < bytes.length; start = end + 1) {
    end = bytes.indexOf(LINE_FEED, start)
    // The last line may lack a line feed.
    if (end < 0) end = bytes.length
    // Trimming also removes the carriage return of Windows line ends and a byte order mark.
    const line = bytes.toString("utf8", start, end).trim()
    // An empty line does not end a frame; the next heading or the end of the file does.
    if (line === "" || line.startsWith("!")) continue
    if (line.startsWith("[")) {
      // Must run before kind is replaced, since it still needs the old frame.
      endFrame()
      kind = frameKinds.get(line.replace(/(?<!\s)\s*!.*/, ""))
      if (!kind) throw fault(`${quoted(line)} is no frame that OBO knows`)
      continue
    }
    const clause = readClause(line)
    if (!kind) readHeader(clause)
    else if (!frame) frame = beginFrame(kind, clause)
    else readStatement(frame, clause)
  }
  // No heading follows the last frame, so its definitions would be lost without this call.
  endFrame()
  for (const { id, into } of mergedTerms) addMergedTerm(nameOf(id), into)
  // Runs last because it depends on which properties have been used anywhere in the file. Those
  // without a use get neither a declaration nor a label.
  for (const [property, label] of oboLabels)
    if (ontology.countUses(property, "AnnotationProperty") > 0) {
      state("Declaration", table.text("AnnotationProperty"), table.name(property))
      annotate(table.name(property), rdfs("label"), table.literal(label))
    }
  return ontology

  // Only makes the error; callers have to throw it. It points at the line that the loop is
  // reading.
  function fault(reason: string): SyntaxFault {
    return SyntaxFault.inBytes(bytes, start, reason)
  }

  function readOntologyIri(): Iri | undefined {
    const name = headerValue("ontology")
    if (name === undefined) return undefined
    // A name with a colon is taken as an IRI. A short one is completed: "go" becomes the OBO
    // address of go.owl.
    const iri = name.includes(":") ? resolveIri(name, "") : obo(`${name}.owl`)
    ontology.add({ type: "OntologyIri", iri })
    // With the ontology "go", the version "releases/1" becomes the OBO address of
    // go/releases/1/go.owl, while a full IRI stays as it is. Without an ontology name no version
    // is set, and readHeader keeps the line as an annotation.
    const version = headerValue("data-version")
    if (version !== undefined)
      ontology.add({
        type: "VersionIri",
        iri: version.includes("://") ? version : obo(`${name}/${version}/${name}.owl`),
      })
    return iri
  }

  /** Terms use relations by short names that are only explained at the end of the file. */
  function readRelations(): Set<string> {
    // Holds ids as the file writes them, since beginFrame and annotateBy look them up in that
    // form.
    const annotations = new Set<string>()
    for (const content of relationsIn(bytes)) {
      const [id] = valuesOf(content, "id")
      if (id === undefined) continue
      // A short id can take its IRI from the cross-references of its frame. An id with a colon
      // needs no such help.
      const iri = id.includes(":") ? undefined : names.relationOf(valuesOf(content, "xref"))
      if (iri !== undefined && names.addRelation(id, iri))
        annotate(table.name(iri), oboInOwl("shorthand"), table.literal(id))
      if (valuesOf(content, "is_metadata_tag")[0] === "true") annotations.add(id)
    }
    return annotations
  }

  // Splits a line into its tag, its value and the qualifiers in braces, and drops a comment behind
  // "!". The value stays escaped.
  function readClause(line: string): Clause {
    const colon = line.indexOf(":")
    // Without a colon the index is -1, and slicing to that would merely drop the last letter. With
    // 0 the tag is empty and the check below refuses it.
    const tag = line.slice(0, Math.max(colon, 0))
    if (!/^[\w-]+$/.test(tag)) throw fault(`Expected a tag such as “name:” instead of ${quoted(line)}`)
    const value = line.slice(colon + 1).trim()
    // Without either sign there is nothing to cut off, which spares the walk through the letters.
    if (!value.includes("!") && !value.includes("{")) return { tag, value, qualifiers: [] }
    // In plain text a quote is a letter like others.
    const isPlain = oboTags.get(tag)?.value === "text" || headerTags.has(tag)
    let isQuoted = false
    // A sign counts at the beginning of the value or behind a space, outside quotes and unescaped.
    // From GO:1 {a="b"} ! c the value is GO:1 and the qualifier a is b; the comment is dropped.
    for (let index = 0; index < value.length; index++) {
      const letter = value[index]
      if (letter === "\\") index++
      else if (letter === '"' && !isPlain) isQuoted = !isQuoted
      else if (!isQuoted && (letter === "!" || letter === "{") && (index === 0 || value[index - 1] === " ")) {
        // The pattern is sticky and matches only at this index, so the index has to be set before
        // it is used.
        qualifierList.lastIndex = index
        const list = letter === "{" ? qualifierList.exec(value)?.[1] : ""
        // The brace opens no complete list that reaches to the end or to a comment, so it is part
        // of the text and the search goes on.
        if (list === undefined) continue
        const qualifiers = [...list.matchAll(qualifier)].map(
          ([, name = "", text, bare = ""]) => [name, unescaped(text ?? bare)] as const,
        )
        return { tag, value: value.slice(0, index).trimEnd(), qualifiers }
      }
    }
    return { tag, value, qualifiers: [] }
  }

  function readHeader(clause: Clause): void {
    const { tag, value } = clause
    const isRepeated = headerTagsMet.has(tag)
    headerTagsMet.add(tag)
    switch (tag) {
      case "ontology":
        if (!isRepeated) return
        break
      case "data-version":
        // Without an ontology IRI there was no version to set, so even the first line is kept as
        // an annotation.
        if (!isRepeated && ontologyIri !== undefined) return
        break
      case "idspace":
        readSpace(clause)
        return
      case "import": {
        const iri = resolveIri(unescaped(value), "")
        ontology.add({ type: "Import", iri })
        // The import itself takes no annotations here, so its qualifiers hang on a separate
        // annotation of the ontology.
        if (clause.qualifiers.length > 0) stateInHeader(oboInOwl(tag), table.name(iri), clause)
        return
      }
      case "subsetdef":
      case "synonymtypedef":
        readPropertyDefinition(clause)
        return
      case "owl-axioms":
        readAxioms(unescaped(value))
        return
      case "property_value": {
        const [property, content] = readPropertyValue(value, clause)
        stateInHeader(property, content, clause)
        return
      }
    }
    // The usual format version is left out. A tag without a property of its own gets one named
    // after it.
    if (tag !== "format-version" || value !== ownVersion)
      stateInHeader(headerTags.get(tag) ?? oboInOwl(tag), literal(unescaped(value), clause), clause)
  }

  function stateInHeader(property: Iri, value: number, clause: Clause, more: readonly number[] = []): void {
    const annotation = table.node(kindOf("OntologyAnnotation"), table.name(property), value)
    ontology.state(table.annotated(annotation, [...more, ...annotationsOf(clause)]))
  }

  /** "idspace: GO http://… "what for"": the prefix is known by now. */
  function readSpace(clause: Clause): void {
    const [, prefix = "", namespace, description] = /^(\S+)\s+(\S+)\s*(.*)$/.exec(clause.value) ?? []
    if (namespace === undefined || !hasScheme(namespace)) throw fault("Expected a prefix and an IRI")
    // The prefix stands for another namespace than this line says, as happens with a second line
    // for it. The whole line is then kept as text.
    const isTaken = prefixes.namespaceOf(prefix === ":" ? "" : prefix) !== namespace
    const property = oboInOwl(clause.tag)
    if (isTaken) stateInHeader(property, literal(clause.value, clause), clause)
    else if (description || clause.qualifiers.length > 0) {
      // The description becomes a label on the annotation. A line with neither description nor
      // qualifiers states nothing, as the prefix says it all.
      const note = description ? [annotation(rdfs("label"), table.literal(readQuoted(description)[0]))] : []
      stateInHeader(property, table.literal(prefix), clause, note)
    }
  }

  /** "subsetdef: slim "what for"", "synonymtypedef: abbreviation "what it is" EXACT". */
  function readPropertyDefinition(clause: Clause): void {
    const { tag, value } = clause
    const [id = ""] = value.split(/\s/, 1)
    const [description, scope] = readQuoted(value.slice(id.length).trim())
    const property = nameOf(id)
    const isSubset = tag === "subsetdef"
    state("Declaration", table.text("AnnotationProperty"), property)
    state(
      "SubAnnotationPropertyOf",
      property,
      table.name(oboInOwl(isSubset ? "SubsetProperty" : "SynonymTypeProperty")),
    )
    // The text of a subset is a comment, but that of a synonym type is its name.
    const label = rdfs(isSubset ? "comment" : "label")
    annotate(property, label, literal(description, clause), annotationsOf(clause))
    if (isScope(scope)) annotate(property, oboInOwl("hasScope"), table.name(synonymProperty(scope)))
  }

  /** Whole axioms in functional syntax: what the format has no words for. */
  function readAxioms(axioms: string): void {
    try {
      readFunctional(axioms, "", ontology)
    } catch (error) {
      // The other reader knows only the axioms' own text, so its reason is kept and the position
      // is that of this line. Errors of other kinds pass through unchanged.
      throw error instanceof SyntaxFault ? fault(error.reason) : error
    }
  }

  function beginFrame(kind: Frame["kind"], { tag, value: id }: Clause): Frame {
    if (tag !== "id") throw fault(`Expected “id:” at the beginning of a frame instead of ${quoted(tag)}`)
    const subject = nameOf(id)
    // Only a [Typedef] can change its kind here. The id is compared as written, which is how
    // readRelations stored it.
    const isAnnotation = kind === "ObjectProperty" && annotationProperties.has(id)
    const begun: Frame = {
      kind: isAnnotation ? "AnnotationProperty" : kind,
      subject,
      intersection: [],
      union: [],
      hasNamespace: false,
    }
    // addMergedTerm relies on this declaration to see that a class has a frame of its own.
    state("Declaration", table.text(begun.kind), subject)
    // An IRI of another place says all that its name does.
    if (table.nameAt(subject).startsWith(obo("")) && id !== table.nameAt(subject))
      annotate(subject, oboInOwl("id"), table.literal(unescaped(id)))
    return begun
  }

  // Does nothing when no frame is open, as at the first heading or in a file that is all header.
  function endFrame(): void {
    if (kind && !frame) throw fault("A frame has to begin with “id:”")
    if (frame) {
      const { subject, intersection, union } = frame
      for (const [type, parts] of [
        ["ObjectIntersectionOf", intersection],
        ["ObjectUnionOf", union],
      ] as const)
        if (parts.length > 0) {
          const operands = parts.map(({ operand }) => operand)
          // A single line gives its operand itself, not an intersection or union of one.
          const whole = operands.length === 1 ? operands[0]! : table.node(kindOf(type), table.set(operands))
          // With a view relation the subject equals "view some (A and B)" instead of "A and B".
          // Unions are not wrapped.
          const isView = view !== undefined && type === "ObjectIntersectionOf"
          const definition = isView ? table.node(kindOf("ObjectSomeValuesFrom"), nameOf(view), whole) : whole
          const axiom = table.node(kindOf("EquivalentClasses"), table.set([subject, definition]))
          ontology.state(table.annotated(axiom, annotationsOfParts(parts)))
        }
      if (!frame.hasNamespace && defaultNamespace !== undefined)
        annotate(subject, namespaceProperty, table.literal(unescaped(defaultNamespace)))
    }
    // Both are cleared, so that nothing of this frame reaches the next one and it is not stated
    // twice.
    frame = undefined
    kind = undefined
  }

  function readStatement(frame: Frame, clause: Clause): void {
    const statement = statements[frame.kind].get(clause.tag)
    if (statement) statement(frame.subject, clause, frame)
    else if (clause.tag !== "is_metadata_tag") readAnnotation(frame, clause, annotationsOf(clause))
  }

  function define(parts: Part[], clause: Clause, operand: number): void {
    parts.push({ operand, clause, annotations: annotationsOf(clause) })
  }

  /** A definition is one axiom: what is not about its first part alone tells which ones it is about. */
  function annotationsOfParts(parts: readonly Part[]): number[] {
    // For parts A, B and C, an annotation on A alone stays as it is. One on B and C is stated once
    // and itself annotated with the names of B and C.
    return [...new Set(parts.flatMap(({ annotations }) => annotations))].map(each => {
      const about = parts.filter(({ annotations }) => annotations.includes(each))
      if (about.length === 1 && about[0] === parts[0]) return each
      // The last id of a line is the class: "part_of GO:2" is named by GO:2.
      const names = new Set(about.map(({ clause }) => namesOf(clause.value).at(-1)!))
      return table.annotated(
        each,
        [...names].map(name => annotation(partProperty, name)),
      )
    })
  }

  /** A relation may be declared as one that says nothing about the things themselves. */
  function annotateBy(clause: Clause, subject: number): boolean {
    // Returns false, with nothing stated, when the relation is an ordinary one, so that the caller
    // goes on with the line.
    const [relation = "", target] = clause.value.split(/\s+/)
    if (!annotationProperties.has(relation)) return false
    if (target === undefined) throw noLink(clause.value)
    annotate(subject, table.nameAt(nameOf(relation)), nameOf(target), annotationsOf(clause))
    return true
  }

  /** Relates the subject of a frame to what a line names. */
  function relates(type: string): Statement {
    return (subject, clause) => say(clause, type, subject, nameOf(clause.value))
  }

  /** The same where neither comes first. */
  function pairs(type: string): Statement {
    return (subject, clause) => say(clause, type, table.set([subject, nameOf(clause.value)]))
  }

  function is(type: string): Statement {
    // Other values state nothing and leave no annotation either: "is_transitive: false" has no
    // effect on an object property.
    return (subject, clause) => {
      if (clause.value === "true") say(clause, type, subject)
    }
  }

  // Builds an axiom, wraps it in the annotations of the line's qualifiers and states it. The
  // operands must be in the order that the axiom type expects.
  function say(clause: Clause, type: string, ...operands: readonly number[]): void {
    ontology.state(table.annotated(table.node(kindOf(type), ...operands), annotationsOf(clause)))
  }

  // Appends to the annotations it is given, so callers have to pass an array that nothing else
  // uses, such as a new one from annotationsOf.
  function readAnnotation(frame: Frame, clause: Clause, annotations: number[]): void {
    const { subject } = frame
    const { tag, value } = clause
    if (tag === "synonym") {
      const [synonym, rest] = readQuoted(value)
      // Behind the text come up to two words and a list: EXACT abbr [GO:1] gives the scope, the
      // type and the sources.
      const [, first = "", second, sources] = /^([^\s[]+)?\s*([^\s[]+)?\s*(\[.*)?$/.exec(rest) ?? []
      // Without a scope the synonym is RELATED and the first word is its type: "abbr []" means a
      // RELATED synonym of type abbr.
      const [scope, type] = isScope(first) ? [first, second] : ["RELATED", first]
      // A word in capitals that the header does not define as a type is taken for a misspelt
      // scope.
      if (!isScope(first) && /^[A-Z]+$/.test(first) && !isDefined(first))
        throw fault(`${quoted(first)} is none of ${synonymScopes.join(", ")}`)
      if (type) annotations.push(annotation(synonymTypeProperty, nameOf(type)))
      annotations.push(...sourcesOf(sources))
      const property = synonymProperty(scope)
      annotate(subject, property, literal(synonym, clause), annotations)
    } else if (tag === "xref") {
      const [, reference = "", description] = /^(.*?)(?<!\s)\s*(?:"((?:[^"\\]|\\.)*)")?$/.exec(value) ?? []
      if (description !== undefined)
        annotations.push(annotation(rdfs("label"), table.literal(unescaped(description))))
      annotate(subject, xrefProperty, literal(unescaped(reference), clause), annotations)
    } else if (tag === "property_value") {
      const [property, content] = readPropertyValue(value, clause)
      annotate(subject, property, content, annotations)
    } else {
      const known = oboTags.get(tag)
      const property = known?.property ?? oboInOwl(tag)
      // Keeps endFrame from adding the default namespace as well.
      if (tag === "namespace") frame.hasNamespace = true
      // Only classes are merged. The line is also kept as an annotation below.
      if (tag === "alt_id" && frame.kind === "Class" && isId(unescaped(value)))
        mergedTerms.push({ id: value, into: subject })
      if (known?.value === "quoted") {
        const [content, sources] = readQuoted(value)
        annotate(subject, property, literal(content, clause), [...annotations, ...sourcesOf(sources)])
      } else if (known?.value === "entity") annotate(subject, property, nameOf(value), annotations)
      else if (known?.value === "flag")
        annotate(subject, property, table.literal(value, undefined, table.name(xsd("boolean"))), annotations)
      else annotate(subject, property, literal(unescaped(value), clause), annotations)
    }
  }

  function isDefined(synonymType: string): boolean {
    // The caller has checked that the type consists of capital letters, so it needs no escaping.
    // The blank behind it keeps ABC from matching ABCD.
    return new RegExp(`^synonymtypedef:[ \\t]*${synonymType}[ \\t]`, "m").test(header)
  }

  /** "P "text" xsd:string" or "P GO:0000001". */
  function readPropertyValue(value: string, clause: Clause): readonly [property: Iri, value: number] {
    const [id = ""] = value.split(/\s/, 1)
    const content = value.slice(id.length).trim()
    const property = table.nameAt(nameOf(id))
    // A single word without quotes is an id, not a text.
    if (!/["\s]/.test(content)) return [property, nameOf(content)]
    if (!content.startsWith('"')) {
      // Older files leave the quotes out.
      const [, bare = content, type] = /^(\S+)\s+(xsd:\w+)$/.exec(content) ?? []
      // "5 xsd:integer" gives 5 with that type. When no such type ends the line, the whole content
      // is the text.
      return [property, literal(unescaped(bare), clause, type ? nameOf(type) : undefined)]
    }
    const [text, datatype] = readQuoted(content)
    return [property, literal(text, clause, datatype ? nameOf(datatype) : undefined)]
  }

  // Returns the text without its escapes, and what follows it as written, with the blanks between
  // them gone.
  function readQuoted(value: string): readonly [text: string, rest: string] {
    const found = quotedStart.exec(value)
    if (!found) throw fault(`Expected a text in quotes instead of ${quoted(value)}`)
    return [unescaped(found[1]!), value.slice(found[0].length)]
  }

  function sourcesOf(list = ""): number[] {
    const content = list.slice(1, list.lastIndexOf("]")).trim()
    // Both a missing list and an empty "[]" give no sources.
    if (content === "") return []
    return [...content.matchAll(source)].map(([, reference = "", description]) => {
      const found = annotation(xrefProperty, table.literal(unescaped(reference.trim())))
      if (description === undefined) return found
      // The description belongs to the source, so it annotates that annotation and not the axiom.
      return table.annotated(found, [annotation(rdfs("label"), table.literal(unescaped(description)))])
    })
  }

  function literal(value: string, { qualifiers }: Clause, datatype?: number): number {
    // The language is a qualifier of the line but part of the value, which is why annotationsOf
    // leaves it out.
    const written = valueIn(qualifiers, "xml:lang")
    const language = written && languageTag(written)
    if (written && !language) throw fault(`${quoted(written)} is no language tag, such as “en-US”`)
    return table.literal(value, language, datatype)
  }

  function annotationsOf({ qualifiers }: Clause): number[] {
    // Leaves out what other functions read: the language is for literal, and the restrictions are
    // for readRestriction and withContext.
    return qualifiers
      .filter(([name]) => name !== "xml:lang" && !restrictions.test(name))
      .map(([name, value]) => {
        // A name with a colon is an id and is resolved like others; a short one is looked up among
        // the tags, or else named after itself.
        if (name.includes(":")) return annotation(table.nameAt(nameOf(name)), table.literal(value))
        const property = name === "xref" ? xrefProperty : (oboTags.get(name)?.property ?? oboInOwl(name))
        return annotation(property, table.literal(value))
      })
  }

  // Makes a node to hang on an axiom and states nothing, whereas annotate states an axiom about a
  // subject.
  function annotation(property: Iri, value: number): number {
    return table.node(nodeKinds.ANNOTATION, table.name(property), value)
  }

  function annotate(
    subject: number,
    property: Iri,
    value: number,
    annotations: readonly number[] = [],
  ): void {
    const axiom = table.node(kindOf("AnnotationAssertion"), table.name(property), subject, value)
    ontology.state(table.annotated(axiom, annotations))
  }

  function state(type: string, ...operands: readonly number[]): void {
    ontology.state(table.node(kindOf(type), ...operands))
  }

  /** An alternative id is that of a term which has become part of this one. */
  function addMergedTerm(term: number, into: number): void {
    const declaration = table.node(kindOf("Declaration"), table.text("Class"), term)
    // A term that the file declares as a class itself has not gone, so it is left alone.
    if (ontology.states(declaration)) return
    for (const axiom of mergedTerm(table.nameAt(term), table.nameAt(into))) ontology.add(axiom)
  }

  /** Some statements only hold for the part of a class that stands in a relation. */
  function withContext(subject: number, { qualifiers }: Clause): number {
    const qualifierOf = (wanted: string) => valueIn(qualifiers, wanted)
    const relation = qualifierOf("gci_relation")
    const filler = qualifierOf("gci_filler")
    // Both qualifiers are needed, else the subject stays whole. With part_of and GO:2 it becomes
    // "subject and (part_of some GO:2)".
    if (relation === undefined || filler === undefined) return subject
    return both(subject, table.node(kindOf("ObjectSomeValuesFrom"), nameOf(relation), nameOf(filler)))
  }

  function both(one: number, other: number): number {
    return table.node(kindOf("ObjectIntersectionOf"), table.set([one, other]))
  }

  function noLink(value: string): SyntaxFault {
    return fault(`Expected a relation and an id instead of ${quoted(value)}`)
  }

  /** "part_of GO:0000001", or in definitions a class alone. */
  function readRestriction({ value, qualifiers }: Clause, mayBeClass = true): number {
    const [relation = 0, target, ...more] = namesOf(value)
    if (more.length > 0 || (target === undefined && !mayBeClass)) throw noLink(value)
    // With a single id the first name is not a relation but the class itself.
    if (target === undefined) return relation
    const make = (type: string, filler = target) => table.node(kindOf(type), relation, filler)
    if (qualifiers.length === 0) return make("ObjectSomeValuesFrom")
    const qualifierOf = (wanted: string) => valueIn(qualifiers, wanted)
    const count = (type: string, number: string) => {
      // Up to 15 digits a number is exact in JavaScript. Converting it there and back removes
      // leading zeros: 007 becomes 7.
      if (!/^\d{1,15}$/.test(number)) throw fault(`${quoted(number)} is no number`)
      return table.node(
        kindOf(`Object${type}Cardinality`),
        table.text(String(Number(number))),
        relation,
        target,
      )
    }
    const [exact, least, most] = ["cardinality", "minCardinality", "maxCardinality"].map(qualifierOf)
    // None at all is written as "relation only not target". This comes before the counts, so a
    // maximum of 0 wins over a minimum.
    if (exact === "0" || most === "0")
      return make("ObjectAllValuesFrom", table.node(kindOf("ObjectComplementOf"), target))
    if (exact !== undefined) return count("Exact", exact)
    // A minimum of 2 and a maximum of 4 become an intersection of two restrictions. Any count
    // takes precedence over all_only and all_some.
    if (least !== undefined && most !== undefined) return both(count("Min", least), count("Max", most))
    if (least !== undefined) return count("Min", least)
    if (most !== undefined) return count("Max", most)
    // all_some by itself changes nothing, as "some" is the usual meaning.
    if (qualifierOf("all_only") !== "true") return make("ObjectSomeValuesFrom")
    const only = make("ObjectAllValuesFrom")
    // "Only" also holds for a thing without any such relation, so "some" is added when the line
    // asks for both.
    return qualifierOf("all_some") === "true" ? both(make("ObjectSomeValuesFrom"), only) : only
  }
}

/**
 * Yields the text of the relation frames, from the heading up to the next line that begins with
 * "[".
 */
function* relationsIn(bytes: Buffer): Generator<string> {
  for (let start = bytes.indexOf("[Typedef]"); start >= 0; start = bytes.indexOf("[Typedef]", start + 1)) {
    // The heading's text inside another line, such as a comment, begins no frame.
    if (start > 0 && bytes[start - 1] !== LINE_FEED) continue
    const end = bytes.indexOf("\n[", start)
    yield bytes.toString("utf8", start, end < 0 ? bytes.length : end)
  }
}

/** The values of one tag in a frame that are a single word, without descriptions and comments. */
function valuesOf(frame: string, tag: string): string[] {
  // Anything but a description, qualifiers or a comment behind the word rules the line out: "id:
  // part_of ! x" gives part_of, while "id: a b" gives nothing.
  return [...frame.matchAll(new RegExp(`^${tag}:[ \\t]*(\\S+)(?=[ \\t\\r]*(?:["!{].*)?$)`, "gm"))].map(
    ([, value]) => value!,
  )
}

function tagged(statements: Readonly<Record<string, Statement>>): ReadonlyMap<string, Statement> {
  // In a map a tag such as "constructor" finds nothing, whereas a plain object would return an
  // inherited member.
  return new Map(Object.entries(statements))
}

function valueIn(qualifiers: Clause["qualifiers"], wanted: string): string | undefined {
  // The first of several qualifiers with the same name wins.
  return qualifiers.find(([name]) => name === wanted)?.[1]
}

function isScope(text: string): boolean {
  // Capitals matter: "exact" is no scope.
  return (synonymScopes as readonly string[]).includes(text)
}
