/*
 * Writes an ontology in Manchester syntax, as frames: one per name and kind of thing, with a line
 * for each axiom in it, and separate frames for axioms that fit under no name. What the syntax has
 * no words for, or other programs refuse, is still written, on lines that begin with ownMark.
 * Prefixes are settled first; names that are used but not declared then get frames too, marked as
 * such. The body goes out piece by piece, and the head with the prefixes is returned at the end.
 */
import { isRecord } from "../../protocol/checks.ts"
import { type AxiomBlock, axiomBlocks } from "./axiomBlocks.ts"
import type {
  Annotation,
  AnnotationValue,
  AxiomOf,
  ClassExpression,
  DataRange,
  EntityKind,
  Iri,
  Literal,
  ObjectPropertyExpression,
  OwlAxiom,
  RuleAtom,
  Variable,
} from "./axioms.ts"
import { headLines } from "./comments.ts"
import { headerAnnotations } from "./entityBlocks.ts"
import { expressionText, factText, literalText } from "./expressionText.ts"
import type { Ontology } from "./Ontology.ts"
import { Prefixes } from "./Prefixes.ts"
import { ownMark, variableNamespace } from "./readManchester.ts"
import type { TextBuilder } from "./TextBuilder.ts"
import { undeclared } from "./undeclaredNames.ts"
import { owl, standardAnnotationProperties, standardDatatypes } from "./vocabulary.ts"

const keywords: Readonly<Record<EntityKind, string>> = {
  Class: "Class",
  ObjectProperty: "ObjectProperty",
  DataProperty: "DataProperty",
  AnnotationProperty: "AnnotationProperty",
  Datatype: "Datatype",
  NamedIndividual: "Individual",
}

type Declaration = AxiomOf<"Declaration">

/** One line of a frame, and the kind of frame in which it stands. */
interface Section {
  /**
   * Need not be the kind of the block: one name can have a frame as a class and another as an
   * individual.
   */
  readonly kind: EntityKind
  readonly name: string
  /**
   * Without the annotations on the axiom, which the caller puts before it.
   */
  readonly item: string
}

/** What the syntax knows without a frame. */
const known: Partial<Record<EntityKind, readonly Iri[]>> = {
  Class: [owl("Thing"), owl("Nothing")],
  Datatype: standardDatatypes,
  AnnotationProperty: standardAnnotationProperties,
}

/** Each axiom has a line of its own, so that an edit changes no other. */
export function writeManchester(ontology: Ontology, body: TextBuilder): string {
  const prefixes = Prefixes.of(ontology)
  prefixes.cover(ontology)
  const nameOf = (iri: Iri) => (iri.startsWith("_:") ? iri : (prefixes.shorten(iri) ?? `<${iri}>`))
  for (const part of manchesterBody(ontology, framelessNames(ontology), nameOf)) body.add(part)
  const declarations = prefixes.entries().map(([prefix, namespace]) => `Prefix: ${prefix}: <${namespace}>\n`)
  return headLines(ontology) + declarations.join("")
}

/** Names that need a frame, because readers refuse a text without, though nothing declares them. */
export function framelessNames(ontology: Ontology): Declaration[] {
  // Goes by kind as well as by name: owl:Thing needs no frame as a class, but does as an
  // individual. Kinds that the table lacks let all their names through.
  return [...undeclared(ontology)].filter(({ kind, entity }) => !known[kind]?.includes(entity))
}

/** All but the prefixes. */
export function* manchesterBody(
  ontology: Ontology,
  frameless: readonly Declaration[],
  nameOf: (iri: Iri) => string,
): Generator<string> {
  const text = manchesterText(nameOf)
  const [iri] = ontology.axioms("OntologyIri")
  const [version] = ontology.axioms("VersionIri")
  yield `\nOntology:${iri ? ` <${iri.iri}>${version ? ` <${version.iri}>` : ""}` : ""}\n`
  for (const { iri } of ontology.axioms("Import")) yield `Import: <${iri}>\n`
  for (const annotation of headerAnnotations(ontology))
    yield shownLine(`Annotations: ${text.annotation(annotation)}`, !isOwn(annotation))
  // Compares the objects themselves, so a declaration of the ontology with the same content is not
  // taken for one of these.
  const isFrameless = new Set<OwlAxiom>(frameless)
  for (const block of axiomBlocks(ontology, frameless)) yield text.frames(block, isFrameless).join("")
}

/** A rule without the annotations on it. */
export function ruleText({ body, head }: AxiomOf<"Rule">, nameOf: (iri: Iri) => string): string {
  const { atom } = manchesterText(nameOf)
  return `${body.map(atom).join(", ")} -> ${head.map(atom).join(", ")}`
}

