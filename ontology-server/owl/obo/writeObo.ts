/*
 * Writes an ontology in the OBO format: the frames go to `body`, and the header is returned as
 * text. `axiomBlocks` supplies the axioms by entity, `frameOf` turns a block into lines, and what
 * finds no line is gathered in `others`, to stand in the header in functional syntax. The inner
 * functions share `ids`, `names`, `definitions` and `others`. Order matters: relations are learned
 * before the first id is asked for, and `headOf` runs last, because the frames fill the two lists
 * that it writes.
 */
import { axiomBlocks } from "../axiomBlocks.ts"
import type { Annotation, EntityKind, Iri, OwlAxiom } from "../axioms.ts"
import { headLines } from "../comments.ts"
import { type EntityBlock, headerAnnotations } from "../entityBlocks.ts"
import { boundaries, type Ontology } from "../Ontology.ts"
import { Prefixes } from "../Prefixes.ts"
import type { TextBuilder } from "../TextBuilder.ts"
import { isStandardIri, obo, oboInOwl, rdfs } from "../vocabulary.ts"
import { functionalWriter } from "../writeFunctional.ts"
import { alternativeId, mergedTerm } from "./mergedTerm.ts"
import { OboNames } from "./OboNames.ts"
import { escaped, plain, quotedText } from "./oboEscapes.ts"
import {
  compareText,
  contextOf,
  isLine,
  isText,
  type OboLine,
  oboLineWriter,
  scopeByProperty,
} from "./oboLines.ts"
import {
  headerTags,
  namespaceProperty,
  oboLabels,
  ownVersion,
  reasonProperty,
  replacedByProperty,
  xrefProperty,
} from "./oboTags.ts"

/** The order in which other programs write the lines of a frame. */
export const tagOrder = (
  "is_anonymous name namespace alt_id def comment subset synonym xref builtin domain range is_anti_symmetric " +
  "is_cyclic is_reflexive is_symmetric is_transitive is_functional is_inverse_functional is_asymmetric instance_of " +
  "is_a intersection_of union_of equivalent_to disjoint_from inverse_of transitive_over holds_over_chain " +
  "equivalent_to_chain relationship property_value is_obsolete replaced_by consider created_by creation_date " +
  "expand_assertion_to expand_expression_to is_metadata_tag is_class_level"
).split(" ")

/**
 * `inOrder` sorts by the place in this list. A tag that is missing here has the index -1 and would
 * stand before `format-version`.
 */
const headerOrder = (
  "format-version data-version date saved-by auto-generated-by subsetdef synonymtypedef default-namespace idspace " +
  "treat-xrefs-as-equivalent treat-xrefs-as-genus-differentia treat-xrefs-as-relationship treat-xrefs-as-is_a " +
  "treat-xrefs-as-has-subclass remark import ontology namespace-id-rule logical-definition-view-relation property_value"
).split(" ")

/** A header may have several of these. */
const severalTimes = /^(?:remark|namespace-id-rule|treat-xrefs-as-.*)$/

/**
 * The order counts twice: the sections are written in it, and `kindOf` takes the first kind in it
 * that a name is declared as. An entity of no kind listed here gets no frame, and its axioms go to
 * the header.
 */
const frames: readonly (readonly [title: string, kinds: readonly EntityKind[]])[] = [
  ["Term", ["Class"]],
  ["Typedef", ["ObjectProperty", "AnnotationProperty"]],
  ["Instance", ["NamedIndividual"]],
]

/** Before each axiom that the format has no words for: it stands in the header, in functional syntax. */
export const wholeAxiom = "owl-axioms: "

