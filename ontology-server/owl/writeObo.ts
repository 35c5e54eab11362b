/*
 * Writes an ontology in the OBO format: frames for classes, relations and individuals go to the
 * body, and the header is returned. Axioms that the format has no words for are gathered on the
 * way and put into the header in functional syntax, so the header has to be made last, after the
 * frames. Short names of relations are learned before any id is asked for, since ids are
 * remembered. The functions that turn an axiom into lines return undefined when it does not fit,
 * and their callers then fall back to something more general.
 */
import { axiomBlocks } from "./axiomBlocks.ts"
import type { Annotation, AxiomOf, ClassExpression, EntityKind, Iri, Literal, OwlAxiom } from "./axioms.ts"
import { compare, type EntityBlock, headerAnnotations } from "./entityBlocks.ts"
import { OboNames } from "./OboNames.ts"
import { boundaries, type Ontology } from "./Ontology.ts"
import {
  headerTags,
  oboCharacteristics,
  oboLabels,
  oboTags,
  ownVersion,
  restrictions,
  reversibleChain,
  synonymProperty,
  synonymScopes,
  synonymTypeProperty,
  xrefProperty,
} from "./oboTags.ts"
import { Prefixes } from "./Prefixes.ts"
import type { TextBuilder } from "./TextBuilder.ts"
import { isStandardIri, obo, oboInOwl, owl, rdfs, xsd } from "./vocabulary.ts"
import { functionalWriter } from "./writeFunctional.ts"

/** The order in which other programs write the lines of a frame. */
const tagOrder = (
  "is_anonymous name namespace alt_id def comment subset synonym xref builtin domain range is_anti_symmetric " +
  "is_cyclic is_reflexive is_symmetric is_transitive is_functional is_inverse_functional is_asymmetric instance_of " +
  "is_a intersection_of union_of equivalent_to disjoint_from inverse_of transitive_over holds_over_chain " +
  "equivalent_to_chain relationship property_value is_obsolete replaced_by consider created_by creation_date " +
  "expand_assertion_to expand_expression_to is_metadata_tag is_class_level"
).split(" ")

/**
 * Sorting goes by the place in this list, as in tagOrder; a tag that is missing would count as -1
 * and come first.
 */
const headerOrder = (
  "format-version data-version date saved-by auto-generated-by subsetdef synonymtypedef default-namespace idspace " +
  "treat-xrefs-as-equivalent treat-xrefs-as-genus-differentia treat-xrefs-as-relationship treat-xrefs-as-is_a " +
  "treat-xrefs-as-has-subclass remark import ontology property_value"
).split(" ")

/** A frame has one of these at most. */
const singleTags = new Set(
  "name namespace def comment is_obsolete is_anonymous builtin created_by creation_date".split(" "),
)

/**
 * The order is that of the frames in the text, and also settles which kind wins when a name is
 * declared as several. Datatypes and data properties have no frame.
 */
const frames: readonly (readonly [title: string, kinds: readonly EntityKind[]])[] = [
  ["Term", ["Class"]],
  ["Typedef", ["ObjectProperty", "AnnotationProperty"]],
  // Some programs stop reading here.
  ["Instance", ["NamedIndividual"]],
]

interface Line {
  readonly tag: string
  /**
   * Ready to be written: escaped, and with its qualifiers and comment.
   */
  readonly value: string
}

type Qualifiers = readonly (readonly [name: string, value: string])[]
type Annotations = readonly Annotation[] | undefined

/** Before each axiom that the format has no words for: it stands in the header, in functional syntax. */
export const wholeAxiom = "owl-axioms: "

const tagByProperty = new Map(Object.entries(oboTags).map(([tag, { property }]) => [property, tag]))
const scopeByProperty = new Map(synonymScopes.map(scope => [synonymProperty(scope), scope]))
const characteristicTags = new Map<string, string>(
  Object.entries(oboCharacteristics).map(([tag, type]) => [type, tag]),
)