function manchesterText(nameOf: (iri: Iri) => string) {
  type Expression = ClassExpression | DataRange | ObjectPropertyExpression
  const expression = (value: Expression) => expressionText(value, nameOf)
  /** In a list, where "and" and "or" could run on into the next item, nothing is needed: a comma ends them. */
  const list = (values: readonly Expression[], separator = ", ") => values.map(expression).join(separator)
  /** Other programs take a short name here for that of an individual only. */
  const value = (each: AnnotationValue) =>
    typeof each === "string" ? (each.startsWith("_:") ? each : `<${each}>`) : literalText(each, nameOf)
  const annotation = ({ annotations, property, value: each }: Annotation): string =>
    `${annotationsOf(annotations)}${nameOf(property)} ${value(each)}`
  // Ends with a space when there is anything, so that callers can put it straight before what it
  // is about. Annotations on annotations nest, as the two functions call each other.
  const annotationsOf = (annotations: readonly Annotation[] = []): string =>
    annotations.length === 0 ? "" : `Annotations: ${annotations.map(annotation).join(", ")} `

  /** The other one of two members. */
  const other = (members: readonly Expression[], name: Iri) =>
    expression(members.find(each => each !== name) ?? name)

  /** `isFrameless` holds declarations that the ontology lacks. */
  function frames(
    { name, kind = "NamedIndividual", axioms }: AxiomBlock,
    isFrameless: ReadonlySet<OwlAxiom>,
  ): string[] {
    // Keeps the order in which the kinds first turn up, which becomes the order of the frames.
    const sections = new Map<EntityKind, string[]>()
    const declared = new Set<EntityKind>()
    // Makes the list when it is first asked for, so a declaration alone still gives a frame, with
    // no lines in it.
    const linesOf = (each: EntityKind) => {
      const lines = sections.get(each) ?? []
      sections.set(each, lines)
      return lines
    }
    const general: string[] = []
    for (const axiom of axioms()) {
      const start = annotationsOf(axiom.annotations)
      if (axiom.type === "Declaration") {
        const lines = linesOf(axiom.kind)
        // The heading of a frame has no room for annotations on the declaration, so they get a
        // marked line. The kind does not count as declared then: the frame is marked as
        // undeclared, and this line tells of the declaration instead.
        if (axiom.annotations) lines.push(shownLine(`    Declaration: ${start.trimEnd()}`, false))
        else if (!isFrameless.has(axiom)) declared.add(axiom.kind)
      } else {
        const section = sectionOf(axiom, name, kind)
        // An assertion has a value and annotations just as an annotation does, so isOwn can test
        // it whole.
        const annotations = axiom.type === "AnnotationAssertion" ? [axiom] : axiom.annotations
        // Other programs refuse annotations on the definition of a datatype.
        const isNotedRange = axiom.type === "DatatypeDefinition" && start !== ""
        // Lines that fail here are kept behind the mark, not dropped.
        const isShown = !annotations?.some(isOwn) && !namesNobody(axiom) && !isNotedRange
        if (section)
          linesOf(section.kind).push(shownLine(`    ${section.name}: ${start}${section.item}`, isShown))
        else general.push(generalFrame(axiom, start, isShown))
      }
    }
    // Nodes without a name get no mark for a missing declaration.
    const own = [...sections].map(
      ([each, lines]) =>
        `\n${declared.has(each) || name.startsWith("_:") ? "" : `${ownMark}Undeclared:\n`}${keywords[each]}: ${nameOf(name)}\n${lines.join("")}`,
    )
    return [...own, ...general]
  }

  /** The line in the frame of `name` that says this; undefined for what needs a frame of its own. */
  function sectionOf(axiom: OwlAxiom, name: Iri, kind: EntityKind): Section | undefined {
    if (name === "") return undefined
    const section = (kind: EntityKind, section: string, item: string) => ({ kind, name: section, item })
    switch (axiom.type) {
      case "AnnotationAssertion":
        return section(kind, "Annotations", `${nameOf(axiom.property)} ${value(axiom.value)}`)
      case "SubClassOf":
        return section("Class", "SubClassOf", expression(axiom.superClass))
      case "EquivalentClasses":
      case "DisjointClasses":
        // Only a pair has one "other" member to put under the name; longer lists get a frame of
        // their own.
        if (axiom.classes.length !== 2) return undefined
        return section(
          "Class",
          axiom.type === "EquivalentClasses" ? "EquivalentTo" : "DisjointWith",
          other(axiom.classes, name),
        )
      case "DisjointUnion":
        return section("Class", "DisjointUnionOf", list(axiom.classes))
      case "HasKey":
        // One list for both kinds of property: the line does not tell them apart.
        return section("Class", "HasKey", list([...axiom.objectProperties, ...axiom.dataProperties]))
      case "DatatypeDefinition":
        return section("Datatype", "EquivalentTo", expression(axiom.range))
      case "SubObjectPropertyOf":
      case "SubDataPropertyOf":
      case "SubAnnotationPropertyOf":
        return section(propertyKind(axiom.type), "SubPropertyOf", expression(axiom.superProperty))
      case "SubPropertyChainOf":
        return section("ObjectProperty", "SubPropertyChain", list(axiom.chain, " o "))
      case "EquivalentObjectProperties":
      case "EquivalentDataProperties":
      case "DisjointObjectProperties":
      case "DisjointDataProperties":
        if (axiom.properties.length !== 2) return undefined
        return section(
          propertyKind(axiom.type),
          axiom.type.startsWith("Equivalent") ? "EquivalentTo" : "DisjointWith",
          other(axiom.properties, name),
        )
      case "InverseObjectProperties":
        return section("ObjectProperty", "InverseOf", other(axiom.properties, name))
      case "ObjectPropertyDomain":
      case "DataPropertyDomain":
        return section(propertyKind(axiom.type), "Domain", expression(axiom.domain))
      case "AnnotationPropertyDomain":
        return section("AnnotationProperty", "Domain", `<${axiom.domain}>`)
      case "ObjectPropertyRange":
      case "DataPropertyRange":
        return section(propertyKind(axiom.type), "Range", expression(axiom.range))
      case "AnnotationPropertyRange":
        return section("AnnotationProperty", "Range", `<${axiom.range}>`)
      case "ClassAssertion":
        return section("NamedIndividual", "Types", expression(axiom.class))
      case "SameIndividual":
      case "DifferentIndividuals":
        if (axiom.individuals.length !== 2) return undefined
        return section(
          "NamedIndividual",
          axiom.type === "SameIndividual" ? "SameAs" : "DifferentFrom",
          other(axiom.individuals, name),
        )
      case "ObjectPropertyAssertion":
      case "NegativeObjectPropertyAssertion":
      case "DataPropertyAssertion":
      case "NegativeDataPropertyAssertion":
        return section("NamedIndividual", "Facts", factText(axiom, nameOf))
      case "Declaration":
      case "Rule":
        return undefined
      // What is left are the characteristics, whose type is the keyword with an ending:
      // FunctionalObjectProperty and FunctionalDataProperty both become "Functional",
      // InverseFunctionalObjectProperty becomes "InverseFunctional".
      default:
        return section(
          propertyKind(axiom.type),
          "Characteristics",
          axiom.type.replace(/(?:Object|Data)Property$/, ""),
        )
    }
  }

  // For what has no name to stand under. Lists of equal or different things have keywords of their
  // own, a subclass statement is reworded, and keys and statements about property expressions
  // become marked frames.
  function generalFrame(axiom: OwlAxiom, start: string, isShown: boolean): string {
    const frame = (line: string) => (isShown ? `\n${line}\n` : ownLines(line))
    switch (axiom.type) {
      case "EquivalentClasses":
      case "DisjointClasses":
        return frame(`${axiom.type}: ${start}${list(axiom.classes)}`)
      case "EquivalentObjectProperties":
      case "EquivalentDataProperties":
        return frame(`EquivalentProperties: ${start}${list(axiom.properties)}`)
      case "DisjointObjectProperties":
      case "DisjointDataProperties":
        return frame(`DisjointProperties: ${start}${list(axiom.properties)}`)
      case "SameIndividual":
      case "DifferentIndividuals":
        return frame(`${axiom.type}: ${start}${axiom.individuals.map(nameOf).join(", ")}`)
      case "SubClassOf": {
        const { subClass, superClass } = axiom
        // A is a subclass of B exactly when A equals "A and B", so a subclass without a name can
        // be told as an equivalence.
        const both = expression({ type: "ObjectIntersectionOf", operands: [subClass, superClass] })
        return frame(`EquivalentClasses: ${start}${expression(subClass)}, ${both}`)
      }
      case "Rule": {
        const rule = `${ruleText(axiom, nameOf)}\n`
        // A rule with an empty side is written, but marked.
        if (!isShown || axiom.body.length === 0 || axiom.head.length === 0)
          return ownLines(`Rule: ${start}${rule}`)
        // The annotations stand on a marked line between the keyword and the rule. ownLines starts
        // and ends with a line break, so the rule follows on a line of its own.
        return start === "" ? `\nRule: ${rule}` : `\nRule:${ownLines(start)}    ${rule}`
      }
      case "HasKey":
        // The "-" stands for any name that is not empty: the section for a key does not use it,
        // and is undefined only for an empty one.
        return ownLines(
          `Class: (${expression(axiom.class)})\n    HasKey: ${start}${sectionOf(axiom, "-", "Class")!.item}\n`,
        )
    }
    // The subject of the frame. The order counts: a subproperty axiom has both ends and must stand
    // under the lower one, while a property chain has just the upper one.
    const property =
      "subProperty" in axiom
        ? axiom.subProperty
        : "superProperty" in axiom
          ? axiom.superProperty
          : "property" in axiom
            ? axiom.property
            : ""
    const { name, item } = sectionOf(axiom, "-", "ObjectProperty")!
    return ownLines(`ObjectProperty: ${expression(property)}\n    ${name}: ${start}${item}\n`)
  }

  function atom(each: RuleAtom): string {
    // Brackets keep a longer expression apart from the arguments that follow it.
    const whole = (part: Expression) => (typeof part === "string" ? nameOf(part) : `(${expression(part)})`)
    switch (each.type) {
      case "ClassAtom":
        return `${whole(each.class)}(${argument(each.argument)})`
      case "DataRangeAtom":
        return `${whole(each.range)}(${argument(each.argument)})`
      case "ObjectPropertyAtom":
      case "DataPropertyAtom":
        return `${expression(each.property)}(${argument(each.first)}, ${argument(each.second)})`
      case "BuiltInAtom":
        return `<${each.builtIn}>(${each.arguments.map(argument).join(", ")})`
      case "SameIndividualAtom":
        return `SameAs(${argument(each.first)}, ${argument(each.second)})`
      case "DifferentIndividualsAtom":
        return `DifferentFrom(${argument(each.first)}, ${argument(each.second)})`
    }
  }

  function argument(each: Iri | Literal | Variable): string {
    if (typeof each === "string") return nameOf(each)
    if ("value" in each) return literalText(each, nameOf)
    // A variable of this namespace is cut short when it ends in word characters right after a "#".
    // One that ends in "#x-1" fails the test and is written whole.
    const isShort = each.name.startsWith(variableNamespace) && /#\w+$/.test(each.name)
    return isShort ? `?${each.name.slice(variableNamespace.length)}` : `?<${each.name}>`
  }

  return { annotation, atom, frames }
}