/** Many programs skip the frames of individuals: `hasInstances` only where a text has such already. */
export function writeObo(ontology: Ontology, body: TextBuilder, hasInstances = false): string {
  const prefixes = Prefixes.of(ontology)
  const [ontologyIri] = ontology.axioms("OntologyIri")
  const names = new OboNames(ontologyIri?.iri, prefixes)
  // `shorten` finds no short form, so whole axioms hold full IRIs and do not depend on the
  // prefixes of the text.
  const functional = functionalWriter({ shorten: () => undefined })
  // Undefined is kept as an answer too, which is why `idOf` asks `has` before `get`.
  const ids = new Map<Iri, string | undefined>()
  const definitions: OboLine[] = []
  const others: OwlAxiom[] = []
  const header = headerAnnotations(ontology)
  const defaultNamespace = header.find(
    ({ property }) => property === headerTags.get("default-namespace"),
  )?.value
  // Has to come before the first `idOf`: `ids` keeps the first answer for an IRI, so a relation
  // learned later would not change it.
  learnRelations()
  const view = header.find(({ property }) => property === headerTags.get("logical-definition-view-relation"))
  const { linesOf, propertyValue, qualifiersOf } = oboLineWriter(
    idOf,
    labelsOf(ontology),
    isText(view?.value) && !view.annotations ? names.iriOf(view.value.value) : undefined,
  )

  const contexts = new Map<Iri, OwlAxiom[]>()
  const blocks = axiomBlocks(ontology).map(block => ({ ...block, kind: kindOf(block) }))
  for (const { name, kind, axioms } of blocks)
    if (name === "")
      for (const axiom of axioms()) {
        const subject = axiom.type === "SubClassOf" ? contextOf(axiom)?.name : undefined
        // `contexts` is read for frames alone. A class that is not declared may have no frame, and
        // its axiom would be lost there, so it goes to `others`.
        if (subject === undefined || !isDeclared("Class", subject)) others.push(axiom)
        else contexts.set(subject, [...(contexts.get(subject) ?? []), axiom])
      }
    else if (!kind || (kind === "NamedIndividual" && !hasInstances)) others.push(...axioms())
  for (const [title, kinds] of frames) {
    if (title === "Instance" && !hasInstances) continue
    const inFrames = blocks.filter(({ kind }) => kind && kinds.includes(kind))
    // Relations of both kinds stand together.
    if (title === "Typedef")
      inFrames.sort((one, other) => compareText(idOf(one.name) ?? "", idOf(other.name) ?? ""))
    for (const { name, kind, axioms } of inFrames) {
      // `kind` cannot be undefined here, since the filter above passes only blocks that have one.
      const text = frameOf(name, kind!, [...axioms(), ...(contexts.get(name) ?? [])])
      if (text !== undefined) body.add(`\n[${title}]\n${text}`)
    }
  }
  return headOf()

  function idOf(iri: Iri): string | undefined {
    if (!ids.has(iri)) ids.set(iri, boundaries.has(iri) ? undefined : names.idOf(iri))
    return ids.get(iri)
  }

  function isDeclared(kind: EntityKind, entity: Iri): boolean {
    return ontology.has({ type: "Declaration", kind, entity })
  }

  /** The same name may be used as several kinds of thing: its declaration decides. */
  function kindOf({ name, kind }: EntityBlock): EntityKind | undefined {
    const kinds = frames.flatMap(([, kinds]) => kinds)
    // A name declared both as a class and as an individual gets “Class”, the earlier one in
    // `frames`. Without a fitting declaration the kind of the block counts, if it has a frame at
    // all.
    const declared = kinds.find(each => isDeclared(each, name))
    return declared ?? (kind && kinds.includes(kind) ? kind : undefined)
  }

  function learnRelations(): void {
    for (const { subject, value } of ontology.find(
      "AnnotationAssertion",
      "property",
      oboInOwl("shorthand"),
    )) {
      // Sorted, so that the relation found does not depend on the order in which the references
      // were asserted.
      const references = ontology
        .find("AnnotationAssertion", "subject", subject)
        .flatMap(({ property, value }) => (property === xrefProperty && isText(value) ? [value.value] : []))
        .sort(compareText)
      // A short name is taken over only if the references lead back to this very subject;
      // otherwise it could stand for another relation. The pattern lets “part_of” through, but no
      // name with a blank or a colon.
      const isRelation =
        isText(value) && /^[\w-]+$/.test(value.value) && names.relationOf(references) === subject
      if (isRelation) names.addRelation(value.value, subject)
    }
  }

  /** Undefined when nothing needs to be said. What has no line goes to `others`. */
  function frameOf(name: Iri, kind: EntityKind, axioms: readonly OwlAxiom[]): string | undefined {
    const id = idOf(name)
    if (id === undefined) {
      others.push(...axioms)
      return undefined
    }
    // What is understood gets no line and does not go to `others` either: it is left out of the
    // text altogether.
    const told = axioms.filter(axiom => !isUnderstood(axiom, name, id))
    const isSaid = (axiom: OwlAxiom) =>
      axiom.type === "Declaration" && axiom.kind === kind && !axiom.annotations
    const isBare = told.every(isSaid)
    if (kind === "AnnotationProperty") {
      const isOfFormat = oboLabels.has(name) || name.startsWith(oboInOwl("")) || isStandardIri(name)
      // Tested before `definitionOf`, so a property that belongs to the format leaves no trace in
      // the text unless something more is said about it.
      if (isBare && (isOfFormat || name === reasonProperty)) return undefined
      // Gets all of `axioms` rather than `told`, because it compares their number with what one
      // line of the header can hold.
      const definition = definitionOf(id, axioms)
      if (definition) {
        definitions.push(definition)
        return undefined
      }
    }
    // Nothing goes to `others` here: the alternative id in the frame of the other term stands for
    // all of these axioms.
    if (kind === "Class" && isMerged(name, id, axioms)) return undefined
    // Whoever reads it declares what other frames name; a frame of its own would give it an id to tell.
    const isNamedOnly = isBare && axioms.length === 1 && name.startsWith(obo(""))
    if (isNamedOnly && (kind === "Class" || kind === "ObjectProperty") && ontology.countUses(name, kind) > 1)
      return undefined
    // Both kinds of property stand under “Typedef”; this line tells an annotation property from an
    // object property.
    const lines: OboLine[] = kind === "AnnotationProperty" ? [{ tag: "is_metadata_tag", value: "true" }] : []
    const tags = new Set<string>()
    for (const axiom of told) {
      if (isSaid(axiom)) continue
      const found = linesOf(axiom, name, kind, tags)
      if (found) lines.push(...found)
      else others.push(axiom)
      // The next call of `linesOf` sees which tags the frame has by then, so the order of `told`
      // can matter.
      for (const { tag } of found ?? []) tags.add(tag)
    }
    return `id: ${id}\n${inOrder(lines, tagOrder)
      .map(({ tag, value }) => `${tag}: ${value}\n`)
      .join("")}`
  }

  /** What readers add by themselves. */
  function isUnderstood(axiom: OwlAxiom, name: Iri, id: string): boolean {
    // An assertion with annotations of its own says more than a reader could add, so it is written
    // even if its value is the expected one.
    if (axiom.type !== "AnnotationAssertion" || axiom.annotations || !isText(axiom.value)) return false
    const { property, value } = axiom
    if (property === oboInOwl("id")) return value.value === id && name.startsWith(obo("")) && id !== name
    if (property === oboInOwl("shorthand")) return value.value === id
    // A reader adds the default where a frame has no namespace. With two namespaces, leaving out
    // the default one would lose it, since the other line still stands there; then both are
    // written.
    if (property === namespaceProperty)
      return isText(defaultNamespace) && defaultNamespace.value === value.value && !hasSeveral(name, property)
    return property === rdfs("label") && oboLabels.get(name) === value.value
  }

  function hasSeveral(subject: Iri, wanted: Iri): boolean {
    const annotations = ontology.find("AnnotationAssertion", "subject", subject)
    return annotations.filter(({ property }) => property === wanted).length > 1
  }

  /** Terms that became part of another one live on as its alternative ids. */
  function isMerged(name: Iri, id: string, axioms: readonly OwlAxiom[]): boolean {
    const into = axioms.find(
      axiom => axiom.type === "AnnotationAssertion" && axiom.property === replacedByProperty,
    )
    if (into?.type !== "AnnotationAssertion" || typeof into.value !== "string") return false
    const merged = mergedTerm(name, into.value)
    // The equal number shows that the term has nothing beyond what a merged term has. The
    // alternative id is asserted about the other term, so it is not part of that number but has to
    // exist as well.
    return (
      axioms.length === merged.length &&
      [...merged, alternativeId(into.value, id)].every(axiom => ontology.has(axiom))
    )
  }

  /** Subsets and types of synonyms are defined in the header when there is no more to say about them. */
  function definitionOf(id: string, axioms: readonly OwlAxiom[]): OboLine | undefined {
    const isBelow = (name: string) =>
      axioms.some(axiom => axiom.type === "SubAnnotationPropertyOf" && axiom.superProperty === oboInOwl(name))
    const isSubset = isBelow("SubsetProperty")
    if (!isSubset && !isBelow("SynonymTypeProperty")) return undefined
    const annotations = axioms.filter(axiom => axiom.type === "AnnotationAssertion")
    const description = annotations.find(({ property }) => property === rdfs(isSubset ? "comment" : "label"))
    const scope = annotations.find(({ property }) => !isSubset && property === oboInOwl("hasScope"))
    const scopeName = typeof scope?.value === "string" ? scopeByProperty.get(scope.value) : undefined
    // Declaration, parent and description make 3, a known scope makes 4. With a scope that
    // `scopeByProperty` does not know, 3 are expected but 4 are there, so the property keeps a
    // frame of its own.
    const told = 3 + (scopeName ? 1 : 0)
    const qualifiers = qualifiersOf(description?.annotations)
    if (
      !isText(description?.value) ||
      qualifiers === undefined ||
      axioms.length !== told ||
      axioms.some(axiom => axiom.annotations && axiom !== description)
    )
      return undefined
    return {
      tag: isSubset ? "subsetdef" : "synonymtypedef",
      value: `${id} ${quotedText(description.value.value)}${scopeName ? ` ${scopeName}` : ""}${qualifiers}`,
    }
  }

  function headOf(): string {
    const [version] = ontology.axioms("VersionIri")
    // An IRI that ends in “obo/go.owl” gives “go”; with any other form the name is undefined, and
    // the whole IRI is written instead.
    const name = /^http:\/\/purl\.obolibrary\.org\/obo\/([^:]+)\.owl$/.exec(ontologyIri?.iri ?? "")?.[1]
    const start = obo(`${name}/`)
    const end = `/${name}.owl`
    // For “go”, a version IRI that goes on with “go/releases/7/go.owl” is cut to “releases/7”.
    // `name` is tested first, as `start` and `end` mean nothing without it.
    const versionName =
      name && version?.iri.startsWith(start) && version.iri.endsWith(end)
        ? version.iri.slice(start.length, -end.length)
        : version?.iri
    const whole = others.map(axiom => functional.axiom(axiom))
    /** Annotations that say more about another line of the header. */
    const notes = new Set<Annotation>()
    // Gives the end of a header line from the annotations of the matching note. A note used this
    // way is put into `notes`, and the loop over `header` then passes it over.
    const noteOn = (tag: string, about: string) => {
      const note = header.find(
        ({ property, value }) =>
          property === oboInOwl(tag) &&
          (typeof value === "string" ? value : isText(value) && value.value) === about,
      )
      const label = note?.annotations?.find(({ property }) => tag === "idspace" && property === rdfs("label"))
      const qualifiers = qualifiersOf(note?.annotations?.filter(each => each !== label))
      // With annotations that do not fit into the line, the note is not marked as used, so the
      // loop below writes it by itself.
      if (!note?.annotations || qualifiers === undefined || (label && !isText(label.value))) return ""
      notes.add(note)
      return `${label && isText(label.value) ? ` ${quotedText(label.value.value)}` : ""}${qualifiers}`
    }
    // Building this list calls `noteOn`, so `notes` is complete before the loop below asks for it.
    const lines: OboLine[] = [
      ...definitions,
      ...prefixes
        .entries()
        .filter(([, namespace]) => !isStandardIri(namespace))
        .map(([prefix, namespace]) => ({
          tag: "idspace",
          value: `${prefix || ":"} ${namespace}${noteOn("idspace", prefix || ":")}`,
        })),
      ...[...ontology.axioms("Import")].map(({ iri }) => ({
        tag: "import",
        value: plain(iri) + noteOn("import", iri),
      })),
    ]
    if (versionName !== undefined) lines.push({ tag: "data-version", value: versionName })
    if (ontologyIri) lines.push({ tag: "ontology", value: name ?? ontologyIri.iri })
    for (const annotation of header) {
      if (notes.has(annotation)) continue
      const { property, value, annotations } = annotation
      const tag = [...headerTags].find(([, known]) => known === property)?.[0]
      // Beside an ontology IRI, `data-version` stands for the version IRI. An annotation with that
      // property therefore becomes a property value and cannot be mistaken for it.
      const isVersion = tag === "data-version" && ontologyIri !== undefined
      // A second `default-namespace` finds its tag taken and becomes a property value, while a
      // second `remark` gets a line like the first.
      const isFree = severalTimes.test(tag ?? "") || (!isVersion && !lines.some(line => line.tag === tag))
      // The same version is added below in any case; as a property value the annotation can be
      // told from that added line.
      const isOwn = tag === "format-version" && isText(value) && value.value === ownVersion
      const line =
        tag !== undefined && isFree && !isOwn && !annotations && isText(value) && isLine(value.value)
          ? { tag, value: plain(value.value) }
          : propertyValue(property, value, annotations)
      // What has no line is put in front of `whole`, so annotations come before the axioms there.
      if (line) lines.push(line)
      else whole.unshift(functional.annotation(annotation))
    }
    if (!lines.some(({ tag }) => tag === "format-version"))
      lines.push({ tag: "format-version", value: ownVersion })
    const body = [
      ...inOrder(lines, headerOrder).map(({ tag, value }) => `${tag}: ${value}`),
      ...whole.map(text => `${wholeAxiom}Ontology(${escaped(text, /["\\!{]/g)})`),
    ]
      .map(line => `${line}\n`)
      .join("")
    return headLines(ontology, oboComment) + body
  }
}

/**
 * An empty text becomes a bare “!” without a blank behind it.
 */
export function oboComment(text: string): string {
  return `! ${text}`.trimEnd()
}

/** The parts of a definition keep their order. */
function inOrder(lines: readonly OboLine[], order: readonly string[]): OboLine[] {
  // Equal tags are sorted by value, so the text does not depend on the order of the axioms. The
  // parts of intersections and unions compare as 0, and the stable sort leaves them as they came.
  return lines.toSorted(
    (one, other) =>
      order.indexOf(one.tag) - order.indexOf(other.tag) ||
      (/^(?:intersection|union)_of$/.test(one.tag) ? 0 : compareText(one.value, other.value)),
  )
}

/** Names for comments: those without a language first. */
function labelsOf(ontology: Ontology): ReadonlyMap<string, string> {
  const labels = new Map<string, string>()
  // A label with a language is taken only while there is none yet; a plain one replaces whatever
  // is there. Line breaks within a label become blanks, since a comment has to end with its line.
  for (const { subject, value } of ontology.find("AnnotationAssertion", "property", rdfs("label")))
    if (typeof value === "object" && (!labels.has(subject) || isText(value)))
      labels.set(subject, value.value.replace(/\s+/g, " "))
  return labels
}
