/*
 * Puts single OWL axioms into OBO lines for the frame of one entity. oboLineWriter binds the
 * naming function, the labels and the view; its linesOf picks a tag by the axiom's type and the
 * frame's kind, then has the ids, qualifiers and label comment put together behind it. A part
 * without an id, or an annotation that fits no qualifier, makes the result undefined, and that
 * travels up unchanged so that the caller can keep the axiom in another way. The caller also has
 * to pass the tags that the frame already has, since nothing here records what was written.
 */
import type { Annotation, AxiomOf, ClassExpression, EntityKind, Iri, Literal, OwlAxiom } from "../axioms.ts"
import { isOwlDatatype } from "../datatypeMap.ts"
import { compare } from "../entityBlocks.ts"
import { oboInOwl, rdfs, xsd } from "../vocabulary.ts"
import { isId } from "./OboNames.ts"
import { escaped, plain, quotedText } from "./oboEscapes.ts"
import {
  oboCharacteristics,
  oboTags,
  partProperty,
  restrictions,
  reversibleChain,
  synonymProperty,
  synonymScopes,
  synonymTypeProperty,
  xrefProperty,
} from "./oboTags.ts"

/**
 * The value is ready to stand behind "tag: ": signs are escaped, and qualifiers and comment are
 * included.
 */
export interface OboLine {
  readonly tag: string
  readonly value: string
}

/**
 * Values are raw here and get their quotes in qualifiersOf. A list of pairs rather than a map,
 * because order counts and a name may occur twice.
 */
type Qualifiers = readonly (readonly [name: string, value: string])[]
type Annotations = readonly Annotation[] | undefined

/** A frame has one of these at most. */
const singleTags = new Set(
  "name namespace def comment is_obsolete is_anonymous builtin created_by creation_date".split(" "),
)

/**
 * Should two tags have the same property, the later one in oboTags wins.
 */
const tagByProperty = new Map([...oboTags].map(([tag, { property }]) => [property, tag]))
/**
 * From a synonym's property back to its scope word, such as NARROW for hasNarrowSynonym.
 */
export const scopeByProperty = new Map(synonymScopes.map(scope => [synonymProperty(scope), scope]))
const characteristicTags = new Map<string, string>(
  Object.entries(oboCharacteristics).map(([tag, type]) => [type, tag]),
)

/**
 * Puts axioms into the words of OBO, one line each. `labels` stand as comments beside the ids. With a `view`, what definitions
 * tell is not the thing itself, but what it has this relation to.
 */