export function writeObo(ontology: Ontology, body: TextBuilder): string {
  const prefixes = Prefixes.of(ontology)
  const [ontologyIri] = ontology.axioms("OntologyIri")
  const names = new OboNames(ontologyIri?.iri, prefixes)
  // Without prefixes, so that names in the header axioms are written in full and hold without a
  // declaration.
  const functional = functionalWriter({ shorten: () => undefined })
  // Undefined is kept as an answer too: the name has no id.
  const ids = new Map<Iri, string | undefined>()
  const labels = labelsOf(ontology)
  const definitions: Line[] = []
  // Filled while the blocks are sorted and the frames written; headOf then writes it all.
  const others: OwlAxiom[] = []
  const header = headerAnnotations(ontology)
  const defaultNamespace = header.find(({ property }) => property === headerTags["default-namespace"])?.value
  // Must run before the first idOf, which would otherwise go on giving the id from before the
  // short name was known.
  learnRelations()

  // Statements about a class in a context, such as "X and (R some Y)" below Z, by the class X.
  // Their subject has no name, so they come in a block without one, but they belong in the frame
  // of X.
  const contexts = new Map<Iri, AxiomOf<"SubClassOf">[]>()
  const blocks = axiomBlocks(ontology).map(block => ({ ...block, kind: kindOf(block) }))
  for (const { name, kind, axioms } of blocks)
    if (name === "")
      for (const axiom of axioms()) {
        const subject = axiom.type === "SubClassOf" ? contextOf(axiom)?.name : undefined
        if (axiom.type !== "SubClassOf" || subject === undefined) others.push(axiom)
        else contexts.set(subject, [...(contexts.get(subject) ?? []), axiom])
      }
    else if (!kind) others.push(...axioms())
  for (const [title, kinds] of frames) {
    const inFrames = blocks.filter(({ kind }) => kind && kinds.includes(kind))
    // Relations of both kinds stand together.
    if (title === "Typedef")
      inFrames.sort((one, other) => compareText(idOf(one.name) ?? "", idOf(other.name) ?? ""))
    for (const { name, kind, axioms } of inFrames) {
      const text = frameOf(name, kind!, [...axioms(), ...(contexts.get(name) ?? [])])
      if (text !== undefined) body.add(`\n[${title}]\n${text}`)
    }
  }
  return headOf()

  function idOf(iri: Iri): string | undefined {
    if (!ids.has(iri)) ids.set(iri, boundaries.has(iri) ? undefined : names.idOf(iri))
    return ids.get(iri)
  }

  /** The same name may be used as several kinds of thing: its declaration decides. */
  function kindOf({ name, kind }: EntityBlock): EntityKind | undefined {
    // In the order of the frames, so a name declared both as class and as individual stands as a
    // term. A class assertion about it finds no line there and goes to the header.
    const kinds = frames.flatMap(([, kinds]) => kinds)
    const declared = kinds.find(each => ontology.has({ type: "Declaration", kind: each, entity: name }))
    return declared ?? (kind && kinds.includes(kind) ? kind : undefined)
  }

  function learnRelations(): void {
    for (const { subject, value } of ontology.find(
      "AnnotationAssertion",
      "property",
      oboInOwl("shorthand"),
    )) {
      const references = ontology
        .find("AnnotationAssertion", "subject", subject)
        .flatMap(({ property, value }) => (property === xrefProperty && isText(value) ? [value.value] : []))
        .sort(compareText)
      // A short name is used only when it is a word, as "part_of" is and "part of" is not, and
      // when the references lead back to this very relation.
      const isRelation =
        isText(value) && /^[\w-]+$/.test(value.value) && names.relationOf(references) === subject
      if (isRelation) names.addRelation(value.value, subject)
    }
  }

  /** Undefined when nothing needs to be said. What has no line goes to `others`. */
  function frameOf(name: Iri, kind: EntityKind, axioms: readonly OwlAxiom[]): string | undefined {
    const id = idOf(name)
    const told = axioms.filter(axiom => !isUnderstood(axiom, name, id))
    // Without an id there can be no frame, and standard names get none either; what is said of
    // them goes to the header.
    if (id === undefined || isStandardIri(name)) {
      others.push(...told)
      return undefined
    }
    if (kind === "AnnotationProperty") {
      // Properties that the format brings along need no frame as long as nothing but their
      // declaration is told.
      const isOwn = !oboLabels.has(name) && !name.startsWith(oboInOwl(""))
      if (!isOwn && told.every(({ type }) => type === "Declaration")) return undefined
      const definition = definitionOf(id, told)
      if (definition) {
        definitions.push(definition)
        return undefined
      }
    }
    if (kind === "Class" && isMerged(id, told)) return undefined
    const lines: Line[] = kind === "AnnotationProperty" ? [{ tag: "is_metadata_tag", value: "true" }] : []
    // Whatever is named in other frames only has none of its own.
    if (axioms.length === 1 && name.startsWith(obo("")) && ontology.countUses(name, kind) > 1)
      return undefined
    // Grows axiom by axiom, so that linesOf sees what the frame has already: a second definition
    // or a second name must find another way.
    const tags = new Set<string>()
    for (const axiom of told) {
      // The frame itself says this much. A declaration with annotations, or of another kind, finds
      // no line below and goes to the header.
      if (axiom.type === "Declaration" && axiom.kind === kind && !axiom.annotations) continue
      const found = linesOf(axiom, name, kind, tags)
      if (found) lines.push(...found)
      else others.push(axiom)
      // One definition gives several lines with the same tag, so tags are added only after the
      // whole of it.
      for (const { tag } of found ?? []) tags.add(tag)
    }
    return `id: ${id}\n${inOrder(lines, tagOrder)
      .map(({ tag, value }) => `${tag}: ${value}\n`)
      .join("")}`
  }

  /** What readers add by themselves. */
  function isUnderstood(axiom: OwlAxiom, name: Iri, id: string | undefined): boolean {
    // With annotations, a language or a datatype there is more to it than readers would add.
    if (axiom.type !== "AnnotationAssertion" || axiom.annotations || !isText(axiom.value)) return false
    const { property, value } = axiom
    // Where the id is no shorter form but the full name itself, the annotation is written.
    if (property === oboInOwl("id")) return value.value === id && name.startsWith(obo("")) && id !== name
    if (property === oboInOwl("shorthand")) return value.value === id
    // Terms in the default namespace do not repeat it; without a plain default each namespace is
    // written.
    if (property === oboTags.namespace!.property)
      return isText(defaultNamespace) && defaultNamespace.value === value.value
    return property === rdfs("label") && oboLabels.get(name) === value.value
  }

  /** Terms that became part of another one live on as its alternative ids. */
  function isMerged(id: string, axioms: readonly OwlAxiom[]): boolean {
    if (axioms.length !== 4) return false
    const valueFor = (wanted: Iri) =>
      axioms.flatMap(axiom =>
        axiom.type === "AnnotationAssertion" && axiom.property === wanted && !axiom.annotations
          ? [axiom.value]
          : [],
      )[0]
    const into = valueFor(oboTags.replaced_by!.property)
    const deprecated = valueFor(owl("deprecated"))
    // The last condition keeps the id alive: the other term must name it as an alternative, since
    // no frame is written for it here.
    return (
      typeof into === "string" &&
      typeof deprecated === "object" &&
      deprecated.value === "true" &&
      valueFor(obo("IAO_0000231")) === obo("IAO_0000227") &&
      ontology.has({
        type: "AnnotationAssertion",
        property: oboTags.alt_id!.property,
        subject: into,
        value: { value: id },
      })
    )
  }

  /** Subsets and types of synonyms are defined in the header when there is no more to say about them. */
  function definitionOf(id: string, axioms: readonly OwlAxiom[]): Line | undefined {
    let isSubset: boolean | undefined
    for (const axiom of axioms)
      if (axiom.type === "SubAnnotationPropertyOf" && !axiom.annotations) {
        if (axiom.superProperty === oboInOwl("SubsetProperty")) isSubset = true
        if (axiom.superProperty === oboInOwl("SynonymTypeProperty")) isSubset = false
      }
    if (isSubset === undefined) return undefined
    const text = rdfs(isSubset ? "comment" : "label")
    let description: string | undefined
    let scope = ""
    // Collects the description and the scope on the way, and fails at the first axiom that the
    // line could not hold, so that a frame is written instead. A second comment on a subset fails,
    // for example, because the description is taken by then.
    const isTold = axioms.every(axiom => {
      if (axiom.annotations) return false
      if (axiom.type === "Declaration") return axiom.kind === "AnnotationProperty"
      if (axiom.type === "SubAnnotationPropertyOf") return axiom.superProperty.startsWith(oboInOwl(""))
      if (axiom.type !== "AnnotationAssertion") return false
      const { property, value } = axiom
      if (property === text && isText(value) && description === undefined) {
        description = value.value
        return true
      }
      const known = typeof value === "string" ? scopeByProperty.get(value) : undefined
      if (isSubset || property !== oboInOwl("hasScope") || !known || scope) return false
      scope = ` ${known}`
      return true
    })
    if (!isTold || description === undefined) return undefined
    // Gives lines such as: synonymtypedef: abbreviation "short form" EXACT
    return { tag: isSubset ? "subsetdef" : "synonymtypedef", value: `${id} ${quoted(description)}${scope}` }
  }

  /** Undefined when there are no words for the axiom; `tags` are those that the frame has. */
  function linesOf(
    axiom: OwlAxiom,
    name: Iri,
    kind: EntityKind,
    tags: ReadonlySet<string>,
  ): readonly Line[] | undefined {
    const { annotations } = axiom
    // Undefined when one of the parts has no id or an annotation fits into no qualifier.
    const link = (tag: string, parts: readonly unknown[], qualifiers: Qualifiers = []) => {
      const value = linkOf(parts, annotations, qualifiers)
      return value === undefined ? undefined : [{ tag, value }]
    }
    const isClass = kind === "Class"
    const isRelation = kind === "ObjectProperty"
    if (axiom.type === "AnnotationAssertion") {
      const line = annotationLine(axiom, tags)
      return line && [line]
    }
    const characteristic = characteristicTags.get(axiom.type)
    if (characteristic !== undefined && isRelation) {
      const qualifiers = qualifiersOf(annotations)
      return qualifiers === undefined ? undefined : [{ tag: characteristic, value: `true${qualifiers}` }]
    }
    switch (axiom.type) {
      case "SubClassOf": {
        const { superClass } = axiom
        if (!isClass) return undefined
        const context = contextOf(axiom)?.parts.map(idOf)
        // A context cannot just be left out: without it the line would claim more than the axiom
        // does.
        if (context?.includes(undefined)) return undefined
        // "X and (R some Y)" below Z becomes is_a: Z {gci_relation="R", gci_filler="Y"} in the
        // frame of X.
        const qualifiers: Qualifiers = context
          ? [
              ["gci_relation", context[0]!],
              ["gci_filler", context[1]!],
            ]
          : []
        if (typeof superClass === "string") return link("is_a", [superClass], qualifiers)
        const restriction = restrictionOf(superClass)
        return (
          restriction && link("relationship", restriction.parts, [...qualifiers, ...restriction.qualifiers])
        )
      }
      case "EquivalentClasses": {
        const other = otherOf(axiom.classes, name)
        if (!isClass || other === undefined) return undefined
        if (typeof other === "string") return link("equivalent_to", [other])
        // The parts stand on lines of their own, so there is no place for annotations on the
        // whole.
        return annotations ? undefined : definitionLines(other, tags)
      }
      case "DisjointClasses":
        // With more than two members otherOf gives undefined, for which linkOf finds no id, and so
        // the axiom goes to the header.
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
        if (!isRelation || chain.length !== 2) return undefined
        const isReversible = ({ property }: Annotation) => property === reversibleChain
        // This annotation is told by the tag itself, so it is taken out before the others become
        // qualifiers.
        if (annotations?.some(isReversible)) {
          const value = linkOf(
            chain,
            annotations.filter(annotation => !isReversible(annotation)),
          )
          return value === undefined ? undefined : [{ tag: "equivalent_to_chain", value }]
        }
        // In the frame of P, the chain P o Q becomes transitive_over: Q, while Q o R becomes
        // holds_over_chain: Q R.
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
    // Expressions have no id, so lines built here can name plain things only; one gap makes the
    // whole line undefined.
    const written = parts.map(part => (typeof part === "string" ? idOf(part) : undefined))
    const qualifiers = qualifiersOf(annotations, more)
    if (written.includes(undefined) || qualifiers === undefined) return undefined
    const label = labels.get(String(parts.at(-1)))
    // Gives, for example, X:1 {source="a"} ! cell
    return `${written.join(" ")}${qualifiers}${label === undefined ? "" : ` ! ${label}`}`
  }

  /** A frame has one definition of each kind; its parts have a line each. */
  function definitionLines(
    definition: ClassExpression,
    tags: ReadonlySet<string>,
  ): readonly Line[] | undefined {
    if (typeof definition === "string") return undefined
    const isUnion = definition.type === "ObjectUnionOf"
    if (!isUnion && definition.type !== "ObjectIntersectionOf") return undefined
    const tag = isUnion ? "union_of" : "intersection_of"
    // A second definition would run together with the first, as their lines have the same tag. One
    // with a single part is refused as well.
    if (tags.has(tag) || definition.operands.length < 2) return undefined
    const values = definition.operands.map(operand => {
      if (typeof operand === "string") return { isNamed: true, value: linkOf([operand]) }
      const restriction = isUnion ? undefined : restrictionOf(operand)
      const value = restriction && linkOf(restriction.parts, undefined, restriction.qualifiers)
      return { isNamed: false, value }
    })
    // All or nothing: a definition with a part missing would mean something else.
    if (values.some(({ value }) => value === undefined)) return undefined
    // What a thing is comes before how it differs.
    return values
      .sort(
        (one, other) => Number(other.isNamed) - Number(one.isNamed) || compareText(one.value!, other.value!),
      )
      .map(({ value }) => ({ tag, value: value! }))
  }

  function annotationLine(
    { property, value, annotations = [] }: AxiomOf<"AnnotationAssertion">,
    tags: ReadonlySet<string>,
  ): Line | undefined {
    const tag = tagByProperty.get(property)
    // A tag that may stand once and is taken already counts as having no shape, so a second
    // "comment" ends up as property_value.
    const shape =
      tag === undefined || (singleTags.has(tag) && tags.has(tag)) ? undefined : oboTags[tag]?.value
    if (typeof value === "string") {
      if (tag !== undefined && shape === "entity") {
        const link = linkOf([value], annotations)
        return link === undefined ? undefined : { tag, value: link }
      }
      return propertyValue(property, value, annotations)
    }
    // A language has no place in the text itself and travels as a qualifier.
    const language: Qualifiers = value.language ? [["xml:lang", value.language]] : []
    const text = value.value
    if (value.datatype) {
      // Of literals with a datatype, only "true" or "false" under a flag can use the tag. The
      // boolean "1" goes to property_value, which keeps its spelling.
      const isFlag = shape === "flag" && value.datatype === xsd("boolean") && /^(?:true|false)$/.test(text)
      const qualifiers = qualifiersOf(annotations)
      return tag !== undefined && isFlag && qualifiers !== undefined
        ? { tag, value: text + qualifiers }
        : propertyValue(property, value, annotations)
    }
    const scope = scopeByProperty.get(property)
    if (scope !== undefined || shape === "quoted") {
      const type = annotations.find(each => scope !== undefined && each.property === synonymTypeProperty)
      const sources = annotations.filter(each => each.property === xrefProperty)
      const typeId = typeof type?.value === "string" && !type.annotations ? idOf(type.value) : undefined
      const list = sources.map(sourceOf)
      const rest = annotations.filter(each => each !== type && !sources.includes(each))
      const qualifiers = qualifiersOf(rest, language)
      // All must fit: the sources, the other annotations, and the type if there is one. A type
      // without an id makes the last test false. What fails here is still tried as property_value
      // below.
      if (
        qualifiers !== undefined &&
        !list.includes(undefined) &&
        (type === undefined) === (typeId === undefined)
      )
        return {
          tag: tag ?? "synonym",
          value: `${quoted(text)} ${scope ? `${scope} ` : ""}${typeId ? `${typeId} ` : ""}[${(list as string[]).sort(compareText).join(", ")}]${qualifiers}`,
        }
    } else if (property === xrefProperty && /^[^\s"]+$/.test(text)) {
      const description = annotations.find(each => each.property === rdfs("label"))
      const qualifiers = qualifiersOf(
        annotations.filter(each => each !== description),
        language,
      )
      const isPlain = description === undefined || (isText(description.value) && !description.annotations)
      if (qualifiers !== undefined && isPlain)
        return { tag: "xref", value: `${plain(text)}${described(description)}${qualifiers}` }
    } else if (tag !== undefined && shape === "text" && isLine(text)) {
      const qualifiers = qualifiersOf(annotations, language)
      if (qualifiers !== undefined) return { tag, value: plain(text) + qualifiers }
    }
    return propertyValue(property, value, annotations)
  }

  function propertyValue(property: Iri, value: Iri | Literal, annotations?: Annotations): Line | undefined {
    const id = idOf(property)
    const isEntity = typeof value === "string"
    const qualifiers = qualifiersOf(
      annotations,
      !isEntity && value.language ? [["xml:lang", value.language]] : [],
    )
    // Some type is written after each literal: xsd:string where it has no datatype, even when it
    // has a language, which then stands among the qualifiers. For an entity its own id takes this
    // place.
    const type = idOf(isEntity ? value : (value.datatype ?? xsd("string")))
    if (id === undefined || type === undefined || qualifiers === undefined) return undefined
    return {
      tag: "property_value",
      value: `${id} ${isEntity ? "" : `${quoted(value.value)} `}${type}${qualifiers}`,
    }
  }

  function headOf(): string {
    const [version] = ontology.axioms("VersionIri")
    // An ontology IRI directly in the OBO namespace that ends in "go.owl" gives the short name
    // "go"; others have none and are written in full.
    const name = /^http:\/\/purl\.obolibrary\.org\/obo\/([^:]+)\.owl$/.exec(ontologyIri?.iri ?? "")?.[1]
    const start = obo(`${name}/`)
    const end = `/${name}.owl`
    // With the short name "go", a version that continues the namespace with "go/releases/7/go.owl"
    // is cut to "releases/7". In another form it stays whole.
    const versionName =
      name && version?.iri.startsWith(start) && version.iri.endsWith(end)
        ? version.iri.slice(start.length, -end.length)
        : version?.iri
    const whole = others.map(axiom => functional.axiom(axiom))
    const lines: Line[] = [
      ...definitions,
      ...prefixes
        .entries()
        .filter(([prefix, namespace]) => prefix !== "" && !isStandardIri(namespace))
        .map(([prefix, namespace]) => ({ tag: "idspace", value: `${prefix} ${namespace}` })),
      ...[...ontology.axioms("Import")].map(({ iri }) => ({ tag: "import", value: plain(iri) })),
    ]
    if (versionName !== undefined) lines.push({ tag: "data-version", value: versionName })
    if (ontologyIri) lines.push({ tag: "ontology", value: name ?? ontologyIri.iri })
    for (const annotation of header) {
      const { property, value, annotations } = annotation
      const tag = Object.keys(headerTags).find(each => headerTags[each] === property)
      // Lines made above count too, so an annotation cannot give the header a second data-version.
      // Remarks may repeat.
      const isFree = tag === "remark" || !lines.some(line => line.tag === tag)
      // This is the version that is added below when none is told. An annotation that says the
      // same goes to property_value, and so stays apart from it.
      const isOwn = tag === "format-version" && isText(value) && value.value === ownVersion
      const line =
        tag !== undefined && isFree && !isOwn && !annotations && isText(value) && isLine(value.value)
          ? { tag, value: plain(value.value) }
          : propertyValue(property, value, annotations)
      if (line) lines.push(line)
      else whole.unshift(functional.annotation(annotation))
    }
    if (!lines.some(({ tag }) => tag === "format-version"))
      lines.push({ tag: "format-version", value: ownVersion })
    // Comments come first, with "! " before each line; an empty line keeps just the "!". Each
    // axiom is wrapped as an ontology by itself, and its line breaks are escaped, so that it takes
    // up one line.
    return [
      ...[...ontology.axioms("HeadComment")].map(({ text }) => text.replace(/^/gm, "! ").replace(/ $/gm, "")),
      ...inOrder(lines, headerOrder).map(({ tag, value }) => `${tag}: ${value}`),
      ...whole.map(text => `${wholeAxiom}Ontology(${escaped(text, /["\\!{]/g)})`),
    ]
      .map(line => `${line}\n`)
      .join("")
  }

  /** " {source="somebody"}"; undefined when an annotation does not fit in. */
  function qualifiersOf(annotations: Annotations = [], more: Qualifiers = []): string | undefined {
    // Nothing to say is no failure, so this is not undefined.
    if (annotations.length === 0 && more.length === 0) return ""
    const own: (readonly [string, string])[] = []
    for (const { property, value, annotations: nested } of annotations) {
      // One annotation that does not fit spoils the whole, so that the caller can find another way
      // to keep it.
      const name = qualifierName(property)
      if (name === undefined || nested || !isText(value)) return undefined
      own.push([name, value.value])
    }
    const written = (each: Qualifiers) => each.map(([name, value]) => `${name}=${quoted(value)}`)
    // Qualifiers that the caller adds come first, in the order given. Those from annotations
    // follow, sorted, so the order of the annotations has no influence.
    return ` {${[...written(more), ...written(own).sort(compareText)].join(", ")}}`
  }
}

/** The parts of a definition keep their order. */
function inOrder(lines: readonly Line[], order: readonly string[]): Line[] {
  // Lines with the same tag go by their text, except the parts of an intersection: definitionLines
  // has put them in order, and as the sort is stable they stay so.
  return lines.toSorted(
    (one, other) =>
      order.indexOf(one.tag) - order.indexOf(other.tag) ||
      (one.tag === "intersection_of" ? 0 : compareText(one.value, other.value)),
  )
}

function qualifierName(property: Iri): string | undefined {
  if (property === xrefProperty) return "xref"
  const tag = tagByProperty.get(property)
  if (tag !== undefined) return tag
  const name = property.startsWith(oboInOwl("")) ? property.slice(oboInOwl("").length) : ""
  // A name that already means something as a tag or restriction would be ambiguous among the
  // qualifiers, so it may not stand for a property of this namespace. The same goes for "xref".
  const isFree = /^[\w-]+$/.test(name) && name !== "xref" && !oboTags[name] && !restrictions.test(name)
  return isFree ? name : undefined
}

/** The class that a statement about a part of it names, and the relation by which that part is told. */
function contextOf({
  subClass,
}: AxiomOf<"SubClassOf">): { readonly name: Iri; readonly parts: readonly Iri[] } | undefined {
  if (typeof subClass === "string" || subClass.type !== "ObjectIntersectionOf") return undefined
  const name = subClass.operands.find(operand => typeof operand === "string")
  const part = subClass.operands.find(operand => typeof operand === "object")
  // Exactly a name and "R some Y", in either order; two names, or three parts, do not fit.
  if (subClass.operands.length !== 2 || name === undefined || part?.type !== "ObjectSomeValuesFrom")
    return undefined
  const { property, filler } = part
  return typeof property === "string" && typeof filler === "string"
    ? { name, parts: [property, filler] }
    : undefined
}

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
      // "R only (not Y)" says that there is no R to a Y, hence a maximum of 0 for Y.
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
      // A maximum of 0 would look just like "R only (not Y)" above, so with 0 neither of these two
      // gets a line.
      return cardinality === 0 ? undefined : restriction([[name, String(cardinality)]], filler)
    }
    case "ObjectIntersectionOf": {
      const [one, other, ...more] = expression.operands.map(restrictionOf)
      // Two restrictions share a line only if they have the same relation and the same target.
      if (!one || !other || more.length > 0 || one.parts.some((part, index) => part !== other.parts[index]))
        return undefined
      const both = [...one.qualifiers, ...other.qualifiers]
      const kinds = both.map(qualifier => qualifier.join("=")).sort()
      // "R some Y" brings no qualifier and "R only Y" brings one, so together they leave just
      // all_only; all_some is added to keep the "some".
      if (kinds.join() === "all_only=true") return { ...one, qualifiers: [...both, ["all_some", "true"]] }
      // Sorted, a minimum of 2 and a maximum of 5 read "maxCardinality=5,minCardinality=2",
      // whichever came first. A maximum of 0 is shut out, as it stems from "only (not Y)".
      const isRange = /^maxCardinality=[1-9]\d*,minCardinality=\d+$/.test(kinds.join())
      return isRange ? { ...one, qualifiers: both } : undefined
    }
    default:
      return undefined
  }
}