/** Whole lines, also where a text within them goes over several. */
function ownLines(lines: string): string {
  // Each line gets the mark, since a line break within a literal would otherwise leave the rest of
  // it outside. The result starts with a line break, which sets it apart from what stands before.
  return `\n${ownMark}${lines.trimEnd().replaceAll("\n", `\n${ownMark}`)}\n`
}

/** Whether an expression in it stands for somebody without a name, as "likes value _:x": other programs refuse that. */
export function namesNobody(part: unknown): boolean {
  // Goes through axioms and expressions to any depth, but stops at objects without a type, such as
  // annotations.
  if (Array.isArray(part)) return part.some(namesNobody)
  if (!isRecord(part) || !("type" in part)) return false
  // These two alone count: a nameless individual as the subject of an assertion does not.
  const individuals =
    part.type === "ObjectHasValue" ? [part.value] : part.type === "ObjectOneOf" ? part.individuals : []
  return (
    [individuals].flat().some(each => String(each).startsWith("_:")) || Object.values(part).some(namesNobody)
  )
}

function shownLine(line: string, isShown: boolean): string {
  // Within a frame the line break at the start would leave a gap, so it is cut off.
  return isShown ? `${line}\n` : ownLines(line).slice(1)
}

/** Other programs refuse annotations whose value is a node without a name. */
function isOwn({ value, annotations = [] }: Annotation): boolean {
  // Looks into annotations on the annotation too: one such value deep inside is enough to mark the
  // whole line.
  return (typeof value === "string" && value.startsWith("_:")) || annotations.some(isOwn)
}

/**
 * Goes by the words in the type of an axiom, with object properties as the rest: SubDataPropertyOf
 * gives "DataProperty", TransitiveObjectProperty gives "ObjectProperty".
 */
function propertyKind(type: string): EntityKind {
  return type.includes("Annotation")
    ? "AnnotationProperty"
    : type.includes("Data")
      ? "DataProperty"
      : "ObjectProperty"
}