export function oboLineWriter(
  idOf: (iri: Iri) => string | undefined,
  labels: ReadonlyMap<string, string>,
  view?: Iri,
) {
  // The three functions are declared below and share idOf, labels and view.
  return { linesOf, propertyValue, qualifiersOf }

  /** Undefined when there are no words for the axiom; `tags` are those that the frame has. */
  function linesOf(
    axiom: OwlAxiom,
    name: Iri,
    kind: EntityKind,
    tags: ReadonlySet<string>,
  ): readonly OboLine[] | undefined {
    // Annotations are turned into qualifiers on every path; where they can't be, the axiom gets no
    // line rather than one that says less.
    const { annotations } = axiom
    // The common way to a single line: a superclass GO_2 under "is_a" gives "GO:2", with
    // qualifiers and the label's comment behind it, or undefined as a whole.
    const link = (tag: string, parts: readonly unknown[], qualifiers: Qualifiers = []) => {
      const value = linkOf(parts, annotations, qualifiers)
      return value === undefined ? undefined : [{ tag, value }]
    }
    const isClass = kind === "Class"
    const isRelation = kind === "ObjectProperty"
    if (axiom.type === "AnnotationAssertion") {
      // Comes before the questions about the kind, since annotations can stand in a frame of any
      // kind.
      const line = annotationLine(axiom, tags)
      return line && [line]
    }
    // Characteristics have no operand, so the value is "true" with its qualifiers, as in
    // "is_asymmetric: true".
    const characteristic = characteristicTags.get(axiom.type)
    if (characteristic !== undefined && isRelation) {
      const qualifiers = qualifiersOf(annotations)
      return qualifiers === undefined ? undefined : [{ tag: characteristic, value: `true${qualifiers}` }]
    }
    switch (axiom.type) {
      case "SubClassOf": {
        const { superClass } = axiom
        if (!isClass) return undefined
        // contextOf finds nothing for a named subclass, but also nothing for an expression that it
        // can't take apart. The caller must therefore pass only axioms whose subclass is the
        // frame's class or an intersection that contextOf understands.
        const context = contextOf(axiom)?.parts.map(idOf)
        // Without its context the line would claim for the whole class what holds only for a part
        // of it, so a missing id gives up the axiom.
        if (context?.includes(undefined)) return undefined
        const qualifiers: Qualifiers = context
          ? [
              ["gci_relation", context[0]!],
              ["gci_filler", context[1]!],
            ]
          : []
        if (typeof superClass === "string") return link("is_a", [superClass], qualifiers)
        // A superclass that is no name has to be a restriction; its own qualifiers follow those of
        // the context.
        const restriction = restrictionOf(superClass)
        return (
          restriction && link("relationship", restriction.parts, [...qualifiers, ...restriction.qualifiers])
        )
      }
      case "EquivalentClasses": {
        // Undefined for three or more classes, as a line has room for one other.
        const other = otherOf(axiom.classes, name)
        if (!isClass || other === undefined) return undefined
        if (typeof other === "string") return link("equivalent_to", [other])
        return definitionLines(other, tags, annotations)
      }
      case "DisjointClasses":
        // The other member may be missing or an anonymous expression; link refuses both, because
        // idsOf takes nothing but names. The relation cases below rely on the same.
        return isClass ? link("disjoint_from", [otherOf(axiom.classes, name)]) : undefined
      case "SubObjectPropertyOf":
        return isRelation ? link("is_a", [axiom.superProperty]) : undefined
      case "EquivalentObjectProperties":
        return isRelation ? link("equivalent_to", [otherOf(axiom.properties, name)]) : undefined
      case "DisjointObjectProperties":
        return isRelation ? link("disjoint_from", [otherOf(axiom.properties, name)]) : undefined
      case "InverseObjectProperties":
        return isRelation ? link("inverse_of", [otherOf(axiom.properties, name)]) : undefined
      case "SubPropertyChainOf": {
        const { chain } = axiom
        // Both chain tags name two relations at most, so longer chains have no words.
        if (!isRelation || chain.length !== 2) return undefined
        const isReversible = ({ property }: Annotation) => property === reversibleChain
        // The tag equivalent_to_chain says by itself what this annotation says, so the annotation
        // is taken out of the qualifiers and the others stay.
        if (annotations?.some(isReversible)) {
          const value = linkOf(
            chain,
            annotations.filter(annotation => !isReversible(annotation)),
          )
          return value === undefined ? undefined : [{ tag: "equivalent_to_chain", value }]
        }
        // A chain that starts with the frame's own relation needs just its second link: in the
        // frame of GO:1, the chain GO:1, part_of becomes "transitive_over: part_of". The other way
        // round, both are written: "holds_over_chain: part_of GO:1".
        return chain[0] === name ? link("transitive_over", [chain[1]]) : link("holds_over_chain", chain)
      }
      case "ObjectPropertyDomain":
        return isRelation ? link("domain", [axiom.domain]) : undefined
      case "ObjectPropertyRange":
        return isRelation ? link("range", [axiom.range]) : undefined
      case "SubAnnotationPropertyOf":
        return kind === "AnnotationProperty" ? link("is_a", [axiom.superProperty]) : undefined
      case "AnnotationPropertyDomain":
        return kind === "AnnotationProperty" ? link("domain", [axiom.domain]) : undefined
      case "AnnotationPropertyRange":
        return kind === "AnnotationProperty" ? link("range", [axiom.range]) : undefined
      case "ClassAssertion":
        return kind === "NamedIndividual" ? link("instance_of", [axiom.class]) : undefined
      case "ObjectPropertyAssertion":
        return kind === "NamedIndividual" ? link("relationship", [axiom.property, axiom.target]) : undefined
      default:
        return undefined
    }
  }

  /** Ids with qualifiers, and the name of the last one as a comment. */
  function linkOf(
    parts: readonly unknown[],
    annotations?: Annotations,
    more: Qualifiers = [],
  ): string | undefined {
    // Anonymous expressions become undefined here, which is why callers may pass parts without
    // looking at them.
    const ids = idsOf(parts, annotations, more)
    // In "part_of GO:2" the comment names GO:2, the target, and not the relation.
    const label = labels.get(String(parts.at(-1)))
    return ids === undefined || label === undefined ? ids : `${ids} ! ${label}`
  }

  function idsOf(
    parts: readonly unknown[],
    annotations?: Annotations,
    more: Qualifiers = [],
  ): string | undefined {
    const written = parts.map(part => (typeof part === "string" ? idOf(part) : undefined))
    const qualifiers = qualifiersOf(annotations, more)
    return written.includes(undefined) || qualifiers === undefined
      ? undefined
      : written.join(" ") + qualifiers
  }

  /** A frame has one definition of each kind; its parts have a line each. */
  function definitionLines(
    whole: ClassExpression,
    tags: ReadonlySet<string>,
    annotations: Annotations,
  ): readonly OboLine[] | undefined {
    // With the view part_of, the definition "part_of some (B and C)" is written as the lines of "B
    // and C" alone, and a reader puts the relation back around it.
    const isView =
      typeof whole === "object" && whole.type === "ObjectSomeValuesFrom" && whole.property === view
    const definition = isView ? whole.filler : whole
    if (typeof definition === "string") return undefined
    const isUnion = definition.type === "ObjectUnionOf"
    // An intersection must have the view's relation around it exactly when there is a view, since
    // a reader would add it to a bare one. A union must not have it: union_of is read as it
    // stands.
    if (isView === (isUnion || view === undefined)) return undefined
    if (!isUnion && definition.type !== "ObjectIntersectionOf") return undefined
    const tag = isUnion ? "union_of" : "intersection_of"
    // A second definition would run together with the first, as the lines of a frame with the same
    // tag are read as one. A single operand makes no definition either.
    if (tags.has(tag) || definition.operands.length < 2) return undefined
    // In a union, operands must be named; in an intersection they may also be restrictions,
    // written as relation and target. Each line is first written without annotations, to see
    // whether it can be said at all and to sort by it.
    const lines = definition.operands.map(operand => {
      const isNamed = typeof operand === "string"
      const restriction = isUnion || isNamed ? undefined : restrictionOf(operand)
      const parts = isNamed ? [operand] : restriction?.parts
      const write = (own: Annotations) => linkOf(parts ?? [operand], own, restriction?.qualifiers)
      return { isNamed, target: parts?.at(-1), write, value: write([]) }
    })
    if (lines.some(({ value }) => value === undefined)) return undefined
    // What a thing is comes before how it differs.
    lines.sort(
      (one, other) =>
        Number(other.isNamed) - Number(one.isNamed) || compareText(one.value ?? "", other.value ?? ""),
    )
    // An annotation may carry notes that name the targets of the lines it was read from. It goes
    // to those lines if all of them are found; otherwise "on" is empty, and so it is for an
    // annotation without notes.
    const qualifiers = (annotations ?? []).map(annotation => {
      const parts = partsOf(annotation)
      const isKnown = parts.every(part => lines.some(({ target }) => target === part))
      return { annotation, on: isKnown ? lines.filter(({ target }) => parts.includes(target)) : [] }
    })
    // In the first line, a qualifier that stands nowhere else would lose the word about its part.
    const alone = new Set(qualifiers.flatMap(({ on }) => (on.length === 1 ? on : [])))
    // A qualifier in the first line alone is read as one about the whole definition. So for GO:2
    // with a source of its own and "part_of GO:3" without, GO:2 moves behind. The sort is stable
    // and keeps the earlier order otherwise.
    lines.sort((one, other) => Number(alone.has(one)) - Number(alone.has(other)))
    // If such a line still comes first, all lines have a qualifier of their own and none can take
    // its place.
    if (lines[0] && alone.has(lines[0])) return undefined
    const values = lines.map((line, index) =>
      line.write(
        qualifiers.flatMap(({ annotation, on }) => {
          // The notes are dropped for lines they point to, as the place of the qualifier says the
          // same. An annotation that belongs to no line goes to the first one with its notes, and
          // qualifiersOf refuses it if there are some.
          const { property, value } = annotation
          if (on.length > 0) return on.includes(line) ? [{ property, value }] : []
          return index === 0 ? [annotation] : []
        }),
      ),
    )
    // All lines or none, since a definition that lacks one part is a different definition.
    return values.every(value => value !== undefined) ? values.map(value => ({ tag, value })) : undefined
  }

  function annotationLine(
    { property, value, annotations = [] }: AxiomOf<"AnnotationAssertion">,
    tags: ReadonlySet<string>,
  ): OboLine | undefined {
    // Without a shape, the tag can't be used: the second name of a frame becomes a property_value
    // with the label's property instead. Whatever fits none of the special forms below ends there
    // too.
    const tag = tagByProperty.get(property)
    const shape =
      tag === undefined || (singleTags.has(tag) && tags.has(tag)) ? undefined : oboTags.get(tag)?.value
    if (typeof value === "string") {
      // Other programs write no name behind these.
      const link = shape === "entity" ? idsOf([value], annotations) : undefined
      return tag === undefined || link === undefined
        ? propertyValue(property, value, annotations)
        : { tag, value: link }
    }
    const language: Qualifiers = value.language ? [["xml:lang", value.language]] : []
    const text = value.value
    if (value.datatype) {
      // A flag's line holds just true or false; the equally valid "1"^^xsd:boolean keeps its
      // spelling and datatype in a property_value.
      const isFlag = shape === "flag" && value.datatype === xsd("boolean") && /^(?:true|false)$/.test(text)
      const qualifiers = qualifiersOf(annotations)
      return tag !== undefined && isFlag && qualifiers !== undefined
        ? { tag, value: text + qualifiers }
        : propertyValue(property, value, annotations)
    }
    const scope = scopeByProperty.get(property)
    if (scope !== undefined || shape === "quoted") {
      // Only a synonym has a place for a type. In a definition such an annotation stays among the
      // rest and becomes a qualifier.
      const type = annotations.find(each => scope !== undefined && each.property === synonymTypeProperty)
      const sources = annotations.filter(each => each.property === xrefProperty)
      const typeId = typeof type?.value === "string" && !type.annotations ? idOf(type.value) : undefined
      const list = sources.map(sourceOf)
      // What has no place of its own before or in the brackets is left for the qualifiers, so that
      // no annotation is dropped or written twice.
      const rest = annotations.filter(each => each !== type && !sources.includes(each))
      const qualifiers = qualifiersOf(rest, language)
      // The last condition catches a type that is there but has no id: it would otherwise vanish
      // from the line unnoticed.
      if (
        qualifiers !== undefined &&
        !list.includes(undefined) &&
        (type === undefined) === (typeId === undefined)
      )
        return {
          tag: tag ?? "synonym",
          value: `${quotedText(text)} ${scope ? `${scope} ` : ""}${typeId ? `${typeId} ` : ""}[${(list as string[]).sort(compareText).join(", ")}]${qualifiers}`,
        }
    } else if (property === xrefProperty && /^[^\s"]+$/.test(text)) {
      // The first label is the quoted text behind the reference, as in EC:1 "one"; a second label
      // stays a qualifier.
      const description = annotations.find(each => each.property === rdfs("label"))
      const qualifiers = qualifiersOf(
        annotations.filter(each => each !== description),
        language,
      )
      // The quoted text can hold neither a language nor annotations of its own, so such a label
      // rules out the xref line.
      const isPlain = description === undefined || (isText(description.value) && !description.annotations)
      if (qualifiers !== undefined && isPlain)
        return { tag: "xref", value: `${plain(text)}${described(description)}${qualifiers}` }
    } else if (tag !== undefined && shape === "text" && isLine(text) && (tag !== "alt_id" || isId(text))) {
      // The text stands bare, so signs that would begin a comment or qualifiers are escaped.
      const qualifiers = qualifiersOf(annotations, language)
      if (qualifiers !== undefined) return { tag, value: plain(text) + qualifiers }
    }
    return propertyValue(property, value, annotations)
  }

  function propertyValue(
    property: Iri,
    value: Iri | Literal,
    annotations?: Annotations,
  ): OboLine | undefined {
    // The general form, usable with any property that has an id: a literal as quoted text and
    // datatype, an entity as its id alone.
    const id = idOf(property)
    const isEntity = typeof value === "string"
    const qualifiers = qualifiersOf(
      annotations,
      !isEntity && value.language ? [["xml:lang", value.language]] : [],
    )
    // A literal without a datatype is written as xsd:string, including one with a language, which
    // goes to the qualifiers.
    const type = idOf(isEntity ? value : (value.datatype ?? xsd("string")))
    if (id === undefined || type === undefined || qualifiers === undefined) return undefined
    // Many programs refuse a whole file for a date without a time, and other datatypes that only some know.
    if (!isEntity && value.datatype && !(type.startsWith("xsd:") && isOwlDatatype(value.datatype)))
      return undefined
    return {
      tag: "property_value",
      value: `${id} ${isEntity ? "" : `${quotedText(value.value)} `}${type}${qualifiers}`,
    }
  }

  /** Of a vocabulary of its own, a property has its whole id there. */
  function qualifierName(property: Iri): string | undefined {
    // From short to long: the fixed name, a tag's name, the bare name from the oboInOwl
    // vocabulary, then the whole id.
    if (property === xrefProperty) return "xref"
    const tag = tagByProperty.get(property)
    if (tag !== undefined) return tag
    const name = property.startsWith(oboInOwl("")) ? property.slice(oboInOwl("").length) : ""
    // A bare name that is also a tag or a restriction, such as all_only, would be read back as
    // that, so it isn't used for the property.
    if (/^[\w-]+$/.test(name) && name !== "xref" && !oboTags.has(name) && !restrictions.test(name))
      return name
    // The colon tells a whole id from a bare name, and an "=" in it would end the name too early.
    const id = idOf(property)
    return id?.includes(":") && !id.includes("=") ? id : undefined
  }

  /** " {source="somebody"}"; undefined when an annotation does not fit in. */
  function qualifiersOf(annotations: Annotations = [], more: Qualifiers = []): string | undefined {
    // An empty text means that there is nothing to say, undefined that it can't be said, so
    // callers must compare with undefined and not test for truth.
    if (annotations.length === 0 && more.length === 0) return ""
    const own: (readonly [string, string])[] = []
    for (const { property, value, annotations: nested } of annotations) {
      const name = qualifierName(property)
      // A qualifier is a name and a text: IRIs, typed or language-tagged literals and annotations
      // of annotations don't fit, and one of them gives up the whole list.
      if (name === undefined || nested || !isText(value)) return undefined
      own.push([name, value.value])
    }
    // Given qualifiers keep their order and come first; those from annotations are sorted, so that
    // the order of annotations doesn't change the text.
    const written = (each: Qualifiers) => each.map(([name, value]) => `${name}=${quotedText(value)}`)
    return ` {${[...written(more), ...written(own).sort(compareText)].join(", ")}}`
  }
}

/** The class that a statement about a part of it names, and the relation by which that part is told. */
export function contextOf({
  subClass,
}: AxiomOf<"SubClassOf">): { readonly name: Iri; readonly parts: readonly Iri[] } | undefined {
  if (typeof subClass === "string" || subClass.type !== "ObjectIntersectionOf") return undefined
  // The name and the restriction may come in either order: "GO_1 and (part_of some GO_3)" gives
  // the name GO_1 and the parts part_of and GO_3.
  const name = subClass.operands.find(operand => typeof operand === "string")
  const part = subClass.operands.find(operand => typeof operand === "object")
  if (subClass.operands.length !== 2 || name === undefined || part?.type !== "ObjectSomeValuesFrom")
    return undefined
  // Both go into qualifiers as ids, so neither may be an expression.
  const { property, filler } = part
  return typeof property === "string" && typeof filler === "string"
    ? { name, parts: [property, filler] }
    : undefined
}

/** The classes by which a qualifier tells which parts of a definition it is about. */
function partsOf({ annotations = [] }: Annotation): readonly unknown[] {
  const isPart = (note: Annotation) =>
    note.property === partProperty && typeof note.value === "string" && !note.annotations
  // One note of another sort empties the list. The annotation then keeps its notes and is refused
  // later, instead of losing that note.
  return annotations.every(isPart) ? annotations.map(({ value }) => value) : []
}

/**
 * The parts may still be anonymous expressions; idsOf finds that out when the line is written.
 */
interface Restriction {
  readonly parts: readonly [relation: unknown, target: unknown]
  readonly qualifiers: Qualifiers
}

/** The line "relationship" for a superclass that is no named class. */
function restrictionOf(expression: ClassExpression): Restriction | undefined {
  if (typeof expression === "string") return undefined
  const restriction = (qualifiers: Qualifiers, target: unknown): Restriction | undefined =>
    "property" in expression ? { parts: [expression.property, target], qualifiers } : undefined
  switch (expression.type) {
    case "ObjectSomeValuesFrom":
      return restriction([], expression.filler)
    case "ObjectAllValuesFrom": {
      const { filler } = expression
      // "only not GO:2" says that there is no such relation to GO:2, which OBO writes as
      // maxCardinality="0".
      const isNone = typeof filler === "object" && filler.type === "ObjectComplementOf"
      return isNone
        ? restriction([["maxCardinality", "0"]], filler.operand)
        : restriction([["all_only", "true"]], filler)
    }
    case "ObjectMinCardinality":
      return restriction([["minCardinality", String(expression.cardinality)]], expression.filler)
    case "ObjectMaxCardinality":
    case "ObjectExactCardinality": {
      const name = expression.type === "ObjectMaxCardinality" ? "maxCardinality" : "cardinality"
      const { cardinality, filler } = expression
      // A maximum of zero is read back as the "only not" form above, so writing it from here would
      // return another axiom.
      return cardinality === 0 ? undefined : restriction([[name, String(cardinality)]], filler)
    }
    case "ObjectIntersectionOf": {
      // Two restrictions on the same relation and target can share a line. Anonymous parts are
      // compared by identity, but they would get no id anyway.
      const [one, other, ...more] = expression.operands.map(restrictionOf)
      if (!one || !other || more.length > 0 || one.parts.some((part, index) => part !== other.parts[index]))
        return undefined
      const both = [...one.qualifiers, ...other.qualifiers]
      const kinds = both.map(qualifier => qualifier.join("=")).sort()
      // "some" has no qualifier of its own, so some and only together leave just all_only, and
      // all_some is added to tell the pair from only alone.
      if (kinds.join() === "all_only=true") return { ...one, qualifiers: [...both, ["all_some", "true"]] }
      // Sorting makes the test independent of the operands' order: 1 to 3 gives
      // "maxCardinality=3,minCardinality=1" either way. The line itself keeps their order.
      const isRange = /^maxCardinality=[1-9]\d*,minCardinality=\d+$/.test(kinds.join())
      return isRange ? { ...one, qualifiers: both } : undefined
    }
    default:
      return undefined
  }
}

/** The other one of two; a thing may also be related to itself. */
function otherOf<Member>(members: readonly Member[], name: Iri): Member | undefined {
  // Expects the name among the members. If both are the name, none differs from it and the first
  // is returned.
  return members.length > 2 ? undefined : (members.find(member => member !== name) ?? members[0])
}

export function isText(value: unknown): value is Literal {
  // Asks whether the keys are there, not what they hold, so a literal with a language key set to
  // undefined is no plain text either.
  return typeof value === "object" && value !== null && !("language" in value) && !("datatype" in value)
}

/** Whether a text can stand without quotes. */
export function isLine(text: string): boolean {
  // Refuses the empty text, blanks at either end and any CR. A line feed inside is fine, since
  // plain writes it as "\n".
  return /^\S(?:[^\r]*\S)?$/.test(text)
}

/** A source of a definition or synonym, such as "PMID:1234". */
function sourceOf({ value, annotations }: Annotation): string | undefined {
  // A source has room for one description, so a second annotation of any sort rules it out.
  const [description, ...more] = annotations ?? []
  const isPlain = more.length === 0 && (!description || isDescription(description))
  if (!isText(value) || value.value === "" || !isPlain) return undefined
  // Commas and brackets would end the source or the list, so "a,b" becomes "a\,b"; a blank becomes
  // "\W", because a bare one leads over to the description.
  return escaped(value.value, /[\\",[\]!{}]/g).replaceAll(" ", "\\W") + described(description)
}

function isDescription({ property, value, annotations }: Annotation): boolean {
  return property === rdfs("label") && isText(value) && !annotations
}

function described(description: Annotation | undefined): string {
  // Returns nothing for a label that isn't plain text, so callers check that first, or it would be
  // lost.
  return description && isText(description.value) ? ` ${quotedText(description.value.value)}` : ""
}

export function compareText(one: string, other: string): number {
  // Case counts only between texts that are otherwise equal, which keeps the order fixed for "a"
  // and "A" too.
  return compare(one.toLowerCase(), other.toLowerCase()) || compare(one, other)
}