/** The other one of two; a thing may also be related to itself. */
function otherOf<Member>(members: readonly Member[], name: Iri): Member | undefined {
  // For A and B in the frame of A this is B; for A twice it is A.
  return members.length > 2 ? undefined : (members.find(member => member !== name) ?? members[0])
}

/** Names for comments: those without a language first. */
function labelsOf(ontology: Ontology): ReadonlyMap<string, string> {
  const labels = new Map<string, string>()
  // The first label is kept until one without language or datatype comes, and that gives way to a
  // later one of its sort. Line breaks become spaces, since a comment ends with its line.
  for (const { subject, value } of ontology.find("AnnotationAssertion", "property", rdfs("label")))
    if (typeof value === "object" && (!labels.has(subject) || isText(value)))
      labels.set(subject, value.value.replace(/\s+/g, " "))
  return labels
}

function isText(value: unknown): value is Literal {
  return typeof value === "object" && value !== null && !("language" in value) && !("datatype" in value)
}

/** Whether a text can stand without quotes. */
function isLine(text: string): boolean {
  // No space at either end and no carriage return, which escaped does not handle. Line breaks
  // inside are allowed, as they are written as \n. An empty text fails.
  return /^\S(?:[^\r]*\S)?$/.test(text)
}

/** A source of a definition or synonym, such as "PMID:1234". */
function sourceOf({ value, annotations }: Annotation): string | undefined {
  const [description, ...more] = annotations ?? []
  const isPlain = more.length === 0 && (!description || isDescription(description))
  if (!isText(value) || value.value === "" || !isPlain) return undefined
  // Signs first, spaces after, or the backslash of \W would be doubled: "a, b" becomes a\,\Wb.
  // Bare commas and brackets would end the entry in the list.
  return escaped(value.value, /[\\",[\]!{}]/g).replaceAll(" ", "\\W") + described(description)
}

function isDescription({ property, value, annotations }: Annotation): boolean {
  return property === rdfs("label") && isText(value) && !annotations
}

function described(description: Annotation | undefined): string {
  return description && isText(description.value) ? ` ${quoted(description.value.value)}` : ""
}

function plain(text: string): string {
  // Outside quotes "!" starts a comment and "{" the qualifiers; inside they mean nothing special,
  // so quoted leaves them alone.
  return escaped(text, /[\\!{]/g)
}

function quoted(text: string): string {
  return `"${escaped(text, /["\\]/g)}"`
}

function escaped(text: string, signs: RegExp): string {
  // The pattern needs the flag g to reach more than the first sign. Line breaks and tabs come
  // last, so that their new backslashes are not escaped again.
  return text.replace(signs, "\\$&").replaceAll("\n", "\\n").replaceAll("\t", "\\t")
}

function compareText(one: string, other: string): number {
  // The second comparison settles what differs in case only, so that "a" and "A" have a fixed
  // order.
  return compare(one.toLowerCase(), other.toLowerCase()) || compare(one, other)
}
